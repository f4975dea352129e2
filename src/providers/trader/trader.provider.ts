import { Injectable, inject } from '@angular/core';
import { sendRequest } from '../../platform/http/http';
import { isNumber, isText, maybe, validRecords } from '../../platform/http/valid-records';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';

/** A coin in the list of an exchange, or all of them as "TOP20". */
export interface TopCoin {
  Symbol: string;
  CurrencyId: number;
  /** "BINANCE", "BHW" or "Nexo". */
  Exchange: string;
  PriceUSD: number;
  PercentChange24h: number;
  /** Over 4 hours, 1 day and 7 days. */
  Score1IsRising: boolean;
  Score2IsRising: boolean;
  Score3IsRising: boolean;
  /** Its place among all coins. 0 for "TOP20". */
  Position: number;
  IsIncreasing: boolean;
}

export interface TradingPair {
  BaseAsset: string;
  /** The `CurrencyId` of its coin. */
  BaseAssetCurrencyId: number;
  /** Another code than that of the coin: "BINA". */
  Exchange: string;
  PairId: number;
  /** The price step. */
  Precision: number;
  QuoteAsset: string;
  Symbol: string;
}

export interface UserStats {
  TotalBalanceUSD: number;
  StartBalance: number;
  EndBalance: number;
  BalanceGain: number;
  TradesCount: number;
  ProfitTrades: number;
  LossTrades: number;
  Trades: { Symbol: string; ClosedWithin: string; GainPercent: number }[];
}

/** Asks the trading service. Who asks deals with a failure. */
@Injectable({ providedIn: 'root' })
export class TraderProvider {
  private readonly config = inject(ConfigProvider);

  constructor() {
    inject(Logger).debug('TraderProvider initialized');
  }

  async getTopCoins(): Promise<TopCoin[]> {
    const answer = await this.get('Trader.Web/InfoService.svc/GetTopCoins');
    const coins = validRecords<TopCoin>(answer, {
      Symbol: isText,
      CurrencyId: isNumber,
      Exchange: isText,
      PriceUSD: isNumber,
      PercentChange24h: maybe(isNumber),
    });
    let position = 1;
    for (const coin of coins) {
      coin.Position = coin.Symbol === 'TOP20' ? 0 : position++;
      coin.IsIncreasing = coin.PercentChange24h > 0;
    }
    return coins;
  }

  async getPairs(): Promise<TradingPair[]> {
    const answer = await this.get('Trader.Web/InfoService.svc/GetValidCalculators');
    return validRecords<TradingPair>(answer, {
      BaseAsset: isText,
      BaseAssetCurrencyId: isNumber,
      Exchange: isText,
      Precision: isNumber,
      Symbol: isText,
    });
  }

  /** Of the last `period` days, or of all time for 0. Null if there are none. */
  async getUserStats(period: number): Promise<UserStats | null> {
    const stats = (await this.get(
      `ui/api/statsapi/GetBalances?period=${period}`,
    )) as UserStats | null;
    return stats && { ...stats, Trades: validRecords(stats.Trades, {}) };
  }

  private async get(path: string): Promise<unknown> {
    const url = this.config.get().trader.baseUrl + path;
    const answer = await sendRequest({ method: 'GET', url });
    // Such as the page by which a hotel's network asks for a login.
    if (typeof answer === 'string') throw new Error('The trading service gave no JSON');
    return answer;
  }
}
