import { Component, computed, signal } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonSegment,
  IonSegmentButton,
  IonToolbar,
} from '@ionic/angular';
import type { TradingPair } from '../../../providers/trader/trader.provider';
import { FavoriteStarComponent } from '../datafeed/favorite-star.component';
import { SignalFeedComponent } from '../datafeed/signal-feed/signal-feed.component';
import { SignalPage } from '../datafeed/signal-page';
import { FavoriteCoins } from '../topcoins/favorite-coins';
import { ConnectExchangeComponent } from './connect-exchange.component';
import { FundsComponent } from './funds.component';
import { OrderAmount } from './order-amount';

/**
 * A trial of the signals beside forms to trade with. No button leads here, and the forms show only
 * what they might look like: they send and keep nothing.
 */
@Component({
  selector: 'page-datafeednew',
  imports: [
    ConnectExchangeComponent,
    FavoriteStarComponent,
    FundsComponent,
    IonBackButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonSegment,
    IonSegmentButton,
    IonToolbar,
    SignalFeedComponent,
  ],
  providers: [FavoriteCoins],
  template: `
    <ion-header>
      <ion-toolbar class="band">
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        @if (myPair()?.BaseAsset !== 'TOP20') {
          <ion-segment [value]="showlook()" (ionChange)="selectedTab($event.detail.value)">
            <ion-segment-button value="0">TRADE</ion-segment-button>
            <ion-segment-button value="1">CONNECT EXCHANGE</ion-segment-button>
            <ion-segment-button value="2">FUNDS</ion-segment-button>
          </ion-segment>
        }
        <ion-buttons slot="end"><favorite-star [page]="this" /></ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      @switch (showlook()) {
        @case ('0') {
          <signal-feed [page]="this" [isExperimental]="true" />
        }
        @case ('1') {
          <connect-exchange [page]="this" />
        }
        @case ('2') {
          <trade-funds [page]="this" />
        }
      }
    </ion-content>
  `,
})
export class DatafeednewPage extends SignalPage {
  /** "0" shows the signals, "1" the way to connect an exchange, "2" the forms to trade. */
  readonly showlook = signal('0');
  readonly apiStep = signal<'step1' | 'step2'>('step1');
  readonly account = signal('ac1');
  readonly connectSegment = signal('predict');
  readonly BuyMarketSegment = signal('market');

  readonly ownCoins = 1;
  readonly maximumUSD = 300;
  readonly fee = 0;

  /** As it is shown, unless that is too short to count with. */
  private readonly price = computed(() => {
    const { lastTradePrice, lastTradePriceFormatted } = this.priceTick();
    return Number(lastTradePriceFormatted.replaceAll(',', '')) || lastTradePrice;
  });
  readonly ownCoinUSD = computed(() => this.ownCoins * this.price());
  readonly marketAmount = new OrderAmount(this.price, this.maximumUSD);
  readonly limitAmount = new OrderAmount(this.price, this.maximumUSD);

  override ionViewWillEnter(): void {
    this.logger.log('TAB:', this.showlook());
    super.ionViewWillEnter();
  }

  selectedTab(index: unknown): void {
    this.logger.log(index);
    this.showlook.set(String(index));
    if (this.showlook() === '0') void this.startConnection();
    else startgraph(2);
  }

  apiNextStep(go: 'next' | 'back'): void {
    this.apiStep.set(go === 'next' ? 'step2' : 'step1');
  }

  protected override isReduced({ BaseAsset }: TradingPair): boolean {
    return BaseAsset === 'TOP20';
  }

  protected override startGauge(): void {
    if (this.showlook() === '0') super.startGauge();
  }
}
