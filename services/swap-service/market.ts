import type { CoinCode } from '../../wallet-client/wire';
import { rateAt } from '../rates/rates';

export type SwapCoin = Extract<CoinCode, 'btc' | 'bch'>;

const PAIRS = ['btc_bch', 'bch_btc'];
/** What the service keeps of each swap. */
const MARGIN = 0.005;
/** US dollars. */
const LEAST = 10;
const MOST = 25_000;
/** The fee of a payout, in coins. */
const MINER_FEES: Record<SwapCoin, number> = { btc: 0.00002, bch: 0.00001 };

export interface Market {
  pair: string;
  /** Coins that are paid out for one. */
  rate: number;
  minerFee: number;
  /** The deposits that are taken, in coins. */
  minimum: number;
  limit: number;
  maxLimit: number;
}

/**
 * The coin that is deposited and the one that is paid out. Nothing for a pair that isn't swapped.
 */
export function coinsOf(pair: string): [SwapCoin, SwapCoin] | undefined {
  return PAIRS.includes(pair) ? (pair.split('_') as [SwapCoin, SwapCoin]) : undefined;
}

/** What a swap brings now. */
export function marketOf(pair: string): Market | undefined {
  const [from, to] = coinsOf(pair) ?? [];
  if (!from || !to) return undefined;
  const now = Date.now();
  const price = rateAt(from, 'USD', now)!;
  const limit = round(MOST / price, 3);
  return {
    pair,
    rate: round((price / rateAt(to, 'USD', now)!) * (1 - MARGIN), 8),
    minerFee: MINER_FEES[to],
    minimum: round(LEAST / price, 3),
    limit,
    maxLimit: limit,
  };
}

/** Coins have no more decimals than 8. */
function round(value: number, digits: number): number {
  return Number(Number(value.toPrecision(digits)).toFixed(8));
}
