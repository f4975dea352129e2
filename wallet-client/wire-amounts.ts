import { errors } from './errors';
import type { AmountText } from './wire';

/**
 * The app holds amounts as floats, or as digits where they come from a text. A float holds 53 bits,
 * and wei need more: what is paid stays in its digits, under `exact`, beside the floats that are shown.
 */
export type Amount = number | string;

export function toAmountText(amount: Amount): AmountText {
  // ETH amounts reach 1e21, from where on a float prints with an exponent.
  const isWhole = typeof amount === 'number' && Number.isInteger(amount);
  const text = isWhole ? BigInt(amount).toString() : String(amount);
  if (!/^\d+$/.test(text)) throw new errors.ERROR('An amount must be a whole number of base units');
  return text;
}

/**
 * The nearest float that isn't above the amount: an ETH balance has more digits than a float holds,
 * and whoever sends all of it must not ask for more than there is.
 */
export function toNumber(amount: AmountText): number {
  const exact = BigInt(amount);
  const surplusBits = BigInt(Math.max(0, exact.toString(2).length - 53));
  return Number((exact >> surplusBits) << surplusBits);
}
