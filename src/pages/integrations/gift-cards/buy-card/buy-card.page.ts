/*
 * Leads to the purchase along two paths, chosen by whether the brand has supportedAmounts. With
 * them, the amount last told by the picker goes to the confirmation page, by way of a sheet if
 * there is an activation fee. Without them, AmountPage asks for the amount and is given that same
 * confirmation page as its next one.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton, IonFooter } from '@ionic/angular';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import {
  type CardConfig,
  getActivationFee,
  hasVisibleDiscount,
} from '../../../../providers/gift-card/gift-card';
import { PAGE_FRAME } from '../../../page-frame';
import { AmountPickerComponent } from './amount-picker/amount-picker';
import { CardDescriptionComponent } from './card-description/card-description';

/** A brand of gift cards, and the way to buy one. */
@Component({
  selector: 'buy-card-page',
  imports: [
    AmountPickerComponent,
    CardDescriptionComponent,
    IonButton,
    IonFooter,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './buy-card.page.html',
})
export class BuyCardPage {
  readonly cardConfig = input.required<CardConfig>();

  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);

  readonly hasPercentageDiscount = computed(() => hasVisibleDiscount(this.cardConfig()));
  /** Only of a brand with fixed amounts. */
  private amount?: number;
  /**
   * Lasts as long as the page object, so coming back from a later page doesn't show the notice
   * again.
   */
  private printAlertShown = false;

  ionViewWillEnter(): void {
    const { displayName, printRequired } = this.cardConfig();
    if (!printRequired || this.printAlertShown) return;
    this.printAlertShown = true;
    void this.sheets.createInfoSheet('print-required', { displayName }).present();
  }

  protected onAmountChange(amount: number): void {
    this.amount = amount;
  }

  protected onAmountClick(): void {
    // Fixed amounts are changed with the picker's buttons, so a click on the amount itself does
    // nothing for them.
    if (!this.cardConfig().supportedAmounts) this.enterAmount();
  }

  protected next(): void {
    if (this.cardConfig().supportedAmounts) this.checkForActivationFee();
    else this.enterAmount();
  }

  private checkForActivationFee(): void {
    // Relies on the picker having told its first choice when it started, before the user touches
    // anything.
    const fee = getActivationFee(this.amount!, this.cardConfig());
    if (fee > 0) this.showActivationFeeSheet(fee);
    else this.continue();
  }

  private showActivationFeeSheet(fee: number): void {
    const { currency, displayName } = this.cardConfig();
    const params = { currency, displayName, fee };
    const sheet = this.sheets.createInfoSheet('activation-fee-included', params);
    // Without consent nothing is pushed, and the user stays on this page.
    sheet.onDidDismiss((isAccepted) => {
      if (isAccepted) this.continue();
    });
    void sheet.present();
  }

  private continue(): void {
    const { currency, name: cardName } = this.cardConfig();
    void this.stack.push('ConfirmCardPurchasePage', { amount: this.amount!, currency, cardName });
  }

  private enterAmount(): void {
    const { currency, name: cardName } = this.cardConfig();
    // No amount is passed, as it is still to be entered. The yen is used without decimals, hence
    // whole numbers only.
    void this.stack.push('AmountPage', {
      nextPage: 'ConfirmCardPurchasePage',
      cardName,
      currency,
      fixedUnit: true,
      onlyIntegers: currency === 'JPY',
    });
  }
}
