/*
 * Checks the generated prices by their properties instead of fixed numbers, first on rateAt
 * directly and then through the HTTP routes on a fastify app that never listens on a port. The
 * times are handed in, except for the routes, which read the clock and so need a faked Date.
 */
import fastify from 'fastify';
import { rateAt } from './rates';
import { addRateRoutes } from './routes';

const NOON = Date.UTC(2026, 4, 10, 12);
const HOUR = 3_600_000;

afterEach(() => vi.useRealTimers());

it.each(['btc', 'bch', 'nvx', 'eth'] as const)('moves the price of %s, but gently', (coin) => {
  for (let hour = 1; hour <= 24 * 30; hour++) {
    const before = rateAt(coin, 'USD', NOON + (hour - 1) * HOUR)!;
    const change = rateAt(coin, 'USD', NOON + hour * HOUR)! / before - 1;
    // Prices are rounded to 8 significant digits, so this also asks that an hour's change survives
    // the rounding.
    expect(Math.abs(change)).toBeGreaterThan(0);
    expect(Math.abs(change)).toBeLessThan(0.05);
  }
});

it('gives the price of NVX in bitcoin that its dollar price means', () => {
  const inBitcoin = rateAt('nvx', 'BTC', NOON)!;
  expect(inBitcoin * rateAt('btc', 'USD', NOON)!).toBeCloseTo(rateAt('nvx', 'USD', NOON)!, 4);
});

// Object.hasOwn keeps out `constructor`, which a plain lookup would find on the prototype. NaN
// fails the comparison with the first time that has a price, as 2009 does.
it.each([
  ['XXX', NOON],
  ['constructor', NOON],
  ['USD', Date.UTC(2009, 0, 1)],
  ['USD', NaN],
])('knows no price in %s at %s', (iso, time) => {
  expect(rateAt('btc', iso, time)).toBeUndefined();
});

it('lists the prices of each coin', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOON });
  const app = fastify();
  addRateRoutes(app);
  const dollars = async (path: string) => {
    const list = (await app.inject(path)).json<{ code: string; name: string; rate: number }[]>();
    const entry = list.find(({ code }) => code === 'USD')!;
    expect(entry.name).toBe('US Dollar');
    return entry.rate;
  };
  expect(await dollars('/api/rates')).toBeCloseTo(rateAt('btc', 'USD', NOON)!, 0);
  expect(await dollars('/api/rates/bch')).toBeCloseTo(rateAt('bch', 'USD', NOON)!, 1);
  expect(await dollars('/api/rates/eth')).toBeCloseTo(rateAt('eth', 'USD', NOON)!, 1);
});
