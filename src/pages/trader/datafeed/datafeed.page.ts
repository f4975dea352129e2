/*
 * Shows the signal feed of one coin below a bar with a star for favourites. The template hands the
 * state inherited from SignalPage to the feed, and takes the selected pair and the chart switch
 * back through two-way bindings. Added here are the two choices that depend on the coin's
 * exchange: whether there is a star, and which pairs are reduced.
 */
import { Component, OnInit, computed } from '@angular/core';
import type { TradingPair } from '../../../providers/trader/trader.provider';
import { PAGE_FRAME } from '../../page-frame';
import { FavoriteCoins } from '../topcoins/favorite-coins';
import { FavoriteStarComponent } from './favorite-star.component';
import { SignalFeedComponent } from './signal-feed/signal-feed.component';
import { SignalPage } from './signal-page';

/** The live signals of one coin: where its price stands, and where it may turn. */
@Component({
  selector: 'page-datafeed',
  imports: [FavoriteStarComponent, PAGE_FRAME, SignalFeedComponent],
  providers: [FavoriteCoins],
  template: `
    <ion-header>
      <ion-toolbar class="band">
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title><img src="assets/img/TidewellLogo1.png" alt="Tidewell" /></ion-title>
        <ion-buttons slot="end">
          @if (hasStar()) {
            <favorite-star [coinId]="coinId()" />
          }
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <signal-feed
        [signals]="signals"
        [pairs]="pairs()"
        [(selectedPair)]="selectedPair"
        [isTop20]="isTop20()"
        [isOnScreen]="isOnScreen()"
        [(showChart)]="showChart"
        (follow)="selectPair()"
      />
    </ion-content>
  `,
})
export class DatafeedPage extends SignalPage implements OnInit {
  /**
   * Undefined while there is no coin. The star then shows, and each pair counts as reduced.
   */
  private readonly exchange = computed(() => this.coin()?.Exchange);
  /** Exchanges that hold coins have lists without favourites. */
  protected readonly hasStar = computed(() => !['Nexo', 'BHW'].includes(this.exchange() ?? ''));

  ngOnInit(): void {
    this.logger.log('NAV->', { coin: this.coin(), validPairs: this.validPairs() });
  }

  /**
   * On BINANCE only pairs with the base TOP20 are reduced; on another exchange each pair is.
   */
  protected override isReduced({ BaseAsset }: TradingPair): boolean {
    return BaseAsset === 'TOP20' || this.exchange() !== 'BINANCE';
  }
}
