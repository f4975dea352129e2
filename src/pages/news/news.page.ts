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
    <ion-content />
  `,
})
export class TabNews {}
