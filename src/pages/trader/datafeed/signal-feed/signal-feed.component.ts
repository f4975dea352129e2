import { DecimalPipe } from '@angular/common';
import { Component, computed, inject, input, model, output } from '@angular/core';
import { IonButton, IonIcon, IonSelect, IonSelectOption } from '@ionic/angular';
import { arrowUp, ellipsisHorizontal, informationCircleOutline } from 'ionicons/icons';
import { CoinLogoComponent } from '../../../../components/coin-logo/coin-logo.component';
import { AppProvider } from '../../../../providers/app/app.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { FeedProvider } from '../../../../providers/trader/feed.provider';
import type { TradingPair } from '../../../../providers/trader/trader.provider';
import type { Level } from '../records';
import type { SignalProcessing } from '../signal-processing';
import { SignalGaugeComponent } from './signal-gauge.component';

/** A line of the ladder: a level, or the price among them. */
interface Row {
  key: string;
  level?: Level;
}

/**
 * The signals of a coin. `rang.ts` reads and colours elements by their ids; some are there for it
 * alone and never seen.
 */
@Component({
  selector: 'signal-feed',
  imports: [
    CoinLogoComponent,
    DecimalPipe,
    IonButton,
    IonIcon,
    IonSelect,
    IonSelectOption,
    SignalGaugeComponent,
  ],
  templateUrl: './signal-feed.component.html',
})
export class SignalFeedComponent {
  readonly signals = input.required<SignalProcessing>();
  /** All of the coin. */
  readonly pairs = input.required<readonly TradingPair[]>();
  readonly selectedPair = model.required<TradingPair | undefined>();
  /** There is no gauge. */
  readonly isTop20 = input.required<boolean>();
  /** Another page or tab may be in the place of the one around it. */
  readonly isOnScreen = input.required<boolean>();
  readonly showChart = model.required<boolean>();
  /** The selected pair is to be followed, for the first time or once more. */
  readonly follow = output();
  /** Names the scores also while there are none, and has a sector that stands still. */
  readonly isExperimental = input(false);

  protected readonly icons = { arrowUp, ellipsisHorizontal, informationCircleOutline };
  private readonly app = inject(AppProvider);
  private readonly popup = inject(PopupProvider);
  /** What has become of the signals that are shown. */
  protected readonly feedState = inject(FeedProvider).state;
  protected readonly pairsOptions = computed(() => ({ cssClass: `pairs ${this.app.activeTheme}` }));

  /** The highest first. The price stands beside the current level, towards the other side. */
  protected readonly rows = computed(() => {
    const levels = this.signals().d()?.Data ?? {};
    const rows: Row[] = [];
    for (const k of [9, 8, 7, 6, 5, 4, 3, 2, 1, -1, -2, -3, -4, -5, -6, -7, -8, -9]) {
      const key = String(k);
      const level = levels[key];
      if (level?.IsCurrent && k < 0) rows.push({ key: 'price' });
      if (level?.IsPriceInRange) rows.push({ key, level });
      if (level?.IsCurrent && k > 0) rows.push({ key: 'price' });
    }
    return rows;
  });

  protected choosePair(pair: TradingPair): void {
    this.selectedPair.set(pair);
    this.follow.emit();
  }

  protected showChartClick(): void {
    this.showChart.update((shown) => !shown);
  }

  protected showInfoCurrentPrizeZone(): void {
    void this.popup.showAlert(
      'Current Price Zone',
      'Shows the current price location on a Fibonacci retracement of the specified interval. Fibonacci retracement is created by taking two extreme points of the lowest price and highest price within the specified interval. The normal range is between -100% to 100%, during high volatility this range can range between -300% to 300%.',
      'OK',
    );
  }

  protected showInfoCurrentSwingRatio(): void {
    void this.popup.showAlert(
      'Current Swing Ratio',
      'Shows the market trend of the price increasing or decreasing over time within the specified interval. The range can be between -7 to +7. A swing ratio greater than 1 is likely to continue increasing the price of the asset, while a swing ratio less than -1 is likely to continue decreasing the price of the asset.',
      'OK',
    );
  }
}
