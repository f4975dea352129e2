/*
 * Runs the provider against local services while only `Date` is faked, so the age of the directory
 * is set by hand and requests still take their real course.
 */
import { TestBed } from '@angular/core/testing';
import { LocalServices } from '../../testing/local-services';
import { ShopsProvider } from './shops.provider';

let services: LocalServices;
beforeAll(async () => {
  services = await LocalServices.start();
});
afterAll(() => services.leave());
afterEach(() => vi.useRealTimers());

it('asks for the shops anew after ten minutes, and keeps them while there is no answer', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1_800_000_000_000 });
  const shops = TestBed.inject(ShopsProvider);
  await services.fail({ status: 500 });
  await expect(shops.getDirectory()).rejects.toThrow('500');
  await services.fail();
  const directory = await shops.getDirectory();
  expect(directory?.Stores?.length).toBeGreaterThan(20);

  // The directory came at second 1800000000, so it lasts until 1800000600. This time rounds down
  // to 1800000599, one second short; a millisecond later the two are equal and the provider asks
  // again.
  vi.setSystemTime(1_800_000_599_999);
  expect(await shops.getDirectory()).toBeUndefined();
  vi.setSystemTime(1_800_000_600_000);
  for (const body of ['out of order', 'null', { login: 'required' }]) {
    await services.fail({ body });
    await expect(shops.getDirectory()).rejects.toThrow();
  }
  // A refused answer changes neither the directory nor its time, which is why each body above led
  // to a new request.
  expect(shops.shopDirectory).toBe(directory);
  await services.fail();
  expect(await shops.getDirectory()).toEqual(directory);
});
