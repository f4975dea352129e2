/*
 * Asks for the brands whenever the page is entered, sorts them, and derives the search results,
 * the featured brands and the others from that one signal. Filtering keeps the order, so the
 * derived lists need no sorting of their own. If loading fails, a sheet says so, and closing it
 * leaves the page.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, signal } from '@angular/core';
import {
  IonBadge,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSkeletonText,
} from '@ionic/angular';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { SearchBarComponent } from '../../../../components/search-bar/search-bar.component';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { type CardConfig, hasVisibleDiscount } from '../../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import { WideHeaderPage } from '../../../templates/wide-header-page/wide-header-page';
import { CardListItemComponent } from '../purchased-cards/card-list-item/card-list-item';
import { isCardInSearchResults, sortByFeaturedAndAlphabetically } from './catalog';

/** All brands of which gift cards are sold. */
@Component({
  selector: 'card-catalog-page',
  imports: [
    CardListItemComponent,
    IonBadge,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSkeletonText,
    NgTemplateOutlet,
    SearchBarComponent,
    TranslatePipe,
    WideHeaderPage,
  ],
  templateUrl: './card-catalog.page.html',
})
export class CardCatalogPage {
  private readonly giftCards = inject(GiftCardProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);

  readonly searchQuery = signal('');
  /** Undefined until they are known. */
  readonly allCards = signal<readonly CardConfig[] | undefined>(undefined);
  /**
   * Empty while the brands are unknown, and also while the search is empty, because
   * isCardInSearchResults rejects that.
   */
  readonly visibleCards = computed(() =>
    (this.allCards() ?? []).filter((card) => isCardInSearchResults(card, this.searchQuery())),
  );
  /**
   * This and otherCards may be read only once allCards is set; before that, the call on undefined
   * would throw.
   */
  protected readonly featuredCards = computed(() => this.allCards()!.filter((c) => c.featured));
  protected readonly otherCards = computed(() => this.allCards()!.filter((c) => !c.featured));
  /**
   * The template reaches only members of the class, so the imported function is made one.
   */
  protected readonly hasPercentageDiscount = hasVisibleDiscount;
  private isShown = false;

  async ionViewWillEnter(): Promise<void> {
    this.isShown = true;
    try {
      const cards = await this.giftCards.getAvailableCards();
      // toSorted returns a new array, so the one the provider handed out keeps its order.
      this.allCards.set(cards.toSorted(sortByFeaturedAndAlphabetically));
    } catch {
      // After the user has left, the sheet would appear over another page, and closing it would
      // pop that one.
      if (this.isShown) this.showError();
    }
  }

  ionViewWillLeave(): void {
    this.isShown = false;
  }

  protected onSearch({ target }: Event): void {
    this.searchQuery.set((target as HTMLInputElement).value);
  }

  protected async buyCard(cardConfig: CardConfig): Promise<void> {
    // The click is logged only after the push has succeeded; if it rejects, nothing is logged.
    await this.stack.push('BuyCardPage', { cardConfig });
    if (hasVisibleDiscount(cardConfig)) this.logDiscountClick(cardConfig);
  }

  private logDiscountClick(cardConfig: CardConfig): void {
    const params = this.giftCards.getDiscountEventParams(cardConfig, 'Gift Card List');
    this.giftCards.logEvent('clickedGiftCardDiscount', params);
  }

  private showError(): void {
    const sheet = this.sheets.createInfoSheet('gift-cards-unavailable');
    sheet.onDidDismiss(() => void this.stack.pop());
    void sheet.present();
  }
}
