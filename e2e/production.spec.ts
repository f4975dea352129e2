/*
 * Runs the start script as a child process and judges it from outside. The first test waits for
 * the one message that brings the address and the services, and only then opens a browser, loads
 * the app and tries to break its policy. It ends the child last and checks that the addresses it
 * was given no longer answer. The second test starts the script on a port in use and reads its
 * complaint and exit code.
 */
import { chromium, expect, test } from '@playwright/test';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { browserOptions } from '../scripts/browser';
import { startNode } from '../scripts/processes.mjs';
import { collectErrors } from './test';

interface Started {
  url: string;
  services: Record<string, string>;
}

test('`npm start` serves the app under its security policy, and ends all that it started', async () => {
  test.setTimeout(180_000); // It may have to build the app.
  const dataDir = await mkdtemp(join(tmpdir(), 'fernwick-start-'));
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

  // A script without a source must be refused: the refusal lands in errors, and the title stays.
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
  // fetch resolves even for an error status, so a rejection means that no answer came at all.
  for (const address of [url, `${services['control']}/health`]) {
    await expect(fetch(address)).rejects.toThrow();
  }
  await rm(dataDir, { recursive: true });
});

test('`npm start` says which port is taken', async ({ baseURL }) => {
  const { port } = new URL(baseURL!);
  const program = startNode(['scripts/start.mjs', '--port', port], { stdio: 'pipe' });
  const [message] = (await once(program.stderr!, 'data')) as [Buffer];
  expect(message.toString()).toContain(`Port ${port} is taken`);
  // Exit code 1 and no signal: the program ended by itself.
  expect(await once(program, 'exit')).toEqual([1, null]);
});
