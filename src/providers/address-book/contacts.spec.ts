/*
 * Checks the order in which a name is looked up: the exact text, then with the coin's scheme, then
 * in any case.
 */
import { findContactName } from './contacts';

const BOOK = {
  '1Ann': { name: 'Ann', address: '1Ann' },
  'bitcoin:1Ann': { name: 'Other', address: 'bitcoin:1Ann' },
  'bitcoin:1Bob': { name: 'Bob', address: 'bitcoin:1Bob' },
  'eth:0xCid': 'Cid',
  '0xDan': 'Dan',
  'bitcoincash:QPM2': 'Eve',
  'bitcoin:BC1QF': 'Fay',
};

// `1bob` finds nothing, as case counts in Base58; `1Bob` as bch neither, as it is stored under
// Bitcoin's scheme.
it.each([
  ['btc', '1Ann', 'Ann'],
  ['btc', '1Bob', 'Bob'],
  ['eth', '0xCid', 'Cid'],
  ['eth', '0xcID', 'Cid'],
  ['eth', '0xdan', 'Dan'],
  ['bch', 'qpm2', 'Eve'],
  ['bch', 'bitcoincash:qpm2', 'Eve'],
  ['btc', 'bc1qf', 'Fay'],
  ['btc', 'qpm2', undefined],
  ['btc', '1bob', undefined],
  ['bch', '1Bob', undefined],
  ['btc', undefined, undefined],
] as const)('finds the contact of the %s address %s', (coin, address, name) => {
  expect(findContactName(BOOK, coin, address)).toBe(name);
});
