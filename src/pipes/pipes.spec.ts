/*
 * Table-driven checks of three pipes, each called directly as a plain object, with no template or
 * injector around it. The cases fix the exact texts and orders expected, and the last test polls a
 * pipe that gives more of its list over time.
 */
import { FormatCurrencyPipe } from './format-currency.pipe';
import { GraduallyPipe } from './gradually.pipe';
import { OrderByPipe } from './order-by.pipe';

it.each([
  [1234.5, 'USD', undefined, '$1,234.50'],
  [1234.5, 'usd', undefined, '$1,234.50'],
  [1234.5, 'JPY', undefined, '¥1,235'],
  [1234.5, 'cad', undefined, '1,234.50 cad'],
  [1234.5, 'EUR', 0, '€1,235'],
  [1.005, 'GBP', undefined, '£1.01'],
  [20, 'USD', 'minimal', '$20'],
  [20.5, 'USD', 'minimal', '$20.50'],
] as const)('writes %d %s (%s) as %s', (amount, code, precision, text) => {
  expect(new FormatCurrencyPipe().transform(amount, code, precision)).toBe(text);
});

const PEOPLE = [
  { name: 'carol', order: '200', status: 1 },
  { name: 'Bob', order: 1000, status: 2 },
  { name: 'alice', order: 30, status: 1 },
];

it.each([
  [['name'], 'alice Bob carol'],
  [['-order'], 'Bob carol alice'],
  [[['status', '-name']], 'carol alice Bob'],
])('sorts by %j', (order, names) => {
  // The pipe sorts in place, so a copy keeps PEOPLE in its order for the other rows.
  const sorted = new OrderByPipe().transform([...PEOPLE], order);
  expect(sorted.map(({ name }) => name).join(' ')).toBe(names);
});

it('sorts plain values by their text', () => {
  const pipe = new OrderByPipe();
  expect(pipe.transform([9, 10, 1], [])).toEqual([1, 10, 9]);
  // Plain sort puts capitals first, giving B, a, b, which "-" then reverses.
  expect(pipe.transform(['a', 'b', 'B'], ['-'])).toEqual(['b', 'a', 'B']);
  expect(pipe.transform(null, ['name'])).toBeNull();
});

it('gives a long list bit by bit, until all of it is there', async () => {
  const pipe = new GraduallyPipe();
  const rows = Array.from({ length: 21 }, (_, index) => index);
  const first = pipe.transform(rows);
  expect(first).toEqual(rows.slice(0, first.length));
  expect(first.length).toBeLessThan(rows.length);
  // toBe asks for the very array passed in, not an equal copy.
  await vi.waitFor(() => expect(pipe.transform(rows)).toBe(rows));
  expect(pipe.transform([...rows, 21])).toHaveLength(22);
});
