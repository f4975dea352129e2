/*
 * Checks the fee levels against local services: how long an answer is kept, how a rate is picked
 * from it, and what is said on failure. The provider keeps the levels of one coin at a time, so
 * the order of the calls within a test decides which of them reach the service.
 */
import { TestBed } from '@angular/core/testing';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { Logger } from '../logger/logger';
import { TwcProvider } from '../twc/twc.provider';
import { FeeProvider } from './fee.provider';

let services: LocalServices;
let fees: FeeProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});

beforeEach(async () => {
  await TestBed.inject(TwcProvider).load();
  fees = TestBed.inject(FeeProvider);
});

afterEach(async () => {
  vi.useRealTimers();
  await services.fail();
});

afterAll(() => services.leave());

it('asks for the levels of a coin once a minute', async () => {
  // Only `Date` is faked; real timers keep running for the requests.
  vi.useFakeTimers({ toFake: ['Date'] });
  // No coin means `btc`, so the next call finds its levels in the cache.
  const first = await fees.getFeeLevels();
  expect(first.fromCache).toBeFalsy();
  expect(first.levels.testnet.map(({ level }) => level)).toEqual(
    Object.keys(fees.getFeeOpts()).filter((level) => level !== 'custom'),
  );
  expect(await fees.getFeeLevels('btc')).toEqual({ levels: first.levels, fromCache: true });

  // A full minute is already too old.
  vi.advanceTimersByTime(60_000);
  expect((await fees.getFeeLevels('btc')).fromCache).toBeFalsy();
  // The clock was ahead.
  vi.setSystemTime(Date.now() - 3_600_000);
  // The cached time now lies an hour ahead, which must not keep the answer alive.
  expect((await fees.getFeeLevels('btc')).fromCache).toBeFalsy();
  // Asking for `bch` replaces the `btc` levels, so these have to be fetched again.
  expect((await fees.getFeeLevels('bch')).fromCache).toBeFalsy();
  expect((await fees.getFeeLevels('btc')).fromCache).toBeFalsy();
});

it('gives the rate of a level', async () => {
  // An undefined network falls back to livenet.
  const rate = await fees.getFeeRate('btc', undefined, 'normal');
  const { levels } = await fees.getFeeLevels('btc');
  expect(levels.livenet).toContainEqual(
    expect.objectContaining({ level: 'normal', feePerKb: rate }),
  );
  // This rate comes from the cache and isn't logged, which leaves one line for two rates.
  await fees.getFeeRate('btc', 'testnet', 'urgent');
  const lines = TestBed.inject(Logger)
    .get()
    .filter(({ msg }) => msg.startsWith('Dynamic fee'));
  expect(lines).toEqual([
    expect.objectContaining({
      msg: `Dynamic fee: normal/livenet ${Math.round(rate! / 1000)} SAT/B`,
    }),
  ]);
});

it('says what it could not get', async () => {
  await expect(fees.getFeeRate('btc', 'livenet', 'slow')).rejects.toThrow(
    'Could not get dynamic fee for level: slow',
  );
  await services.fail({ status: 503 });
  // It takes a coin other than `btc`, whose levels the call above has left in the cache.
  await expect(fees.getFeeLevels('eth')).rejects.toThrow(/^Could not get dynamic fee$/);
  // `custom` returns before the service is asked, so its failure doesn't matter.
  expect(await fees.getFeeRate('eth', 'livenet', 'custom')).toBeUndefined();
});

it('names the levels, and the one that the user has chosen', async () => {
  // Each call builds a new record, so deleting from one leaves the next whole.
  delete fees.getFeeOpts()['custom'];
  expect(fees.getFeeOpts()).toHaveProperty('custom', 'Custom');

  const config = TestBed.inject(ConfigProvider);
  await config.load();
  expect(fees.getCurrentFeeLevel()).toBe('normal');
  config.set({ wallet: { settings: { feeLevel: 'economy' } } });
  expect(fees.getCurrentFeeLevel()).toBe('economy');
});
