/*
 * Checks the trading provider against services that LocalServices starts once for the whole run.
 * Before each test the settings are loaded first, because every request builds its URL from them.
 * Some tests read the service's ordinary answers, others hand a fault or a body to `fail` for one
 * path and check what the provider makes of it.
 */
import { TestBed } from '@angular/core/testing';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { TraderProvider } from './trader.provider';

let services: LocalServices;
let trader: TraderProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  await TestBed.inject(ConfigProvider).load();
  trader = TestBed.inject(TraderProvider);
});
afterEach(() => services.fail());
afterAll(() => services.leave());

it('counts the coins, but not their sum, and tells which have risen', async () => {
  const known = { CurrencyId: 1, Exchange: 'BINANCE', PriceUSD: 1 };
  const rise = (Symbol: string, PercentChange24h?: number) => ({
    ...known,
    Symbol,
    PercentChange24h,
  });
  // "TOP20" gets 0 and uses up no place, so "NVX" after it is 3, not 4. A change of 0 is no rise,
  // nor is a missing one, since `undefined > 0` is false.
  const coins = [rise('BTC', 0.01), rise('ETH', 0), rise('TOP20', -1), rise('NVX')];
  // Neither null, a bare text, a record without `Symbol` nor a price given as text may pass. They
  // come first in the body, so "BTC" would not have position 1 if they were counted.
  const odd = [null, 'BTC', known, { ...rise('ODD'), PriceUSD: '1' }];
  await services.fail({ path: 'GetTopCoins', body: [...odd, ...coins] });
  expect(await trader.getTopCoins()).toEqual([
    { ...coins[0], Position: 1, IsIncreasing: true },
    { ...coins[1], Position: 2, IsIncreasing: false },
    { ...coins[2], Position: 0, IsIncreasing: false },
    { ...coins[3], Position: 3, IsIncreasing: false },
  ]);
});

it('finds the pairs of each coin', async () => {
  const ids = new Set((await trader.getPairs()).map((pair) => pair.BaseAssetCurrencyId));
  const coins = await trader.getTopCoins();
  // Compares the ids without a pair to an empty list, so that a failure names them.
  expect(coins.map(({ CurrencyId }) => CurrencyId).filter((id) => !ids.has(id))).toEqual([]);
});

it('asks for the trades of some days, or of all time', async () => {
  const week = await trader.getUserStats(7);
  const all = await trader.getUserStats(0);
  expect(week!.Trades).toHaveLength(week!.TradesCount);
  expect(all!.TradesCount).toBeGreaterThan(week!.TradesCount);
  expect(all!.EndBalance).toBe(week!.EndBalance);
});

it.each([
  ['is in trouble', { status: 500 }, { status: 500 }],
  ['answers by a web page', { body: '<html>' }, { message: 'The trading service gave no JSON' }],
])('fails when the service %s', async (_, fault, error) => {
  await services.fail({ path: 'GetTopCoins', ...fault });
  await expect(trader.getTopCoins()).rejects.toMatchObject(error);
});

it('goes to another service as soon as the settings name one', async () => {
  // Takes effect although the provider exists already, as it reads the base URL at each request.
  // Status 0 means that no answer came.
  TestBed.inject(ConfigProvider).set({ trader: { baseUrl: 'http://127.0.0.1:1/' } });
  await expect(trader.getPairs()).rejects.toMatchObject({ status: 0 });
});
