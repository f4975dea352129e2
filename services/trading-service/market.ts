import { wander } from '../rates/rates';
import { COINS, type Coin, HOT_WALLETS, TOP20 } from './coins';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Known to apps that name a pair without asking for the list. */
const PAIR_IDS: Readonly<Record<string, number>> = { BTCUSDT: 2, ETHUSDT: 3, NVXBTC: 99 };

const TRADED_DAYS = 90;
const FIRST_BALANCE = 2000;

interface Entry extends Coin {
  exchange: string;
}

const coins: readonly Entry[] = COINS.map((coin) => ({ ...coin, exchange: 'BINANCE' }));

/** The market as a whole, and what exchanges hold. */
const sums: readonly Entry[] = [
  { ...TOP20, exchange: 'BINANCE' },
  ...HOT_WALLETS.flatMap(({ exchange, id, amounts }) =>
    Object.entries(amounts).map(([symbol, amount]) => {
      const coin = COINS.find((coin) => coin.symbol === symbol)!;
      return {
        ...coin,
        exchange,
        // Clients keep one entry of each symbol.
        symbol: `${symbol}.${exchange[0]}`,
        id: id + coin.id,
        dollars: coin.dollars * Number(amount),
      };
    }),
  ),
];

export function topCoins(time: number) {
  const [top20, ...held] = sums;
  return [top20, ...coins, ...held].map((entry) => {
    const price = priceAt(entry, time);
    return {
      Symbol: entry.symbol,
      CurrencyId: entry.id,
      Exchange: entry.exchange,
      PriceUSD: price,
      PercentChange24h: (price / priceAt(entry, time - DAY) - 1) * 100,
      Score1IsRising: isRising(entry, time, 4 * HOUR),
      Score2IsRising: isRising(entry, time, DAY),
      Score3IsRising: isRising(entry, time, 7 * DAY),
    };
  });
}

/** Each coin in dollars, and in bitcoin where it isn't that. */
export function tradingPairs() {
  const [bitcoin, ...others] = coins;
  return [
    ...coins.map((coin) => pair(coin, 'USDT', priceStep(coin.dollars))),
    ...others.map((coin) => pair(coin, 'BTC', priceStep(coin.dollars / bitcoin.dollars))),
    ...sums.map((sum) => pair(sum, 'USD', 0.01)),
  ];
}

/**
 * How a trader has fared who buys one coin every twelve hours, for a tenth of what they had at first,
 * and sells it some hours later. Of the last `days`, or of all time for 0.
 */
export function userStats(days: number, time: number) {
  const trades = Array.from({ length: 2 * TRADED_DAYS }, (_, age) => tradeBefore(time, age));
  const shown = days ? trades.slice(0, 2 * days) : trades;
  const gainOf = (list: typeof trades) =>
    list.reduce((sum, { GainPercent }) => sum + (FIRST_BALANCE / 10) * (GainPercent / 100), 0);
  const balance = FIRST_BALANCE + gainOf(trades);
  const won = shown.filter(({ GainPercent }) => GainPercent > 0).length;
  return {
    TotalBalanceUSD: round(balance),
    StartBalance: round(balance - gainOf(shown)),
    EndBalance: round(balance),
    BalanceGain: round(gainOf(shown)),
    TradesCount: shown.length,
    ProfitTrades: won,
    LossTrades: shown.length - won,
    Trades: shown,
  };
}

/** What a pair costs over time. Undefined for one that nobody trades. */
export function priceOfPair(
  exchange: string,
  symbol: string,
): ((time: number) => number) | undefined {
  const pair = tradingPairs().find((pair) => pair.Exchange === exchange && pair.Symbol === symbol);
  if (!pair) return undefined;
  const base = [...coins, ...sums].find(({ id }) => id === pair.BaseAssetCurrencyId)!;
  if (pair.QuoteAsset !== 'BTC') return (time) => priceAt(base, time);
  return (time) => priceAt(base, time) / priceAt(coins[0], time);
}

function tradeBefore(time: number, age: number) {
  const turn = Math.floor(time / (12 * HOUR)) - 1 - age;
  const coin = coins[turn % coins.length];
  const bought = turn * 12 * HOUR;
  const hours = 1 + (turn % 11);
  const gain = priceAt(coin, bought + hours * HOUR) / priceAt(coin, bought) - 1;
  return {
    Symbol: `${coin.symbol}USDT`,
    ClosedWithin: `${hours}h`,
    GainPercent: round(gain * 100),
  };
}

function priceAt({ symbol, dollars }: Entry, time: number): number {
  const [coin] = symbol.toLowerCase().split('.');
  return Number(wander(coin, dollars, time).toPrecision(8));
}

/** Above its mean of that span. */
function isRising(entry: Entry, time: number, span: number): boolean {
  const steps = 8;
  let sum = 0;
  for (let step = 1; step <= steps; step++) sum += priceAt(entry, time - (span * step) / steps);
  return priceAt(entry, time) > sum / steps;
}

function pair({ symbol, id, exchange }: Entry, quote: string, precision: number) {
  const name = symbol + quote;
  return {
    BaseAsset: symbol,
    BaseAssetCurrencyId: id,
    Exchange: exchange === 'BINANCE' ? 'BINA' : exchange,
    Symbol: name,
    QuoteAsset: quote,
    Precision: precision,
    PairId: PAIR_IDS[name] ?? (quote === 'BTC' ? 20_000 : 10_000) + id,
  };
}

/** Gives a price five digits, within what exchanges allow. */
function priceStep(price: number): number {
  const digits = 4 - Math.floor(Math.log10(price));
  return Number(`1e-${Math.min(Math.max(digits, 2), 8)}`);
}

function round(value: number): number {
  return Number(value.toFixed(2));
}
