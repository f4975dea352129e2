/*
 * Times how long a wallet takes to fetch a very long history in a slowed browser, first from
 * nothing and then after a reload. The page is bundled into a folder and served beside local
 * services, where a faucet pays the wallet's address thousands of times. The first run gives the
 * figure, and the second and the pauses go into the details. The steps are exported, so that they
 * can be used for other measures too.
 */
import type { Page } from '@playwright/test';
import { build } from 'esbuild';
import { mkdir, writeFile } from 'node:fs/promises';
import type { Bench } from './history-page';
import { inBrowser, SLOW_DOWN, slowDown } from './in-browser';
import type { Measure } from './measure';

declare const bench: Bench;

/**
 * Must be a multiple of 100, as payments are made in hundreds and the count is checked exactly
 * afterwards.
 */
const ENTRIES = 10_000;

export const historyMeasures: Measure[] = [
  {
    name: `10,000 history entries, CPU ${SLOW_DOWN} times slower`,
    unit: 'ms',
    measure: async () =>
      inBrowser(await buildPage(), async ({ browser, url, services }) => {
        const page = await browser.newPage();
        await page.goto(url);
        await pay(services['control'], await page.evaluate(() => bench.createWallet()));
        // Only now, so that making the wallet isn't slowed as well.
        await slowDown(page);
        const first = await synchronise(page);
        // A reload keeps what the browser has stored, so the second run shows a start with the
        // history already known.
        await page.reload();
        const next = await synchronise(page);
        const details =
          `the screen stood still for ${first.pause} ms at most; ` +
          `at the next start it takes ${next.time} ms, with pauses of ${next.pause} ms`;
        return { value: first.time, details };
      }),
  },
];

export async function buildPage(): Promise<string> {
  const folder = `${process.cwd()}/dist/bench`;
  await mkdir(folder, { recursive: true });
  await writeFile(`${folder}/index.html`, '<!doctype html><script src="page.js"></script>');
  await build({
    entryPoints: ['scripts/bench/history-page.ts'],
    outfile: `${folder}/page.js`,
    bundle: true,
    loader: { '.svg': 'text' },
    tsconfig: 'tsconfig.json',
    logLevel: 'warning',
  });
  return folder;
}

/** Makes as many payments to an address, all with enough confirmations to be settled. */
export async function pay(control: string, address: string): Promise<void> {
  const post = async (path: string, body: object) => {
    const response = await fetch(control + path, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ coin: 'btc', network: 'livenet', ...body }),
    });
    if (!response.ok) throw new Error(await response.text());
  };
  // A hundred rounds of a hundred payments. Each round goes out at once and is then closed by a
  // block, before the next begins.
  for (let i = 0; i < ENTRIES; i += 100) {
    const payments = Array.from({ length: 100 }, () =>
      post('/faucet', { address, amount: '100000' }),
    );
    await Promise.all(payments);
    await post('/mine', {});
  }
  // The last round would otherwise have only its own block on top.
  for (let i = 0; i < 12; i++) await post('/mine', {});
}

export async function synchronise(page: Page): Promise<{ time: number; pause: number }> {
  const { entries, time, pause } = await page.evaluate(() => bench.synchronise());
  // A history that is cut short would look fast, so it counts as a failure and not as a figure.
  if (entries !== ENTRIES) throw new Error(`There are ${entries} entries`);
  return { time: Math.round(time), pause: Math.round(pause) };
}
