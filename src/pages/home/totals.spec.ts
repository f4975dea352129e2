import type { Wallet } from '../../models/wallet';
import { sumOf, toPriceFormat } from './totals';

const worth = (totalBalanceAlternative?: string, alternativeIsoCode = 'USD') =>
  ({ cachedStatus: { totalBalanceAlternative, alternativeIsoCode } }) as Wallet;
const failed = {} as Wallet;

it.each([
  ['all values', [worth('1,234,567.89'), worth('10.00')], 1234577.89],
  ['an empty wallet', [worth('0.00')], 0],
  ['what is known', [worth(), failed, worth('0'), worth('5.50')], 5.5],
  ['nothing, while the first has no status', [failed, worth('5.50')], undefined],
  ['nothing without rates', [worth('0'), worth()], undefined],
  ['no wallets', [], undefined],
])('adds up %s', (_, wallets, amount) => {
  expect(sumOf(wallets)?.amount).toBe(amount);
});

it.each([
  [1234577.89, 'USD', 'en', '$1,234,577.89'],
  [1234.5, 'EUR', 'de', '1.234,50 €'],
  [1234.5, 'JPY', 'en', '¥1,235'],
  [1234.5, 'USDC', 'de', '1.234,50 USDC'],
])('writes %s %s in %s', (amount, currency, language, text) => {
  expect(toPriceFormat(amount, currency, language).replace(/\s/g, ' ')).toBe(text);
});
