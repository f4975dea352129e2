import { Directive, ElementRef, OnDestroy, computed, inject, input, signal } from '@angular/core';
import { ToastController } from '@ionic/angular';
import { ViewStore } from '../../../platform/view-store/view-store';
import { Logger } from '../../../providers/logger/logger';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { FeedProvider } from '../../../providers/trader/feed.provider';
import type { TopCoin, TradingPair } from '../../../providers/trader/trader.provider';
import { FavoriteCoins } from '../topcoins/favorite-coins';
import { defaultKnownIntervals } from './intervals';
import './rang';
import { SignalProcessing } from './signal-processing';

/** The gauge begins when the first values have been drawn. */
const GAUGE_DELAY = 300;

/** A page with the live signals of one coin. It follows one of the coin's pairs while it is shown. */
@Directive()
export abstract class SignalPage extends SignalProcessing implements OnDestroy {
  /**
   * The feed serves the last of those that are shown: one in a wallet may cover one on a tab, and a
   * page hears only after the next one has come that it is left.
   */
  private static shown: readonly SignalPage[] = [];

  /** As the list shows it that it was chosen from. */
  readonly coin = input<Pick<TopCoin, 'Exchange'>>();
  /** All of the coin. One of a wallet may have none. */
  readonly validPairs = input<readonly TradingPair[]>([]);

  readonly pairs = computed(() => [...this.validPairs()].sort(compareByUSDT));
  readonly coinId = computed(() => this.pairs().at(0)?.BaseAssetCurrencyId);
  /** Names the coin. */
  readonly myPair = computed(() => this.pairs().at(0));
  readonly selectedPair = signal<TradingPair | undefined>(undefined);
  /** There is no gauge. */
  readonly isTop20 = signal(false);
  readonly showChart = signal(true);
  readonly showmmmoretimeblock = signal(false);
  readonly failed = signal(false);
  /** Another page or tab may be in its place. */
  readonly isOnScreen = signal(false);

  protected readonly logger = inject(Logger);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly favorites = inject(FavoriteCoins);
  private readonly feed = inject(FeedProvider);
  private readonly popup = inject(PopupProvider);
  private readonly toasts = inject(ToastController);
  private readonly viewStore = inject(ViewStore);

  /** Ends with the page. */
  private readonly handlers = [
    this.feed.on('ProcessMarketTick', (tick) => {
      this.logger.log('ProcessMarketTick', tick);
      this.processMarketTick(tick);
      this.logger.log('done ProcessMarketTick');
    }),
    this.feed.on('ProcessResistance', (levels) => {
      this.logger.log('ProcessResistance');
      this.onProcessResistance(levels);
    }),
  ];
  /** Norvane's coin, a favourite of everyone at first, has been removed here. */
  private favorite = false;
  private gaugeStart?: ReturnType<typeof setTimeout>;

  ionViewWillEnter(): void {
    this.isOnScreen.set(true);
    SignalPage.shown.at(-1)?.stopConnection();
    SignalPage.shown = [...SignalPage.shown, this];
    this.logger.log('Starting feed');
    this.logger.log('->->->', this.validPairs());
    this.selectedPair.set(this.pairs().at(0));
    void this.favorites.read(0);
    void this.startConnection();
    if (this.isTop20()) this.showChart.set(true);
  }

  ionViewWillLeave(): void {
    const wasServed = SignalPage.shown.at(-1) === this;
    SignalPage.shown = SignalPage.shown.filter((page) => page !== this);
    if (!wasServed) return;
    this.logger.log('EXIT');
    this.stopConnection();
    void SignalPage.shown.at(-1)?.startConnection();
  }

  ionViewDidLeave(): void {
    this.isOnScreen.set(false);
  }

  ngOnDestroy(): void {
    for (const detach of this.handlers) detach();
    this.ionViewWillLeave(); // Not called when the page goes together with what it stood in.
  }

  /** The list has put the chosen one into `selectedPair`. */
  selectPair(): void {
    this.stopConnection();
    void this.startConnection();
  }

  showMoreTime(): void {
    this.showmmmoretimeblock.update((shown) => !shown);
    this.buttomRowIntervals.update((intervals) =>
      intervals.map((interval) => {
        const known = defaultKnownIntervals.find(({ TimeSpan }) => TimeSpan === interval.TimeSpan);
        interval.isVisible =
          this.showmmmoretimeblock() ||
          interval === this.selectedInterval() ||
          (known?.isVisible ?? true);
        return interval;
      }),
    );
  }

  showChartClick(): void {
    this.showChart.update((shown) => !shown);
  }

  isFav(): boolean {
    return this.favorites.isFav(this.coinId()!);
  }

  async addToFavorite(coinId: number): Promise<void> {
    await this.favorites.add(coinId);
    await this.showToast('Coin was added to favorites');
  }

  async removeFavorite(coinId: number): Promise<void> {
    this.favorite ||= coinId === 76;
    await this.favorites.remove(coinId);
    await this.viewStore
      .set('nvxremove', this.favorite)
      .catch((error) => this.logger.warn('Could not store what was removed:', error));
    await this.showToast('Coin was removed from favorites');
  }

  showInfoCurrentPrizeZone(): void {
    void this.popup.showAlert(
      'Current Price Zone',
      'Shows the current price location on a Fibonacci retracement of the specified interval. Fibonacci retracement is created by taking two extreme points of the lowest price and highest price within the specified interval. The normal range is between -100% to 100%, during high volatility this range can range between -300% to 300%.',
      'OK',
    );
  }

  showInfoCurrentSwingRatio(): void {
    void this.popup.showAlert(
      'Current Swing Ratio',
      'Shows the market trend of the price increasing or decreasing over time within the specified interval. The range can be between -7 to +7. A swing ratio greater than 1 is likely to continue increasing the price of the asset, while a swing ratio less than -1 is likely to continue decreasing the price of the asset.',
      'OK',
    );
  }

  showInfoBrakeDown(): void {
    void this.popup.showAlert(
      'Last Breakdown',
      'Shows how many attempts the price tried to break-down from the lowest support recorded on the specified interval, and when was the last attempt. Typically, if the price can’t break-down it will attempt to break-out after some time.',
      'OK',
    );
  }

  showInfoBrakeOut(): void {
    void this.popup.showAlert(
      'Last Breakout',
      'Shows how many attempts the price tried to break-out from the highest resistance recorded on the specified interval, and when was the last attempt. Typically, if the price can’t break-out it will attempt to break-down after some time.',
      'OK',
    );
  }

  /** Whether the pair is shown without a gauge. */
  protected abstract isReduced(pair: TradingPair): boolean;

  protected async startConnection(): Promise<void> {
    this.cleanupPrevData();
    this.failed.set(false);
    const pair = this.selectedPair();
    if (!pair) return;
    this.isTop20.set(this.isReduced(pair));
    this.decimals = decimalsOf(pair);
    try {
      await this.feed.connect(pair.Exchange, pair.Symbol);
    } catch (error) {
      // Who leaves the page or chooses another pair has broken it off.
      if (SignalPage.shown.at(-1) !== this || this.selectedPair() !== pair) return;
      this.logger.error(error);
      this.failed.set(true);
      return;
    }
    clearTimeout(this.gaugeStart);
    this.gaugeStart = setTimeout(() => this.startGauge(), GAUGE_DELAY);
  }

  protected startGauge(): void {
    this.logger.log('--------START Animation ---------');
    (this.isTop20() ? topstart : startgraph)(1, this.element);
  }

  private stopConnection(): void {
    clearTimeout(this.gaugeStart);
    startgraph(2);
    this.feed.stop();
  }

  private async showToast(message: string): Promise<void> {
    const toast = await this.toasts.create({ message, duration: 3000 });
    await toast.present();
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
