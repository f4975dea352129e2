/*
 * Finds the longest time that the page is blocked while somebody opens a wallet with a long
 * history, scrolls through it and searches it. The wallet is created, paid and synchronised in a
 * page of the app's origin, and the app then opens in that same page to find it in storage.
 * longestTask() wraps each of the three actions, and the worst of them is the result. The order
 * matters: scrolling and searching go on from the screen that the step before has left.
 */
import type { Page } from '@playwright/test';
import { build } from '../build.mjs';
import { buildPage, pay, synchronise } from './history';
import type { Bench } from './history-page';
import { inBrowser, SLOW_DOWN, slowDown } from './in-browser';
import type { Measure } from './measure';

declare const bench: Bench;

const PAGES = 10;

export const walletViewMeasures: Measure[] = [
  {
    name: `longest task of a long history, CPU ${SLOW_DOWN} times slower`,
    limit: 100,
    unit: 'ms',
    measure: async () => {
      const scripts = await buildPage();
      return inBrowser(await build('trial'), async ({ browser, url, services }) => {
        const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
        // Stores the wallet and its history where the app will look for them.
        await page.goto(`${url}/assets/appConfig.json`);
        await page.addScriptTag({ path: `${scripts}/page.js` });
        // The wallet has to exist before it can be paid, and be paid before synchronise() can
        // fetch its history.
        await pay(services['control'], await page.evaluate(() => bench.createWallet()));
        await synchronise(page);

        await page.goto(url);
        await page.getByRole('tab', { name: 'Wallet' }).click();
        const wallet = page.locator('page-home wallet-item-content');
        await wallet.waitFor();
        // The app checks the keys first, and reads the history.
        await page.waitForTimeout(10_000);
        // Only the three actions below are slowed down, not the preparation.
        await slowDown(page);

        const opening = await longestTask(page, async () => {
          await wallet.click();
          await page.locator('history-row').first().waitFor();
        });
        const scrolling = await longestTask(page, async () => {
          for (let shown = 1; shown <= PAGES; shown++) {
            // Counted from zero: the rows are 9, 19 and so on up to 99. Scrolling to the last row
            // of one ten comes before waiting for the next ten, which may not be there until then.
            const last = page.locator('history-row').nth(shown * 10 - 1);
            await last.waitFor();
            await last.scrollIntoViewIfNeeded();
          }
        });
        const searching = await longestTask(page, async () => {
          // By selectors, as looking for roles goes through the whole page, and would count as its work.
          await page.locator('page-wallet-details [aria-label="Search Transactions"]').click();
          await page.locator('page-search-tx-modal input').fill('btc');
          // Looked for inside the modal, as the rows of the wallet behind it would match at once.
          await page.locator('page-search-tx-modal history-row').first().waitFor();
        });
        const details = `opening ${opening} ms, scrolling ${scrolling} ms, searching ${searching} ms`;
        return { value: Math.max(opening, scrolling, searching), details };
      });
    },
  },
];

/** Milliseconds that the screen stood still at most. Below 50, a browser doesn't count them. */
async function longestTask(page: Page, work: () => Promise<void>): Promise<number> {
  const tasks = await page.evaluateHandle(() => {
    // Starts with 0, so that the maximum of no long tasks is 0 and not -Infinity.
    const durations = [0];
    const observer = new PerformanceObserver((list) =>
      durations.push(...list.getEntries().map(({ duration }) => duration)),
    );
    observer.observe({ type: 'longtask' });
    return { durations, observer };
  });
  await work();
  // Long tasks are reported only after they end, and drawing may go on after the last wait in
  // `work`; both get a second to arrive.
  await page.waitForTimeout(1000);
  return tasks.evaluate(({ durations, observer }) => {
    // Ends the watching, so that observers of earlier actions don't run on beside that of the
    // next.
    observer.disconnect();
    return Math.round(Math.max(...durations));
  });
}
