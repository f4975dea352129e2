/*
 * Checks the order and the search of the catalogue on brands cut down to the fields that the
 * functions read.
 */
import type { CardConfig } from '../../../../providers/gift-card/gift-card';
import { isCardInSearchResults, sortByFeaturedAndAlphabetically } from './catalog';

it('lists featured brands first, and names that begin with a digit last', () => {
  // A star marks a brand as featured, and it stays part of the name in the expected order.
  const brands = ['9Lives', 'alpha', 'Zulu', '7Days*', 'Delta*', 'bravo*'].map((name) => ({
    displayName: name,
    featured: name.endsWith('*'),
  })) as CardConfig[];
  const sorted = brands.toSorted(sortByFeaturedAndAlphabetically);
  expect(sorted.map(({ displayName }) => displayName)).toEqual([
    ...['bravo*', 'Delta*', '7Days*'],
    ...['alpha', 'Zulu', '9Lives'],
  ]);
});

// The query isn't trimmed, so " joe" misses a name that starts with "joe". Stripping turns "café"
// into "caf", which is why "cafe" finds nothing.
it.each([
  ["Joe's Shop", 'joes', true],
  ["Joe's Shop", "JOE'S", true],
  ["Joe's Shop", ' shop', true],
  ["Joe's Shop", ' joe', false],
  ['Café', 'caf', true],
  ['Café', 'cafe', false],
  ['Café', '', false],
  ['', 'key', true],
])('searches %s for "%s"', (displayName, search, isFound) => {
  expect(isCardInSearchResults({ displayName, name: 'key' }, search)).toBe(isFound);
});
