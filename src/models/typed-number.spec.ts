/*
 * Checks readNumber in both of its modes, and that toClearText writes what readNumber takes back.
 */
import { readNumber, toClearText } from './typed-number';

// None of these has a whole part above zero with just three decimals, so both modes agree.
it.each([
  ['German, French, Spanish, Italian, Dutch, Polish, Portuguese, Russian', '12,50', '12.50'],
  ['English, Chinese, Korean', '12.50', '12.50'],
  ['Japanese, with wide keys', '１２．５０', '12.50'],
  ['Chinese, with wide keys', '１２，５０', '12.50'],
  ['an unfinished number', '12,', '12'],
  ['a lone mark', ',', '0'],
  ['no whole', ',5', '0.5'],
  ['thousandths of one', '0,125', '0.125'],
  ['four decimals', '1.1250', '1.1250'],
  ['thousands', ' 1500 ', '1500'],
])('reads %s: %j', (_, text, digits) => {
  expect(readNumber(text, true)).toBe(digits);
  expect(readNumber(text, false)).toBe(digits);
});

// Read for coins, the mark stands before decimals: 12.345 is the largest here, so 13 is above them
// all.
it.each(['1,500', '1.500', '12.345', '１，５００'])('takes %j for coins only', (text) => {
  expect(readNumber(text, true)).toBeUndefined();
  expect(Number(readNumber(text, false))).toBeLessThan(13);
});

it.each([
  ...['1,500.00', '1.500,00', '1.2.3', '1,,5', '1,234,567', '5..'],
  ...['1 500', '1\u00a0500', '1\u202f500,00', "1'500", '1’500.00'],
  ...['', ' ', 'abc', '1e3', '0x10', '-5', '5 USD', '5²', '½', 'Infinity'],
])('refuses %j', (text) => {
  expect(readNumber(text, true)).toBeUndefined();
  expect(readNumber(text, false)).toBeUndefined();
});

// 1.125 becomes 1.1250, so the two are compared as numbers and not as texts.
it.each(['1.125', '0.125', '12', '1.5'])('writes %s as it is read', (digits) => {
  expect(Number(readNumber(toClearText(digits), true))).toBe(Number(digits));
});
