import type { Page } from '@playwright/test';
import { appOf, pushPage } from '../../e2e/wallets';
import type { PageParams } from '../../src/pages/registry';
import { playPhone } from './proposals';
import type { Screen } from './screens';

const PHRASE = 'legal winner thank year wave sausage worth useful legal winner thank yellow';

const LONG_NAME = 'Savings of the whole family for the house by the lake';

/** The ways back to a wallet that one had before. */
export const IMPORT: Screen[] = [
  { name: 'import-phrase', open: (page) => openImport(page) },
  {
    name: 'import-phrase-advanced',
    open: async (page) => {
      await openImport(page, { code: `1|${PHRASE}|null|null|false|null` });
      await page.getByRole('button', { name: 'Show advanced options' }).click();
      await page.getByText('Specify derivation path').click();
      await page.getByRole('checkbox', { name: 'Shared Wallet' }).waitFor();
    },
    height: 1200,
  },
  {
    name: 'import-file',
    open: async (page) => {
      await openImport(page);
      await page.getByText('File/Text').click();
    },
  },
  {
    name: 'import-file-chosen',
    open: async (page) => {
      await openImport(page);
      await page.getByText('File/Text').click();
      const name = 'The savings of the whole family [Daily]-noSign-Fernwickbackup.aes.json';
      const file = { name, mimeType: 'text/plain', buffer: Buffer.from('{}') };
      await page.locator('input[type=file]').setInputFiles(file);
      await page.getByLabel('Password').fill('secret');
    },
  },
  {
    name: 'import-file-failed',
    open: async (page) => {
      await openImport(page);
      await page.getByText('File/Text').click();
      const file = { name: 'notes.json', mimeType: 'text/plain', buffer: Buffer.from('{}') };
      await page.locator('input[type=file]').setInputFiles(file);
      await page.getByLabel('Password').fill('secret');
      await page.getByRole('button', { name: 'Import' }).click();
      await page.getByRole('alertdialog').waitFor();
    },
  },
  { name: 'import-unknown', open: (page) => openUnknown(page) },
  {
    name: 'import-coins',
    open: async (page) => {
      await openUnknown(page);
      await page.getByRole('button', { name: 'Continue Anyway' }).click();
      await page.locator('page-coin-selector').waitFor();
    },
  },
  {
    name: 'import-phone',
    open: async (page) => {
      await playPhone(page);
      await openImport(page);
      await page.getByText('File/Text').click();
    },
  },
  { name: 'sweep-locked', open: (page) => openSweep(page, [], '6P') },
  { name: 'sweep-nothing', open: (page) => openSweep(page, []) },
  { name: 'sweep', open: (page) => openSweep(page, ['btc']) },
  {
    name: 'sweep-phone',
    open: async (page) => {
      await playPhone(page);
      await openSweep(page, ['btc', 'bch']);
    },
  },
  {
    name: 'sweep-choice',
    open: async (page) => {
      await openSweep(page, ['btc', 'bch']);
      await page.locator('page-paper-wallet').getByText(LONG_NAME).click();
      await page.locator('wallet-selector ion-item').first().waitFor();
    },
  },
  { name: 'recover', open: (page) => openRecovery(page) },
  {
    name: 'recover-phrase',
    open: async (page) => {
      await openRecovery(page);
      await page.getByText('Daily').click();
    },
  },
  {
    name: 'recover-locked',
    open: async (page) => {
      await openRecovery(page);
      await page.getByText(LONG_NAME).click();
    },
  },
];

async function openImport(page: Page, params?: PageParams<'ImportWalletPage'>): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, 'ImportWalletPage', params);
}

/** Imports the phrase of a key that the service doesn't know. */
async function openUnknown(page: Page): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(({ profile }) => {
    profile.importMnemonic = () => Promise.reject(new Error('WALLET_DOES_NOT_EXIST'));
  });
  await openImport(page, { code: `1|${PHRASE}|null|null|false|null` });
  await page.getByRole('button', { name: 'Import' }).click();
  await page.getByRole('button', { name: 'Continue Anyway' }).waitFor();
}

/** @param found are the coins that the scanned key holds. */
async function openSweep(page: Page, found: string[], privateKey = 'K'): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ profile }, [found, name]) => {
      const wallets = ['btc', 'btc', 'bch'].map((coin, i) => ({
        ...{ id: `${i}`, coin, name: i ? coin : name, balanceHidden: i > 0 },
        credentials: { walletId: `${i}`, m: i ? 1 : 2, n: i ? 1 : 3 },
        cachedStatus: { totalBalanceStr: `1.50 ${coin.toUpperCase()}` },
        isComplete: () => true,
        getBalanceFromPrivateKey: (_: string, coin: string, done: (...answer: unknown[]) => void) =>
          done(null, found.includes(coin) ? 5_250_000 : 0),
      }));
      profile.getWallets = () => wallets as never;
    },
    [found, LONG_NAME] as const,
  );
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, 'PaperWalletPage', { privateKey });
  const shown = found.length ? 'page-paper-wallet .amount' : 'ion-alert .alert-button';
  await page.locator(shown).first().waitFor();
  await page.locator('ion-loading').waitFor({ state: 'detached' });
}

async function openRecovery(page: Page): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ profile }, [mnemonic, walletName]) => {
      const credentials = [
        { walletName: 'Daily', coin: 'btc', mnemonic },
        { walletName, coin: 'bch', network: 'testnet', mnemonicEncrypted: '{}' },
      ];
      profile.getProfileLegacy = () => Promise.resolve({ credentials });
    },
    [PHRASE, LONG_NAME] as const,
  );
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, 'WalletRecoverPage');
  await page.locator('wallet-recover-page ion-item').first().waitFor();
}
