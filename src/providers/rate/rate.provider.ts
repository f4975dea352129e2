import { Injectable, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coinCodes, coins } from 'wallet-client/coins';
import { env } from '../../environments/environment';
import { toCoins } from '../../models/amounts';
import { withSignalFields } from '../../models/signal-fields';
import { translatable } from '../../models/translatable';
import { Clock } from '../../platform/clock/clock';
import { sendRequest } from '../../platform/http/http';
import { isNumber, isText, validRecords } from '../../platform/http/valid-records';
import { Logger } from '../logger/logger';
import { TimeProvider } from '../time/time.provider';

/** A currency that a price list names. */
export interface Alternative {
  name: string;
  isoCode: string;
  rate: number;
}

/** Told where money can't be turned into coins. */
export const UNKNOWN_RATE = translatable('The exchange rate is not known yet. Please try again.');

/** Milliseconds for which rates are worth showing. */
const LIFETIME = 300_000;

const HOUR = 3_600_000;

/** Milliseconds for which rates tell whether an amount is right. */
const FRESH_TIME = HOUR;

/** What a coin costs, by ISO code. */
type Rates = ReadonlyMap<string, number>;

/** Knows what the coins are worth. Screens that show a value follow the rates as they arrive. */
@Injectable({ providedIn: 'root' })
export class RateProvider {
  private readonly clock = inject(Clock);
  private readonly logger = inject(Logger);
  private readonly time = inject(TimeProvider);

  readonly rateServiceUrl = env.ratesAPI;
  readonly fiatRateAPIUrl = env.historicRatesAPI;

  private readonly rates = withSignalFields({}, perCoin<Rates>(new Map()));
  private readonly ratesAvailable = withSignalFields({}, perCoin(false));
  private readonly loadedOn = withSignalFields({}, perCoin(-Infinity));
  private renewedOn = -Infinity;
  /** Holds a currency once for each list that names it. */
  private readonly alternatives: Alternative[] = [];

  constructor() {
    this.logger.debug('RateProvider initialized');
    this.renewRates();
  }

  /** The value of an amount in base units. Null without the coin's rates, NaN without this one. */
  toFiat(amount: number, isoCode: string, coin: CoinCode): number | null {
    if (!this.isCoinAvailable(coin)) return null;
    return toCoins(amount, coin) * (this.getRate(isoCode, coin) ?? NaN);
  }

  /** The base units that a value buys, with a fraction. Null and NaN as in `toFiat`. */
  fromFiat(amount: number, isoCode: string, coin: CoinCode): number | null {
    if (!this.isCoinAvailable(coin)) return null;
    return (amount / (this.getRate(isoCode, coin) ?? NaN)) * 10 ** coins[coin].unitDigits;
  }

  getRate(isoCode: string, coin: CoinCode): number | undefined {
    return this.rates[coin].get(isoCode);
  }

  /** What one US dollar costs. */
  getUsdRate(isoCode: string): number {
    if (!this.isCoinAvailable('btc')) return 0;
    const rate = this.getRate(isoCode, 'btc');
    const dollars = this.getRate('USD', 'btc');
    if (rate === 0 || dollars === 0) return 0;
    return (rate ?? NaN) / (dollars ?? NaN);
  }

  isCoinAvailable(coin: CoinCode): boolean {
    return this.ratesAvailable[coin];
  }

  /**
   * Whether its rates are recent enough to pay by them, or to hold a payment against them. Screens that
   * ask see them grow old.
   */
  isFresh(coin: CoinCode): boolean {
    this.clock.now();
    return this.isCoinAvailable(coin) && this.time.isWithin(FRESH_TIME, this.loadedOn[coin]);
  }

  getAlternatives(): readonly Alternative[] {
    return this.alternatives;
  }

  /** Every currency once. */
  listAlternatives(sort: boolean): Omit<Alternative, 'rate'>[] {
    const list = this.getAlternatives().map(({ name, isoCode }) => ({ name, isoCode }));
    if (sort) list.sort((a, b) => compare(a.name.toLowerCase(), b.name.toLowerCase()));
    const codes = new Set<string>();
    return list.filter(({ isoCode }) => !codes.has(isoCode) && codes.add(isoCode));
  }

  async whenRatesAvailable(coin: CoinCode): Promise<void> {
    if (this.isCoinAvailable(coin)) return;
    if (coin !== 'nvx') return this.loadList(coin);
    await this.whenRatesAvailable('btc');
    await this.loadNvx();
  }

  /**
   * Phones keep the app open for weeks, and no one may pay by the rates of last week. Until there are
   * new ones, the old ones serve on.
   */
  renewRates(): void {
    if (this.time.isWithin(LIFETIME, this.renewedOn)) return;
    this.renewedOn = Date.now();
    // A phone that has just woken up may not be online yet.
    const askAgain = () => void (this.renewedOn = -Infinity);
    this.loadList('btc')
      .then(() => this.loadNvx())
      .catch(askAgain);
    for (const coin of coinCodes) {
      if (coin !== 'btc' && coin !== 'nvx') this.loadList(coin).catch(askAgain);
    }
  }

  /**
   * The rate at a time in milliseconds, if it can be had. Asked for by the hour, as the very second
   * of a payment would lead to it on the public chain.
   */
  async getHistoricFiatRate(
    isoCode: string,
    coin: CoinCode,
    ts: number | string,
  ): Promise<{ rate?: number } | undefined> {
    const hour = Math.floor(Number(ts) / HOUR) * HOUR;
    const url = `${this.fiatRateAPIUrl}/${isoCode}?coin=${coin}&ts=${hour}`;
    try {
      return (await sendRequest({ method: 'GET', url })) as { rate?: number };
    } catch (error) {
      this.logger.warn('Could not get a historic rate:', error);
      return undefined;
    }
  }

  private loadList(coin: Exclude<CoinCode, 'nvx'>): Promise<void> {
    return this.load(coin, (answer) => {
      const list = validRecords<{ code: string; name: string; rate: number }>(answer, {
        code: isText,
        name: isText,
        rate: isNumber,
      }).map(({ code, name, rate }) => ({ name, isoCode: code, rate }));
      if (!list.length) throw new Error('The list has no rates');
      if (!this.isCoinAvailable(coin)) this.alternatives.push(...list);
      return new Map(list.map(({ isoCode, rate }) => [isoCode, rate]));
    });
  }

  /** NVX has no list of its own: its price in bitcoin leads to the others. */
  private loadNvx(): Promise<void> {
    this.logger.debug('Updating NVX rates');
    return this.load('nvx', (answer) => {
      const { rate: bitcoins } = answer as { rate: number };
      if (!(bitcoins > 0)) throw new Error('NVX has no price');
      return new Map([...this.rates.btc].map(([isoCode, rate]) => [isoCode, rate * bitcoins]));
    });
  }

  private async load(coin: CoinCode, read: (answer: unknown) => Rates): Promise<void> {
    try {
      this.rates[coin] = read(await sendRequest({ method: 'GET', url: this.rateServiceUrl[coin] }));
      this.loadedOn[coin] = Date.now();
      this.ratesAvailable[coin] = true;
    } catch (error) {
      this.logger.error(`Could not get the rates of ${coin}:`, error);
      throw error;
    }
  }
}

function perCoin<T>(value: T): Record<CoinCode, T> {
  return { btc: value, bch: value, nvx: value, eth: value };
}

function compare(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}
