/*
 * Lists the active cards by brand, and offers a discount and the catalog beside them. Cards and
 * catalog are read independently at the start, so one can fail without the other. After that
 * cardUpdates$ drives the list: an archived card may remove brands in view, and other changes read
 * the cards again. Viewing, buying and archiving start from here but change no list themselves.
 * The flag disableArchiveAnimation has to be set before the list changes, as it tells whether
 * leaving lines move.
 */
import { Component, DestroyRef, OnInit, inject, input, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import {
  IonButton,
  IonIcon,
  IonItem,
  IonItemOption,
  IonItemOptions,
  IonItemSliding,
  IonLabel,
  IonList,
} from '@ionic/angular';
import { closeOutline } from 'ionicons/icons';
import { debounceTime } from 'rxjs';
import { ActionCardComponent } from '../../../../components/action-card/action-card.component';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import type { ScrollArea } from '../../../../directives/scroll-area/scroll-area';
import { ScrolledIntoView } from '../../../../directives/scrolled-into-view/scrolled-into-view';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import {
  type CardConfig,
  type GiftCard,
  hasVisibleDiscount,
} from '../../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import { Logger } from '../../../../providers/logger/logger';
import { PersistenceProvider } from '../../../../providers/persistence/persistence.provider';
import { SaveFailureProvider } from '../../../../providers/save-failure/save-failure.provider';
import { BrandIcon } from '../brand-icon';
import { getPrimaryCatalogCurrency, groupCardsByBrand } from './brands';
import { type GiftCardAction, GiftCardItem } from './gift-card-item/gift-card-item';

/**
 * In milliseconds, counted from when the catalog and the stored choice about the discount were
 * read, so that the images don't compete with the first reads.
 */
const PRELOAD_DELAY = 3000;

/** The gift cards on the home screen: those that can still be used, and the way to more. */
@Component({
  selector: 'gift-cards',
  imports: [
    ActionCardComponent,
    BrandIcon,
    GiftCardItem,
    IonButton,
    IonIcon,
    IonItem,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    IonLabel,
    IonList,
    ScrolledIntoView,
    TranslatePipe,
  ],
  templateUrl: './home-gift-cards.html',
})
export class HomeGiftCards implements OnInit {
  readonly scrollArea = input<ScrollArea>();

  protected readonly icons = { closeOutline };
  private readonly giftCards = inject(GiftCardProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly destroyRef = inject(DestroyRef);

  /** One list of cards for each brand. Undefined until they are known. */
  readonly activeBrands = signal<readonly GiftCard[][] | undefined>(undefined);
  readonly discountedCard = signal<CardConfig | undefined>(undefined);
  readonly hideDiscount = signal(false);
  readonly primaryCatalogCurrency = signal<'eur' | 'gbp' | 'usd'>('usd');
  /** Lines that go because the list is read again don't move. */
  readonly disableArchiveAnimation = signal(true);

  constructor() {
    // Updates less than 300 ms apart count as one, so archiving a whole brand at once need not
    // read the list for every card. Only the last update decides which way is taken;
    // hideArchivedBrands therefore falls back to a full read if no brand has gone.
    this.giftCards.cardUpdates$
      .pipe(debounceTime(300), takeUntilDestroyed())
      .subscribe(
        ({ archived }) => void (archived ? this.hideArchivedBrands() : this.loadGiftCards()),
      );
  }

  ngOnInit(): void {
    void this.loadGiftCards();
    void this.readCatalog();
  }

  /**
   * Fills in the catalog's currency and the first card with a visible discount. If the catalog
   * can't be read, the defaults stay: US dollars and no discount, and no images are loaded ahead.
   */
  private async readCatalog(): Promise<void> {
    try {
      const availableCards = await this.giftCards.getAvailableCards();
      this.primaryCatalogCurrency.set(getPrimaryCatalogCurrency(availableCards));
      this.discountedCard.set(availableCards.find(hasVisibleDiscount));
    } catch {
      return; // Nothing can be bought now.
    }
    this.hideDiscount.set(!!(await this.persistence.getHideGiftCardDiscountItem()));
    const timer = setTimeout(() => void this.giftCards.preloadImages(), PRELOAD_DELAY);
    // The component may have gone while the reads above were awaited. A callback can't be
    // registered on a destroyed view, so the timer is then cleared directly.
    if (this.destroyRef.destroyed) clearTimeout(timer);
    else this.destroyRef.onDestroy(() => clearTimeout(timer));
  }

  protected buyGiftCards(): void {
    void this.stack.push('CardCatalogPage');
  }

  protected async buyCard(cardName: string, discountContext: string): Promise<void> {
    const cardConfig = await this.giftCards.getCardConfig(cardName);
    // Without a configuration there is nothing to hand to the page, so the tap has no effect.
    if (!cardConfig) return;
    await this.stack.push('BuyCardPage', { cardConfig });
    // Logged after the page was opened, and only for the discounted card. The check also makes
    // sure that logDiscountEvent finds a card.
    if (cardName === this.discountedCard()?.name) {
      this.logDiscountEvent('clickedGiftCardDiscount', discountContext);
    }
  }

  protected onPromoScrollIntoView(context: string): void {
    this.logDiscountEvent('presentedWithGiftCardDiscount', context);
  }

  protected onGiftCardAction(event: GiftCardAction, purchasedCards: readonly GiftCard[]): void {
    if (event.action === 'view') this.viewGiftCards(event.cardName, purchasedCards);
    else void this.showArchiveSheet(event);
  }

  protected showHideDiscountItemSheet(line: IonItemSliding): void {
    void line.close();
    const sheet = this.sheets.createInfoSheet('hide-gift-card-discount-item');
    sheet.onDidDismiss((isConfirmed) => {
      if (!isConfirmed) return;
      // Has to come before the item is hidden, so that it leaves with a movement.
      this.disableArchiveAnimation.set(false);
      this.hideDiscount.set(true);
      // The item is gone from view before the choice is stored. If storing fails, the user is
      // told, but the item stays hidden here.
      this.giftCards.hideDiscountItem().catch(this.saveFailure.tell);
    });
    void sheet.present();
  }

  private viewGiftCards(cardName: string, cards: readonly GiftCard[]): void {
    // One usable card opens directly. Two or more, or none, lead to the list of the brand.
    const [card, ...others] = cards.filter(({ archived }) => !archived);
    if (card && !others.length) void this.stack.push('CardDetailsPage', { card });
    else void this.stack.push('PurchasedCardsPage', { cardName });
  }

  private async showArchiveSheet({ cardName }: GiftCardAction): Promise<void> {
    // Needs a loaded list that holds the brand. The first card's name stands for its whole list,
    // since the cards were grouped by that name.
    const cards = this.activeBrands()!.find(([{ name }]) => name === cardName)!;
    const isOne = cards.filter(({ archived }) => !archived).length === 1;
    // Falls back to the internal name if the brand's configuration is not found.
    const brand = (await this.giftCards.getCardConfig(cardName))?.displayName ?? cardName;
    const sheet = isOne
      ? this.sheets.createInfoSheet('archive-gift-card')
      : this.sheets.createInfoSheet('archive-all-gift-cards', { brand });
    // The lines are left alone here; they change when cardUpdates$ tells of archived cards.
    sheet.onDidDismiss((isConfirmed) => {
      if (isConfirmed) this.giftCards.archiveAllCards(cardName).catch(this.saveFailure.tell);
    });
    void sheet.present();
  }

  private async loadGiftCards(): Promise<void> {
    // Set before the read, so that lines which the new list lacks vanish without a movement.
    this.disableArchiveAnimation.set(true);
    try {
      const cards = await this.giftCards.getActiveCards();
      this.activeBrands.set(groupCardsByBrand(cards));
      // What changes comes as an update of its own.
      this.giftCards.updatePendingGiftCards(cards).subscribe({
        error: (error) => this.logger.warn('Could not ask about the gift cards:', error),
      });
    } catch (error) {
      this.logger.error('Could not read the gift cards:', error);
    }
  }

  /** Brands whose last card was put away leave before one's eyes. */
  private async hideArchivedBrands(): Promise<void> {
    this.disableArchiveAnimation.set(false);
    const active = await this.giftCards.getActiveCards();
    const shown = this.activeBrands() ?? [];
    // A brand stays while at least one active card bears its name. With brands A, B and C shown
    // and active cards of A and C, only B goes.
    const kept = shown.filter(([{ name }]) => active.some((card) => card.name === name));
    // If no brand has gone, the cards within one may have changed, so everything is read again.
    // The same happens when no list was loaded yet, as both counts are 0. Otherwise the remaining
    // lists are kept as they were, and only the missing brands move out.
    if (kept.length === shown.length) await this.loadGiftCards();
    else this.activeBrands.set(kept);
  }

  /**
   * Asserts a discounted card, so callers may use it only once discountedCard is set.
   */
  private logDiscountEvent(name: string, context: string): void {
    const params = this.giftCards.getDiscountEventParams(this.discountedCard()!, context);
    this.giftCards.logEvent(name, params);
  }
}
