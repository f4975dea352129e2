import type { Page } from '@playwright/test';
import { pushPage } from '../../e2e/wallets';
import type { PageName, PageParams } from '../../src/pages/registry';
import type { Screen } from './screens';

/** The settings of the app and of its keys. */
export const SETTINGS: Screen[] = [
  { name: 'settings-none', open: (page) => openPage(page, 'SettingsPage', undefined, []) },
  {
    name: 'settings',
    open: async (page) => {
      await openPage(page, 'SettingsPage');
      await connectServices(page);
    },
    height: 1800,
  },
  { name: 'settings-lock', open: (page) => openPage(page, 'LockPage', undefined, []) },
  { name: 'settings-lock-backup', open: (page) => openPage(page, 'LockPage') },
  { name: 'key-settings', open: (page) => openKey(page), height: 1500 },
  {
    name: 'key-settings-end',
    open: async (page) => {
      await openKey(page, { needsBackup: false, isPrivKeyEncrypted: true }, 1);
      await page.getByText('Delete').scrollIntoViewIfNeeded();
    },
  },
  {
    name: 'key-settings-reorder',
    open: async (page) => {
      await openKey(page);
      await page.getByRole('button', { name: 'Reorder' }).click();
    },
  },
  {
    name: 'key-settings-read-only',
    open: (page) =>
      openKey(page, { name: 'Read Only Wallets', canSign: false, needsBackup: false }),
  },
  { name: 'key-name', open: (page) => openPage(page, 'WalletGroupNamePage', { keyId: 'k' }) },
  { name: 'key-export', open: (page) => openPage(page, 'WalletGroupQrExportPage', { keyId: 'k' }) },
  {
    name: 'key-extended',
    open: (page) => openPage(page, 'WalletGroupExtendedPrivateKeyPage', { keyId: 'k' }),
  },
  { name: 'key-delete', open: (page) => openPage(page, 'WalletGroupDeletePage', { keyId: 'k' }) },
];

const GROUP = {
  name: 'The key of the first years, kept in the safe',
  canSign: true,
  needsBackup: true,
  isDeletedSeed: false,
  isPrivKeyEncrypted: false,
};

const WALLETS = [
  { name: 'Savings', coin: 'btc' },
  { name: 'Summer house by the lake, with Ann, Ben and all of the others', coin: 'nvx' },
  { name: 'Test coins', coin: 'btc', network: 'testnet', hidden: true },
].map((wallet, index) => ({
  ...{ id: `${index}`, keyId: 'k', canSign: true, canAddNewAccount: true, network: 'livenet' },
  ...{ needsBackup: true, credentials: { walletId: `${index}`, rootPath: "m/44'/0'/0'" } },
  ...wallet,
}));

interface App {
  keys: object;
  platformProvider: { isPhoneShell: boolean };
  profile: object;
}

async function openPage<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
  wallets: object[] = WALLETS,
  group: object = GROUP,
): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await page.locator('page-home').waitFor();
  await page.evaluate(
    ([wallets, group]) => {
      const app = ng.getComponent<App>(document.querySelector('app-root'));
      app.platformProvider.isPhoneShell = true;
      Object.assign(app.profile, {
        getWallets: () => wallets,
        getWalletsFromGroup: () => wallets,
        getWalletGroup: () => group,
      });
      Object.assign(app.keys, {
        get: () => ({ mnemonic: 'legal winner thank year wave sausage worth useful yellow' }),
        mnemonicHasPassphrase: () => false,
      });
    },
    [wallets, group] as const,
  );
  await pushPage(page, name, params);
  // What a page reads once it is shown.
  await page.waitForTimeout(300);
}

async function openKey(page: Page, group: object = {}, count = 3): Promise<void> {
  await openPage(page, 'WalletGroupSettingsPage', { keyId: 'k' }, WALLETS.slice(0, count), {
    ...GROUP,
    ...group,
  });
}

interface SettingsPage {
  showQuenroCard: { set(shown: boolean): void };
  quenroCardItems: { set(cards: object[]): void };
  integrationServices: { set(services: object[]): void };
}

async function connectServices(page: Page): Promise<void> {
  await page.evaluate(() => {
    const settings = ng.getComponent<SettingsPage>(document.querySelector('page-settings'));
    const icon = 'assets/img/quenro-card/icon-quenro.svg';
    settings.showQuenroCard.set(true);
    settings.quenroCardItems.set([
      { id: '1', lastFourDigits: '1234', currencySymbol: '$', balance: 1027.5, updatedOn: 1.75e9 },
      { id: '2', lastFourDigits: '5678', currencySymbol: '$' },
    ]);
    settings.integrationServices.set([
      { name: 'shapeshift', title: 'ShapeShift', icon },
      { name: 'coinbase', title: 'Coinbase', icon, linked: true },
    ]);
  });
}
