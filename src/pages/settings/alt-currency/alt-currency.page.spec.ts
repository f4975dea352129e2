/*
 * Tests the currency page through its rendered rows, with rates from local services that can be
 * told to fail. `open` creates a page, calls `ionViewWillEnter` by hand and returns helpers that
 * read the lists or act as the user does. The services run for the whole file, while the test bed
 * and the configuration are set up for each test.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { Wallet } from '../../../models/wallet';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { LocalServices } from '../../../testing/local-services';
import { AltCurrencyPage } from './alt-currency.page';

let services: LocalServices;

beforeAll(async () => {
  services = await LocalServices.start();
});

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  TestBed.configureTestingModule({
    providers: [{ provide: PageStack, useValue: { pop: vi.fn() } }],
  });
  await TestBed.inject(ConfigProvider).load();
});

// Ends the failures that a test has set, even if it broke off before it could do so itself.
afterEach(() => services.fail());

afterAll(() => services.leave());

async function open() {
  const fixture = TestBed.createComponent(AltCurrencyPage);
  await fixture.componentInstance.ionViewWillEnter();
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  // One array of codes for each `ion-list`, so a comparison checks how many lists there are as
  // well as their rows.
  const lists = () =>
    [...element.querySelectorAll('ion-list')].map((list) =>
      [...list.querySelectorAll('ion-note')].map((code) => code.textContent),
    );
  return {
    lists,
    text: () => element.textContent,
    // The endless list has a spinner of its own.
    isWaiting: () => !!element.querySelector('ion-spinner:not(ion-infinite-scroll *)'),
    choose: (code: string) =>
      [...element.querySelectorAll('ion-item')]
        .find(({ textContent }) => textContent.includes(code))!
        .click(),
    search: async (value: string) => {
      const detail = { value };
      element
        .querySelector('ion-searchbar')!
        .dispatchEvent(new CustomEvent('ionInput', { detail }));
      await fixture.whenStable();
    },
    scroll: async () => {
      const complete = vi.fn();
      // Calls the step directly, with brackets to reach a protected method. `complete` has to be
      // called in any case, or the endless list would go on waiting.
      await fixture.componentInstance['loadAltCurrencies']({ complete });
      await fixture.whenStable();
      expect(complete).toHaveBeenCalledOnce();
    },
  };
}

it('says that there are no rates, and lists the currencies once there are', async () => {
  await services.fail({ path: 'rates', status: 503 });
  // Not `open`, which would create a new page: the same one is entered twice and has to recover
  // from its failure.
  const fixture = TestBed.createComponent(AltCurrencyPage);
  const text = async () => {
    await fixture.componentInstance.ionViewWillEnter();
    await fixture.whenStable();
    return (fixture.nativeElement as HTMLElement).textContent;
  };
  expect(await text()).toContain("The currencies can't be loaded now.");
  await services.fail();
  expect(await text()).toContain('Australian Dollar');
});

it('shows more currencies by steps, and all that match a text', async () => {
  const page = await open();
  // Nothing was chosen before, so there is one list, with the first 2 × 10 rows.
  expect(page.lists().map(({ length }) => length)).toEqual([20]);
  // Not awaited yet: the step waits 300 ms, and the search comes in between. When the step ends,
  // its count of 30 must not replace the unlimited one that the search has set.
  const scrolling = page.scroll();
  await page.search('uS dOl');
  await scrolling;
  expect(page.lists()).toEqual([['USD']]);
  // The page leaves BTC out of its list, so this text matches no row.
  await page.search('btc');
  expect(page.lists()).toEqual([]);
  expect([page.isWaiting(), page.text()]).toEqual([
    false,
    expect.stringContaining('Nothing found'),
  ]);
  await page.search('');
  const [all] = page.lists();
  expect(all.length).toBeGreaterThan(100);
  // No currency is listed twice.
  expect(new Set(all).size).toBe(all.length);

  const next = await open();
  await next.scroll();
  await next.scroll();
  // From 20 rows, the two steps lead to 30 and then 40, in the same order as in the full list.
  expect(next.lists()).toEqual([all.slice(0, 40)]);
});

it('keeps the last three at hand', async () => {
  // The list grows from EUR to USD, EUR; the second EUR moves to the front, CHF makes three, and
  // JPY pushes out USD, the oldest.
  for (const code of ['EUR', 'USD', 'EUR', 'CHF', 'JPY']) {
    const page = await open();
    await page.search(code);
    page.choose(code);
  }
  expect(TestBed.inject(ConfigProvider).get().wallet.settings).toMatchObject({
    alternativeName: 'Japanese Yen',
    alternativeIsoCode: 'JPY',
  });
  const page = await open();
  expect(page.lists()[0]).toEqual(['JPY', 'CHF', 'EUR']);
  await page.search('eur');
  // The search does not narrow the list of the last ones. EUR is not repeated below, as the list
  // of all leaves these out.
  expect(page.lists()).toEqual([['JPY', 'CHF', 'EUR']]);
});

it('counts the known balances in the new currency at once', async () => {
  const wallets = ['USD', 'EUR'].map((code) => ({ cachedStatus: { alternativeIsoCode: code } }));
  // Has no currency yet, so there is nothing to replace.
  const unknown = { cachedStatus: {} };
  const known = [...wallets, unknown] as Wallet[];
  vi.spyOn(TestBed.inject(ProfileProvider), 'getWallets').mockReturnValue(known);
  vi.spyOn(TestBed.inject(WalletProvider), 'updateRemotePreferences').mockResolvedValue();
  const page = await open();
  await page.search('JPY');
  page.choose('JPY');
  // Nothing is awaited after the click, so `save` has to change the codes before it first gives
  // way to other work.
  expect(wallets.map(({ cachedStatus }) => cachedStatus.alternativeIsoCode)).toEqual([
    'JPY',
    'JPY',
  ]);
  expect(unknown.cachedStatus).toEqual({});
});

it('offers the last ones without rates, and starts anew with a damaged list', async () => {
  await services.fail({ path: '/api/rates', times: 10, status: 500 });
  const persistence = TestBed.inject(PersistenceProvider);
  await persistence.setLastCurrencyUsed('[{"name":"Euro","isoCode":"EUR"}]');
  const page = await open();
  // The last ones come from the device, so they are shown although the rates are refused.
  expect(page.lists()).toEqual([['EUR']]);
  expect(page.isWaiting()).toBe(false);
  await services.fail();
  // Text that is cut off counts as an empty list. It must not keep the page from listing the rest.
  await persistence.setLastCurrencyUsed('{"name":');
  expect((await open()).lists().map(({ length }) => length)).toEqual([20]);
});
