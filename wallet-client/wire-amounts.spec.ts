/*
 * Checks which amounts become digits, and that reading them back as floats never rounds up.
 */
import { toAmountText, toNumber } from './wire-amounts';

it.each([
  [0, '0'],
  [21e14, '2100000000000000'],
  [5e21, '5000000000000000000000'],
  ['1234567890123456789', '1234567890123456789'],
])('sends %s as %s', (amount, text) => {
  expect(toAmountText(amount)).toBe(text);
});

it.each([0.5, -1, NaN, Infinity, '1e3', '', ' 5'])('refuses "%s"', (amount) => {
  expect(() => toAmountText(amount)).toThrow('whole number');
});

it.each(['0', '9007199254740993', '1234567890123456789', '99999999999999999999999'])(
  'never makes more of %s',
  (text) => {
    const number = toNumber(text);
    // Compared as BigInt, as floats would hide an excess: 9007199254740993 has 54 bits, loses the
    // last and gives 9007199254740992.
    expect(BigInt(number)).toBeLessThanOrEqual(BigInt(text));
    expect(Number(text) - number).toBeLessThanOrEqual(Number(text) * 2 ** -52);
  },
);
