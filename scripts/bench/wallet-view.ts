import type { Page } from '@playwright/test';
import { appOf, createWallet, openWallet, skipBackup } from '../../e2e/wallets';
import type { TxHistoryItem } from '../../src/models/wallet';
import { build } from '../build.mjs';
import { inBrowser, SLOW_DOWN, slowDown } from './in-browser';
import type { Measure } from './measure';

const ENTRIES = 10_000;
const PAGES = 10;

export const walletViewMeasures: Measure[] = [
  {
    name: `longest task of a long history, CPU ${SLOW_DOWN} times slower`,
    limit: 100,
    unit: 'ms',
    measure: async () =>
      // Only this build hands out its components. It checks itself, so the released one is quicker.
      inBrowser(await build('development'), async ({ browser, url }) => {
        const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
        await page.goto(url);
        await page.locator('page-tabs').waitFor();
        const { keyId, walletId } = await createWallet(page);
        await skipBackup(page, keyId);
        await openWallet(page, walletId, 1);
        await page.getByText('No transactions').waitFor();
        await fillHistory(page, walletId);
        await page.getByRole('button', { name: 'Close' }).click();
        await page.locator('page-wallet-tabs').waitFor({ state: 'detached' });
        await slowDown(page);

        const opening = await longestTask(page, async () => {
          await openWallet(page, walletId, 1);
          await page.locator('history-row').first().waitFor();
        });
        const scrolling = await longestTask(page, async () => {
          for (let shown = 1; shown <= PAGES; shown++) {
            const last = page.locator('history-row').nth(shown * 10 - 1);
            await last.waitFor();
            await last.scrollIntoViewIfNeeded();
          }
        });
        const searching = await longestTask(page, async () => {
          await page.getByRole('button', { name: 'Search Transactions' }).click();
          await page.getByRole('searchbox').fill('btc');
          await page.locator('page-search-tx-modal history-row').first().waitFor();
        });
        const details = `opening ${opening} ms, scrolling ${scrolling} ms, searching ${searching} ms`;
        return { value: Math.max(opening, scrolling, searching), details };
      }),
  },
];

/** As if it had been fetched: that has a measure of its own. */
async function fillHistory(page: Page, walletId: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ profile }, [walletId, entries]) => {
      const now = Date.now() / 1000;
      const wallet = profile.getWallet(walletId)!;
      wallet.completeHistory = Array.from({ length: entries }, (_, index): TxHistoryItem => {
        const txid = index.toString(16).padStart(64, '0');
        const address = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';
        const amount = 1000 * (index + 1);
        return {
          txid,
          action: index % 3 ? 'received' : 'sent',
          amount,
          amountStr: `${amount / 1e8} BTC`,
          fees: 500,
          outputs: [{ address, amount, toAddress: address }],
          addressTo: address,
          time: now - index * 30_000,
          confirmations: 20,
          size: 226,
          message: `Payment ${index}`,
          safeConfirmed: '6+',
        };
      });
      wallet.completeHistoryIsValid = true;
    },
    [walletId, ENTRIES] as const,
  );
}

/** Milliseconds that the screen stood still at most. Below 50, a browser doesn't count them. */
async function longestTask(page: Page, work: () => Promise<void>): Promise<number> {
  const tasks = await page.evaluateHandle(() => {
    const durations = [0];
    const observer = new PerformanceObserver((list) =>
      durations.push(...list.getEntries().map(({ duration }) => duration)),
    );
    observer.observe({ type: 'longtask' });
    return { durations, observer };
  });
  await work();
  await page.waitForTimeout(1000);
  return tasks.evaluate(({ durations, observer }) => {
    observer.disconnect();
    return Math.round(Math.max(...durations));
  });
}
