/*
 * Shows the lock's action and the keys heard so far, and closes its overlay on Unlock without
 * checking them. Keys are appended as they come: '1' and then '2' show as '12'.
 */
import { Component, inject, input, signal } from '@angular/core';
import { IonButton, IonContent } from '@ionic/angular';
import { listenForKeys } from 'src/providers/layers/listen-for-keys';
import { Overlay } from 'src/providers/overlay/overlay';

@Component({
  selector: 'page-pin',
  imports: [IonButton, IonContent],
  template: `
    <ion-content>
      <p>{{ action() }}: {{ entry() }}</p>
      <ion-button (click)="overlay.dismiss()">Unlock</ion-button>
    </ion-content>
  `,
  host: { class: 'ion-page' },
})
export class PinModalPage {
  readonly action = input.required<string>();
  protected readonly entry = signal('');
  protected readonly overlay = inject(Overlay);

  constructor() {
    listenForKeys(({ key }) => this.entry.update((entry) => entry + key));
  }
}
