/*
 * Runs the countdown on a faked clock, past its expiry and without one.
 */
import { ExpiryCountdown } from './expiry-countdown';

beforeEach(() => vi.useFakeTimers({ now: 1_700_000_000_900 }));
afterEach(() => vi.useRealTimers());

it('counts down to the second, and once', () => {
  const countDown = new ExpiryCountdown();
  countDown.paymentTimeControl('2023-11-14T22:13:00Z');
  countDown.paymentTimeControl('2023-11-14T22:13:22.500Z');
  // Both times are floored to whole seconds: 22.5 becomes 22 and the clock's 20.9 becomes 20.
  expect(countDown.remaining()).toBe('00:02');
  vi.advanceTimersByTime(2000);
  expect([countDown.remaining(), countDown.expired()]).toEqual(['00:00', false]);
  vi.advanceTimersByTime(1000);
  expect([countDown.remaining(), countDown.expired()]).toEqual(['Expired', true]);
  // Falling to -1 has cleared the interval.
  expect(vi.getTimerCount()).toBe(0);
});

it('leaves a request open that tells no time', () => {
  const countDown = new ExpiryCountdown();
  countDown.paymentTimeControl();
  expect([countDown.remaining(), countDown.expired()]).toEqual(['', false]);
  // Without an expiry the interval never ends by itself.
  countDown.stop();
});
