/*
 * Checks the market's lists against each other and against the rates that wallets use. All tests
 * ask for the same fixed moment, so that figures from separate calls can be compared.
 */
import { rateAt } from '../rates/rates';
import { logoOf } from './logos';
import { topCoins, tradingPairs, userStats } from './market';

/**
 * Months count from 0 here, so 4 is May.
 */
const NOON = Date.UTC(2026, 4, 10, 12);

it('lists every coin once, with a picture and pairs', () => {
  const coins = topCoins(NOON);
  expect(new Set(coins.map(({ Symbol }) => Symbol)).size).toBe(coins.length);
  expect(new Set(coins.map(({ CurrencyId }) => CurrencyId)).size).toBe(coins.length);
  // Comparing the filtered list with an empty one makes a failure show which coins lack a picture.
  expect(coins.filter(({ Symbol }) => !logoOf(Symbol))).toEqual([]);
  const pairs = tradingPairs();
  expect(new Set(pairs.map(({ PairId }) => PairId)).size).toBe(pairs.length);
});

it('has the prices that wallets know', () => {
  const dollars = new Map(topCoins(NOON).map(({ Symbol, PriceUSD }) => [Symbol, PriceUSD]));
  for (const coin of ['btc', 'bch', 'nvx', 'eth'] as const) {
    expect(dollars.get(coin.toUpperCase())).toBe(rateAt(coin, 'USD', NOON));
  }
});

it('moves every price within fifteen seconds, but hardly', () => {
  const later = topCoins(NOON + 15_000);
  for (const [index, { PriceUSD }] of topCoins(NOON).entries()) {
    // The order of the coins doesn't depend on the time, so the same index is the same coin.
    const change = Math.abs(later[index].PriceUSD / PriceUSD - 1);
    expect(change).toBeGreaterThan(0);
    expect(change).toBeLessThan(0.001);
  }
});

// Thirty days hold 60 trades, two a day. The sums are each rounded to cents, so the last check
// allows a difference below 0.05.
it('sums up the trades that it lists', () => {
  const { Trades, TradesCount, ...sums } = userStats(30, NOON);
  expect(Trades).toHaveLength(TradesCount);
  expect(sums.ProfitTrades + sums.LossTrades).toBe(TradesCount);
  expect(sums.EndBalance - sums.StartBalance).toBeCloseTo(sums.BalanceGain, 1);
});
