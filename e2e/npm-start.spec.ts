import { chromium, expect, test } from '@playwright/test';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { browserOptions } from '../scripts/browser';
import { outcome, startNode } from '../scripts/processes.mjs';
import { collectErrors } from './test';
import { appOf } from './wallets';

interface Started {
  url: string;
  services: Record<string, string>;
}

test('`npm start` serves the app under its security policy, and ends all that it started', async () => {
  test.setTimeout(180_000); // It may have to build the app.
  const dataDir = test.info().outputPath('services');
  const program = startNode(['scripts/start.mjs', '--free-ports', '--data', dataDir], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const [{ url, services }] = (await once(program, 'message')) as [Started];

  const browser = await chromium.launch(browserOptions(services));
  const page = await browser.newPage();
  const errors = collectErrors(page);
  await page.goto(url);
  await expect(page.getByRole('tab')).toHaveCount(5);
  await page.waitForLoadState('networkidle');
  expect(errors).toEqual([]);
  // Only development builds hand out what they are made of. Releases are built like this one.
  await expect(appOf(page)).rejects.toThrow('providers is not defined');

  await page.evaluate(() => {
    const script = document.createElement('script');
    script.text = 'document.title = "changed"';
    document.body.append(script);
  });
  await expect.poll(() => errors.join()).toContain('Content Security Policy');
  await expect(page).toHaveTitle('Fernwick');
  await browser.close();

  program.kill();
  await once(program, 'exit');
  for (const address of [url, `${services['control']}/health`]) {
    await expect(fetch(address)).rejects.toThrow();
  }
  await rm(dataDir, { recursive: true });
});

test.describe('`npm start` says in one line', () => {
  const cases: [string, (url: URL) => string[], string][] = [
    ['where it runs already', ({ port }) => ['--port', port], 'Fernwick runs already, at '],
    ['that it has no such option', () => ['--prot', '4300'], 'Usage: npm start'],
    ['that there is no such port', () => ['--port', 'http'], 'Usage: npm start'],
  ];
  for (const [title, args, expected] of cases) {
    test(title, async ({ baseURL }) => {
      const url = new URL(baseURL!);
      const program = startNode(['scripts/start.mjs', ...args(url)], { stdio: 'pipe' });
      const { code, output } = await outcome(program);
      expect(output).toMatch(new RegExp(`^${expected}.*\n$`));
      expect(code).toBe(1);
    });
  }
});

test('leads from "localhost" to the address with the wallets', async ({ baseURL, page }) => {
  await page.goto(baseURL!.replace('127.0.0.1', 'localhost'));
  expect(page.url()).toBe(`${baseURL}/`);
});
