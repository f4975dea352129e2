/*
 * Maps a wallet's coin to its listing at an exchange and to the pairs that signals are shown for.
 * The record is partial: a coin without a market gives undefined, and callers have to expect that.
 */
import type { CoinCode } from 'wallet-client';
import type { TopCoin, TradingPair } from '../../providers/trader/trader.provider';

/** What the trading signals are shown for, in the words of the trading service. */
export interface Market {
  coin: Pick<TopCoin, 'Exchange' | 'CurrencyId'>;
  /**
   * In each entry below, the pair's `BaseAssetCurrencyId` equals the coin's `CurrencyId`. The
   * exchange is spelled differently in the two places, so don't copy one into the other.
   */
  validPairs: TradingPair[];
}

/** No one follows Bitcoin Cash. */
export const MARKETS: Partial<Record<CoinCode, Market>> = {
  nvx: {
    coin: { Exchange: 'BINANCE', CurrencyId: 76 },
    validPairs: [
      {
        BaseAsset: 'NVX',
        BaseAssetCurrencyId: 76,
        Exchange: 'BINA',
        PairId: 99,
        Precision: 0.00000001,
        QuoteAsset: 'BTC',
        Symbol: 'NVXBTC',
      },
    ],
  },
  btc: {
    coin: { Exchange: 'BINANCE', CurrencyId: 1 },
    validPairs: [
      {
        BaseAsset: 'BTC',
        BaseAssetCurrencyId: 1,
        Exchange: 'BINA',
        PairId: 2,
        Precision: 0.01,
        QuoteAsset: 'USDT',
        Symbol: 'BTCUSDT',
      },
    ],
  },
  eth: {
    coin: { Exchange: 'BINANCE', CurrencyId: 3 },
    validPairs: [
      {
        BaseAsset: 'ETH',
        BaseAssetCurrencyId: 3,
        Exchange: 'BINA',
        PairId: 3,
        Precision: 0.01,
        QuoteAsset: 'USDT',
        Symbol: 'ETHUSDT',
      },
    ],
  },
};
