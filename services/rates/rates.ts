import type { CoinCode } from '../../wallet-client/wire';
import { endOfMarket } from '../market-time';
import { CURRENCIES } from './currencies';

/** US dollars around which the price of one coin moves. */
export const DOLLARS: Readonly<Record<CoinCode, number>> = {
  btc: 96_000,
  bch: 540,
  nvx: 1.9,
  eth: 3_600,
};

const HOUR = 3_600_000;
/** How far a price strays within each span of time, as a share of itself. */
const SWINGS: readonly [hours: number, share: number][] = [
  [2400, 0.22],
  [500, 0.09],
  [110, 0.045],
  [26, 0.022],
  [5, 0.009],
  [1, 0.004],
  [0.2, 0.0015],
  [0.02, 0.0004],
];
const FIRST_PRICE = Date.UTC(2017, 0, 1);

const currencyNames = new Intl.DisplayNames(['en'], { type: 'currency' });

/**
 * Price of one coin in a currency, or in bitcoin for `BTC`. It depends on the time (milliseconds)
 * alone, so every start gives the same. Undefined for an unknown currency or a time without price.
 */
export function rateAt(coin: CoinCode, iso: string, time: number): number | undefined {
  if (!(time >= FIRST_PRICE)) return undefined;
  const dollars = dollarsAt(coin, time);
  if (iso === 'BTC') return round(dollars / dollarsAt('btc', time));
  if (!Object.hasOwn(CURRENCIES, iso)) return undefined;
  const drift = iso === 'USD' ? 1 : Math.exp(0.06 * sway(iso, Math.min(time, endOfMarket())));
  return round(dollars * CURRENCIES[iso] * drift);
}

/** A market that stands still does so at the middle, whatever the day. */
function dollarsAt(coin: CoinCode, time: number): number {
  const [middle, end] = [DOLLARS[coin], endOfMarket()];
  if (end === Infinity) return wander(coin, middle, time);
  return (middle * wander(coin, middle, Math.min(time, end))) / wander(coin, middle, end);
}

/** Prices of one coin in every currency. */
export function rateList(coin: CoinCode, time: number) {
  return ['BTC', ...Object.keys(CURRENCIES)].map((code) => ({
    code,
    name: code === 'BTC' ? 'Bitcoin' : (currencyNames.of(code) ?? code),
    rate: rateAt(coin, code, time),
  }));
}

/** A price that moves around a middle. Coins rise and fall together for the greater part. */
export function wander(name: string, middle: number, time: number): number {
  return middle * Math.exp(0.8 * sway('market', time) + 0.5 * sway(name, time));
}

/** A line that wanders around 0, its own for each name. */
function sway(name: string, time: number): number {
  return SWINGS.reduce((sum, [hours, share], index) => {
    const position = time / (hours * HOUR);
    const step = Math.floor(position);
    const part = position - step;
    const smooth = part * part * (3 - 2 * part);
    const from = chance(`${name}${index}`, step);
    return sum + share * (from + (chance(`${name}${index}`, step + 1) - from) * smooth);
  }, 0);
}

/** A number from -1 to 1 that looks random and is always the same for a name and step. */
export function chance(name: string, step: number): number {
  let hash = step | 0;
  for (const letter of name) {
    hash = Math.imul(hash ^ letter.charCodeAt(0), 0x9e3779b1);
    hash ^= hash >>> 15;
  }
  hash = Math.imul(hash, 0x85ebca6b);
  return ((hash ^ (hash >>> 13)) >>> 0) / 2 ** 31 - 1;
}

function round(rate: number): number {
  return Number(rate.toPrecision(8));
}
