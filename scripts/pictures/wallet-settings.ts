/*
 * Pictures the settings of a wallet. openPage puts a made-up wallet in the profile under the id
 * 'w', with the given facts over its usual fields, and pushes the page by that id. States that the
 * wallet's fields can't bring about are set on the page's component afterwards. openAddresses goes
 * further and replaces the wallet's methods, so that the service seems to answer, to fail or to
 * keep silent.
 */
import type { Page } from '@playwright/test';
import type { PageName } from '../../src/pages/registry';
import { appOf, pushPage } from '../../e2e/wallets';
import type { WalletSettingsPage } from '../../src/pages/settings/wallet-settings/wallet-settings.page';
import type { WalletTransactionHistoryPage } from '../../src/pages/settings/wallet-settings/wallet-settings-advanced/wallet-transaction-history/wallet-transaction-history.page';
import type { Screen } from './screens';

const LONG_NAME =
  'Haushaltskasse der Wohngemeinschaft Donaudampfschifffahrtsgesellschaftsstraße 12';

const XPUB =
  'xpub6CatWdiZiodmUeTDp8LT5or8nmbKNcuyvz7WyksVFkKB4RHwCD3XyuvPEbvqAQY3rAPshWcMLoP2fMFMKHPJ4ZeZXYVUhLv1VMrjPC7PW6V';

export const WALLET_SETTINGS: Screen[] = [
  { name: 'wallet-settings', open: (page) => openPage(page, 'WalletSettingsPage'), height: 1000 },
  {
    name: 'wallet-settings-without-key',
    open: (page) => openPage(page, 'WalletSettingsPage', { canSign: false }),
    height: 1000,
  },
  {
    name: 'wallet-settings-biometrics',
    open: async (page) => {
      await openPage(page, 'WalletSettingsPage', { needsBackup: true });
      // Set by hand once the page is there, whatever the machine that takes the pictures offers.
      await page.locator('page-wallet-settings').evaluate((element) => {
        ng.getComponent<WalletSettingsPage>(element)['touchIdAvailable'].set(true);
      });
    },
    height: 1000,
  },
  { name: 'wallet-settings-service', open: (page) => openPage(page, 'WalletServiceUrlPage') },
  {
    name: 'wallet-settings-history',
    // The mere presence of completeHistory makes isComplete true in openPage; the one empty entry
    // makes the history more than an empty list.
    open: (page) =>
      openPage(page, 'WalletTransactionHistoryPage', {
        completeHistoryIsValid: true,
        completeHistory: [{}],
      }),
  },
  {
    name: 'wallet-settings-history-failed',
    open: async (page) => {
      await openPage(page, 'WalletTransactionHistoryPage');
      // The error is put in after the page has opened, so no request has to fail for it.
      await page.locator('page-wallet-transaction-history').evaluate((element) => {
        const text = 'The request could not be understood by the server, which is very busy today';
        ng.getComponent<WalletTransactionHistoryPage>(element)['err'].set(text);
      });
    },
  },
  {
    name: 'wallet-settings-history-none',
    // Without completeHistory the wallet also counts as incomplete, see openPage.
    open: (page) => openPage(page, 'WalletTransactionHistoryPage'),
  },
  {
    name: 'wallet-settings-duplicate',
    // Replaces the credentials as a whole, as openPage spreads the facts only at the top level:
    // the page gets a rootPath and no keys, m or n.
    open: (page) =>
      openPage(page, 'WalletDuplicatePage', { credentials: { rootPath: "m/44'/0'/0'" } }),
  },
  {
    name: 'wallet-settings-duplicate-needs-backup',
    open: (page) =>
      openPage(page, 'WalletDuplicatePage', {
        credentials: { rootPath: "m/44'/0'/0'" },
        needsBackup: true,
      }),
  },
  { name: 'wallet-settings-name', open: (page) => openPage(page, 'WalletNamePage') },
  { name: 'wallet-settings-delete', open: (page) => openPage(page, 'WalletDeletePage') },
  {
    name: 'wallet-settings-information',
    open: (page) => openPage(page, 'WalletInformationPage', { canSign: false }),
    height: 1500,
  },
  {
    name: 'wallet-settings-information-unknown-members',
    // An empty history is enough to make the wallet complete, as only the key is looked for.
    // hasUnknownMembers likewise turns areMembersKnown to false.
    open: (page) =>
      openPage(page, 'WalletInformationPage', { completeHistory: [], hasUnknownMembers: true }),
    height: 1600,
  },
  { name: 'wallet-settings-export', open: (page) => openExport(page) },
  {
    name: 'wallet-settings-export-without-key',
    open: (page) => openExport(page, { canSign: false }),
  },
  {
    name: 'wallet-settings-export-options',
    open: async (page) => {
      await openExport(page);
      // The two passwords differ, so the form is pictured with a pair that doesn't match.
      await page.getByLabel('Set up a password').fill('correct horse');
      await page.getByLabel('Repeat the password').fill('battery staple');
      await page.getByRole('button', { name: 'Show advanced options' }).click();
      await page.getByRole('checkbox').click();
    },
  },
  {
    name: 'wallet-settings-addresses',
    open: (page) => openAddresses(page),
    height: 1700,
  },
  {
    name: 'wallet-settings-addresses-failed',
    open: (page) => openAddresses(page, 'fails'),
  },
  {
    name: 'wallet-settings-addresses-loading',
    open: (page) => openAddresses(page, 'waits'),
  },
  {
    name: 'wallet-settings-addresses-all',
    open: async (page) => {
      await openAddresses(page);
      await page.getByText('View all addresses').click();
      // The list comes after the click, so its first item is waited for.
      await page.locator('page-all-addresses ion-item').first().waitFor();
    },
  },
];

/**
 * The service is 'answers', 'fails' or 'waits'; the text waited for at the end depends on it, so a
 * new word needs an entry there too.
 */
async function openAddresses(page: Page, service = 'answers'): Promise<void> {
  await page.route('**/getFeeLevels', (route) =>
    route.fulfill({
      json: [{ level: 'normal', feePerKb: '10000', nbBlocks: 3 }],
      headers: { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' },
    }),
  );
  // Comes first for the wallet that it puts in the profile, whose methods are replaced below. The
  // addresses page is pushed only after that, so it calls the new ones.
  await openPage(page, 'WalletInformationPage');
  const app = await appOf(page);
  await app.evaluate(({ profile }, service) => {
    // Eight addresses, made a day apart. The amounts grow with the index: the first has 0, the
    // second 123,456 and the last 864,192.
    const addresses = Array.from({ length: 8 }, (_, i) => ({
      address: `qzm47qz5ue99y9yl4aca7jnz7dwgdenl85jkfx3zn${i}`,
      path: `m/0/${i}`,
      createdOn: 1_700_000_000 + i * 86_400,
      amount: i * 123_456,
    }));
    // Makes a method that takes options and a callback. With 'waits' neither condition holds, so
    // the callback is never called and the page goes on loading.
    const answer = (value: unknown) => (_: unknown, done: (...answer: unknown[]) => void) => {
      if (service === 'answers') done(null, value);
      if (service === 'fails') done(new Error('The service is out of order'));
    };
    // Only the first two addresses are given a balance, and that of the first is 0, so the list
    // has to deal with both kinds.
    Object.assign(profile.getWallet('w')!, {
      coin: 'bch',
      getMainAddresses: answer(addresses),
      getBalance: answer({ byAddress: addresses.slice(0, 2) }),
      getUtxos: answer([{ satoshis: 123_456 }, { satoshis: 1_000 }]),
    });
  }, service);
  await pushPage(page, 'WalletAddressesPage', { walletId: 'w' });
  // The text shows that the page has reached the wanted state. It may be there more than once, and
  // Playwright refuses to wait for several matches, hence the first.
  await page
    .getByText({ answers: 'Unused', fails: 'Could not', waits: 'Loading' }[service]!)
    .first()
    .waitFor();
}

function openExport(page: Page, facts?: object): Promise<void> {
  return openPage(page, 'WalletExportPage', facts);
}

/** Opens a page of a wallet that no service knows. */
async function openPage(page: Page, name: PageName, facts: object = {}): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  // The facts come last and replace whole fields; nested ones such as credentials or cachedStatus
  // aren't merged.
  const wallet = {
    id: 'w',
    name: LONG_NAME,
    coin: 'btc',
    network: 'livenet',
    canSign: true,
    credentials: {
      walletId: '5f1c9aa8-3b0e-4b52-8a39-7d3c1f9f0d4e',
      walletName: LONG_NAME,
      m: 2,
      n: 2,
      network: 'livenet',
      rootPath: "m/48'/0'/0'",
      account: 0,
      addressType: 'P2PKH',
      velkerId: 'ann',
      publicKeyRing: [{ xPubKey: XPUB }, { xPubKey: XPUB }],
    },
    cachedStatus: {
      wallet: {
        velkers: [
          { id: 'ann', name: 'Ann' },
          { id: 'bob', name: LONG_NAME },
        ],
      },
      balanceByAddress: [
        { address: '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8', amount: 1_234_567_890 },
        { address: '0x32ed5be73f5c395621287f5cbe1da96caf3c5dec', amount: 1 },
      ],
    },
    ...facts,
  };
  const app = await appOf(page);
  // Only data can be sent into the browser, so the two methods are added there. They go by which
  // keys the facts have, not by their values: hasUnknownMembers: false would still make the
  // members unknown.
  await app.evaluate(({ profile }, facts) => {
    const wallet = {
      ...facts,
      isComplete: () => 'completeHistory' in facts,
      areMembersKnown: () => !('hasUnknownMembers' in facts),
    };
    // Takes the place of any wallet that had this id before.
    (profile.wallet as Map<string, unknown>).set('w', wallet);
  }, wallet);
  await pushPage(page, name, { walletId: 'w' });
  // The page on top is the last one in its outlet; its content has to show before the picture is
  // taken or a component is looked up.
  await page.locator('.ion-page:last-child > ion-content').last().waitFor();
}
