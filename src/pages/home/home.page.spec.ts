/*
 * Tests the decisions of `HomePage` by calling its methods, without rendering its template. `open`
 * builds the page around the given wallets, with stubs for the stack and the wallet lists. Where a
 * method leads to another page, the test looks at what reached `push`. The feedback test goes
 * through `PersistenceProvider` instead and reads the record back.
 */
import { ElementRef, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { READ_ONLY, type Wallet } from '../../models/wallet';
import { AppInfo, AppProvider } from '../../providers/app/app.provider';
import { PersistenceProvider } from '../../providers/persistence/persistence.provider';
import { WalletRefresh } from '../../providers/wallet-refresh/wallet-refresh.provider';
import { HomeClipboard } from './home-clipboard';
import { HomePage } from './home.page';
import { ServerMessages } from './server-message/server-messages';

const push = vi.fn();

/**
 * By default a wallet whose key can take a further account. The root path matters to the backup
 * test alone.
 */
function walletOf(keyId: string, canAddNewAccount = true, rootPath = "m/44'/0'/0'"): Wallet {
  return { keyId, canAddNewAccount, credentials: { walletId: 'w1', rootPath } } as Wallet;
}

/** The page with one wallet in each group. */
function open(...wallets: Wallet[]): HomePage {
  // Read-only wallets stay in `wallets` but form no group, as they have no key here.
  const keyed = wallets.filter(({ keyId }) => keyId !== READ_ONLY);
  const refresh = {
    wallets: signal(wallets),
    walletsGroups: signal(keyed.map((wallet) => [wallet])),
    setWallets: vi.fn(),
    debounceSetWallets: vi.fn(),
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: ElementRef, useValue: {} },
      { provide: HomeClipboard, useValue: {} },
      { provide: PageStack, useValue: { push } },
      { provide: ServerMessages, useValue: {} },
      { provide: WalletRefresh, useValue: refresh },
    ],
  });
  // The feedback test compares stored versions with this one, whose major version is 7.
  TestBed.inject(AppProvider).info = { version: '7.1.63' } as AppInfo;
  // `inject` needs an injection context, which a plain `new` would not have.
  const page = TestBed.runInInjectionContext(() => new HomePage());
  // Destroyed at once, as no fixture would do it later. The tests still call its methods.
  page.ngOnDestroy();
  return page;
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  push.mockReset();
});

// Two wallets of 5.50 make $11.00. If one has no value, dots stand in for the sum, since the other
// alone would pass for the total.
it('keeps the place of the total while a coin has no rate', () => {
  const fields = { wallet: {}, totalBalanceSat: 1, alternativeIsoCode: 'USD' };
  const walletWith = (totalBalanceAlternative?: string) =>
    ({ network: 'livenet', cachedStatus: { ...fields, totalBalanceAlternative } }) as Wallet;
  const page = open();
  const totalWith = (value?: string) => page.totalb_group([walletWith('5.50'), walletWith(value)]);
  expect([totalWith('5.50'), totalWith()]).toEqual(['$11.00', '...']);
});

/**
 * What the rows for `AddPage` share. Each of them overrides just what differs.
 */
const MENU = { isMultipleSeed: false, isZeroState: false, keyId: undefined };

// Keys that cannot take an account do not count, nor do read-only wallets: with "a" full, the
// first two rows end in the zero state, even from the card. One usable key is passed on by its id.
// Two need a choice, so no id is passed. From the card, one key leads straight to a new ETH
// wallet.
it.each([
  [[], false, 'AddPage', { ...MENU, isZeroState: true }],
  [[walletOf('a', false), walletOf(READ_ONLY)], true, 'AddPage', { ...MENU, isZeroState: true }],
  [[walletOf('a'), walletOf('b', false)], false, 'AddPage', { ...MENU, keyId: 'a' }],
  [[walletOf('a')], true, 'CreateWalletPage', { isShared: false, coin: 'eth', keyId: 'a' }],
  [[walletOf('a'), walletOf('b')], false, 'AddPage', { ...MENU, isMultipleSeed: true }],
  [[walletOf('a'), walletOf('b')], true, 'AddWalletPage', { isCreate: true, fromEthCard: true }],
])('leads to a further wallet by the keys that can take one', (wallets, fromCard, page, params) => {
  open(...wallets).addWallet(fromCard);
  expect(push).toHaveBeenCalledExactlyOnceWith(page, params);
});

it('expands the first key, then the one tapped, and one at most', () => {
  const page = open(walletOf('a'), walletOf('b'), walletOf('c'));
  const expanded = () => ['a', 'b', 'c'].filter((keyId) => !page.isCollapsed(keyId)).join();
  expect(expanded()).toBe('a');
  page.collapseGroup('b');
  expect(expanded()).toBe('b');
  // A second tap on the open group closes it and opens no other.
  page.collapseGroup('b');
  expect(expanded()).toBe('');
  // Entering the page again expands the first key, even though all were closed.
  page.ionViewWillEnter();
  expect(expanded()).toBe('a');
});

// A wallet on the path m/45' is exported by its own id, while the other is backed up through its
// key.
it.each([
  ["m/44'/0'/0'", 'BackupKeyPage', { keyId: 'a' }],
  ["m/45'", 'WalletExportPage', { walletId: 'w1' }],
])('backs up a key with wallets on %s by %s', (rootPath, page, params) => {
  open().openBackupSettings(walletOf('a', true, rootPath));
  expect(push).toHaveBeenCalledExactlyOnceWith(page, params);
});

// Measured against 7.1.63: 6.9.1 has another major version and is replaced, while 7.0.0 is kept. A
// version that cannot be read is kept too, so the record is not lost over it.
it.each([
  ['the first start', undefined, false],
  ['a new major version', '6.9.1', false],
  ['the same major version', '7.0.0', true],
  ['an unreadable version', 'seven', true],
])('begins a feedback record at %s', async (_, version, isKept) => {
  const page = open();
  const persistence = TestBed.inject(PersistenceProvider);
  // The time of 1 marks the old record, so the end of the test can tell whether it survived.
  if (version) await persistence.setFeedbackInfo({ time: 1, version, sent: true });
  await page.checkFeedbackInfo();
  const time = expect.any(Number) as number;
  expect(await persistence.getFeedbackInfo()).toEqual(
    isKept ? { time: 1, version, sent: true } : { time, version: '7.1.63', sent: false },
  );
});
