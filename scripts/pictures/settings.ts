import type { Page } from '@playwright/test';
import { appOf, pushPage } from '../../e2e/wallets';
import type { SettingsPage } from '../../src/pages/settings/settings.page';
import type { PageName, PageParams } from '../../src/pages/registry';
import type { Wallet, WalletGroup } from '../../src/models/wallet';
import type { PaymentCard } from '../../src/providers/quenro-card/quenro-card.provider';
import { playDevice } from './device';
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

async function openPage<N extends PageName>(
  page: Page,
  name: N,
  params?: PageParams<N>,
  wallets: object[] = WALLETS,
  group: object = GROUP,
): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await page.locator('page-home').waitFor();
  await playDevice(page, { isPhoneShell: true });
  const app = await appOf(page);
  await app.evaluate(
    ({ keys, profile }, [wallets, group]) => {
      profile.getWallets = profile.getWalletsFromGroup = () => wallets as Wallet[];
      profile.getWalletGroup = () => group as WalletGroup;
      const mnemonic = 'legal winner thank year wave sausage worth useful yellow';
      keys.get = () => ({ mnemonic, xPrivKey: '' });
      keys.mnemonicHasPassphrase = () => false;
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

async function connectServices(page: Page): Promise<void> {
  await page.evaluate(() => {
    const settings = ng.getComponent<SettingsPage>(document.querySelector('page-settings'));
    const icon = 'assets/img/quenro-card/icon-quenro.svg';
    settings['showQuenroCard'].set(true);
    settings['quenroCardItems'].set([
      { id: '1', lastFourDigits: '1234', currencySymbol: '$', balance: 1027.5, updatedOn: 1.75e9 },
      { id: '2', lastFourDigits: '5678', currencySymbol: '$' },
    ] as PaymentCard[]);
    settings['integrationServices'].set([
      { name: 'shapeshift', title: 'ShapeShift', icon, show: true },
      { name: 'coinbase', title: 'Coinbase', icon, show: true, linked: true },
    ]);
  });
}
