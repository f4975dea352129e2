import type { Browser, Page } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import { browserOptions } from '../browser';
import { serve } from '../serve.mjs';
import { startServices } from '../services.mjs';
import type { Figure } from './measure';

/** Phones are slower than the machine that measures. */
export const SLOW_DOWN = 4;

interface Surroundings {
  browser: Browser;
  /** Where the folder is served. */
  url: string;
  /** Addresses of the local services. No block is made before `POST /mine`. */
  services: Record<string, string>;
}

/** Measures what lies in a folder, in a fresh browser beside local services of its own. */
export async function inBrowser(
  folder: string,
  measure: (surroundings: Surroundings) => Promise<Omit<Figure, 'memory'>>,
): Promise<Figure> {
  // Loaded here, as it would count for the memory of all other measures.
  const { chromium } = await import('@playwright/test');
  const services = await startServices({ freePorts: true, faults: true });
  const app = await serve(folder, 0);
  const browser = await chromium.launch(browserOptions(services.addresses));
  try {
    const figure = await measure({ browser, url: app.url, services: services.addresses });
    return { ...figure, memory: await peakMemory(browser) };
  } finally {
    await browser.close();
    app.close();
    await services.stop();
  }
}

export async function slowDown(page: Page): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOW_DOWN });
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
