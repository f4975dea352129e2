/*
 * Fetches fiat prices of a coin from the wallet service, whose address comes from the default
 * configuration. Both public methods build a query for one shared request, which rejects an answer
 * without a numeric rate.
 */
import { Injectable, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { sendRequest } from '../../platform/http/http';
import { isNumber, isRecordOf } from '../../platform/http/valid-records';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';

export interface Price {
  /** Milliseconds. */
  ts: number;
  rate: number;
}

const isPrice = isRecordOf<Price>({ rate: isNumber });

/** What a coin costs now and did in the past week. */
@Injectable({ providedIn: 'root' })
export class PriceProvider {
  private readonly baseUrl = inject(ConfigProvider).getDefaults().tws.url;
  private readonly pastDays = 6;

  constructor() {
    inject(Logger).debug('PriceProvider initialized');
  }

  getCurrentBitcoinPrice(isoCode: string, coin: CoinCode): Promise<Price> {
    return this.ask(isoCode, `coin=${coin}`);
  }

  /** Of now, and of the afternoons before: the newest first. */
  getHistoricalBitcoinPrice(isoCode: string, coin: CoinCode): Promise<Price[]> {
    // Cut to whole seconds: 9:00:00.123 is asked for as 9:00:00.000.
    const times = [Math.floor(Date.now() / 1000) * 1000];
    for (let day = 1; day <= this.pastDays; day++) {
      const time = new Date();
      // Days below 1 run into the month before: four days back from 3 March 2024 is 28 February.
      time.setDate(time.getDate() - day);
      times.push(time.setHours(15, 0, 0, 0));
    }
    // The requests run side by side, yet the prices keep the order of the times. If one fails, the
    // whole call does.
    return Promise.all(times.map((ts) => this.ask(isoCode, `coin=${coin}&ts=${ts}`)));
  }

  private async ask(isoCode: string, query: string): Promise<Price> {
    const url = `${this.baseUrl}/v1/fiatrates/${isoCode}?${query}`;
    const price = await sendRequest({ method: 'GET', url });
    if (!isPrice(price)) throw new Error('The coin has no price');
    return price as Price;
  }
}
