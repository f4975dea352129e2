/*
 * Builds on the purchased cards page, which reads the brand, lists its cards and replaces each
 * card that changes, and swaps three of its steps. The base class calls onLoad and readCards while
 * it opens, and removePageFromHistory after a card's details were opened. The address for receipts
 * is state of this page alone: it is read on load and changed through a prompt.
 */
import { Component, inject, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader, IonNote } from '@ionic/angular';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import type { CardConfig, GiftCard } from '../../../../providers/gift-card/gift-card';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { WideHeaderPage } from '../../../templates/wide-header-page/wide-header-page';
import { CardListItemComponent } from '../purchased-cards/card-list-item/card-list-item';
import { PurchasedCardsPage } from '../purchased-cards/purchased-cards.page';

/** All cards that were bought of a brand, and where its receipts go. */
@Component({
  selector: 'gift-card-settings-page',
  imports: [
    CardListItemComponent,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    TranslatePipe,
    WideHeaderPage,
  ],
  templateUrl: './gift-card-settings.page.html',
})
export class GiftCardSettingsPage extends PurchasedCardsPage {
  readonly email = signal<string | undefined>(undefined);

  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * Takes the place of the base step without calling it. The address is not awaited, so the cards
   * don't have to wait for it.
   */
  protected override onLoad(): void {
    void this.giftCards.invoices.getUserEmail().then((email) => this.email.set(email));
  }

  /** Of all countries in which the brand sells. */
  protected override readCards({ displayName }: CardConfig): Promise<GiftCard[]> {
    return this.giftCards.getAllCardsOfBrand(displayName);
  }

  /** This page has more to show than one card. */
  protected override removePageFromHistory(): void {}

  protected async setEmail(): Promise<void> {
    const email = await this.popup.showPrompt(
      this.translate.instant('Enter email address'),
      this.translate.instant(
        'Where would you like to receive your Amazon gift card purchase receipts?',
      ),
      { type: 'email', defaultText: this.email() ?? '' },
    );
    // Null and an unchanged address end here. An emptied field goes on if there was an address
    // before: '' differs from it, skips the check of validity and is stored.
    if (email === null || email === (this.email() ?? '')) return;
    if (email && !this.giftCards.invoices.emailIsValid(email)) {
      const [title, button] = ['Invalid Email', 'Try again'].map((text) =>
        this.translate.instant(text),
      );
      await this.popup.showAlert(title, undefined, button);
      // Starts over with a new prompt. As the signal is set further down, the prompt offers the
      // earlier address again and not the refused text.
      return this.setEmail();
    }
    this.email.set(email);
    this.giftCards.invoices.storeEmail(email);
  }
}
