/*
 * Measures how long the Wallet tab takes to appear when first tapped, and the longest time the
 * page is blocked while a hundred stale wallets refresh. storeWallets() fills the storage through
 * a helper script, and the app is then opened in that same page, as the storage belongs to its
 * browser context. After that, tapWalletTab() or refresh() does the timed part. For the refresh, a
 * listener adds wallets to the set `fresh` while refresh() watches it grow.
 */
import type { Browser, Page } from '@playwright/test';
import { build } from '../build.mjs';
import { buildPage } from './history';
import type { Bench } from './history-page';
import { inBrowser, SLOW_DOWN, slowDown } from './in-browser';
import type { Measure } from './measure';

declare const bench: Bench;

const WALLETS = 100;
/** Milliseconds in which the app checks each key once. */
const SETTLING = 60_000;
/** Milliseconds in which it hears of a new block for each wallet. */
const NEWS = 20_000;
/** Milliseconds in which the Wallet tab is built. */
const IDLE = 10_000;
/** Milliseconds in which a page has nothing left to draw. */
const PAUSE = 2000;
const TAPS = 5;

export const refreshMeasures: Measure[] = [
  firstTap(20, 160),
  firstTap(WALLETS, 270),
  {
    name: `longest task as ${WALLETS} wallets refresh, CPU ${SLOW_DOWN}x slower`,
    limit: 50,
    unit: 'ms',
    measure: async () => {
      const scripts = await buildPage();
      return inBrowser(await build('trial'), async ({ browser, url, services }) => {
        const page = await storeWallets(browser, url, scripts, WALLETS);
        await page.goto(url);
        await page.getByRole('tab', { name: 'Wallet' }).click();
        await page.locator('page-home .total').waitFor();
        // The app's first checks are answered in this time, before the listener below exists, so
        // they don't count as refreshed.
        await page.waitForTimeout(SETTLING);
        const fresh = new Set<string>();
        page.on('response', (response) => {
          if (!response.url().endsWith('/getStatus')) return;
          // The header of the request tells which wallet was answered, and the set counts it once
          // however often that happens.
          fresh.add(response.request().headers()['x-velker-id']);
        });
        for (const coin of ['btc', 'nvx']) {
          await fetch(`${services['control']}/mine`, {
            method: 'POST',
            headers: { 'content-type': 'application/json' },
            body: JSON.stringify({ coin, network: 'livenet' }),
          });
        }
        await page.waitForTimeout(NEWS);
        await page.getByRole('tab', { name: 'News' }).click();
        // Its own drawing is not to count.
        await page.locator('page-news ion-item').last().waitFor();
        await page.waitForTimeout(PAUSE);
        // Not earlier, so that the long preparation runs at full speed.
        await slowDown(page);
        const { time, longest } = await refresh(page, fresh);
        // Those whose news came last were so before.
        if (fresh.size < WALLETS) throw new Error(`Only ${fresh.size} wallets were refreshed`);
        return { value: longest, details: `all were fresh after ${time} ms` };
      });
    },
  },
];

function firstTap(wallets: number, limit: number): Measure {
  return {
    name: `first tap on the Wallet tab, ${wallets} wallets`,
    limit,
    unit: 'ms',
    measure: async () => {
      const scripts = await buildPage();
      return inBrowser(await build('trial'), async ({ browser, url }) => {
        const page = await storeWallets(browser, url, scripts, wallets);
        await slowDown(page);
        const times: number[] = [];
        for (let i = 0; i < TAPS; i++) {
          await page.goto(url);
          await page.locator('ion-tab-button').first().waitFor();
          await page.waitForTimeout(IDLE);
          times.push(await tapWalletTab(page));
        }
        const details = `with a CPU that is ${SLOW_DOWN} times slower`;
        // The median: of 300, 120, 150, 140 and 130 ms it is 140, so one slow round doesn't spoil
        // the result.
        return { value: times.sort((a, b) => a - b)[Math.floor(TAPS / 2)], details };
      });
    },
  };
}

/** Gives a page that has left wallets where the app will look for them. */
async function storeWallets(
  browser: Browser,
  url: string,
  scripts: string,
  count: number,
): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  // A plain file of the app's origin gives access to the same storage without starting the app.
  await page.goto(`${url}/assets/appConfig.json`);
  await page.addScriptTag({ path: `${scripts}/page.js` });
  await page.evaluate((count) => bench.createWallets(count), count);
  return page;
}

/** Milliseconds until the wallets are on screen. */
function tapWalletTab(page: Page): Promise<number> {
  return page.evaluate(async () => {
    // An element that exists but isn't laid out has no rectangles, so both 0 and undefined mean
    // "not yet".
    const isShown = () =>
      document.querySelector('page-home wallet-item-content')?.getClientRects().length;
    const start = performance.now();
    document.querySelectorAll<HTMLElement>('ion-tab-button')[1].click();
    while (!isShown()) await new Promise(requestAnimationFrame);
    // A frame callback runs before its frame is painted, and the timeout set in it runs later, so
    // that the drawing counts too.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return performance.now() - start;
  });
}

/** Comes back to the wallets, of which nearly all are stale by now, and waits until they are `fresh`. */
async function refresh(
  page: Page,
  fresh: ReadonlySet<string>,
): Promise<{ time: number; longest: number }> {
  // The array stays in the page, where the observer goes on filling it. It has to be there before
  // the click, or the first tasks could be missed.
  const tasks = await page.evaluateHandle(() => {
    const tasks: PerformanceEntry[] = [];
    new PerformanceObserver((list) => tasks.push(...list.getEntries())).observe({
      type: 'longtask',
    });
    return tasks;
  });
  const start = Date.now();
  let time = 0;
  page.on('response', (response) => {
    if (response.url().endsWith('/getStatus')) time = Date.now() - start;
  });
  await page.getByRole('tab', { name: 'Wallet' }).click();
  // Ends once two seconds bring no further wallet. With 30 at first and 100 after one wait, `seen`
  // goes -1, 30, 100, and the loop stops after the second wait. These waits don't lengthen `time`,
  // which is that of the last answer.
  for (let seen = -1; seen < fresh.size;) {
    seen = fresh.size;
    await page.waitForTimeout(2000);
  }
  const durations = await tasks.evaluate((tasks) => tasks.map(({ duration }) => duration));
  // The 0 stands for no long task at all, where Math.max() alone would give -Infinity.
  return { time, longest: Math.max(0, ...durations) };
}
