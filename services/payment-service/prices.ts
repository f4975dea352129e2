import { coinCodes, coins } from '../../wallet-client/coins';
import type { CoinCode } from '../../wallet-client/wire';
import { CURRENCIES } from '../rates/currencies';
import { rateAt } from '../rates/rates';

/** What an invoice may be priced in. */
export const PRICE_CURRENCIES = [
  ...Object.keys(CURRENCIES),
  ...coinCodes.map((coin) => coin.toUpperCase()),
];

/** The fee that payers are asked for: per byte, and the gas price for eth. */
export const FEE_RATES: Record<CoinCode, number> = { btc: 5, bch: 2, nvx: 5, eth: 10e9 };
/** Bytes or gas that it takes to spend what was paid. */
const SIZES: Record<CoinCode, number> = { btc: 148, bch: 148, nvx: 148, eth: 21_000 };

/** The decimals of a total. More of eth would be lost in a number. */
const DIGITS: Record<CoinCode, number> = { btc: 8, bch: 8, nvx: 7, eth: 6 };

/** What an invoice costs the service, in base units. The payer is charged for it. */
export function feeOf(coin: CoinCode): number {
  return FEE_RATES[coin] * SIZES[coin];
}

/** In base units, at the rates of the time. */
export function priceIn(coin: CoinCode, price: number, currency: string, time: number): number {
  const amount = (price * dollarsOf(currency, time)) / dollarsOf(coin.toUpperCase(), time);
  const { dust, unitDigits } = coins[coin];
  const units = Math.round(amount * 10 ** DIGITS[coin]) * 10 ** (unitDigits - DIGITS[coin]);
  return Math.max(units, Number(dust));
}

export function convert(price: number, from: string, to: string, time: number): number {
  return (price * dollarsOf(from, time)) / dollarsOf(to, time);
}

function dollarsOf(currency: string, time: number): number {
  const coin = coinCodes.find((code) => code.toUpperCase() === currency);
  if (coin) return rateAt(coin, 'USD', time)!;
  return rateAt('btc', 'USD', time)! / rateAt('btc', currency, time)!;
}
