import {
  Directive,
  ElementRef,
  OnDestroy,
  computed,
  effect,
  inject,
  input,
  signal,
} from '@angular/core';
import { Logger } from '../../../providers/logger/logger';
import { FeedProvider } from '../../../providers/trader/feed.provider';
import type { TopCoin, TradingPair } from '../../../providers/trader/trader.provider';
import { FavoriteCoins } from '../topcoins/favorite-coins';
import './rang';
import { SignalProcessing } from './signal-processing';

/** A page with the live signals of one coin. It follows one of the coin's pairs while it is shown. */
@Directive()
export abstract class SignalPage implements OnDestroy {
  /** The coin, as the list shows it from which it was chosen. */
  readonly coin = input<Pick<TopCoin, 'Exchange'>>();
  /** All pairs of the coin. That of a wallet may have none. */
  readonly validPairs = input<readonly TradingPair[]>([]);

  readonly pairs = computed(() => [...this.validPairs()].sort(compareByUSDT));
  readonly coinId = computed(() => this.pairs().at(0)?.BaseAssetCurrencyId);
  /** The first pair, which names the coin. */
  readonly myPair = computed(() => this.pairs().at(0));
  readonly selectedPair = signal<TradingPair | undefined>(undefined);
  readonly signals = new SignalProcessing();
  /** There is no gauge. */
  readonly isTop20 = signal(false);
  readonly showChart = signal(true);
  /** False while another page or tab stands in its place. */
  readonly isOnScreen = signal(false);

  protected readonly logger = inject(Logger);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly favorites = inject(FavoriteCoins);
  private readonly feed = inject(FeedProvider);

  constructor() {
    effect(() => this.moveGauge());
  }

  ionViewWillEnter(): void {
    this.isOnScreen.set(true);
    this.logger.log('Starting feed');
    this.logger.log('->->->', this.validPairs());
    void this.favorites.read(0);
    this.selectedPair.set(this.pairs().at(0));
    this.selectPair();
    if (this.isTop20()) this.showChart.set(true);
  }

  ionViewWillLeave(): void {
    this.logger.log('EXIT');
    this.feed.leave(this.signals);
  }

  ionViewDidLeave(): void {
    this.isOnScreen.set(false);
  }

  ngOnDestroy(): void {
    this.ionViewWillLeave(); // Not called when the page goes together with what it stood in.
    this.moveGauge();
  }

  /** The list has put the chosen one into `selectedPair`. */
  selectPair(): void {
    this.signals.cleanupPrevData();
    const pair = this.selectedPair();
    if (!pair) return;
    this.isTop20.set(this.isReduced(pair));
    this.signals.decimals = decimalsOf(pair);
    this.feed.follow(this.signals, pair);
  }

  /** Whether the pair is shown without a gauge. */
  protected abstract isReduced(pair: TradingPair): boolean;

  protected showsGauge(): boolean {
    return true;
  }

  /** One gauge moves at a time: that of the page which is served. */
  private moveGauge(): void {
    const served = this.feed.served();
    if (served && served !== this.signals) return;
    const isMoving = !!served && this.feed.state() === 'live' && this.showsGauge();
    (this.isTop20() ? topstart : startgraph)(isMoving ? 1 : 2, this.element);
  }
}

/** Pairs with dollars first. */
function compareByUSDT({ Symbol: one }: TradingPair, { Symbol: other }: TradingPair): number {
  const order = Number(other.includes('USD')) - Number(one.includes('USD'));
  return order || one.localeCompare(other);
}

/** Those of the price step. */
function decimalsOf({ Precision: step }: TradingPair): number {
  const decimals = Math.round(-Math.log10(step));
  return Number.isFinite(decimals) ? Math.max(decimals, 0) : 0;
}
