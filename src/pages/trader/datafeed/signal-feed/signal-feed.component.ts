import { DecimalPipe } from '@angular/common';
import { Component, computed, inject, input } from '@angular/core';
import { IonButton, IonIcon, IonSelect, IonSelectOption } from '@ionic/angular';
import { arrowUp, ellipsisHorizontal, informationCircleOutline } from 'ionicons/icons';
import { CoinLogoComponent } from '../../../../components/coin-logo/coin-logo.component';
import { AppProvider } from '../../../../providers/app/app.provider';
import type { TradingPair } from '../../../../providers/trader/trader.provider';
import type { Level } from '../records';
import type { SignalPage } from '../signal-page';
import { SignalGaugeComponent } from './signal-gauge.component';

/** A line of the ladder: a level, or the price among them. */
interface Row {
  key: string;
  level?: Level;
}

/**
 * The signals of a page. `rang.ts` reads and colours elements by their ids; some are there for it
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
  readonly page = input.required<SignalPage>();
  /** Names the scores also while there are none, and has a sector that stands still. */
  readonly isExperimental = input(false);

  protected readonly icons = { arrowUp, ellipsisHorizontal, informationCircleOutline };
  private readonly app = inject(AppProvider);
  protected readonly pairsOptions = computed(() => ({ cssClass: `pairs ${this.app.activeTheme}` }));

  /** The highest first. The price stands beside the current level, towards the other side. */
  protected readonly rows = computed(() => {
    const levels = this.page().d()?.Data ?? {};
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
    this.page().selectedPair.set(pair);
    this.page().selectPair();
  }
}
