import { Component, inject, input } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { Overlay } from '../../../providers/overlay/overlay';
import type { NextPage, RecipientType, TypedPayment } from '../payment';

/** The amount keypad. A placeholder until that is built. */
@Component({
  selector: 'page-amount',
  imports: [IonBackButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Amount</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="state"><p>This page is still being built.</p></div>
    </ion-content>
  `,
})
export class AmountPage {
  readonly toAddress = input<string>();
  /** One coin, or several with commas between. */
  readonly coin = input<string>();
  /** The money that is typed at first. */
  readonly currency = input<string>();
  /** Amounts are typed in `currency`, or in the only coin. */
  readonly fixedUnit = input<boolean>();
  readonly onlyIntegers = input<boolean>();
  /** The page that follows, if not the one that confirms a payment. */
  readonly nextPage = input<NextPage>();
  readonly id = input<string>();
  readonly toWalletId = input<string>();
  readonly cardName = input<string>();
  readonly recipientType = input<RecipientType>();
  readonly name = input<string>();
  readonly email = input<string>();
  readonly color = input<string>();
  readonly description = input<string>();
  readonly network = input<string>();
  readonly showBalance = input<boolean>();
  /** It stands in a modal of its own, which closes with the payment. */
  readonly useAsModal = input<boolean>();

  readonly overlay = inject<Overlay<TypedPayment>>(Overlay, { optional: true });
}
