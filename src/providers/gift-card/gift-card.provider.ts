import { Injectable, inject } from '@angular/core';
import { type Observable, Subject, defer, from, mergeMap } from 'rxjs';
import { env } from '../../environments/environment';
import { HttpError, requestRecord } from '../../platform/http/http';
import { AnalyticsProvider } from '../analytics/analytics.provider';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { HomeIntegrationsProvider } from '../home-integrations/home-integrations.provider';
import { fetchInvoice } from '../invoice/invoice';
import { InvoiceProvider } from '../invoice/invoice.provider';
import { Logger } from '../logger/logger';
import { Payments } from '../payments/payments.provider';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { TimeProvider } from '../time/time.provider';
import {
  appendFallbackImages,
  filterDisplayableConfig,
  getCardConfigFromApiConfigMap,
  validStoredConfigs,
} from './catalogue';
import {
  type AvailableCardMap,
  type CardConfig,
  type CardOrder,
  type CardPurchase,
  type GiftCard,
  type StoredCardConfig,
  sortByDisplayName,
} from './gift-card';
import { type GiftCardMap, GiftCardStore } from './gift-card-store';

type CardConfigMap = Record<string, CardConfig>;
type EventParams = Record<string, string | number | boolean>;

/** What old records lack, by brand. */
const LEGACY_CURRENCIES = new Map([
  ['Amazon.co.jp', 'JPY'],
  ['Mercado Livre', 'BRL'],
]);

/** In ms. Whoever stands at a till with a bad connection needs the cards that they have. */
const PATIENCE = 2000;

/** The gift cards that the payment service sells, and those that were bought. */
@Injectable({ providedIn: 'root' })
export class GiftCardProvider {
  /** Its own, which stays on the main network: links to invoices change that of the shared one. */
  readonly invoices = new InvoiceProvider();

  /** Shown while the picture of a brand loads, and if it can't be loaded. */
  readonly fallbackIcon =
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAAyCAQAAAA38nkBAAAADklEQVR42mP4/4Vh8CEAkN9hd1k1EYgAAAAASUVORK5CYII=';

  private readonly analytics = inject(AnalyticsProvider);
  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly homeIntegrations = inject(HomeIntegrationsProvider);
  private readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  private readonly logger = inject(Logger);
  private readonly payments = inject(Payments);
  private readonly persistence = inject(PersistenceProvider);
  private readonly time = inject(TimeProvider);

  private readonly store = new GiftCardStore(this.persistence, () => this.invoices.getNetwork());
  private readonly cardUpdatesSubject = new Subject<GiftCard>();
  /** Cards whose state has changed, once that is stored. */
  readonly cardUpdates$ = this.cardUpdatesSubject.asObservable();

  // Each is read once while the app runs.
  private availableCardsPromise?: Promise<CardConfig[]>;
  private cachedApiCardConfigPromise?: Promise<Record<string, StoredCardConfig>>;
  private availableCardMapPromise?: Promise<CardConfigMap>;

  constructor() {
    this.logger.debug('GiftCardProvider initialized');
  }

  // The catalogue

  /** What is sold now, by display name. Fails if the catalogue can't be fetched. */
  getAvailableCards(): Promise<CardConfig[]> {
    this.availableCardsPromise ??= this.fetchAvailableCards().catch((error) => {
      // Whoever asks next may have a better connection.
      this.availableCardsPromise = undefined;
      this.availableCardMapPromise = undefined;
      throw error;
    });
    return this.availableCardsPromise;
  }

  /** What is sold now or was once sold, by display name. Never fails. */
  async getSupportedCards(): Promise<CardConfig[]> {
    const cached = await this.getCachedApiCardConfig().catch(() => ({}));
    const available = await this.getCardsInTime(Object.keys(cached).length > 0);
    const names = new Set(available.map(({ name }) => name));
    const others = validStoredConfigs(cached)
      .filter(({ name }) => !names.has(name))
      .map((card) => appendFallbackImages(card, env.paymentService))
      .map((card) => ({ ...card, displayName: card.displayName || card.brand || card.name }));
    return [...available, ...others].filter(filterDisplayableConfig).sort(sortByDisplayName);
  }

  /** None if the catalogue can't be fetched, or takes long while others are `known`. */
  private async getCardsInTime(known: boolean): Promise<CardConfig[]> {
    // Every wallet that is opened asks for the pictures of its payments.
    if (!this.app.info._enabledExtensions.giftcards) return [];
    const cards = this.getAvailableCards().catch(() => []);
    if (!known) return cards;
    const silence = new Promise<undefined>((resolve) => setTimeout(resolve, PATIENCE));
    const inTime = await Promise.race([cards, silence]);
    // A catalogue that comes late may still bring new brands.
    if (!inTime) void cards.then(() => (this.availableCardMapPromise = undefined));
    return inTime ?? [];
  }

  /** By `name`. */
  async getSupportedCardMap(): Promise<CardConfigMap> {
    return Object.fromEntries((await this.getSupportedCards()).map((card) => [card.name, card]));
  }

  /** By `name`, as it was when it was first needed. */
  getCardConfigMap(): Promise<CardConfigMap> {
    return (this.availableCardMapPromise ??= this.getSupportedCardMap());
  }

  /** Nothing for a brand that was never sold. */
  async getCardConfig(cardName: string): Promise<CardConfig | undefined> {
    return (await this.getCardConfigMap())[cardName];
  }

  /** Loads the pictures of the brands, one brand after the other. */
  async preloadImages(): Promise<void> {
    try {
      for (const { icon, cardImage } of await this.getSupportedCards()) {
        await Promise.all([icon, cardImage].map(loadImage));
      }
    } catch {
      // They load when they are shown.
    }
  }

  private async fetchAvailableCards(): Promise<CardConfig[]> {
    const availableCardMap = await this.fetchAvailableCardMap();
    return getCardConfigFromApiConfigMap(availableCardMap, this.isPhoneShell)
      .map((card) => ({ ...card, displayName: card.displayName || card.name }))
      .filter(filterDisplayableConfig)
      .sort(sortByDisplayName);
  }

  private async fetchAvailableCardMap(): Promise<AvailableCardMap> {
    const availableCardMap = (await requestRecord({
      method: 'GET',
      url: `${this.invoices.getApiPath()}/cards`,
      headers: { 'x-quenro-version': this.app.info.version },
    })) as AvailableCardMap;
    // The next start keeps the older one if it fails.
    this.cacheApiCardConfig(availableCardMap).catch(() => undefined);
    return availableCardMap;
  }

  /** Cards that were bought need their brand even when it is no longer sold. */
  private async cacheApiCardConfig(availableCardMap: AvailableCardMap): Promise<void> {
    const stored = await this.fetchCachedApiCardConfig();
    const configs = getCardConfigFromApiConfigMap(availableCardMap, this.isPhoneShell);
    const fresh = Object.fromEntries(configs.map((card) => [card.name, card]));
    const changed = { ...stored, ...fresh };
    if (stored && JSON.stringify(changed) === JSON.stringify(stored)) return;
    await this.persistence.setGiftCardConfigCache(this.invoices.getNetwork(), changed);
  }

  private getCachedApiCardConfig(): Promise<Record<string, StoredCardConfig>> {
    this.cachedApiCardConfigPromise ??= this.fetchCachedApiCardConfig().then((map) => map ?? {});
    return this.cachedApiCardConfigPromise;
  }

  private fetchCachedApiCardConfig(): Promise<Record<string, StoredCardConfig> | undefined> {
    return this.persistence.getGiftCardConfigCache(this.invoices.getNetwork());
  }

  /** Offers the cards on the home screen and in the settings. */
  register(): void {
    this.homeIntegrations.register({
      name: 'giftcards',
      title: 'Gift Cards',
      icon: 'assets/img/gift-cards/gift-cards-icon.svg',
      show: !!this.config.get().showIntegration.giftcards,
    });
  }

  logEvent(eventName: string, eventParams: EventParams): void {
    if (this.invoices.getNetwork() === 'livenet') this.analytics.logEvent(eventName, eventParams);
  }

  /** Only for a brand with a discount that is shown. */
  getDiscountEventParams({ name, discounts }: CardConfig, context?: string): EventParams {
    const { code, amount } = discounts![0];
    return { brand: name, code, ...(context && { context }), percentage: amount };
  }

  // Purchases

  /** Orders a card, which is to be paid next. Fails with an `HttpError`. */
  async createQuenroInvoice(purchase: CardPurchase): Promise<CardOrder> {
    const { cardName, currency, amount, uuid, discounts, email } = purchase;
    try {
      const order = await this.post('pay', {
        brand: cardName,
        currency,
        amount,
        clientId: uuid,
        discounts,
        email,
        transactionCurrency: purchase.buyerSelectedTransactionCurrency,
      });
      this.logger.info('Quenro Create Invoice: SUCCESS');
      return order as CardOrder;
    } catch (error) {
      this.logger.error('Quenro Create Invoice: ERROR', JSON.stringify(purchase));
      throw error;
    }
  }

  /** Asks for the code of a card that was paid. Gives "PENDING" until the service has answered. */
  async createGiftCard(card: GiftCard): Promise<GiftCard> {
    const { name, uuid: clientId, invoiceId, accessKey } = card;
    const log = `${name} Gift Card Create/Update: `;
    let answer: object = card;
    try {
      answer = await this.post('redeem', { brand: name, clientId, invoiceId, accessKey });
    } catch (error) {
      this.logger.error(log + (error as Error).message);
      if (!mustWait(error)) throw error;
    }
    const { claimCode, claimLink } = answer as GiftCard;
    const status = claimCode || claimLink ? 'SUCCESS' : 'PENDING';
    this.logger.info(log + status);
    return { ...card, ...answer, name, status };
  }

  /**
   * Asks again for the codes of the cards that lack them, each time that somebody subscribes. Gives
   * each card once its news are stored, or could not be. Fails if an invoice can't be read.
   * @param force asks for all the cards.
   */
  updatePendingGiftCards(cards: GiftCard[], force = false): Observable<GiftCard> {
    return defer(() =>
      from(cards.filter((card) => force || this.checkIfCardNeedsUpdate(card))),
    ).pipe(
      mergeMap((card) => this.redeem(card)),
      mergeMap((card) => this.checkInvoice(card)),
      mergeMap(async (card) => {
        const news = { ...card };
        // The user may have archived it meanwhile, or taken it back.
        delete news.archived;
        try {
          const saved = await this.saveGiftCard(news, { remove: card.status === 'expired' });
          this.logger.debug('Gift card updated');
          return saved;
        } catch (error) {
          // The code of a paid card can be used all the same. The service gives it again.
          this.logger.error('Could not store the gift card:', error);
          return card;
        }
      }),
    );
  }

  checkIfCardNeedsUpdate({ invoiceId, status, claimCode, claimLink, date }: GiftCard): boolean {
    if (!invoiceId) return false;
    if (['PENDING', 'UNREDEEMED', 'invalid'].includes(status)) return true;
    if (!claimCode && !claimLink) return true;
    return status === 'FAILURE' && this.time.withinPastDay(date);
  }

  private async redeem(card: GiftCard): Promise<GiftCard> {
    try {
      return await this.createGiftCard(card);
    } catch (error) {
      this.logger.error('Error creating gift card:', error);
      const { name, invoiceId, amount, currency, date, status } = card;
      const shown = { name, invoiceId, amount, currency, date, status };
      this.logger.error('Gift card: ', JSON.stringify(shown, null, 4));
      return { ...card, status: 'FAILURE' };
    }
  }

  /** A card that is never paid will never come. */
  private async checkInvoice(card: GiftCard): Promise<GiftCard> {
    const isRecent = this.time.withinPastDay(card.date);
    if (card.status !== 'PENDING' || (card.isPaid && isRecent)) return card;
    const invoice = await fetchInvoice(this.invoices.getNetwork(), card.invoiceId).catch(
      (error) => {
        if (!card.isPaid) throw error;
        this.logger.warn('No word of the invoice of a paid card:', error);
      },
    );
    if (!invoice) return card;
    const { status } = invoice;
    // It may be paid, by a payment that the network has not confirmed in time. Later, only people can
    // help, but its code is still asked for.
    if (status === 'invalid' && !isRecent) return { ...card, status: 'FAILURE' };
    if (status !== 'expired' || card.isPaid) return card;
    const payment = await this.payments.endOfInvoice(card.invoiceId);
    if (payment === 'not made') return { ...card, status: 'expired' };
    return { ...card, isPaid: payment === 'made' };
  }

  private post(operation: 'pay' | 'redeem', data: object): Promise<object> {
    const url = `${this.invoices.getApiPath()}/${operation}`;
    const headers = { 'Content-Type': 'application/json' };
    return requestRecord({ method: 'POST', url, headers, data });
  }

  // What was bought

  /** Stores a card, and tells those who listen if its state has changed. Gives what is known now. */
  async saveGiftCard(card: GiftCard, options?: { remove?: boolean }): Promise<GiftCard> {
    const earlier = await this.store.save(card, options?.remove);
    const saved = { ...earlier, ...card };
    const hasChanged =
      earlier?.status !== saved.status ||
      !!earlier.archived !== !!saved.archived ||
      earlier.barcodeImage !== saved.barcodeImage;
    if (hasChanged && saved.status !== 'UNREDEEMED') this.cardUpdatesSubject.next(saved);
    return saved;
  }

  /** Stores a card, and tells nobody. */
  async saveCard(card: GiftCard, options?: { remove?: boolean }): Promise<void> {
    await this.store.save(card, options?.remove);
  }

  /** Those of one brand, the newest first, with archived ones. */
  async getPurchasedCards(cardName: string): Promise<GiftCard[]> {
    const [configs, cards] = await Promise.all([
      this.getCardConfigMap(),
      this.store.getCardMap(cardName),
    ]);
    return getCardsFromInvoiceMap(cards, configs);
  }

  /** Those of all brands of that display name, the newest first, with archived ones. */
  async getAllCardsOfBrand(displayName: string): Promise<GiftCard[]> {
    const brands = (await this.getSupportedCards()).filter(
      (brand) => brand.displayName === displayName,
    );
    const cards = await Promise.all(brands.map(({ name }) => this.getPurchasedCards(name)));
    return cards.flat().sort(sortByDescendingDate);
  }

  /** A list for each brand of which a card was bought. */
  async getPurchasedBrands(): Promise<GiftCard[][]> {
    const brands = await this.getSupportedCards();
    const cards = await Promise.all(brands.map(({ name }) => this.getPurchasedCards(name)));
    return cards
      .filter(({ length }) => length)
      .sort(([first], [second]) => sortByDisplayName(first, second));
  }

  /** Those of all brands, the newest first, without archived ones. */
  async getActiveCards(): Promise<GiftCard[]> {
    const [configs, cards] = await Promise.all([this.getCardConfigMap(), this.store.getIndex()]);
    return cards ? getCardsFromInvoiceMap(cards, configs) : this.migrateAndFetchActiveCards();
  }

  private async migrateAndFetchActiveCards(): Promise<GiftCard[]> {
    const brands = await this.getPurchasedBrands();
    const cards = brands.flat().filter(({ archived }) => !archived);
    // Without any brand, as on a first start without network, no card can be found yet.
    if (Object.keys(await this.getCardConfigMap()).length) await this.store.setIndex(cards);
    return cards;
  }

  async archiveCard(card: GiftCard): Promise<void> {
    await this.saveGiftCard({ ...card, archived: true });
  }

  async unarchiveCard(card: GiftCard): Promise<void> {
    await this.saveGiftCard({ ...card, archived: false });
  }

  async archiveAllCards(cardName: string): Promise<void> {
    const cards = await this.getPurchasedCards(cardName);
    await this.store.archiveAll(cardName);
    for (const card of cards) {
      if (!card.archived) this.cardUpdatesSubject.next({ ...card, archived: true });
    }
  }

  /** Hides the discount on the home screen for good. */
  hideDiscountItem(): Promise<void> {
    return this.persistence.setHideGiftCardDiscountItem(true);
  }
}

/** Those of known brands, the newest first. */
function getCardsFromInvoiceMap(cards: GiftCardMap, configs: CardConfigMap): GiftCard[] {
  return Object.values(cards)
    .filter((card) => card?.invoiceId && configs[card.name])
    .map((card) => {
      const { name, displayName } = configs[card.name];
      const currency = card.currency || (LEGACY_CURRENCIES.get(name) ?? 'USD');
      return { ...card, name, displayName, currency };
    })
    .sort(sortByDescendingDate);
}

function sortByDescendingDate(a: GiftCard, b: GiftCard): number {
  return b.date - a.date;
}

/** Whether the card may come yet: the service says so, or nothing that makes sense. */
function mustWait(error: unknown): boolean {
  const isRefusal = error instanceof HttpError && error.status >= 400 && error.status < 500;
  if (!isRefusal) return true;
  const { message } = Object(error.error) as { message?: unknown };
  return (
    message === 'Card creation delayed' ||
    message === 'Invoice is unpaid or payment has not confirmed' ||
    String(message).includes('Please wait')
  );
}

async function loadImage(address: string): Promise<void> {
  const image = new Image();
  image.src = address;
  await image.decode();
}
