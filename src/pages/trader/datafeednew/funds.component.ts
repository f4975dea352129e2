import { Component, input } from '@angular/core';
import {
  IonButton,
  IonCard,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonSegment,
  IonSegmentButton,
  IonSelect,
  IonSelectOption,
  IonToggle,
} from '@ionic/angular';
import { informationCircleOutline } from 'ionicons/icons';
import type { DatafeednewPage } from './datafeednew.page';
import { OrderAmountComponent } from './order-amount.component';

/** What trading might look like: forecasts, and orders to buy or sell that nobody gets. */
@Component({
  selector: 'trade-funds',
  imports: [
    IonButton,
    IonCard,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonSegment,
    IonSegmentButton,
    IonSelect,
    IonSelectOption,
    IonToggle,
    OrderAmountComponent,
  ],
  templateUrl: './funds.component.html',
})
export class FundsComponent {
  readonly page = input.required<DatafeednewPage>();

  protected readonly icons = { informationCircleOutline };
  protected readonly orderBook = [
    'Ask Wall Prediction',
    'Ask Wall',
    'Ask',
    'Trade',
    'Bid',
    'Bid wall',
    'Bid Wall Prediction',
  ];
  protected readonly stops = [
    'Buy on Market Breakout (4h)',
    'Buy on Coin Breakout (4h)',
    'Sell on Market Breakdown',
    'Sell on Coin Breakdown',
  ];
}
