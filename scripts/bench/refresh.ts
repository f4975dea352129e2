import type { Page } from '@playwright/test';
import { build } from '../build.mjs';
import { buildPage } from './history';
import type { Bench } from './history-page';
import { inBrowser, SLOW_DOWN, slowDown } from './in-browser';
import type { Measure } from './measure';

declare const bench: Bench;

const WALLETS = 100;
/** In which the app checks each key once. */
const SETTLING = 60_000;
/** In which it hears of a new block for each wallet. */
const NEWS = 20_000;

export const refreshMeasures: Measure[] = [
  {
    name: `longest task as ${WALLETS} wallets refresh, CPU ${SLOW_DOWN}x slower`,
    limit: 100,
    unit: 'ms',
    measure: async () => {
      const scripts = await buildPage();
      return inBrowser(await build('production'), async ({ browser, url, services }) => {
        const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
        // Stores the wallets where the app will look for them.
        await page.goto(`${url}/assets/appConfig.json`);
        await page.addScriptTag({ path: `${scripts}/page.js` });
        await page.evaluate((count) => bench.createWallets(count), WALLETS);

        await page.goto(url);
        await page.getByRole('tab', { name: 'Wallet' }).click();
        await page.locator('page-home .total').waitFor();
        await page.waitForTimeout(SETTLING);
        for (const coin of ['btc', 'nvx']) {
          await fetch(`${services['control']}/mine`, {
            method: 'POST',
            headers: { 'content-type': 'application/json' },
            body: JSON.stringify({ coin, network: 'livenet' }),
          });
        }
        await page.waitForTimeout(NEWS);
        await page.getByRole('tab', { name: 'News' }).click();
        await slowDown(page);
        const { time, longest } = await refresh(page);
        return { value: longest, details: `all were fresh after ${time} ms` };
      });
    },
  },
];

/** Comes back to the wallets, which are stale by now. */
async function refresh(page: Page): Promise<{ time: number; longest: number }> {
  const tasks = await page.evaluateHandle(() => {
    const tasks: PerformanceEntry[] = [];
    new PerformanceObserver((list) => tasks.push(...list.getEntries())).observe({
      type: 'longtask',
    });
    return tasks;
  });
  const start = Date.now();
  let time = 0;
  let answers = 0;
  page.on('response', (response) => {
    if (!response.url().endsWith('/getStatus')) return;
    answers++;
    time = Date.now() - start;
  });
  await page.getByRole('tab', { name: 'Wallet' }).click();
  for (let seen = -1; seen < answers;) {
    seen = answers;
    await page.waitForTimeout(2000);
  }
  // The wallet whose news came last is fresh already.
  if (answers < WALLETS - 1) throw new Error(`Only ${answers} wallets were refreshed`);
  const durations = await tasks.evaluate((tasks) => tasks.map(({ duration }) => duration));
  return { time, longest: Math.max(0, ...durations) };
}
