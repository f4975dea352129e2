/*
 * Runs the price provider against local services, which are started once and shared by the tests.
 * One test fixes the clock to check the times asked for, the other compares prices with those of
 * the rate provider.
 */
import { TestBed } from '@angular/core/testing';
import { LocalServices } from '../../testing/local-services';
import { RateProvider } from '../rate/rate.provider';
import { PriceProvider } from './price.provider';

let services: LocalServices;
beforeAll(async () => {
  services = await LocalServices.start();
});
afterEach(() => {
  vi.useRealTimers();
});
afterAll(() => services.leave());

it('asks for the price of now and of six afternoons', async () => {
  // Only Date is faked, so real timers go on running while the requests are awaited. The 123
  // milliseconds must be gone from the first expected time.
  vi.useFakeTimers({ now: new Date(2024, 2, 10, 9, 0, 0, 123), toFake: ['Date'] });
  const week = await TestBed.inject(PriceProvider).getHistoricalBitcoinPrice('EUR', 'btc');
  expect(week.map(({ ts }) => ts)).toEqual([
    new Date(2024, 2, 10, 9).getTime(),
    ...[9, 8, 7, 6, 5, 4].map((day) => new Date(2024, 2, day, 15).getTime()),
  ]);
});

it.each(['btc', 'bch', 'nvx', 'eth'] as const)('agrees with the rates of %s', async (coin) => {
  const rates = TestBed.inject(RateProvider);
  await rates.whenRatesAvailable(coin);
  const { rate } = await TestBed.inject(PriceProvider).getCurrentBitcoinPrice('EUR', coin);
  // The quotient makes one tolerance fit coins of any price: here within 0.005 of 1, below within
  // 0.05.
  expect(rates.getRate('EUR', coin)! / rate).toBeCloseTo(1, 2);
  const historic = await rates.getHistoricFiatRate('EUR', coin, Date.now());
  // That of the full hour
  expect(historic!.rate! / rate).toBeCloseTo(1, 1);
});
