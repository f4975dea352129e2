/*
 * Reads the purchased brands once, when the page opens, and reduces them to one list for each
 * display name. The switch for the home screen starts from the stored choice and is written back
 * on each change. A chosen brand is handed on by its card name to the page that shows its cards.
 */
import { Component, OnInit, inject, signal } from '@angular/core';
import { IonItem, IonList, IonListHeader, IonToggle } from '@ionic/angular';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import type { GiftCard } from '../../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import { HomeIntegrationsProvider } from '../../../../providers/home-integrations/home-integrations.provider';
import { WideHeaderPage } from '../../../templates/wide-header-page/wide-header-page';
import { CardListItemComponent } from '../purchased-cards/card-list-item/card-list-item';

/** Whether the home screen offers gift cards, and the brands of which some were bought. */
@Component({
  selector: 'gift-cards-settings-page',
  imports: [
    CardListItemComponent,
    IonItem,
    IonList,
    IonListHeader,
    IonToggle,
    TranslatePipe,
    WideHeaderPage,
  ],
  templateUrl: './gift-cards-settings.page.html',
})
export class GiftCardsSettingsPage implements OnInit {
  private readonly giftCards = inject(GiftCardProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly stack = inject(PageStack);

  /**
   * Read as the page is created, so integrations has to be declared above this field.
   */
  readonly showAtHome = signal(this.integrations.shouldShowInHome('giftcards'));
  /** One list for each name that people know: some brands sell in several countries. */
  readonly purchasedBrands = signal<readonly GiftCard[][]>([]);

  ngOnInit(): void {
    void this.readPurchasedBrands();
  }

  private async readPurchasedBrands(): Promise<void> {
    const brands = await this.giftCards.getPurchasedBrands();
    // Takes the name from the first card of each list, so no list may be empty.
    const names = brands.map(([{ displayName }]) => displayName);
    // Keeps a list only where its name occurs first: of the names A, B, A the lists at 0 and 1
    // stay. The cards of the third are left out, not merged into the first.
    this.purchasedBrands.set(brands.filter((_, index) => names.indexOf(names[index]) === index));
  }

  /**
   * Stores what the signal holds at this moment, so showAtHome has to be changed before the call.
   */
  protected integrationChange(): void {
    this.integrations.showInHome('giftcards', this.showAtHome());
  }

  protected goToCardSettings(cardName: string): void {
    void this.stack.push('GiftCardSettingsPage', { cardName });
  }
}
