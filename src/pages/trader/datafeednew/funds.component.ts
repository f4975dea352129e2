/*
 * Gives the trade forms' template its inputs, its fixed labels and two explanations to open as
 * alerts. What the user enters goes into the TradeForms object that the parent owns, so it is
 * still there when this component is destroyed and made again. The account is the one input that
 * is also written back.
 */
import { Component, inject, input, model } from '@angular/core';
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
import { PopupProvider } from '../../../providers/popup/popup.provider';
import type { SignalProcessing } from '../datafeed/signal-processing';
import { OrderAmountComponent } from './order-amount.component';
import type { TradeForms } from './trade-forms';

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
  /**
   * Shared by reference with the parent. Making a new one here would lose the entries at each
   * change of segment.
   */
  readonly forms = input.required<TradeForms>();
  readonly signals = input.required<SignalProcessing>();
  /**
   * Has to be bound, but may be undefined: the parent passes the base asset of a pair that may not
   * be there yet.
   */
  readonly symbol = input.required<string | undefined>();
  /**
   * A model, so setting it also sets the parent's signal behind [(account)].
   */
  readonly account = model.required<string>();

  private readonly popup = inject(PopupProvider);

  protected readonly icons = { informationCircleOutline };
  /**
   * Runs from the ask side down to the bid side, with the trade in between; the order of the array
   * is part of its meaning.
   */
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

  /**
   * Nothing waits for the alert to close, so its promise is dropped on purpose.
   */
  protected showInfoBrakeDown(): void {
    void this.popup.showAlert(
      'Last Breakdown',
      'Shows how many attempts the price tried to break-down from the lowest support recorded on the specified interval, and when was the last attempt. Typically, if the price can’t break-down it will attempt to break-out after some time.',
      'OK',
    );
  }

  protected showInfoBrakeOut(): void {
    void this.popup.showAlert(
      'Last Breakout',
      'Shows how many attempts the price tried to break-out from the highest resistance recorded on the specified interval, and when was the last attempt. Typically, if the price can’t break-out it will attempt to break-down after some time.',
      'OK',
    );
  }
}
