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
    <ion-content>
      <div class="state">
        <img src="assets/img/tabs/trade.svg" alt="" />
        <h2>The market at a glance</h2>
        <p>The top coins will appear here, with their prices, their trends and your favourites.</p>
      </div>
    </ion-content>
  `,
})
export class TopcoinsPage {}
