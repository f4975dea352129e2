/*
 * Runs the price card with a fixed clock and made-up prices. Each request is noted in `asked`,
 * which tells whether the card wanted today's price or the whole week, and in which currency.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigProvider } from '../../providers/config/config.provider';
import { PriceProvider } from '../../providers/price/price.provider';
import { PriceCard } from './price-card';

/** "eth EUR" for a price of today, "eth EUR 7d" for those of the week. */
let asked: string[];
let isDown = false;
/**
 * Shared by the tests and changed within them, so each test sets the currency before it creates a
 * card.
 */
const settings = { alternativeIsoCode: 'EUR' };

beforeEach(() => {
  asked = [];
  vi.useFakeTimers({ now: new Date(2027, 0, 15, 12) });
  const prices: Partial<PriceProvider> = {
    getCurrentBitcoinPrice: (isoCode, coin) => {
      asked.push(`${coin} ${isoCode}`);
      return Promise.resolve({ ts: Date.now(), rate: 300 });
    },
    // Answers newest first, as the card turns the order round. For eth it fails each time, which
    // shows how a coin without prices behaves.
    getHistoricalBitcoinPrice: (isoCode, coin) => {
      asked.push(`${coin} ${isoCode} 7d`);
      if (coin === 'eth' || isDown) return Promise.reject(new Error('It has no prices'));
      return Promise.resolve([250, 220, 200].map((rate) => ({ ts: Date.now(), rate })));
    },
  };
  vi.spyOn(console, 'error').mockReturnValue();
  TestBed.configureTestingModule({
    providers: [
      { provide: ConfigProvider, useValue: { get: () => ({ wallet: { settings } }) } },
      { provide: PriceProvider, useValue: prices },
    ],
  });
});

afterEach(() => vi.useRealTimers());

/**
 * The first wait settles what the card asked for on creation, and `asked` is then emptied, so the
 * answer holds the requests of `updateCharts` alone.
 */
async function update(card: PriceCard): Promise<string> {
  await vi.advanceTimersByTimeAsync(0);
  asked = [];
  card.updateCharts();
  await vi.advanceTimersByTimeAsync(0);
  return asked.join();
}

it('asks for the past week once a day, and after a change of the currency', async () => {
  settings.alternativeIsoCode = 'EUR';
  const card = TestBed.runInInjectionContext(() => new PriceCard());
  expect(await update(card)).toBe('btc EUR,bch EUR,eth EUR');
  const [btc, , eth] = card.coins;
  // The current price of 300 has taken the place of 250, the newest of the week. From 200 to 300
  // is a change of 50 percent.
  expect(btc.rates()).toEqual([200, 220, 300]);
  expect([btc.currentPrice(), btc.averagePrice()]).toEqual([300, 50]);
  expect([eth.currentPrice(), eth.averagePrice()]).toEqual([0, 0]);

  // Just 13 hours later, but past midnight, so the newest price is now one of yesterday.
  vi.setSystemTime(new Date(2027, 0, 16, 1));
  expect(await update(card)).toBe('btc EUR 7d,bch EUR 7d,eth EUR 7d');
  // JPY isn't among the card's currencies, so it asks in USD.
  settings.alternativeIsoCode = 'JPY';
  expect(await update(card)).toBe('btc USD 7d,bch USD 7d,eth USD 7d');
});

it('names the currency of the prices that it shows, also when there are none in the new one', async () => {
  settings.alternativeIsoCode = 'EUR';
  const fixture = TestBed.createComponent(PriceCard);
  const card = fixture.componentInstance;
  const shown = () => {
    fixture.detectChanges();
    return (fixture.nativeElement as HTMLElement).querySelector('.amount')!.textContent.trim();
  };
  await update(card);
  expect(shown()).toBe('300.00 EUR');
  settings.alternativeIsoCode = 'GBP';
  isDown = true;
  await update(card);
  expect(shown()).toBe('300.00 EUR');
  isDown = false;
  // The card is set to GBP already, but the coin still holds prices in EUR, so its week is asked
  // for again.
  await update(card);
  expect(shown()).toBe('250.00 GBP');
});
