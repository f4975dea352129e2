/*
 * Pins down how amounts are rounded, scaled and refused, with tables of inputs and exact results.
 */
import { decimalText, movePoint, plainAmount } from './decimals';

// 1.005 must become 1.01, though `toFixed(2)` makes 1.00 of it. An empty text has no result, where
// plain `Number('')` would give 0.
it.each([
  [1234.5, 0, 3, '1,234.5'],
  ['-1234567.8915', 0, 3, '-1,234,567.892'],
  [1.005, 2, 2, '1.01'],
  [0, 2, 6, '0.00'],
  [-0.001, 2, 2, '0.00'],
  [NaN, 0, 3, undefined],
  ['', 0, 3, undefined],
  ['12 USD', 0, 3, undefined],
  [undefined, 0, 3, undefined],
])('writes %j with %i to %i decimals: %s', (value, min, max, text) => {
  expect(decimalText(value, min, max)).toBe(text);
});

// For 0.000000015 and 8 places, the digits 0000000015 are cut after nine: 1 remains, and the next
// digit, 5, makes it 2. An exponent of 999999999 is refused as infinite, before any zeros are
// padded.
it.each([
  ['0.07', 18, 70_000_000_000_000_000n],
  [0.57, 18, 570_000_000_000_000_000n],
  ['1234.567890123456789012', 18, 1_234_567_890_123_456_789_012n],
  ['1.5', 7, 15_000_000n],
  ['.5', 8, 50_000_000n],
  [1e-7, 8, 10n],
  [1e21, 0, 10n ** 21n],
  ['0.000000015', 8, 2n],
  ['0.0000000149', 8, 1n],
  ['0.000000005', 8, 1n],
  ['0.0000000005', 8, 0n],
  ['0.05', 0, 0n],
  ['1e-999999999', 8, 0n],
  ['-0.5', 8, -50_000_000n],
  ['', 8, undefined],
  ['.', 8, undefined],
  ['1,5', 8, undefined],
  ['0x10', 8, undefined],
  ['1e999999999', 8, undefined],
  [NaN, 8, undefined],
])('moves the point of %s by %i places: %s', (value, places, units) => {
  expect(movePoint(value, places)).toBe(units);
});

// 100 keeps its zeros, as only those behind the point are cut.
it.each([
  ['0.5', '0.5'],
  ['1.50', '1.5'],
  ['100', '100'],
  ['+2', '2'],
  ['0.0000001', '0.0000001'],
  ['1e-7', '0.0000001'],
  ['1e21', '1000000000000000000000'],
  ['0.123456789012345678', '0.123456789012345678'],
  ['', undefined],
  ['0', undefined],
  ['-2', undefined],
  ['1e999', undefined],
  ['much', undefined],
])('writes %s as %s', (typed, amount) => {
  expect(plainAmount(typed)).toBe(amount);
});
