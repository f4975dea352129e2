/*
 * Shows finishText and closes its overlay without a result on OK; the home page opens it with
 * 'Payment Sent' and backdropDismiss off.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton, IonContent } from '@ionic/angular';
import { Overlay } from 'src/providers/overlay/overlay';

@Component({
  selector: 'page-finish',
  imports: [IonButton, IonContent],
  template: `
    <ion-content>
      <h1>{{ finishText() }}</h1>
      <ion-button (click)="overlay.dismiss()">OK</ion-button>
    </ion-content>
  `,
})
export class FinishModalPage {
  readonly finishText = input.required<string>();
  protected readonly overlay = inject(Overlay);
}
