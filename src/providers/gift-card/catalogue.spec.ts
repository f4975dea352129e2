/*
 * Checks how the entries of a brand become one config, which activation fee an amount gets, and
 * how names are sorted. Each case compares a result with plain values.
 */
import { getCardConfigFromApiConfigMap } from './catalogue';
import { type ApiCardConfig, getActivationFee, sortByDisplayName } from './gift-card';

const USD = { currency: 'USD' };

it.each<[string, ApiCardConfig[], object]>([
  [
    'a range before fixed amounts',
    [
      { ...USD, amount: 10 },
      { ...USD, minAmount: 0.5, maxAmount: 500 },
    ],
    { minAmount: 1, maxAmount: 500 },
  ],
  [
    'no range of another currency',
    [
      { ...USD, amount: 10 },
      { currency: 'EUR', minAmount: 5 },
    ],
    { supportedAmounts: [10] },
  ],
  [
    'fixed amounts in order',
    [50, 10, 25].map((amount) => ({ ...USD, amount })),
    { supportedAmounts: [10, 25, 50] },
  ],
])('takes %s', (_case, entries, expected) => {
  // The brand `none` has no entries and must be missing from the result. `toEqual` ignores keys
  // that are undefined, such as `discounts` outside the phone shell.
  const configs = getCardConfigFromApiConfigMap({ none: [], shop: entries }, false);
  expect(configs).toEqual([{ ...USD, name: 'shop', activationFees: [], ...expected }]);
});

it('charges the first fee that fits', () => {
  const activationFees = [
    { type: 'percent', amountRange: { min: 0, max: 500 }, fee: 9 },
    { type: 'fixed', amountRange: { min: 0, max: 99.99 }, fee: 1.5 },
    { type: 'fixed', amountRange: { min: 100, max: 500 }, fee: 0 },
  ];
  // For 50 the percent entry comes first and its range fits, yet the fixed 1.5 is expected. 600
  // lies in no range and costs 0.
  const fees = [50, 100, 600].map((amount) => getActivationFee(amount, { activationFees }));
  expect(fees).toEqual([1.5, 0, 0]);
});

it('lists names that begin with a digit last', () => {
  // Sorting by character codes would leave this order as it is, so the expected one also shows
  // that case is ignored.
  const cards = ['9Lives', 'Zulu', 'alpha'].map((displayName) => ({ displayName }));
  const names = cards.sort(sortByDisplayName).map(({ displayName }) => displayName);
  expect(names).toEqual(['alpha', 'Zulu', '9Lives']);
});
