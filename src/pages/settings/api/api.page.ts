import { Component } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonInput,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { qrCodeOutline } from 'ionicons/icons';

/** Will take the keys of an exchange. Nothing is done with them yet, and no control leads here. */
@Component({
  selector: 'page-api',
  imports: [
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonInput,
    IonTitle,
    IonToolbar,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Exchange</ion-title>
      </ion-toolbar>
      <ion-toolbar><ion-title>API</ion-title></ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="block fields">
        <ion-input label="API Key" label-placement="stacked" placeholder="Paste API Key" />
        <ion-input label="Secret Key" label-placement="stacked" placeholder="Pate secret key" />
      </div>
      <div class="actions">
        <ion-button fill="outline">
          <ion-icon slot="start" [icon]="icon" aria-hidden="true" />
          <span>Scan<br />API Key</span>
        </ion-button>
      </div>
    </ion-content>
  `,
})
export class ApiPage {
  protected readonly icon = qrCodeOutline;
}
