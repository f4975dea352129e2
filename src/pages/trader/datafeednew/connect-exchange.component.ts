/*
 * Holds the state of a form in two steps and has no logic of its own: step and account are shared
 * with the parent both ways, the rest is fixed data for the template.
 */
import { Component, model } from '@angular/core';
import {
  IonBadge,
  IonButton,
  IonCard,
  IonIcon,
  IonInput,
  IonItem,
  IonLabel,
  IonList,
  IonSelect,
  IonSelectOption,
  IonToggle,
} from '@ionic/angular';
import { checkmarkCircleOutline, scanOutline } from 'ionicons/icons';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';

/** What connecting an account at an exchange might look like. Nothing reads what is typed here. */
@Component({
  selector: 'connect-exchange',
  imports: [
    IonBadge,
    IonButton,
    IonCard,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonSelect,
    IonSelectOption,
    IonToggle,
    NothingLearns,
  ],
  templateUrl: './connect-exchange.component.html',
})
export class ConnectExchangeComponent {
  /**
   * Required like the account, so the parent has to bind both and decides where the form starts.
   */
  readonly apiStep = model.required<'step1' | 'step2'>();
  readonly account = model.required<string>();

  protected readonly icons = { checkmarkCircleOutline, scanOutline };
  /**
   * Plain labels; nothing in the class acts on them.
   */
  protected readonly uses = [
    'Trade using Tidewell',
    'See funds from exchange',
    'Withdraw funds from exchange to wallet',
    'Transfer funds to exchange from wallet',
  ];
}
