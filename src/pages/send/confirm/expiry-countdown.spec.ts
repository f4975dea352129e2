import { ExpiryCountdown } from './expiry-countdown';

beforeEach(() => vi.useFakeTimers({ now: 1_700_000_000_900 }));
afterEach(() => vi.useRealTimers());

it('counts down to the second, and once', () => {
  const countdown = new ExpiryCountdown();
  countdown.start('2023-11-14T22:13:00Z');
  countdown.start('2023-11-14T22:13:22.500Z');
  expect(countdown.remaining()).toBe('00:02');
  vi.advanceTimersByTime(2000);
  expect([countdown.remaining(), countdown.expired()]).toEqual(['00:00', false]);
  vi.advanceTimersByTime(1000);
  expect([countdown.remaining(), countdown.expired()]).toEqual(['Expired', true]);
  expect(vi.getTimerCount()).toBe(0);
});

it('leaves a request open that tells no time', () => {
  const countdown = new ExpiryCountdown();
  countdown.start();
  expect([countdown.remaining(), countdown.expired()]).toEqual(['', false]);
  countdown.stop();
});
