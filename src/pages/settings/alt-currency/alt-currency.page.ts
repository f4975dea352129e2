/*
 * Lists the currencies that `RateProvider` offers, with the last chosen ones in a list of their
 * own, and stores the one that is tapped. On each entry `ionViewWillEnter` waits for the rates and
 * the stored list, then fills `completeAlternativeList`. The rows shown are computed from that
 * list, the searched text and `rowCount`, which `loadAltCurrencies` raises by steps. `save`
 * updates the configuration, the last choices and the cached balances, then leaves the page.
 */
import { Component, computed, inject, signal, viewChild } from '@angular/core';
import {
  IonContent,
  IonInfiniteScroll,
  IonInfiniteScrollContent,
  IonItem,
  IonLabel,
  IonList,
  IonNote,
  IonSearchbar,
  IonSpinner,
} from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { fillScreen } from '../../../directives/scroll-area/scroll-area';
import { SearchName } from '../../../directives/search-name/search-name';
import { wait } from '../../../models/wait';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { Logger } from '../../../providers/logger/logger';
import {
  type Currency,
  PersistenceProvider,
} from '../../../providers/persistence/persistence.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { RateProvider } from '../../../providers/rate/rate.provider';
import { PAGE_FRAME } from '../../page-frame';

/** Rows that each step of scrolling adds. */
const SHOW_LIMIT = 10;
/**
 * Choices kept at hand. A fourth pushes out the oldest.
 */
const LAST_USED = 3;

/** Chooses the currency in which the app tells what coins are worth. */
@Component({
  selector: 'page-alt-currency',
  imports: [
    IonInfiniteScroll,
    IonInfiniteScrollContent,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonSearchbar,
    IonSpinner,
    PAGE_FRAME,
    SearchName,
    TranslatePipe,
  ],
  templateUrl: './alt-currency.page.html',
})
export class AltCurrencyPage {
  private readonly config = inject(ConfigProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly rate = inject(RateProvider);
  private readonly stack = inject(PageStack);

  /** Old money, and what is no alternative to coins. */
  private readonly unusedCurrencyList = ['LTL', 'BTC'];
  /**
   * Number of the next step. The page starts with 2 × 10 rows, so the first step leads to 3 × 10
   * and the second to 4 × 10.
   */
  private PAGE_COUNTER = 3;
  private readonly content = viewChild.required(IonContent);

  /** The newest first. These are not in the list of all. */
  protected readonly lastUsedAltCurrencyList = signal<readonly Currency[]>([]);
  private readonly completeAlternativeList = signal<readonly Currency[]>([]);
  protected readonly isListed = computed(() => this.completeAlternativeList().length > 0);
  protected readonly failed = signal(false);
  private readonly searchedAltCurrency = signal('');
  private readonly rowCount = signal(0);
  /**
   * Without a text, the first `rowCount` rows. With one, all matches in name or code, whatever
   * their case: "uS dOl" finds "US Dollar".
   */
  protected readonly altCurrencyList = computed(() => {
    const text = this.searchedAltCurrency().toLowerCase();
    const list = this.completeAlternativeList();
    if (!text) return list.slice(0, this.rowCount());
    return list.filter(({ name, isoCode }) =>
      [name, isoCode].some((word) => word.toLowerCase().includes(text)),
    );
  });

  constructor() {
    this.logger.info('Loaded: AltCurrencyPage');
    // Calls the step without a scroll event, which is why the parameter of `loadAltCurrencies` is
    // optional.
    fillScreen(this.content, this.altCurrencyList, () => this.loadAltCurrencies());
  }

  async ionViewWillEnter(): Promise<void> {
    this.failed.set(false);
    const rates = this.rate.whenRatesAvailable('btc');
    // Sets its signal itself instead of after `Promise.all`, so the last ones are shown even if
    // the rates fail.
    const lastUsed = this.persistence.getLastCurrencyUsed().then((stored) => {
      this.lastUsedAltCurrencyList.set(Array.isArray(stored) ? stored : []);
    });
    try {
      await Promise.all([rates, lastUsed]);
    } catch (error) {
      this.logger.error('Could not list the currencies:', error);
      this.failed.set(true);
      return;
    }
    // What is in the list of the last ones would else appear twice. That list must be known by
    // now, which the `await` above ensures.
    const unused = [
      ...this.unusedCurrencyList,
      ...this.lastUsedAltCurrencyList().map(({ isoCode }) => isoCode),
    ];
    this.completeAlternativeList.set(
      this.rate.listAlternatives(true).filter(({ isoCode }) => !unused.includes(isoCode)),
    );
    this.rowCount.set(2 * SHOW_LIMIT);
  }

  protected async loadAltCurrencies(scroll?: { complete(): unknown }): Promise<void> {
    // A search shows all its matches already, so there is nothing to add then.
    if (!this.searchedAltCurrency() && this.rowCount() < this.completeAlternativeList().length) {
      await wait(300);
      const count = this.PAGE_COUNTER++ * SHOW_LIMIT;
      // A search during the wait may have set the count to Infinity. The larger one wins, so that
      // a late step takes no rows away.
      this.rowCount.update((before) => Math.max(before, count));
    }
    // Needed even if no row was added, or the endless list would stay in its loading state.
    await scroll?.complete();
  }

  protected findCurrency(text: string): void {
    this.searchedAltCurrency.set(text);
    // Who empties the field sees all at once.
    this.rowCount.set(Infinity);
  }

  protected save({ name, isoCode }: Currency): void {
    this.config.set({
      wallet: { settings: { alternativeName: name, alternativeIsoCode: isoCode } },
    });
    this.saveLastUsed({ name, isoCode });
    // Else the total on the home page would add up two currencies until all wallets are fetched.
    for (const { cachedStatus } of this.profile.getWallets({ showHidden: true })) {
      if (cachedStatus?.alternativeIsoCode) cachedStatus.alternativeIsoCode = isoCode;
    }
    void this.stack.pop();
  }

  private saveLastUsed(currency: Currency): void {
    // Taken out first, a currency chosen again moves to the front: EUR turns USD, EUR into EUR,
    // USD.
    const others = this.lastUsedAltCurrencyList().filter(
      ({ isoCode }) => isoCode !== currency.isoCode,
    );
    const list = [currency, ...others].slice(0, LAST_USED);
    this.lastUsedAltCurrencyList.set(list);
    // The page does not wait for this. If it fails, the choice itself still stands in the
    // configuration, so the log is enough.
    this.persistence
      .setLastCurrencyUsed(JSON.stringify(list))
      .catch((error) => this.logger.error('Could not store the last currencies:', error));
  }
}
