/*
 * Brings the page for sweeping a paper wallet into two states: on a phone shell, and with the
 * choice of wallets open. Both go through one helper, which puts made-up wallets into the running
 * app, opens the page with a private key and waits until an amount shows and the loading overlay
 * is gone.
 */
import type { Page } from '@playwright/test';
import { appOf, pushPage } from '../../e2e/wallets';
import { playDevice } from './device';
import type { Screen } from './screens';

const LONG_NAME = 'Savings of the whole family for the house by the lake';

/** A paper wallet that holds two coins, which goes to one of several wallets. */
export const IMPORT: Screen[] = [
  {
    name: 'sweep-phone',
    open: async (page) => {
      await playDevice(page, { isPhoneShell: true });
      await openSweep(page);
    },
  },
  {
    name: 'sweep-choice',
    open: async (page) => {
      await openSweep(page);
      await page.locator('page-paper-wallet').getByText(LONG_NAME).click();
      await page.locator('wallet-selector ion-item').first().waitFor();
    },
  },
];

async function openSweep(page: Page): Promise<void> {
  const app = await appOf(page);
  // The wallets must be replaced before the page is pushed, so that it finds these when it asks
  // for them.
  await app.evaluate(({ profile }, name) => {
    const wallets = ['btc', 'btc', 'bch'].map((coin, i) => ({
      ...{ id: `${i}`, coin, name: i ? coin : name, balanceHidden: i > 0 },
      credentials: { walletId: `${i}`, m: i ? 1 : 2, n: i ? 1 : 3 },
      cachedStatus: { totalBalanceStr: `1.50 ${coin.toUpperCase()}` },
      isComplete: () => true,
      // Both btc and bch answer 5,250,000 (0.0525 of the coin), any other coin 0.
      getBalanceFromPrivateKey: (_: string, coin: string, done: (...answer: unknown[]) => void) =>
        done(null, ['btc', 'bch'].includes(coin) ? 5_250_000 : 0),
    }));
    profile.getWallets = () => wallets as never;
  }, LONG_NAME);
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushPage(page, 'PaperWalletPage', { privateKey: 'K' });
  await page.locator('page-paper-wallet .amount').first().waitFor();
  await page.locator('ion-loading').waitFor({ state: 'detached' });
}
