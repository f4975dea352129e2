import { Component, input } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { CoinCode } from 'wallet-client';

/**
 * Placeholders for pages that others open already. Whoever builds one takes it out of here and gives
 * it a file of its own.
 */
const frame = {
  imports: [IonBackButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ title }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="state"><p>This page is still being built.</p></div>
    </ion-content>
  `,
};

@Component({ selector: 'page-coinbase', imports: frame.imports, template: frame.template })
export class CoinbasePage {
  /** Of a login, as the link back to the app holds them. */
  readonly code = input<string | null>();
  readonly state = input<string | null>();
  protected readonly title = 'Coinbase';
}

@Component({
  selector: 'page-confirm-card-purchase',
  imports: frame.imports,
  template: frame.template,
})
export class ConfirmCardPurchasePage {
  readonly cardName = input.required<string>();
  readonly amount = input.required<number>();
  readonly currency = input.required<string>();
  protected readonly title = 'Confirm Purchase';
}

@Component({ selector: 'page-buy-coinbase', imports: frame.imports, template: frame.template })
export class BuyCoinbasePage {
  readonly amount = input.required<number>();
  readonly currency = input.required<string>();
  readonly coin = input.required<CoinCode>();
  protected readonly title = 'Buy';
}

@Component({ selector: 'page-sell-coinbase', imports: frame.imports, template: frame.template })
export class SellCoinbasePage {
  readonly amount = input.required<number>();
  readonly currency = input.required<string>();
  readonly coin = input.required<CoinCode>();
  protected readonly title = 'Sell';
}

@Component({
  selector: 'page-gift-cards-settings',
  imports: frame.imports,
  template: frame.template,
})
export class GiftCardsSettingsPage {
  protected readonly title = 'Gift Cards';
}

@Component({ selector: 'page-coinbase-settings', imports: frame.imports, template: frame.template })
export class CoinbaseSettingsPage {
  protected readonly title = 'Coinbase';
}
