/*
 * Checks the texts of DateFormat under fake timers, so that both the system time and the ticks of
 * Clock are under the test's control. Dates are built from local parts, which makes the expected
 * texts the same in every time zone. The later tests move time with or without a tick, to see that
 * texts agree with each other in between.
 */
import { computed } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { DateFormat } from './date-format';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

describe('DateFormat', () => {
  beforeEach(() => vi.useFakeTimers({ now: new Date(2024, 6, 5, 12) }));
  afterEach(() => vi.useRealTimers());

  it('writes dates in the language of the app', () => {
    const dates = TestBed.inject(DateFormat);
    // One second past midnight is hour 0, which has to be written as 12 am.
    const time = new Date(2024, 6, 5, 0, 0, 1);
    expect(dates.date(time)).toBe('Jul 5, 2024');
    dates.language = 'fr';
    expect(dates.month(time)).toBe('juillet');
    expect(dates.date(time, 'en')).toBe('Jul 5, 2024');
    expect(dates.dateTime(time)).toBe('07/05/2024 12:00 am');
    expect(dates.dateTime(new Date(2024, 10, 12, 13, 7))).toBe('11/12/2024 01:07 pm');
  });

  it.each([
    [1, 'March 1st 2019, 02:07 pm'],
    [12, 'March 12th 2019, 02:07 pm'],
    [22, 'March 22nd 2019, 02:07 pm'],
  ])('writes out day %d', (day, text) => {
    expect(TestBed.inject(DateFormat).longDateTime(new Date(2019, 2, day, 14, 7))).toBe(text);
  });

  // Units are cut off, not rounded: a millisecond short of 24 hours is still 23 hours, and 40 days
  // make one month of 30.
  it.each([
    [0, 'now'],
    [59 * 1000, 'now'],
    [MINUTE, '1 minute ago'],
    [24 * HOUR - 1, '23 hours ago'],
    [40 * 24 * HOUR, '1 month ago'],
    [-2 * HOUR, 'in 2 hours'],
  ])('tells what was %d ms ago', (age, text) => {
    expect(TestBed.inject(DateFormat).timeAgo(Date.now() - age)).toBe(text);
  });

  it('changes what it says only when the clock of the screen ticks', () => {
    const dates = TestBed.inject(DateFormat);
    const time = Date.now();
    const ago = computed(() => dates.timeAgo(time));
    // The extra 15 seconds put the step from "in 1 hour" to "in 59 minutes" between two ticks, 30
    // seconds apart. A direct call that read the system time would then differ from the computed
    // text, which waits for the tick.
    const ahead = computed(() => dates.timeAgo(time + HOUR + 15_000));
    for (let seconds = 0; seconds < 180; seconds++) {
      expect(ago()).toBe(dates.timeAgo(time));
      expect(ahead()).toBe(dates.timeAgo(time + HOUR + 15_000));
      vi.advanceTimersByTime(1000);
    }
    expect(ago()).toBe('3 minutes ago');
  });

  it('calls nothing that has happened the future, also right after the device has slept', () => {
    const dates = TestBed.inject(DateFormat);
    // This moves the system time without firing the interval, so the clock's signal stays 20 hours
    // behind until the event below.
    const earlier = Date.now();
    // Timers stand still meanwhile.
    vi.setSystemTime(Date.now() + 20 * HOUR);
    expect(dates.timeAgo(Date.now())).toBe('now');
    expect(dates.calendar(Date.now())).toMatch(/^Today/);
    document.dispatchEvent(new Event('visibilitychange'));
    expect(dates.timeAgo(earlier)).toBe('20 hours ago');
    expect(dates.calendar(earlier)).toMatch(/^Yesterday/);
  });

  it.each([
    [0, /^Today, 12:30 pm$/],
    [-1, /^Yesterday, 12:30 pm$/],
    [1, /^Tomorrow, 12:30 pm$/],
    [-3, /^\w+day, 12:30 pm$/],
    [-7, /^\w{3} \d+, \d{4}$/],
  ])('names the day that is %d days away', (days, text) => {
    const time = new Date();
    time.setDate(time.getDate() + days);
    expect(TestBed.inject(DateFormat).calendar(time.setHours(12, 30))).toMatch(text);
  });

  it.each([
    [0.2, '12 seconds'],
    [1, '1 minute'],
    [20, '20 minutes'],
    [90, '1.5 hours'],
  ])('tells how long %d minutes are', (minutes, text) => {
    expect(TestBed.inject(DateFormat).duration(minutes)).toBe(text);
  });
});
