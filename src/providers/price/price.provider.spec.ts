import { TestBed } from '@angular/core/testing';
import { env } from '../../environments/environment';
import { PriceProvider } from './price.provider';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('asks for the price of now and of six afternoons', async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  vi.useFakeTimers({ now: new Date(2024, 2, 10, 9, 0, 0, 123) });
  vi.stubGlobal('fetch', (url: string) => {
    const { origin, pathname, searchParams } = new URL(url);
    expect(origin + pathname).toBe(`${env.walletService}/v1/fiatrates/EUR`);
    expect(searchParams.get('coin')).toBe('btc');
    return Promise.resolve(Response.json({ ts: Number(searchParams.get('ts')), rate: 1 }));
  });

  const prices = TestBed.inject(PriceProvider);
  const week = await prices.getHistoricalBitcoinPrice('EUR', 'btc');
  expect(week.map(({ ts }) => ts)).toEqual([
    new Date(2024, 2, 10, 9).getTime(),
    ...[9, 8, 7, 6, 5, 4].map((day) => new Date(2024, 2, day, 15).getTime()),
  ]);
  expect(await prices.getCurrentBitcoinPrice('EUR', 'btc')).toEqual({ ts: 0, rate: 1 });
});
