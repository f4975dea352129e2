import type { CoinCode } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { decimalText, movePoint, toNumber } from './decimals';

type Amount = number | string | undefined;

/*
 * An amount on its way: `readNumber` reads what is typed, `toUnits` makes base units of it, which pages
 * hand on in digits. From there on, the wallet client pays just these, and tells of them in numbers.
 */

/**
 * What is typed or asked for in coins, as whole base units: exact, as it will be paid. What isn't a
 * number gives nothing.
 */
export function toUnits(amount: Amount, coin: CoinCode): bigint | undefined {
  return movePoint(amount, coins[coin].unitDigits);
}

/** Base units in coins. A number, which is near enough for screens and rates. */
export function toCoins(units: Amount, coin: CoinCode): number {
  return toNumber(units) / 10 ** coins[coin].unitDigits;
}

/** Base units in coins, as people read them: "1,234.50". */
export function coinText(
  units: Amount,
  coin: CoinCode,
  minDecimals = 2,
  maxDecimals = 8,
): string | undefined {
  return decimalText(toCoins(units, coin), minDecimals, maxDecimals);
}

/** Base units in coins, as programs read them: "1234.50000000". */
export function plainCoins(units: number, coin: CoinCode): string {
  return toCoins(units, coin).toFixed(8);
}
