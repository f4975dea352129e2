import { Component, signal } from '@angular/core';
import {
  IonButtons,
  IonContent,
  IonHeader,
  IonSegment,
  IonSegmentButton,
  IonToolbar,
} from '@ionic/angular';
import { BackButtonComponent } from '../../../components/back-button/back-button.component';
import type { TradingPair } from '../../../providers/trader/trader.provider';
import { FavoriteStarComponent } from '../datafeed/favorite-star.component';
import { SignalFeedComponent } from '../datafeed/signal-feed/signal-feed.component';
import { SignalPage } from '../datafeed/signal-page';
import { FavoriteCoins } from '../topcoins/favorite-coins';
import { ConnectExchangeComponent } from './connect-exchange.component';
import { FundsComponent } from './funds.component';
import { TradeForms } from './trade-forms';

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
    BackButtonComponent,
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
        <ion-buttons slot="end"><favorite-star [coinId]="coinId()" /></ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      @switch (showlook()) {
        @case ('0') {
          <signal-feed
            [signals]="signals"
            [pairs]="pairs()"
            [(selectedPair)]="selectedPair"
            [isTop20]="isTop20()"
            [isOnScreen]="isOnScreen()"
            [(showChart)]="showChart"
            (follow)="selectPair()"
            [isExperimental]="true"
          />
        }
        @case ('1') {
          <connect-exchange [(apiStep)]="apiStep" [(account)]="account" />
        }
        @case ('2') {
          <trade-funds
            [forms]="forms"
            [signals]="signals"
            [symbol]="myPair()?.BaseAsset"
            [(account)]="account"
          />
        }
      }
    </ion-content>
  `,
})
export class DatafeednewPage extends SignalPage {
  /** "0" shows the signals, "1" the way to connect an exchange, "2" the forms to trade. */
  readonly showlook = signal('0');
  /**
   * Bound both ways into connect-exchange, so the user finds the same step again after a look at
   * another segment.
   */
  readonly apiStep = signal<'step1' | 'step2'>('step1');
  /**
   * Shared by two views: a choice made while connecting shows in the trade forms, and the other
   * way round.
   */
  readonly account = signal('ac1');
  /**
   * Gets the priceTick signal itself, not its present value, so the forms follow the price. The
   * fields of the parent class are set before this line runs, which it relies on.
   */
  protected readonly forms = new TradeForms(this.signals.priceTick);

  override ionViewWillEnter(): void {
    this.logger.log('TAB:', this.showlook());
    super.ionViewWillEnter();
  }

  /**
   * The cases in the template compare strictly with strings: a number 1 would match none of them
   * and leave the content empty, hence String().
   */
  selectedTab(index: unknown): void {
    this.logger.log(index);
    this.showlook.set(String(index));
  }

  /**
   * The same base asset for which the template leaves out the segment.
   */
  protected override isReduced({ BaseAsset }: TradingPair): boolean {
    return BaseAsset === 'TOP20';
  }

  /**
   * Only while the feed is rendered; in segments "1" and "2" it is not there.
   */
  protected override showsGauge(): boolean {
    return this.showlook() === '0';
  }
}
