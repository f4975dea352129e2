/*
 * Asks the rate route over HTTP for known and unknown currencies, coins and times, and expects
 * either the number `rateAt` gives or no `rate` in the answer at all.
 */
import { rateAt } from '../rates/rates';
import { TestBed } from './testing';

const bed = new TestBed();
afterAll(() => bed.stop());

const THEN = 1_600_000_000_000;

// The expected rates are worked out while this table is built, before the first request.
it.each([
  ['USD?coin=eth', rateAt('eth', 'USD', bed.time)],
  [`EUR?coin=nvx&ts=${THEN}`, rateAt('nvx', 'EUR', THEN)],
  ['NVX?provider=Binance', rateAt('nvx', 'BTC', bed.time)],
  ['XYZ?coin=btc', undefined],
  ['USD?coin=xyz', undefined],
  ['USD?coin=btc&ts=then', undefined],
])('tells the rate of %s', async (query, rate) => {
  const response = await bed.get(`fiatrates/${query}`);
  expect(response.headers).toMatchObject({ 'access-control-allow-origin': '*' });
  expect(response.json<{ rate?: number }>().rate).toBe(rate);
});
