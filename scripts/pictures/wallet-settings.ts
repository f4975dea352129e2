import type { Page } from '@playwright/test';
import type { PageName } from '../../src/pages/registry';
import { appOf, pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

const LONG_NAME =
  'Haushaltskasse der Wohngemeinschaft Donaudampfschifffahrtsgesellschaftsstraße 12';

const XPUB =
  'xpub6CatWdiZiodmUeTDp8LT5or8nmbKNcuyvz7WyksVFkKB4RHwCD3XyuvPEbvqAQY3rAPshWcMLoP2fMFMKHPJ4ZeZXYVUhLv1VMrjPC7PW6V';

export const WALLET_SETTINGS: Screen[] = [
  { name: 'wallet-settings-name', open: (page) => openPage(page, 'WalletNamePage') },
  { name: 'wallet-settings-delete', open: (page) => openPage(page, 'WalletDeletePage') },
  {
    name: 'wallet-settings-information',
    open: (page) => openPage(page, 'WalletInformationPage', { canSign: false }),
    height: 1500,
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
      await page.getByLabel('Set up a password').fill('correct horse');
      await page.getByLabel('Repeat the password').fill('battery staple');
      await page.getByRole('button', { name: 'Show advanced options' }).click();
      await page.getByRole('checkbox').click();
    },
  },
];

function openExport(page: Page, facts?: object): Promise<void> {
  return openPage(page, 'WalletExportPage', facts);
}

/** Opens a page of a wallet that no service knows. */
async function openPage(page: Page, name: PageName, facts: object = {}): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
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
  await app.evaluate(
    ({ profile }, wallet) => void (profile.wallet as Map<string, unknown>).set('w', wallet),
    wallet,
  );
  await pushPage(page, name, { walletId: 'w', keyId: 'read-only' });
  await page.locator('.ion-page:last-child > ion-content').last().waitFor();
}
