import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular';

/** Where a wallet waits for its members. */
@Component({
  selector: 'page-velkers',
  imports: [IonContent],
  template: `<ion-content>{{ walletId() }}</ion-content>`,
})
export class VelkersPage {
  readonly walletId = input.required<string>();
}
