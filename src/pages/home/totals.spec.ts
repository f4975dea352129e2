/*
 * Checks the sum over mixed lists of wallets, above all how an unknown value, a missing rate and
 * test coins differ.
 */
import type { Wallet } from '../../models/wallet';
import { sumOf } from './totals';

const worth = (totalBalanceAlternative?: string, network = 'livenet') =>
  ({
    network,
    cachedStatus: { wallet: {}, totalBalanceAlternative, alternativeIsoCode: 'USD' },
  }) as Wallet;
/**
 * Has a coin but no value for it, which makes the sum NaN on livenet and is ignored on testnet.
 */
const unvalued = (network: string) =>
  ({ network, cachedStatus: { wallet: {}, totalBalanceSat: 1 } }) as Wallet;
/**
 * Has no `wallet` in its status, which matters only in first place.
 */
const failed = { cachedStatus: {} } as Wallet;

it.each([
  ['all values', [worth('1,234,567.89'), worth('10.00')], 1234577.89],
  ['an empty wallet', [worth('0.00')], 0],
  ['real coins beside test coins', [worth('9,600,000.00', 'testnet'), worth('5.50')], 5.5],
  ['test coins alone as nothing', [worth('9,600,000.00', 'testnet')], 0],
  ['what is known', [worth(), failed, worth('5.50')], 5.5],
  ['nothing, while the first has no status', [failed, worth('5.50')], undefined],
  ['nothing without rates', [worth(), worth()], undefined],
  ['no number, while coins have no rate', [unvalued('livenet'), worth('0.00')], NaN],
  ['what is known beside test coins', [worth('5.50'), unvalued('testnet')], 5.5],
  ['no wallets', [], undefined],
])('adds up %s', (_, wallets, amount) => {
  // `toBe` compares as Object.is does, so NaN matches NaN.
  expect(sumOf(wallets)?.amount).toBe(amount);
});
