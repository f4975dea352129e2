/*
 * Shows a fixed list of coins in a modal and hands the choice to whoever opened it, as the result
 * of dismissing the overlay. The back button takes the same way out without a coin, so both
 * endings go through one method.
 */
import { Component, inject, input } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Logger } from '../../../providers/logger/logger';
import { Overlay } from '../../../providers/overlay/overlay';
import { getCoinLabel } from '../../../providers/wallet/coins';

/** Asks which coin a wallet is of, in a modal. */
@Component({
  selector: 'page-coin-selector',
  imports: [
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-button [attr.aria-label]="'Back' | translate" (click)="selectedCoin()">
            <ion-icon slot="icon-only" name="tab-button-back" aria-hidden="true" />
          </ion-button>
        </ion-buttons>
        <ion-title>{{ 'Coin Selector' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      @if (description()) {
        <div class="block">{{ description() }}</div>
      }
      <ion-list>
        @for (row of coins; track row.coin) {
          <ion-item button (click)="selectedCoin(row.coin)">
            <img slot="start" class="coin" src="assets/img/currencies/{{ row.coin }}.svg" alt="" />
            <ion-label>{{ row.name }}</ion-label>
          </ion-item>
        }
      </ion-list>
    </ion-content>
  `,
})
export class CoinSelectorPage {
  /** Translated already. */
  readonly description = input<string>();

  readonly overlay = inject<Overlay<{ selectedCoin?: CoinCode }>>(Overlay);
  /**
   * The code also names the picture under assets/img/currencies, so a coin added here needs an SVG
   * called after its code, and a label from `getCoinLabel`. The labels are read once, when the
   * page is created.
   */
  protected readonly coins = (['btc', 'bch', 'eth'] as const).map((coin) => ({
    coin,
    name: getCoinLabel(coin),
  }));

  constructor() {
    inject(Logger).debug('Coin selector initialized;');
  }

  /**
   * The result is an object in either case. After the back button its `selectedCoin` is undefined,
   * so the opener has to check the field and not the result itself.
   */
  protected selectedCoin(selectedCoin?: CoinCode): void {
    void this.overlay.dismiss({ selectedCoin });
  }
}
