/*
 * Checks that minutes keep two digits and count on past an hour.
 */
import { timeLeft } from './time-left';

it.each([
  [0, '00:00'],
  [247, '04:07'],
  [7507, '125:07'],
])('writes %d seconds as %s', (seconds, text) => {
  expect(timeLeft(seconds)).toBe(text);
});
