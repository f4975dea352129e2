/*
 * Checks RateProvider against made-up answers, which RateSources gives in place of fetch and which
 * tests swap or delete by URL to play new rates and outages. Creating the provider starts the
 * loading, so the stub must stand before the first inject. Most tests wait in loadedRates for four
 * coins and then count sources.requests to see whether something was fetched again. The age of
 * rates is tested by moving Date alone.
 */
import { TestBed } from '@angular/core/testing';
import { env } from '../../environments/environment';
import { Logger } from '../logger/logger';
import { RateProvider } from './rate.provider';
import { RateSources } from './testing';

const { btc, nvx, eth } = env.ratesAPI;

let sources: RateSources;

beforeEach(() => {
  sources = new RateSources();
  vi.stubGlobal('fetch', sources.fetch);
  vi.spyOn(console, 'error').mockReturnValue();
});

afterEach(() => {
  // Both are undone here because a test that fails halfway would otherwise leave its clock or
  // fetch to the next.
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function loadedRates(): Promise<RateProvider> {
  const rates = TestBed.inject(RateProvider);
  await vi.waitUntil(() =>
    (['btc', 'bch', 'nvx', 'eth'] as const).every((coin) => rates.isCoinAvailable(coin)),
  );
  return rates;
}

it('turns coins into money and back', async () => {
  const rates = await loadedRates();
  // 1e8 of the smallest unit are one bitcoin, worth 40,000 USD. In the next line, 5e17 are half an
  // ether, so one is worth 2700 EUR; then 20 / 40,000 = 0.0005 bitcoin gives 50,000 units.
  expect(rates.toFiat(1e8, 'USD', 'btc')).toBe(40_000);
  expect(rates.toFiat(5e17, 'EUR', 'eth')).toBe(1350);
  expect(rates.fromFiat(20, 'USD', 'btc')).toBe(50_000);
  // NaN stands for an unknown currency while rates are there; before they are loaded, the answer
  // is null.
  expect(rates.toFiat(1, 'XYZ', 'btc')).toBeNaN();
  expect(rates.fromFiat(1, 'XYZ', 'btc')).toBeNaN();

  // Compared with a tolerance because these rates come out of floating-point arithmetic. 0.8 USD
  // times 0.9 gives 0.72 EUR, and 25,000,000 units are 2.5 coins: 2.5 × 0.8 = 2.
  expect(rates.getRate('USD', 'nvx')).toBeCloseTo(0.8, 12);
  expect(rates.getRate('EUR', 'nvx')).toBeCloseTo(0.72, 12);
  expect(rates.toFiat(25_000_000, 'USD', 'nvx')).toBeCloseTo(2, 12);

  expect(rates.getUsdRate('EUR')).toBe(0.9);
  expect(rates.getUsdRate('AUD')).toBe(0);
  expect(rates.getUsdRate('XYZ')).toBeNaN();
});

it('lists every currency once, by name', async () => {
  const rates = await loadedRates();
  expect(rates.listAlternatives(true).map(({ isoCode }) => isoCode)).toEqual(['AUD', 'EUR', 'USD']);
  expect(rates.listAlternatives(false)[0]).toEqual({ name: 'US Dollar', isoCode: 'USD' });
});

it('knows no value before the rates are there', () => {
  const rates = TestBed.inject(RateProvider);
  expect(rates.toFiat(1, 'USD', 'btc')).toBeNull();
  expect(rates.fromFiat(1, 'USD', 'btc')).toBeNull();
  expect(rates.getUsdRate('EUR')).toBe(0);
});

it('loads rates again when they are asked for after a failure', async () => {
  const list = sources.answers[btc];
  delete sources.answers[btc];
  const rates = TestBed.inject(RateProvider);
  await expect(rates.whenRatesAvailable('nvx')).rejects.toThrow('503');
  expect(TestBed.inject(Logger).get(1)).toHaveLength(2);
  // The nvx rate depends on the bitcoin list, so without that list its own source isn't asked.
  expect(sources.requests).not.toContain(nvx);

  sources.answers[btc] = list;
  await rates.whenRatesAvailable('nvx');
  expect(rates.getRate('USD', 'nvx')).toBeCloseTo(0.8, 12);

  // Empties the list in place, so the count starts over. Asking for rates that are already loaded
  // must then add no request.
  sources.requests.length = 0;
  await rates.whenRatesAvailable('nvx');
  expect(sources.requests).toEqual([]);
});

it('renews old rates, and keeps them if there are no new ones', async () => {
  const rates = await loadedRates();
  rates.renewRates();
  // The four requests of the first load; rates this fresh are not renewed.
  expect(sources.requests).toHaveLength(4);
  // Faking Date alone leaves the real timers running, which waitUntil needs for its polling.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  sources.answers[btc] = [{ code: 'USD', name: 'US Dollar', rate: 50_000 }];
  delete sources.answers[eth];
  rates.renewRates();
  // The second call falls into the running renewal and adds nothing: 4 + 4 = 8 requests in the
  // end.
  rates.renewRates();
  // Only the bitcoin price changed, yet nvx follows: 0.8 × 50,000 / 40,000 = 1.
  await vi.waitUntil(() => rates.getRate('USD', 'nvx')! > 0.9);
  expect(rates.getRate('USD', 'eth')).toBe(3000);
  expect(sources.requests).toHaveLength(8);
  expect(rates.getAlternatives()).toHaveLength(9);

  sources.answers[eth] = [{ code: 'USD', name: 'US Dollar', rate: 4000 }];
  // The clock stays where it is: the renewal of eth failed, so its old rate is still due and a
  // further call fetches it.
  await vi.waitUntil(() => {
    rates.renewRates();
    return rates.getRate('USD', 'eth') === 4000;
  });
});

it('takes rates for old that were loaded by a clock ahead', async () => {
  const rates = await loadedRates();
  // The load time now lies an hour in the future, which must not keep the rates from being
  // renewed.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  rates.renewRates();
  expect(sources.requests.length).toBeGreaterThan(4);
});

it.each([['a page of a network that wants a login'], [{ error: 'none' }], [{ rate: 0 }]])(
  'takes no rates from %j',
  async (answer) => {
    // Text, an object that isn't a list, and a rate of 0 must each be refused by both sources.
    sources.answers[eth] = sources.answers[nvx] = answer;
    const rates = TestBed.inject(RateProvider);
    await expect(rates.whenRatesAvailable('eth')).rejects.toThrow();
    await expect(rates.whenRatesAvailable('nvx')).rejects.toThrow();
    expect(rates.isCoinAvailable('nvx')).toBe(false);
  },
);

it('gives the rate at the hour of a time, or nothing', async () => {
  const rates = TestBed.inject(RateProvider);
  // The time is cut to the full hour: 1,600,000,000,000 less the remainder of 1,600,000 ms is
  // 1,599,998,400,000. No answer is set for this URL yet, and the failure gives undefined, not a
  // rejection.
  const url = `${env.historicRatesAPI}/USD?coin=nvx&ts=1599998400000`;
  expect(await rates.getHistoricFiatRate('USD', 'nvx', 1_600_000_000_000)).toBeUndefined();
  sources.answers[url] = { ts: 1_600_000_000_000, rate: 0.5 };
  expect(await rates.getHistoricFiatRate('USD', 'nvx', '1600000000000')).toEqual(
    sources.answers[url],
  );
});
