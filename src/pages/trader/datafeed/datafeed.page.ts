import { Component, computed, input } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { star, starOutline } from 'ionicons/icons';
import type { TopCoin, TradingPair } from '../../../providers/trader/trader.provider';
import { FavoriteCoins } from '../topcoins/favorite-coins';
import { SignalFeedComponent } from './signal-feed/signal-feed.component';
import { SignalPage } from './signal-page';

/** The live signals of one coin: where its price stands, and where it may turn. */
@Component({
  selector: 'page-datafeed',
  imports: [
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    SignalFeedComponent,
  ],
  providers: [FavoriteCoins],
  template: `
    <ion-header>
      <ion-toolbar class="band">
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title><img src="assets/img/TidewellLogo1.png" alt="Tidewell" /></ion-title>
        <ion-buttons slot="end">
          @let id = coinId();
          @if (hasStar() && id !== undefined) {
            @if (isFav()) {
              <ion-button aria-label="Remove from favorites" (click)="removeFavorite(id)">
                <ion-icon slot="icon-only" [icon]="icons.star" aria-hidden="true" />
              </ion-button>
            } @else {
              <ion-button aria-label="Add to favorites" (click)="addToFavorite(id)">
                <ion-icon slot="icon-only" [icon]="icons.starOutline" aria-hidden="true" />
              </ion-button>
            }
          }
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content><signal-feed [page]="this" /></ion-content>
  `,
})
export class DatafeedPage extends SignalPage {
  /** As the list shows it that it was chosen from. */
  readonly coin = input<Pick<TopCoin, 'Exchange'>>();

  protected readonly icons = { star, starOutline };
  private readonly exchange = computed(() => this.coin()?.Exchange);
  /** Exchanges that hold coins have lists without favourites. */
  protected readonly hasStar = computed(() => !['Nexo', 'BHW'].includes(this.exchange() ?? ''));

  protected override isReduced({ BaseAsset }: TradingPair): boolean {
    return BaseAsset === 'TOP20' || this.exchange() !== 'BINANCE';
  }
}
