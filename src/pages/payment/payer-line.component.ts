import { Component, input, output } from '@angular/core';
import { IonIcon, IonItem, IonLabel } from '@ionic/angular';
import { chevronDown, chevronUp } from 'ionicons/icons';
import { WalletCoin } from '../../directives/wallet-coin/wallet-coin';
import type { PayerChoice } from './payer-choice';

/** The line of a page that pays which names the wallet. A tap asks for another. */
@Component({
  selector: 'payer-line',
  imports: [IonIcon, IonItem, IonLabel, WalletCoin],
  template: `
    @let wallet = payer().wallet();
    <ion-item detail="false" [button]="!fixed()" (click)="fixed() || choose.emit()">
      @if (wallet) {
        <img slot="start" [wallet-coin]="wallet" alt="" />
      } @else {
        <img slot="start" class="coin" src="assets/img/icon-wallet.svg" alt="" />
      }
      <ion-label class="ion-text-wrap">
        <p>{{ label() }}</p>
        {{ wallet?.name ?? missing() }}
        <ng-content />
      </ion-label>
      @if (!fixed()) {
        <ion-icon slot="end" [icon]="payer().isOpen() ? icons.up : icons.down" aria-hidden="true" />
      }
    </ion-item>
  `,
})
export class PayerLine {
  readonly payer = input.required<PayerChoice>();
  readonly label = input.required<string>();
  /** Stands in place of the name as long as there is none. */
  readonly missing = input('...');
  /** Within a wallet, that one pays. */
  readonly fixed = input(false);
  readonly choose = output();

  protected readonly icons = { down: chevronDown, up: chevronUp };
}
