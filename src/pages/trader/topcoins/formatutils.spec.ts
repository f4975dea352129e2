/*
 * Pins how numbers are written at the borders where the format changes: the steps between units,
 * halves to be rounded, negative numbers and NaN.
 */
import { FormatUtils } from './formatutils';

// Exactly a million is still written whole, a cent more is not. 999,999,999.99 already counts as a
// billion, since it would round to 1,000.00M. Negative prices are not shortened.
it.each([
  [1_000_000_000, undefined, '1.00B'],
  [232_461_027_108.89, 8, '232.46B'],
  [2_500_000_000_000, undefined, '2,500.00B'],
  [999_999_999.99, undefined, '1.00B'],
  [57_956_930, undefined, '57.96M'],
  [1_000_000.01, undefined, '1.00M'],
  [1_500_000, 8, '1.50M'],
  [1_000_000, undefined, '1,000,000.00'],
  [12_345.678, 4, '12,345.6780'],
  [0.00000012, 8, '0.00000012'],
  [0, undefined, '0.00'],
  [-5_000_000_000, undefined, '-5,000,000,000.00'],
  [NaN, 2, 'NaN'],
])('writes the price %s with %s decimals as %s', (value, decimals, text) => {
  expect(FormatUtils.formatPrice(value, decimals)).toBe(text);
});

// 0.125 is exact in binary and its half goes up, while 1.005 is held as slightly less and goes
// down.
it.each([
  [232_461.03, 0, '232,461'],
  [999, 2, '999.00'],
  [-1234.5, 2, '-1,234.50'],
  ['1234567.891', 4, '1,234,567.8910'],
  [0.125, 2, '0.13'],
  [1.005, 2, '1.00'],
  [-2.5, 0, '-3'],
])('writes %s with %s decimals as %s', (value, decimals, text) => {
  expect(FormatUtils.formatMoney(value, decimals)).toBe(text);
});

// NaN fails each comparison and so ends up in days.
it.each([
  [-5, 'now'],
  [0.5, 'now'],
  [1, '1s'],
  [59.9, '59s'],
  [60, '1m'],
  [3599, '59m'],
  [3600, '1h'],
  [86_399, '23h'],
  [86_400, '1d'],
  [1500 * 86_400, '1500d'],
  [NaN, 'NaNd'],
])('writes an age of %s seconds as %s', (seconds, text) => {
  expect(FormatUtils.formatTimeSpan(seconds)).toBe(text);
});

// Halves go towards the greater number, so -2.5 gives -2 here, while formatMoney writes it as -3.
it.each([
  [2.345, 1, 2.3],
  [-2.5, 0, -2],
  [1234.5678, -2, 1200],
])('rounds %s to %s places: %s', (value, places, rounded) => {
  expect(FormatUtils.round(value, places)).toBe(rounded);
});
