import { Component } from '@angular/core';
import { IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';

/** The posts of the news site. A placeholder until that is built. */
@Component({
  selector: 'page-news',
  imports: [IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar><ion-title>News</ion-title></ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="state">
        <img src="assets/img/tabs/news.svg" alt="" />
        <h2>News from Norvane</h2>
        <p>The posts of the Norvane project will appear here, the newest first.</p>
      </div>
    </ion-content>
  `,
})
export class TabNews {}
