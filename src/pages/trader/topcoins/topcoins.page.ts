import { Component } from '@angular/core';
import { IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';

/** The market of the top coins. A placeholder until that is built. */
@Component({
  selector: 'page-topcoins',
  imports: [IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar><ion-title>Trade</ion-title></ion-toolbar>
    </ion-header>
    <ion-content />
  `,
})
export class TopcoinsPage {}
