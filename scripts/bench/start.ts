/*
 * Measures how soon the tab bar can be tapped after a cold start, and how much JavaScript is
 * requested by then. Both measures rest on measureStart(), which opens a new page, waits in it for
 * the tab bar and returns the time with the script paths. One measure compresses those files from
 * the build folder, the other takes the median time of several starts.
 */
import type { Browser } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { build } from '../build.mjs';
import { inBrowser, SLOW_DOWN, slowDown } from './in-browser';
import type { Measure } from './measure';

const STARTS = 5;

interface Start {
  /** Milliseconds until a tap would reach the tab bar. */
  time: number;
  /** Paths of the scripts that were asked for until then. */
  scripts: string[];
}

export const startMeasures: Measure[] = [
  {
    name: 'JavaScript before the tab bar, by brotli',
    limit: 350,
    unit: 'kB',
    measure: async () => {
      const folder = await build('trial');
      return inBrowser(folder, async ({ browser, url }) => {
        const { scripts } = await measureStart(browser, url);
        const files = await Promise.all(scripts.map((path) => readFile(join(folder, path))));
        // Each file is compressed by itself, as it would be sent, so the sum is larger than that
        // of one joined archive might be.
        const bytes = files.reduce((sum, file) => sum + brotliCompressSync(file).length, 0);
        return { value: bytes / 1000 };
      });
    },
  },
  {
    name: `start to the tab bar, CPU ${SLOW_DOWN} times slower`,
    limit: 1500,
    unit: 'ms',
    measure: async () =>
      inBrowser(await build('trial'), async ({ browser, url }) => {
        const times: number[] = [];
        for (let i = 0; i < STARTS; i++) times.push((await measureStart(browser, url)).time);
        return { value: times.sort((a, b) => a - b)[Math.floor(STARTS / 2)] };
      }),
  },
];

async function measureStart(browser: Browser, url: string): Promise<Start> {
  // A new page has a browser context of its own, so no start finds scripts cached by the one
  // before.
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  await slowDown(page);
  // Returns as soon as the navigation is committed, so that the wait below begins while the app
  // still loads.
  await page.goto(url, { waitUntil: 'commit' });
  const start = await page.evaluate(async () => {
    const reachable = () => {
      const tab = document.querySelector('ion-tab-button');
      const { x = 0, y = 0, width = 0, height = 0 } = tab?.getBoundingClientRect() ?? {};
      // The tab counts only if it is the topmost element at its own centre: whatever covers it
      // would take the tap. While there is no tab, width is 0 and the test fails before `tab!` is
      // used.
      return width > 0 && tab!.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    };
    while (!reachable()) await new Promise(requestAnimationFrame);
    // Counted from the start of the navigation, so no earlier mark is needed.
    const time = performance.now();
    const scripts = performance
      .getEntriesByType('resource')
      .filter(({ name, startTime }) => name.endsWith('.js') && startTime < time)
      .map(({ name }) => new URL(name).pathname);
    return { time, scripts };
  });
  await page.close();
  return start;
}
