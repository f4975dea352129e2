/*
 * Checks `formatAmount` by rows of an amount in base units, its coin, the short text and the one
 * in full precision.
 */
import { formatAmount } from './amounts';
import type { CoinCode } from './wire';

// Long eth amounts are given as text, since a number above 2^53 may lose its last digits.
// 999999999999999999 shows that the short form rounds, to 1.00, while the full one doesn't.
it.each<[number | string, CoinCode, string, string]>([
  [0, 'btc', '0.00', '0.00000000'],
  [0, 'eth', '0.00', '0.000000000000000000'],
  [150_000, 'btc', '0.0015', '0.00150000'],
  [123_456, 'bch', '0.00123456', '0.00123456'],
  [123_456_700_000_000, 'btc', '1,234,567.00', '1,234,567.00000000'],
  [15_000_000, 'nvx', '1.50', '1.50000000'],
  [1, 'nvx', '0.0000001', '0.00000010'],
  ['1234567890123456789', 'eth', '1.23456789', '1.234567890123456789'],
  ['999999999999999999', 'eth', '1.00', '0.999999999999999999'],
  [1.5e18, 'eth', '1.50', '1.500000000000000000'],
  [-150_000, 'btc', '-0.0015', '-0.00150000'],
])('%s %s', (amount, coin, short, full) => {
  expect(formatAmount(amount, coin)).toBe(short);
  expect(formatAmount(amount, coin, { fullPrecision: true })).toBe(full);
});
