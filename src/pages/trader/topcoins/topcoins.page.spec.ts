/*
 * Runs TopcoinsPage as a plain object, without its template, against a faked trader, page stack
 * and rate source. A test sets `list`, `getPairs` or `sources.answers` and then calls open(),
 * which stands in for Ionic's enter hook. The page loads by itself from there, so results are
 * waited for. The fakes look up their answers at each call, which lets a test change them halfway.
 * `push` is shared and keeps its calls, so tests that check it clear it first.
 */
import { TestBed } from '@angular/core/testing';
import { ToastController } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { env } from '../../../environments/environment';
import { ViewStore } from '../../../platform/view-store/view-store';
import { RateSources } from '../../../providers/rate/testing';
import { SaveFailureProvider } from '../../../providers/save-failure/save-failure.provider';
import { type TopCoin, TraderProvider } from '../../../providers/trader/trader.provider';
import { FavoriteCoins } from './favorite-coins';
import { TopcoinsPage } from './topcoins.page';

let page: TopcoinsPage;
let sources: RateSources;
let list: object[];
let getPairs: () => Promise<object[]>;

const push = vi.fn();

const coin = (Symbol: string, PriceUSD = 1, Exchange = 'BINANCE') => ({
  Symbol,
  PriceUSD,
  Exchange,
});

beforeEach(() => {
  for (const level of ['debug', 'info', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  // Favourites and the seen hint are kept here, and would leak from one test into the next.
  localStorage.clear();
  getPairs = () => Promise.resolve([]);
  sources = new RateSources();
  vi.stubGlobal('fetch', sources.fetch);
  TestBed.configureTestingModule({
    providers: [
      FavoriteCoins,
      { provide: PageStack, useValue: { push } },
      {
        provide: TraderProvider,
        useValue: {
          // Wrapped in a function so that a getPairs replaced during a test is used from the next
          // call on.
          getPairs: () => getPairs(),
          // A copy for each call, so that nothing the page does to its coins can reach the test's
          // list.
          getTopCoins: () => structuredClone(list) as TopCoin[],
        },
      },
    ],
  });
});

afterEach(() => {
  // Stops the page's interval, which would go on loading during later tests.
  page.ngOnDestroy();
  vi.useRealTimers();
});

function open(): void {
  // The page calls inject and effect while it is built, which needs an injection context.
  page = TestBed.runInInjectionContext(() => new TopcoinsPage());
  page.ionViewWillEnter();
}

const prices = () => page.topCoins().map(({ PriceFormatted }) => PriceFormatted);

it('has prices in dollars without any rate, and others as soon as the rates are there', async () => {
  const { [env.ratesAPI.btc]: rates } = sources.answers;
  // No rates at all: dollars must still work, as they count with a rate of 1.
  delete sources.answers[env.ratesAPI.btc];
  list = [coin('A', 0.5), coin('B', 45), coin('C', 0.00001), coin('D', 0.0000002)];
  open();
  // One price for each step of decimals: below 1 four, from 1 on two, below 0.0001 six, below
  // 0.000001 eight.
  const inDollars = ['0.5000', '45.00', '0.000010', '0.00000020'];
  await vi.waitFor(() => expect(prices()).toEqual(inDollars));

  page.selectedCurrency.set({ isoCode: 'EUR' });
  expect(prices()[0]).toBe('-');
  sources.answers[env.ratesAPI.btc] = rates;
  // Entering once more is what asks for the currencies again.
  page.ionViewWillEnter();
  await vi.waitFor(() => expect(page.altCurrencyList()).not.toHaveLength(0));
  // Chosen again, because entering also reads the stored choice. There is none, so the page may
  // have gone back to dollars.
  page.selectedCurrency.set({ isoCode: 'EUR' });
  expect(prices()).toEqual(['0.4500', '40.50', '0.000009', '0.00000018']);
});

it('follows the rates for as long as it is open, also from a start without a network', async () => {
  const { btc } = env.ratesAPI;
  const { [btc]: rates } = sources.answers;
  delete sources.answers[btc];
  list = [coin('A')];
  open();
  await vi.waitFor(() => expect(prices()).toEqual(['1.00']));
  page.selectedCurrency.set({ isoCode: 'EUR' });
  // Loads until the price fits: loadTopCoins starts to renew the rates but doesn't wait for them,
  // so the first load may still count with the former ones.
  const reload = (price: string) =>
    vi.waitFor(async () => {
      await page.loadTopCoins();
      expect(prices()).toEqual([price]);
    });
  await reload('-');
  sources.answers[btc] = rates;
  await reload('0.9000');

  // 40,000 euros and 50,000 dollars for the same coin make 0.8 euros to the dollar.
  sources.answers[btc] = [
    { code: 'USD', name: 'US Dollar', rate: 50_000 },
    { code: 'EUR', name: 'Euro', rate: 40_000 },
  ];
  // A day later for the rates. Only Date is faked, so the timers keep running in real time.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
  await reload('0.8000');
});

it('keeps each coin in its place', async () => {
  const symbols = () => page.topCoins().map(({ Symbol }) => Symbol);
  list = [coin('A'), coin('B'), coin('C', 1, 'BHW')];
  open();
  await vi.waitFor(() => expect(symbols()).toEqual(['A', 'B', 'C']));
  // B is known and stays, D is new and goes in at its index 1, and C gets its new exchange. A is
  // no longer listed but is kept.
  list = [coin('B', 2), coin('D'), coin('C', 1, 'Nexo')];
  await page.loadTopCoins();
  expect(symbols()).toEqual(['A', 'D', 'B', 'C']);
  expect(page.topCoins()[2].PriceUSD).toBe(2);
  expect(page.topCoins()[3].Exchange).toBe('Nexo');
});

it.each([
  ['bT', ['BTC', 'BTT']],
  ['  ', ['BTC', 'ETH', 'BTT']],
  [' bt', []],
])('finds coins of the exchange by "%s"', async (text, found) => {
  // The last coin matches "bt" but belongs to another exchange than the one shown, so it must not
  // be found.
  list = [coin('BTC'), coin('ETH'), coin('BTT'), coin('BTC.B', 1, 'BHW')];
  open();
  await vi.waitFor(() => expect(page.topCoins()).toHaveLength(4));
  page.filter.set(text);
  expect(page.items().map(({ Symbol }) => Symbol)).toEqual(found);
});

it('loses no favourite that is marked before the stored ones are shown', async () => {
  // The page reads this only after half a second, so the coin below is marked while its own copy
  // is still empty.
  localStorage.setItem('view:favList', '[{"id":5}]');
  open();
  const row = { close: () => Promise.resolve() };
  await page.addToFavorite(7, row);
  await vi.waitFor(() => expect(page.fav()).toEqual([{ id: 5 }, { id: 7 }]));
  await page.removeFavorite(5, row);
  // 5 is none of the favourites that everybody starts with.
  expect(localStorage.getItem('view:nvxremove')).toBe('false');
  await page.removeFavorite(7, row);
  expect(localStorage.getItem('view:favList')).toBe('[]');
});

it('tells that a favourite could not be stored, but nothing to who only looks', async () => {
  const tell = vi.spyOn(TestBed.inject(SaveFailureProvider), 'tell').mockReturnValue();
  const full = new Error('disk full');
  // Only writing fails; reading still works, so each change gets as far as storing its list.
  const store = vi.spyOn(TestBed.inject(ViewStore), 'set').mockRejectedValue(full);
  const favorites = TestBed.inject(FavoriteCoins);
  // Without the delay. Reading stores the list too, so this also meets the failing write, but
  // silently.
  await favorites.read(0);
  expect(store).toHaveBeenCalled();
  expect(tell).not.toHaveBeenCalled();
  await favorites.add(7);
  await favorites.remove(7);
  expect(tell.mock.calls).toEqual([[full], [full]]);
});

const PAIRS = [
  { Symbol: 'BTCUSDT', BaseAssetCurrencyId: 1 },
  { Symbol: 'ETHUSDT', BaseAssetCurrencyId: 3 },
];

it('says that the pairs could not be loaded, and asks for them again', async () => {
  list = [{ ...coin('BTC'), CurrencyId: 1 }];
  // Fails for the request made while the page is built as well as for the one made by the tap.
  getPairs = () => Promise.reject(new Error('offline'));
  const toast = vi.spyOn(TestBed.inject(ToastController), 'create');
  push.mockClear();
  open();
  await vi.waitFor(() => expect(page.topCoins()).toHaveLength(1));
  await page.selectCoin(page.topCoins()[0]);
  expect(toast.mock.calls).toMatchObject([
    [{ message: "The signals can't be loaded now. Try again later." }],
  ]);
  expect(push).not.toHaveBeenCalled();
  // Works only if the failed promise was not kept.
  getPairs = () => Promise.resolve(PAIRS);
  await page.selectCoin(page.topCoins()[0]);
  expect(push).toHaveBeenLastCalledWith('DatafeedPage', {
    coin: page.topCoins()[0],
    validPairs: [PAIRS[0]],
  });
});

it('opens the coin that was tapped last, once its pairs are there', async () => {
  list = [
    { ...coin('BTC'), CurrencyId: 1 },
    { ...coin('ETH'), CurrencyId: 3 },
  ];
  // Taken out of the promise, so that the test decides when the pairs arrive.
  let answer!: (pairs: object[]) => void;
  const pairs = new Promise<object[]>((resolve) => (answer = resolve));
  const asked = vi.fn(() => pairs);
  getPairs = asked;
  push.mockClear();
  open();
  await vi.waitFor(() => expect(page.topCoins()).toHaveLength(2));
  const [btc, eth] = page.topCoins();
  // The tap on BTC is overtaken by ETH. Of the two taps on ETH, the first to go on clears the
  // selection, so the second finds nothing to open.
  const taps = [btc, eth, eth].map((coin) => page.selectCoin(coin));
  answer(PAIRS);
  await Promise.all(taps);
  expect(push.mock.calls).toEqual([['DatafeedPage', { coin: eth, validPairs: [PAIRS[1]] }]]);
  // The page's early request and the three taps share one promise.
  expect(asked).toHaveBeenCalledOnce();
});

it('opens no coin to who has gone elsewhere and come back', async () => {
  list = [{ ...coin('BTC'), CurrencyId: 1 }];
  let answer!: (pairs: object[]) => void;
  const pairs = new Promise<object[]>((resolve) => (answer = resolve));
  getPairs = () => pairs;
  push.mockClear();
  open();
  await vi.waitFor(() => expect(page.topCoins()).toHaveLength(1));
  const tap = page.selectCoin(page.topCoins()[0]);
  // Leaving drops the tapped coin, and coming back must not revive it, though the pairs arrive
  // only then.
  page.ionViewWillLeave();
  page.ionViewWillEnter();
  answer(PAIRS);
  await tap;
  expect(push).not.toHaveBeenCalled();
});
