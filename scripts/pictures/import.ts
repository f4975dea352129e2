import type { Page } from '@playwright/test';
import { appOf, pushPage } from '../../e2e/wallets';
import type { PageParams } from '../../src/pages/registry';
import type { Screen } from './screens';

const PHRASE = 'legal winner thank year wave sausage worth useful legal winner thank yellow';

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
