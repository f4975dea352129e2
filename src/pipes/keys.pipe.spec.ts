/*
 * Checks that a record becomes a list whose `order` is only reported, not sorted by.
 */
import { KeysPipe } from './keys.pipe';

it('lists the entries of a record in its own order', () => {
  // JavaScript puts integer keys first, so 2 comes before "b".
  const record = { b: { date: 7 }, a: { date: 3 }, 2: { date: 5 } };
  expect(new KeysPipe().transform(record, 'date')).toEqual([
    { key: '2', value: { date: 5 }, order: 5 },
    { key: 'b', value: { date: 7 }, order: 7 },
    { key: 'a', value: { date: 3 }, order: 3 },
  ]);
  expect(new KeysPipe().transform({ a: 1 })).toEqual([{ key: 'a', value: 1, order: null }]);
  expect(new KeysPipe().transform(undefined)).toEqual([]);
});
