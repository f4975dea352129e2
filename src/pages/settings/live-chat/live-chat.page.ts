import { Component } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';

/** The support chat. A placeholder until that is built. */
@Component({
  selector: 'page-live-chat',
  imports: [IonBackButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Chat</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="state">
        <img src="assets/img/tabs/chat.svg" alt="" />
        <h2>Someone to ask</h2>
        <p>Here you will reach the people who help with Fernwick.</p>
      </div>
    </ion-content>
  `,
})
export class LiveChatPage {}
