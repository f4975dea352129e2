import { Injectable } from '@angular/core';
import { type Observable, Subject, throwError } from 'rxjs';
import { InvoiceProvider } from '../invoice/invoice.provider';
import type { CardConfig, CardOrder, CardPurchase, GiftCard } from './gift-card';

interface SaveOptions {
  remove?: boolean;
}

/** The gift cards that the payment service sells, and those that were bought. It is being built. */
@Injectable({ providedIn: 'root' })
export class GiftCardProvider extends InvoiceProvider {
  /** Shown while the picture of a brand loads, and if it can't be loaded. */
  readonly fallbackIcon =
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAAyCAQAAAA38nkBAAAADklEQVR42mP4/4Vh8CEAkN9hd1k1EYgAAAAASUVORK5CYII=';

  private readonly cardUpdatesSubject = new Subject<GiftCard>();
  /** Cards whose state has changed, once that is stored. */
  readonly cardUpdates$ = this.cardUpdatesSubject.asObservable();

  // The catalogue

  /** What is sold now, by display name. Fails if the catalogue can't be fetched. */
  getAvailableCards(): Promise<CardConfig[]> {
    return Promise.resolve([]);
  }

  /** What is sold now or was once sold, by display name. Never fails. */
  getSupportedCards(): Promise<CardConfig[]> {
    return Promise.resolve([]);
  }

  /** By `name`. */
  async getSupportedCardMap(): Promise<Record<string, CardConfig>> {
    return Object.fromEntries((await this.getSupportedCards()).map((card) => [card.name, card]));
  }

  /** By `name`, as it was when it was first needed. */
  getCardConfigMap(): Promise<Record<string, CardConfig>> {
    return this.getSupportedCardMap();
  }

  /** Nothing for a brand that was never sold. */
  async getCardConfig(cardName: string): Promise<CardConfig | undefined> {
    return (await this.getCardConfigMap())[cardName];
  }

  /** Loads the pictures of the brands, one brand after the other. */
  preloadImages(): Promise<void> {
    return Promise.resolve();
  }

  /** Offers the cards on the home screen and in the settings. */
  register(): void {
    throw new Error('Not yet built');
  }

  // Analytics

  logEvent(_eventName: string, _eventParams: Record<string, unknown>): void {
    throw new Error('Not yet built');
  }

  /** Only for a brand with a discount that is shown. */
  getDiscountEventParams(_cardConfig: CardConfig, _context?: string): Record<string, unknown> {
    throw new Error('Not yet built');
  }

  // Purchases

  /** Orders a card, which is to be paid next. Fails with an `HttpError`. */
  createQuenroInvoice(_purchase: CardPurchase): Promise<CardOrder> {
    return Promise.reject(new Error('Not yet built'));
  }

  /** Asks for the code of a card that was paid. Gives "PENDING" if it must be waited for. */
  createGiftCard(_card: GiftCard): Promise<GiftCard> {
    return Promise.reject(new Error('Not yet built'));
  }

  /**
   * Asks again for the codes of the cards that lack them, each time that somebody subscribes. Gives
   * each card once its news are stored. Fails if an invoice can't be read.
   * @param force asks for all the cards.
   */
  updatePendingGiftCards(_cards: GiftCard[], _force = false): Observable<GiftCard> {
    return throwError(() => new Error('Not yet built'));
  }

  checkIfCardNeedsUpdate(_card: GiftCard): boolean {
    throw new Error('Not yet built');
  }

  // What was bought

  /** Stores a card, and tells those who listen if its state has changed. */
  saveGiftCard(_card: GiftCard, _options?: SaveOptions): Promise<void> {
    return Promise.reject(new Error('Not yet built'));
  }

  /** Stores a card without a word. */
  saveCard(_card: GiftCard, _options?: SaveOptions): Promise<void> {
    return Promise.reject(new Error('Not yet built'));
  }

  /** Those of one brand, the newest first, with archived ones. */
  getPurchasedCards(_cardName: string): Promise<GiftCard[]> {
    return Promise.resolve([]);
  }

  /** Those of all brands of that display name, the newest first, with archived ones. */
  getAllCardsOfBrand(_displayName: string): Promise<GiftCard[]> {
    return Promise.resolve([]);
  }

  /** A list for each brand of which a card was bought. */
  getPurchasedBrands(): Promise<GiftCard[][]> {
    return Promise.resolve([]);
  }

  /** Those of all brands, the newest first, without archived ones. */
  getActiveCards(): Promise<GiftCard[]> {
    return Promise.resolve([]);
  }

  archiveCard(_card: GiftCard): Promise<void> {
    return Promise.reject(new Error('Not yet built'));
  }

  unarchiveCard(_card: GiftCard): Promise<void> {
    return Promise.reject(new Error('Not yet built'));
  }

  archiveAllCards(_cardName: string): Promise<void> {
    return Promise.reject(new Error('Not yet built'));
  }

  /** Hides the discount on the home screen for good. */
  hideDiscountItem(): Promise<void> {
    return this.persistence.setHideGiftCardDiscountItem(true);
  }
}
