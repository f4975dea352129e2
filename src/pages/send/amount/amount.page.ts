import { Component, input } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';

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
  readonly id = input<string>();
  readonly recipientType = input<string>();
  readonly name = input<string>();
  readonly coin = input<string>();
  readonly network = input<string>();
  readonly nextPage = input<string>();
}
