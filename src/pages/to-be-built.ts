import { Component, input } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';

/**
 * Placeholders for pages that others open already. Whoever builds one takes it out of here and gives
 * it a file of its own.
 */
const frame = {
  imports: [IonBackButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ title }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="state"><p>This page is still being built.</p></div>
    </ion-content>
  `,
};

@Component({
  selector: 'page-confirm-card-purchase',
  imports: frame.imports,
  template: frame.template,
})
export class ConfirmCardPurchasePage {
  readonly cardName = input.required<string>();
  readonly amount = input.required<number>();
  readonly currency = input.required<string>();
  protected readonly title = 'Confirm Purchase';
}
