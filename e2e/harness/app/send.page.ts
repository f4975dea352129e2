/*
 * Takes an address from the event bus and passes it on to AmountPage. Scan only publishes
 * ScanFromWallet; the address comes back as Local/AddressScan, for which the page listens from
 * each WillEnter to the next WillLeave.
 */
import { Component, inject, signal } from '@angular/core';
import {
  IonButton,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
  ViewWillEnter,
  ViewWillLeave,
} from '@ionic/angular';
import { PageStack } from 'src/components/page-stack/page-stack.directive';
import { EventsProvider } from 'src/providers/events/events.provider';

@Component({
  selector: 'page-send',
  imports: [IonButton, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar><ion-title>Send</ion-title></ion-toolbar>
    </ion-header>
    <ion-content>
      <p>To {{ address() }}</p>
      <ion-button (click)="events.publish('ScanFromWallet')">Scan</ion-button>
      <ion-button (click)="stack.push('AmountPage', { toAddress: address() })">Next</ion-button>
    </ion-content>
  `,
})
export class SendPage implements ViewWillEnter, ViewWillLeave {
  protected readonly events = inject(EventsProvider);
  protected readonly stack = inject(PageStack);
  protected readonly address = signal('');
  /**
   * Kept in a field, so that subscribe and unsubscribe get the same function. Unsubscribing
   * without a handler would remove the other listeners of the topic as well.
   */
  private readonly takeAddress = ({ value }: { value: string }) => this.address.set(value);

  ionViewWillEnter(): void {
    this.events.subscribe('Local/AddressScan', this.takeAddress);
  }

  ionViewWillLeave(): void {
    this.events.unsubscribe('Local/AddressScan', this.takeAddress);
  }
}
