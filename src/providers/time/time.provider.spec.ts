/*
 * Checks the time questions against a clock that stands at half past midnight on 1 February 2024,
 * local time, so that a few minutes decide the month.
 */
import { TestBed } from '@angular/core/testing';
import { TimeProvider } from './time.provider';

let time: TimeProvider;

beforeEach(() => {
  time = TestBed.inject(TimeProvider);
  vi.useFakeTimers({ now: new Date(2024, 1, 1, 0, 30) });
});

afterEach(() => {
  vi.useRealTimers();
});

// A day is 1440 minutes and the comparison is strict, so exactly 1440 is out. A time to come gives
// a negative age, which passes.
it.each([
  [23 * 60 + 59, true],
  [24 * 60, false],
  [-5, true],
])('takes what was %i minutes ago as within the past day: %s', (minutes, within) => {
  expect(time.withinPastDay(Date.now() - minutes * 60_000)).toBe(within);
});

it('shows no date to come for what is done', () => {
  expect(time.atMostNow(Date.now() + 3_600_000)).toBe(Date.now());
  expect(time.atMostNow(1000)).toBe(1000);
});

it('compares months in local time', () => {
  // Only 90 minutes before the clock, yet "0-2024" against "1-2024". One hour east of UTC, both
  // would fall in January if UTC were used.
  const january = new Date(2024, 0, 31, 23, 0).getTime();
  expect(time.withinSameMonth(january, Date.now())).toBe(false);
  expect(time.withinSameMonth(new Date(2024, 1, 29), Date.now())).toBe(true);
  expect(time.withinSameMonth(undefined, Date.now())).toBe(false);
  expect(time.isDateInCurrentMonth(new Date(2024, 1, 29))).toBe(true);
  expect(time.isDateInCurrentMonth(new Date(2023, 1, 1))).toBe(false);
});
