/*
 * Formats amounts with whole numbers only, so that no digit is lost to floating point.
 * `formatAmount` sets the sign aside, lets `rescale` bring the units to the decimals wanted, and
 * cuts the resulting digits into two parts.
 */
import { coins } from './coins';
import type { CoinCode } from './wire';

/** An amount in base units as a number text in whole coins: "1,234.50". */
export function formatAmount(
  amount: number | string | bigint,
  coin: CoinCode,
  { fullPrecision = false } = {},
): string {
  const { unitDigits, shownDigits } = coins[coin];
  // `BigInt` throws on a number with a fraction, hence the rounding. A text with a decimal point
  // still throws.
  const units = typeof amount === 'number' ? BigInt(Math.round(amount)) : BigInt(amount);
  const digits = fullPrecision ? shownDigits : 8;
  const shown = rescale(units < 0n ? -units : units, unitDigits, digits);

  // Leaves at least one digit before the point: 150000 with 8 decimals becomes "000150000", which
  // is cut into "0" and "00150000".
  const text = shown.toString().padStart(digits + 1, '0');
  const whole = text.slice(0, -digits).replace(/\B(?=(\d{3})+$)/g, ',');
  const decimals = text.slice(-digits);
  // What rounds to zero gets no minus sign.
  const sign = units < 0n && shown > 0n ? '-' : '';
  // The lookbehind keeps two decimals: "00150000" becomes "0015", and "00000000" becomes "00".
  return `${sign}${whole}.${fullPrecision ? decimals : decimals.replace(/(?<=..)0+$/, '')}`;
}

/** Halves are rounded up. */
function rescale(units: bigint, from: number, to: number): bigint {
  if (to >= from) return units * 10n ** BigInt(to - from);
  const divisor = 10n ** BigInt(from - to);
  return (units + divisor / 2n) / divisor;
}
