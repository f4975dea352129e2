/*
 * Holds the daily prices of three coins and derives the current price and the change from them.
 * The card loads the whole week when it is created, when the currency changes and when a new day
 * has begun; otherwise `updateCharts` replaces just the newest price. Each coin keeps the currency
 * of its own prices, as requests end separately and may fail.
 */
import { DecimalPipe } from '@angular/common';
import { Component, computed, inject, signal } from '@angular/core';
import { IonCard, IonIcon } from '@ionic/angular';
import { arrowDown, arrowUp } from 'ionicons/icons';
import { coins } from 'wallet-client/coins';
import { ConfigProvider } from '../../providers/config/config.provider';
import { Logger } from '../../providers/logger/logger';
import { type Price, PriceProvider } from '../../providers/price/price.provider';
import { PriceChart } from './price-chart/price-chart';

/** A coin with its prices of the past week. */
class CoinPrices {
  /** Oldest first, one a day. */
  readonly historicalRates = signal<readonly Price[]>([]);
  /** Their currency. They stay as they are when those in a new one can't be had. */
  readonly isoCode = signal<string | undefined>(undefined);
  readonly rates = computed(() => this.historicalRates().map(({ rate }) => rate));
  readonly currentPrice = computed(() => this.rates().at(-1) ?? 0);
  /** The change since the oldest price, in percent. */
  readonly averagePrice = computed(() => {
    const [oldest] = this.rates();
    // No oldest price, or one of 0, gives 0 instead of a division by zero.
    return oldest ? ((this.currentPrice() - oldest) * 100) / oldest : 0;
  });

  constructor(
    readonly unitCode: 'btc' | 'bch' | 'eth',
    readonly backgroundColor: string,
    readonly gradientBackgroundColor: string,
  ) {}

  get name(): string {
    return coins[this.unitCode].name;
  }
}

/** What the coins cost, and did in the past week. */
@Component({
  selector: 'price-card',
  imports: [DecimalPipe, IonCard, IonIcon, PriceChart],
  templateUrl: './price-card.html',
})
export class PriceCard {
  private readonly config = inject(ConfigProvider);
  private readonly logger = inject(Logger);
  private readonly prices = inject(PriceProvider);

  protected readonly icons = { arrowDown, arrowUp };
  readonly coins = [
    new CoinPrices('btc', 'rgba(247,146,26,1)', 'rgba(247,146,26,0.2)'),
    new CoinPrices('bch', 'rgba(47,207,110,1)', 'rgba(47,207,110,0.2)'),
    new CoinPrices('eth', 'rgba(135,206,250,1)', 'rgba(30,144,255,0.2)'),
  ];
  readonly fiatCodes = ['USD', 'INR', 'GBP', 'EUR', 'CAD', 'COP', 'NGN', 'BRL', 'ARS', 'AUD'];
  readonly isoCode = signal('USD');

  constructor() {
    this.getPrices();
  }

  getPrices(): void {
    this.setIsoCode();
    for (const coin of this.coins) this.getPricesOf(coin);
  }

  private getPricesOf(coin: CoinPrices): void {
    // Kept for the answer: the signal may have changed by then, and the prices must be labelled
    // with the currency they were asked in.
    const isoCode = this.isoCode();
    this.prices.getHistoricalBitcoinPrice(isoCode, coin.unitCode).then(
      (newestFirst) => {
        // A reversed copy, so the array that the provider handed out stays as it was.
        coin.historicalRates.set(newestFirst.toReversed());
        coin.isoCode.set(isoCode);
      },
      (error) => this.logger.error('Error getting rates:', error),
    );
  }

  updateCharts(): void {
    if (this.isoCode() === this.alternativeIsoCode) this.updateCurrentPrice();
    else this.getPrices();
  }

  private get alternativeIsoCode(): string {
    return this.config.get().wallet.settings.alternativeIsoCode;
  }

  private setIsoCode(): void {
    const isoCode = this.alternativeIsoCode;
    this.isoCode.set(this.fiatCodes.includes(isoCode) ? isoCode : 'USD');
  }

  private updateCurrentPrice(): void {
    const newest = this.coins[0].historicalRates().at(-1);
    if (!newest) return;
    // `setHours` returns the last local midnight in milliseconds. A newest price from before it
    // belongs to a past day and must not be overwritten, so the week is loaded anew.
    if (newest.ts < new Date().setHours(0, 0, 0, 0)) {
      this.getPrices();
      return;
    }
    const isoCode = this.isoCode();
    for (const coin of this.coins) {
      // The prices in the new currency couldn't be had before. A single price in it would mix two
      // currencies in one line.
      if (coin.isoCode() && coin.isoCode() !== isoCode) {
        this.getPricesOf(coin);
        continue;
      }
      this.prices.getCurrentBitcoinPrice(isoCode, coin.unitCode).then(
        (price) => {
          // The coin may have got prices in another currency meanwhile. One without any history
          // has no currency, and stays empty too.
          if (coin.isoCode() !== isoCode) return;
          // The length stays the same: 200, 220, 250 with a current price of 300 becomes 200, 220,
          // 300.
          coin.historicalRates.update((rates) => [...rates.slice(0, -1), price]);
        },
        (error) => this.logger.error('Error getting current rate:', error),
      );
    }
  }
}
