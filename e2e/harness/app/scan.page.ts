/*
 * Acts as a scanner that finds one fixed address. The result and the wish to leave both travel
 * over the event bus, so the page knows neither its receiver nor its stack.
 */
import { Component, inject } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
  ViewWillLeave,
} from '@ionic/angular';
import { BackButtonComponent } from 'src/components/back-button/back-button.component';
import { EventsProvider } from 'src/providers/events/events.provider';

@Component({
  selector: 'page-scan',
  imports: [
    BackButtonComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>Scan</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content><ion-button (click)="read()">Read code</ion-button></ion-content>
  `,
})
export class ScanPage implements ViewWillLeave {
  private readonly events = inject(EventsProvider);

  protected read(): void {
    // Goes out before ExitScan: the bus calls handlers at once, so a listening SendPage has the
    // address before the exit begins. Leaving publishes ExitScan again, so its handlers must bear
    // a repeat.
    this.events.publish('Local/AddressScan', { value: 'nvx1abc' });
    this.events.publish('ExitScan');
  }

  // Also after a swipe or the back button, or the wallet modal would stay out of sight.
  ionViewWillLeave(): void {
    this.events.publish('ExitScan');
  }
}
