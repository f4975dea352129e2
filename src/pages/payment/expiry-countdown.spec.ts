/*
 * Checks `ExpiryCountdown` with a fake clock that stands at 22:13:20.900 UTC on 14 November 2023.
 * The odd 900 ms show that both times are cut to whole seconds before they are subtracted.
 */
import { TestBed } from '@angular/core/testing';
import type { Wallet } from '../../models/wallet';
import { TwcProvider } from '../../providers/twc/twc.provider';
import { ExpiryCountdown } from './expiry-countdown';

/**
 * The class calls `inject` in its fields, so it can only be built within an injection context.
 */
const start = (payer?: () => Wallet | undefined) =>
  TestBed.runInInjectionContext(() => new ExpiryCountdown(payer));

beforeEach(async () => {
  await TestBed.inject(TwcProvider).load();
  vi.useFakeTimers({ now: 1_700_000_000_900 });
});
afterEach(() => vi.useRealTimers());

it('counts down to the second, and once', () => {
  const countDown = start();
  countDown.paymentTimeControl('2023-11-14T22:13:00Z');
  // Takes the place of the countdown above, which had run out. 22.5 is cut to 22 and 20.9 to 20,
  // which leaves 2 seconds.
  countDown.paymentTimeControl('2023-11-14T22:13:22.500Z');
  expect(countDown.remaining()).toBe('00:02');
  vi.advanceTimersByTime(2000);
  // 0 seconds left is still in time; only -1, a second later, is too late.
  expect([countDown.remaining(), countDown.expired()]).toEqual(['00:00', false]);
  vi.advanceTimersByTime(1000);
  expect([countDown.remaining(), countDown.expired()]).toEqual(['Expired', true]);
  // One timer, though two countdowns were started: the second call cleared the first interval.
  expect(vi.getTimerCount()).toBe(1);
  countDown.stop();
  expect(vi.getTimerCount()).toBe(0);
});

it('leaves a request open that tells no time', () => {
  const countDown = start();
  countDown.paymentTimeControl();
  expect([countDown.remaining(), countDown.expired()]).toEqual(['', false]);
  countDown.stop();
});

it('goes by the clock of the service that sends the payment, as soon as that is known', () => {
  const hour = 3_600_000;
  let clockLead = 0;
  const wallet = { serviceTime: () => Date.now() + clockLead } as Wallet;
  const countDown = start(() => wallet);
  // By the phone's clock this ended 59 minutes ago. Once the service's clock proves an hour
  // behind, 60 seconds are left, and 59 after the next tick.
  countDown.paymentTimeControl(Date.now() - hour + 60_000);
  expect(countDown.expired()).toBe(true);
  clockLead = -hour;
  vi.advanceTimersByTime(1000);
  expect([countDown.remaining(), countDown.expired()]).toEqual(['00:59', false]);
  countDown.stop();
});
