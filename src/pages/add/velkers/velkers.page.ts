import { Component, inject, input } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { Overlay } from '../../../providers/overlay/overlay';

/** Where a shared wallet waits for its other members. A placeholder until that is built. */
@Component({
  selector: 'page-velkers',
  imports: [IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-button (click)="overlay.dismiss()">Close</ion-button>
        </ion-buttons>
        <ion-title>{{ walletId() }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content />
  `,
})
export class VelkersPage {
  readonly walletId = input.required<string>();
  protected readonly overlay = inject(Overlay);
}
