import type { Page } from '@playwright/test';
import type { PageName } from '../../src/pages/registry';
import { appOf, pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

const LONG_NAME =
  'Haushaltskasse der Wohngemeinschaft Donaudampfschifffahrtsgesellschaftsstraße 12';

export const WALLET_SETTINGS: Screen[] = [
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
    credentials: { walletId: 'w', walletName: 'Savings' },
    ...facts,
  };
  const app = await appOf(page);
  await app.evaluate(
    ({ profile }, wallet) => void (profile.wallet as Map<string, unknown>).set('w', wallet),
    wallet,
  );
  await pushPage(page, name, { walletId: 'w' } as never);
  await page.locator('.ion-page:last-child > ion-content').last().waitFor();
}
