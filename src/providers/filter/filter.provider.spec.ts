/*
 * Pins the edge cases: 999.996 becomes 1000.00 without a separator, because grouping is decided
 * before rounding to two decimals, while 999.9996 is grouped already.
 */
import { TestBed } from '@angular/core/testing';
import { FilterProvider } from './filter.provider';

it.each([
  [0, '0.00'],
  [12.3, '12.30'],
  ['12.3', '12.30'],
  [1234, '1,234'],
  [1234.5, '1,234.50'],
  [1_234_567.891, '1,234,567.89'],
  [1234.996, '1,235.00'],
  [999.996, '1000.00'],
  [999.9996, '1,000'],
  [0.0049, '0.01'],
  [-5, 0],
  [NaN, 0],
  ['', 0],
  [undefined, 0],
])('writes a fiat amount of %j as %j', (amount, text) => {
  expect(TestBed.inject(FilterProvider).formatFiatAmount(amount)).toBe(text);
});
