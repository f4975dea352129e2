/*
 * Draws a page with two fields for keys and a button to scan one; both fields carry the
 * `nothing-learns` directive, and the class hands the template nothing but the icon.
 */
import { Component } from '@angular/core';
import { IonButton, IonIcon, IonInput } from '@ionic/angular';
import { qrCodeOutline } from 'ionicons/icons';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import { PAGE_FRAME } from '../../page-frame';

/** Will take the keys of an exchange. Nothing is done with them yet, and no control leads here. */
@Component({
  selector: 'page-api',
  imports: [IonButton, IonIcon, IonInput, NothingLearns, PAGE_FRAME],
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
        <ion-input
          nothing-learns
          label="API Key"
          label-placement="stacked"
          placeholder="Paste API Key"
        />
        <ion-input
          nothing-learns
          label="Secret Key"
          label-placement="stacked"
          placeholder="Paste secret key"
        />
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
  /**
   * A member, since a template can't reach the imports of its module. `ion-icon` takes the drawing
   * itself through `icon`, so it need not be registered under a name first.
   */
  protected readonly icon = qrCodeOutline;
}
