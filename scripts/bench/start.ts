import type { Browser } from '@playwright/test';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { browserOptions } from '../browser';
import { build } from '../build.mjs';
import { serve } from '../serve.mjs';
import { startServices } from '../services.mjs';
import type { Figure, Measure } from './measure';

const SLOW_DOWN = 4;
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
    measure: () =>
      withApp(async (browser, url, folder) => {
        const { scripts } = await measureStart(browser, url);
        const files = await Promise.all(scripts.map((path) => readFile(join(folder, path))));
        return files.reduce((sum, file) => sum + brotliCompressSync(file).length, 0) / 1000;
      }),
  },
  {
    name: `start to the tab bar, CPU ${SLOW_DOWN} times slower`,
    limit: 1500,
    unit: 'ms',
    measure: () =>
      withApp(async (browser, url) => {
        const times: number[] = [];
        for (let i = 0; i < STARTS; i++) times.push((await measureStart(browser, url)).time);
        return times.sort((a, b) => a - b)[Math.floor(STARTS / 2)];
      }),
  },
];

/** Measures the production build in a fresh browser, beside local services of its own. */
async function withApp(
  measure: (browser: Browser, url: string, folder: string) => Promise<number>,
): Promise<Figure> {
  // Loaded here, as it would count for the memory of all other measures.
  const { chromium } = await import('@playwright/test');
  const dataDir = await mkdtemp(join(tmpdir(), 'fernwick-bench-'));
  const folder = await build('production');
  const services = await startServices({ dataDir, freePorts: true });
  const app = await serve(folder, 0);
  const browser = await chromium.launch(browserOptions(services.addresses));
  try {
    const value = await measure(browser, app.url, folder);
    return { value, memory: await peakMemory(browser) };
  } finally {
    await browser.close();
    app.close();
    await services.stop();
    await rm(dataDir, { recursive: true });
  }
}

async function measureStart(browser: Browser, url: string): Promise<Start> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOW_DOWN });
  await page.goto(url, { waitUntil: 'commit' });
  const start = await page.evaluate(async () => {
    const reachable = () => {
      const tab = document.querySelector('ion-tab-button');
      const { x = 0, y = 0, width = 0, height = 0 } = tab?.getBoundingClientRect() ?? {};
      return width > 0 && tab!.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    };
    while (!reachable()) await new Promise(requestAnimationFrame);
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

/** The greatest of all processes of the browser, in MB. Only Linux tells. */
async function peakMemory(browser: Browser): Promise<number> {
  const devTools = await browser.newBrowserCDPSession();
  const { processInfo } = await devTools.send('SystemInfo.getProcessInfo');
  const peaks = processInfo.map(async ({ id }) => {
    const status = await readFile(`/proc/${id}/status`, 'utf8').catch(() => '');
    return Number(/VmHWM:\s+(\d+)/.exec(status)?.[1] ?? 0) / 1024;
  });
  return Math.max(...(await Promise.all(peaks)));
}
