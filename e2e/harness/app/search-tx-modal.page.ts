/*
 * Closes its overlay with 'txid' as the result. It does not know whether it lies in a modal or a
 * popover; the home page opens it as either.
 */
import { Component, inject } from '@angular/core';
import { IonButton, IonContent } from '@ionic/angular';
import { Overlay } from 'src/providers/overlay/overlay';

@Component({
  selector: 'page-search-tx-modal',
  imports: [IonButton, IonContent],
  template: `
    <ion-content>
      <ion-button (click)="overlay.dismiss('txid')">First result</ion-button>
    </ion-content>
  `,
})
export class SearchTxModalPage {
  readonly overlay = inject<Overlay<string>>(Overlay);
}
