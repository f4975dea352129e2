/*
 * Loads a brand by its card name, then its cards, and splits them into current and archived ones.
 * Later changes arrive through cardUpdates$ and replace single cards, from which both lists
 * follow. The protected methods onLoad, readCards and removePageFromHistory are steps that a
 * subclass can replace while the order of loading stays here. Buying and archiving rely on the
 * configuration, so they must wait until it has been read.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton, IonButtons, IonIcon, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import { add } from 'ionicons/icons';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import type { CardConfig, GiftCard } from '../../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import { Logger } from '../../../../providers/logger/logger';
import { SaveFailureProvider } from '../../../../providers/save-failure/save-failure.provider';
import { WideHeaderBarButton } from '../../../templates/wide-header-page/wide-header-bar-button';
import { WideHeaderPage } from '../../../templates/wide-header-page/wide-header-page';
import { CardListItemComponent } from './card-list-item/card-list-item';

/** The cards of one brand that can still be used. */
@Component({
  selector: 'purchased-cards-page',
  imports: [
    CardListItemComponent,
    IonButton,
    IonButtons,
    IonIcon,
    IonLabel,
    IonList,
    IonListHeader,
    TranslatePipe,
    WideHeaderBarButton,
    WideHeaderPage,
  ],
  templateUrl: './purchased-cards.page.html',
})
export class PurchasedCardsPage implements OnInit {
  readonly cardName = input.required<string>();

  protected readonly icons = { add };
  protected readonly giftCards = inject(GiftCardProvider);
  protected readonly logger = inject(Logger);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);

  readonly cardConfig = signal<CardConfig | undefined>(undefined);
  readonly allGiftCards = signal<readonly GiftCard[]>([]);
  readonly currentGiftCards = computed(() => this.allGiftCards().filter((card) => !card.archived));
  readonly archivedGiftCards = computed(() => this.allGiftCards().filter((card) => card.archived));

  constructor() {
    // Subscribed in the constructor, because takeUntilDestroyed without an argument works only in
    // an injection context. It is also in place before the cards are asked about.
    this.giftCards.cardUpdates$
      .pipe(takeUntilDestroyed())
      .subscribe((card) => this.updateCard(card));
  }

  ngOnInit(): void {
    void this.open();
  }

  /**
   * onLoad runs first and is not awaited. An unknown brand leaves the configuration undefined and
   * the list empty, and no cards are read.
   */
  private async open(): Promise<void> {
    this.onLoad();
    const cardConfig = await this.giftCards.getCardConfig(this.cardName());
    this.cardConfig.set(cardConfig);
    if (cardConfig) await this.getCards(cardConfig);
  }

  protected onLoad(): void {
    this.logger.info('Loaded: PurchasedCardsPage');
  }

  /**
   * Decides which cards the page holds. The result may contain archived cards, since the lists are
   * split afterwards.
   */
  protected readCards({ name }: CardConfig): Promise<GiftCard[]> {
    return this.giftCards.getPurchasedCards(name);
  }

  protected addCard(): void {
    void this.stack.push('BuyCardPage', { cardConfig: this.cardConfig()! });
  }

  protected archive(): void {
    const { displayName: brand, name } = this.cardConfig()!;
    const sheet = this.sheets.createInfoSheet('archive-all-gift-cards', { brand });
    sheet.onDidDismiss((isConfirmed) => {
      if (!isConfirmed) return;
      // The page closes first, and the cards are archived once it has gone. A failure of either
      // step ends up in the same handler.
      const archiving = this.stack.pop().then(() => this.giftCards.archiveAllCards(name));
      archiving.catch(this.saveFailure.tell);
    });
    void sheet.present();
  }

  protected async goToCardDetails(card: GiftCard): Promise<void> {
    await this.stack.push('CardDetailsPage', { card });
    // Looked at after the details were opened, so this page lies beneath them when it is removed.
    // Archived cards don't count: one current and three archived cards still remove it.
    if (this.currentGiftCards().length === 1) this.removePageFromHistory();
  }

  /** A list of one card is of no use on the way back. */
  protected removePageFromHistory(): void {
    void this.stack.removeBeneath('PurchasedCardsPage');
  }

  private async getCards(cardConfig: CardConfig): Promise<void> {
    try {
      this.allGiftCards.set(await this.readCards(cardConfig));
    } catch (error) {
      // A failed read keeps the list as it was and asks for no updates, as there are no fresh
      // cards to ask about.
      this.logger.error('Could not read the gift cards:', error);
      return;
    }
    // What changes comes as an update of its own.
    this.giftCards.updatePendingGiftCards(this.currentGiftCards()).subscribe({
      error: (error) => this.logger.warn('Could not ask about the gift cards:', error),
    });
  }

  private updateCard(changed: GiftCard): void {
    // Puts the changed card in the place of the one with the same invoice, so the order stays. A
    // card that isn't in the list is ignored, and an update before the first read changes nothing.
    // The new array makes both computed lists follow.
    this.allGiftCards.update((cards) =>
      cards.map((card) => (card.invoiceId === changed.invoiceId ? changed : card)),
    );
  }
}
