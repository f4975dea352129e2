/*
 * Loads the coins on entering and every 15 seconds, and derives what is shown from signals:
 * `received` holds dollar prices, `topCoins` adds prices in the chosen currency and `items`
 * filters them. A new currency or search text thus needs no request. Entering starts the loads and
 * the interval, leaving stops the interval and drops a tap that still waits. Trading pairs are
 * loaded once and shared by all taps. Favourites, the currency and the seen hint are stored
 * through other services, and most failures there are logged or told while the page goes on.
 */
import { DecimalPipe, NgTemplateOutlet } from '@angular/common';
import { Component, OnDestroy, computed, effect, inject, signal, viewChild } from '@angular/core';
import {
  IonBadge,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonItemOption,
  IonItemOptions,
  IonItemSliding,
  IonList,
  IonRefresher,
  IonRefresherContent,
  IonSearchbar,
  IonSelect,
  IonSelectOption,
  IonSpinner,
  IonTitle,
  IonToolbar,
  ToastController,
} from '@ionic/angular';
import {
  arrowDown,
  chevronDown,
  closeOutline,
  listOutline,
  searchOutline,
  star,
  starOutline,
} from 'ionicons/icons';
import { Subscription, interval } from 'rxjs';
import { CoinLogoComponent } from '../../../components/coin-logo/coin-logo.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { SearchName } from '../../../directives/search-name/search-name';
import { translatable } from '../../../models/translatable';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ViewStore } from '../../../platform/view-store/view-store';
import { Logger } from '../../../providers/logger/logger';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import {
  type Currency,
  PersistenceProvider,
} from '../../../providers/persistence/persistence.provider';
import { RateProvider } from '../../../providers/rate/rate.provider';
import { SaveFailureProvider } from '../../../providers/save-failure/save-failure.provider';
import {
  type TopCoin,
  TraderProvider,
  type TradingPair,
} from '../../../providers/trader/trader.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { DEFAULT_FAVORITES, FavoriteCoins } from './favorite-coins';
import { FormatUtils } from './formatutils';

/**
 * In milliseconds.
 */
const REFRESH_PERIOD = 15_000;

/** A coin with its price in the chosen currency. */
interface PricedCoin extends TopCoin {
  /**
   * Unrounded. Without a rate this number means nothing, while PriceFormatted shows a dash.
   */
  PriceAlternative: number;
  PriceFormatted: string;
}

/** The top coins of an exchange, with their prices and trends. Asks for new ones while it is shown. */
@Component({
  selector: 'page-topcoins',
  imports: [
    CoinLogoComponent,
    DecimalPipe,
    IonBadge,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSearchbar,
    IonSelect,
    IonSelectOption,
    IonSpinner,
    IonTitle,
    IonToolbar,
    NgTemplateOutlet,
    SearchName,
    TranslatePipe,
  ],
  providers: [FavoriteCoins],
  templateUrl: './topcoins.page.html',
})
export class TopcoinsPage implements OnDestroy {
  protected readonly icons = {
    arrowDown,
    chevronDown,
    closeOutline,
    listOutline,
    searchOutline,
    star,
    starOutline,
  };

  protected readonly titles = [
    translatable('COIN'),
    translatable('PRICE'),
    translatable('< 24H'),
    translatable('4H'),
    translatable('1D'),
    translatable('7D'),
  ];

  private readonly favorites = inject(FavoriteCoins);
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly persistence = inject(PersistenceProvider);
  private readonly rates = inject(RateProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly stack = inject(PageStack);
  private readonly toasts = inject(ToastController);
  private readonly trader = inject(TraderProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly viewStore = inject(ViewStore);

  /**
   * Hides coins of other exchanges in `items`; `topCoins` still has them.
   */
  readonly exchange = signal('BINANCE');
  readonly filter = signal('');
  readonly SearchOpened = signal(false);
  protected readonly scrolled = signal(false);
  /** Prices are old, or not there at all. */
  protected readonly unreachable = signal(false);

  readonly altCurrencyList = signal<readonly Currency[]>([]);
  /** Without a name while the list is not there. */
  readonly selectedCurrency = signal<Pick<Currency, 'isoCode'>>({ isoCode: 'USD' });
  /** To let the user choose. */
  protected readonly awaitsCurrencies = signal(false);
  protected readonly currencySymbol = computed(() => {
    const { isoCode } = this.selectedCurrency();
    return isoCode === 'USD' ? '$' : isoCode;
  });

  /**
   * As they came, in dollars. Coins are merged into it and never taken out, so the last known
   * prices stay when a load fails.
   */
  private readonly received = signal<readonly TopCoin[]>([]);
  /** Of all exchanges. */
  readonly topCoins = computed(() => {
    const { isoCode } = this.selectedCurrency();
    // Dollars need no rate, so they show even when no rates could be loaded.
    const rate = isoCode === 'USD' ? 1 : this.rates.getUsdRate(isoCode);
    return this.received().map((coin) => withPrice(coin, rate));
  });
  readonly items = computed(() => this.applyFilter());
  /** Of all coins. Asked for once, unless that fails. */
  private pairs?: Promise<TradingPair[]>;
  /** Tapped, but not open yet. */
  protected readonly selected = signal<TopCoin | undefined>(undefined);

  readonly fav = this.favorites.fav;
  readonly showfavriteslist = signal(false);
  /**
   * True until storage or the modal says otherwise.
   */
  private showInstruction = true;
  /** Whether a favourite that everybody starts with has been removed. */
  private favorite = false;

  /**
   * Its `closed` also tells whether the page has been left.
   */
  private refreshing?: Subscription;
  private readonly searchbar = viewChild(IonSearchbar);

  constructor() {
    // The search field is read before the first await, so the effect tracks it and runs again when
    // the field appears.
    effect(() => void this.focusSearch());
    // Asked for early, so that a tap on a coin seldom has to wait.
    this.loadPairs().catch(() => undefined); // Asked for again when they are needed.
  }

  ionViewWillEnter(): void {
    void this.readInstruction();
    void this.favorites.read();
    // Entering twice without leaving would otherwise keep two intervals going, of which only the
    // last could be stopped.
    this.refreshing?.unsubscribe();
    // First fires after a whole period. The load on entering is made by loadChosenCurrency.
    this.refreshing = interval(REFRESH_PERIOD).subscribe(() => void this.loadTopCoins());
    void this.loadCurrencies();
    void this.loadChosenCurrency();
  }

  ionViewWillLeave(): void {
    this.refreshing?.unsubscribe();
    // Makes a selectCoin that still waits for its pairs give up.
    this.selected.set(undefined);
  }

  ngOnDestroy(): void {
    this.ionViewWillLeave(); // Not called when the page goes together with what it stood in.
  }

  // Coins

  async loadTopCoins(): Promise<void> {
    // Not waited for: the coins should not be held up by the rates.
    this.rates.renewRates();
    try {
      const coins = await this.trader.getTopCoins();
      this.updateTopCoinsFromList(coins);
      // An empty answer counts as a failure too. The coins already shown stay, but are marked as
      // old.
      this.unreachable.set(!coins.length);
    } catch (error) {
      this.logger.error('Could not load the top coins:', error);
      this.unreachable.set(true);
    }
  }

  /** Keeps every coin in its place. One that is new gets the place that it has in the list. */
  private updateTopCoinsFromList(list: readonly TopCoin[]): void {
    // Works on a copy, because a signal only tells of a change when it gets another array.
    const coins = [...this.received()];
    for (const [index, coin] of list.entries()) {
      const known = coins.findIndex(({ Symbol }) => Symbol === coin.Symbol);
      // An index beyond the end appends. A new coin in second place turns A, B, C into A, D, B, C.
      if (known < 0) coins.splice(index, 0, coin);
      else coins[known] = { ...coins[known], ...coin };
    }
    this.received.set(coins);
  }

  async doRefresh(refresher: Pick<IonRefresher, 'complete'>): Promise<void> {
    // Never throws, as loadTopCoins handles its errors, so the refresher's spinner always gets its
    // end.
    await this.loadTopCoins();
    await refresher.complete();
  }

  private loadPairs(): Promise<TradingPair[]> {
    // Keeps the promise and not the result, so calls made while the request runs share it.
    this.pairs ??= this.trader.getPairs().catch((error) => {
      this.logger.error('Could not load the trading pairs:', error);
      // Cleared so that the next call asks again; the error goes on to whoever waits for this one.
      this.pairs = undefined;
      throw error;
    });
    return this.pairs;
  }

  /**
   * `selected` marks the tapped row and decides which tap may go on. Objects are compared, not
   * symbols, so a refresh that replaces the coin in the list meanwhile doesn't cancel the tap.
   */
  async selectCoin(coin: TopCoin): Promise<void> {
    this.selected.set(coin);
    const pairs = await this.loadPairs().catch(() => undefined);
    // Meanwhile the user may have tapped another coin, or gone elsewhere.
    if (this.selected() !== coin) return;
    this.selected.set(undefined);
    // Told only now, so a failure that belongs to an abandoned tap stays silent.
    if (!pairs) {
      void this.showToast(
        this.translate.instant("The signals can't be loaded now. Try again later."),
      );
      return;
    }
    // May be empty; the page is opened even so.
    const validPairs = pairs.filter(
      ({ BaseAssetCurrencyId }) => BaseAssetCurrencyId === coin.CurrencyId,
    );
    await this.stack.push('DatafeedPage', { coin, validPairs });
  }

  protected trendsOf(coin: TopCoin): boolean[] {
    return [coin.Score1IsRising, coin.Score2IsRising, coin.Score3IsRising];
  }

  // What is shown

  private applyFilter(): readonly PricedCoin[] {
    // Only blanks count as no filter. Other text keeps its blanks, so " bt" finds no symbol.
    const text = this.filter().trim() && this.filter().toLowerCase();
    return this.topCoins().filter(
      ({ CurrencyId, Exchange, Symbol }) =>
        Exchange === this.exchange() &&
        Symbol.toLowerCase().includes(text) &&
        (!this.showfavriteslist() || this.favorites.isFav(CurrencyId)),
    );
  }

  goToSearch(): void {
    this.SearchOpened.update((opened) => !opened);
    // Emptied on closing as well, or a search no longer in sight would go on hiding coins.
    this.filter.set('');
  }

  /** One can type as soon as the search opens. */
  private async focusSearch(): Promise<void> {
    (await this.searchbar()?.getInputElement())?.focus();
  }

  /** The titles of the columns stay in sight. */
  protected onContentScroll({ detail }: CustomEvent<{ scrollTop: number }>): void {
    this.scrolled.set(detail.scrollTop > 75);
  }

  // The currency

  private async loadCurrencies(): Promise<void> {
    try {
      await this.rates.whenRatesAvailable('btc');
      const isFirst = ({ isoCode }: Currency) => isoCode === 'USD' || isoCode === 'BTC';
      // Dollars and bitcoin first, the rest by code: EUR, USD, AED, BTC becomes BTC, USD, AED,
      // EUR.
      const list = this.rates
        .listAlternatives(true)
        .sort(
          (a, b) => Number(isFirst(b)) - Number(isFirst(a)) || (a.isoCode < b.isoCode ? -1 : 1),
        );
      this.altCurrencyList.set(list);
      // The code chosen so far may have stood alone; with the list there, it gets its full entry.
      this.resolveSelectedCurrency(this.selectedCurrency());
    } catch (error) {
      this.logger.error('Could not load the currencies:', error);
    }
  }

  private async loadChosenCurrency(): Promise<void> {
    try {
      const chosen = await this.persistence.getLastTopCoinsCurrencyUsed();
      const list = await this.persistence.getLastTopCoinsCurrencyList();
      // The stored list only fills a gap. It must not replace one that the rates have already
      // given.
      if (list && !this.altCurrencyList().length) this.altCurrencyList.set(list);
      this.resolveSelectedCurrency(chosen);
    } catch (error) {
      this.logger.error('Could not read the chosen currency:', error);
      return;
    }
    // Comes after the choice is known, so that the first prices don't show in dollars and then
    // jump.
    await this.loadTopCoins();
  }

  private resolveSelectedCurrency(
    { isoCode }: Pick<Currency, 'isoCode'> = { isoCode: 'USD' },
  ): void {
    const known = this.altCurrencyList().find((currency) => currency.isoCode === isoCode);
    // An unknown code is kept rather than replaced by dollars: its prices show as soon as there is
    // a rate.
    this.selectedCurrency.set(known ?? { isoCode });
  }

  protected async selectCurrency(): Promise<void> {
    // With a list at hand the modal opens at once. Otherwise the load is tried again first, and if
    // that fails, the modal opens with an empty list and says so.
    if (!this.altCurrencyList().length) {
      this.awaitsCurrencies.set(true);
      await this.loadCurrencies();
      this.awaitsCurrencies.set(false);
      // Leaving has ended the interval, and the modal must not open over another page.
      if (this.refreshing?.closed) return; // The user has gone elsewhere.
    }
    const { data: currency } = await this.overlays.openModal('TopcoinsCurrencyPage', {
      currencies: this.altCurrencyList(),
      isoCode: this.selectedCurrency().isoCode,
    }).closed;
    // Closed without a choice.
    if (!currency) return;
    // Set before it is stored, so prices change at once and stay changed even if storing fails.
    this.selectedCurrency.set(currency);
    await this.persistence.setLastTopCoinsCurrencyUsed(currency).catch(this.saveFailure.tell);
  }

  // Favourites

  isFav(id: number): boolean {
    return this.favorites.isFav(id);
  }

  async addToFavorite(id: number, row: Pick<IonItemSliding, 'close'>): Promise<void> {
    void this.showToast('Coin was added to favorites');
    await this.favorites.add(id);
    await row.close();
  }

  async removeFavorite(id: number, row: Pick<IonItemSliding, 'close'>): Promise<void> {
    void this.showToast('Coin was removed from favorites');
    // Closed before the removal, because in the list of favourites the row itself disappears with
    // it.
    await row.close();
    if (DEFAULT_FAVORITES.includes(id)) this.favorite = true;
    await this.favorites.remove(id);
    await this.viewStore.set('nvxremove', this.favorite).catch(() => undefined);
  }

  goToFavariites(): void {
    this.showfavriteslist.update((shown) => !shown);
    // Going back to all coins needs no hint.
    if (!this.showfavriteslist()) return;
    // Gives the list a moment to appear before the modal covers it. Whether the hint is due is
    // checked only after that.
    setTimeout(() => {
      if (this.showInstruction) void this.openModal();
    }, 300);
  }

  private async openModal(): Promise<void> {
    const { data } = await this.overlays.openModal('InstructionsPage').closed;
    // Only the OK button sends an answer. If the modal is closed in another way, the value that it
    // stored is read on the next entry.
    if (data) this.showInstruction = data.inst;
  }

  private async readInstruction(): Promise<void> {
    const stored = await this.viewStore.get<boolean>('instruction').catch(() => undefined);
    // With nothing stored, or storage unreadable, the present value stays.
    this.showInstruction = stored ?? this.showInstruction;
  }

  private async showToast(message: string): Promise<void> {
    const toast = await this.toasts.create({ message, duration: 3000 });
    await toast.present();
  }
}

/**
 * Smaller prices get more decimals, so that they don't read as 0: 45 dollars at a rate of 0.9 give
 * "40.50", and 0.00001 dollars give "0.000009". From just above a million on, formatPrice shortens
 * the number and uses two decimals whatever is passed.
 */
function withPrice(coin: TopCoin, rate: number): PricedCoin {
  const price = coin.PriceUSD * rate;
  const decimals = price < 0.000001 ? 8 : price < 0.0001 ? 6 : price < 1 ? 4 : 2;
  return {
    ...coin,
    PriceAlternative: price,
    // Without a rate, nobody knows the price: it isn't 0.
    PriceFormatted: rate > 0 ? FormatUtils.formatPrice(price, decimals) : '-',
  };
}
