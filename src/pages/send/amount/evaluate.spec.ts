/*
 * Checks, with grouping allowed, that products come before sums and that a division by 0 ends in
 * 0.
 */
import { evaluate } from './evaluate';

it.each([
  ['05', 5],
  ['.5', 0.5],
  ['5.', 5],
  ['2+3*4', 14],
  ['7-2-1', 4],
  ['8/2/2', 2],
  ['1-2*3+10/4', -2.5],
  [' 5 +\n12.5\t', 17.5],
  ['1/3', 0.3333333333333333],
  ['12,5*2', 25],
  ['5/0', 0],
  ['0/0', 0],
  ['1-5/0*0', 0],
])('works out %j', (text, value) => {
  expect(evaluate(text, true)).toBe(value);
});

// `-5` fails because the part before its sign is empty.
it.each(['', 'abc', '1.2.3', '-5', '5+', '5+*3', '(1)', '1e3', '0x10', '1 2', '1+1,500'])(
  'finds no sense in %j',
  (text) => {
    expect(evaluate(text, true)).toBeUndefined();
  },
);
