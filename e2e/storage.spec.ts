import { BrowserContext, Page, chromium, test, expect } from '@playwright/test';
import { build } from 'esbuild';
import { join } from 'node:path';
import type { StorageBackend } from '../src/providers/persistence/storage/storage-backend';

declare global {
  /** The store of the browser build, put into an empty page. */
  const storage: StorageBackend;
}

const ORIGIN = 'http://127.0.0.1:4399/';
const SECRET = 'abandon ability able';

const bundle = build({
  stdin: {
    contents: `
      import { LocalStorage } from './src/providers/persistence/storage/local-storage';
      globalThis.storage = new LocalStorage(console);`,
    resolveDir: join(import.meta.dirname, '..'),
  },
  bundle: true,
  write: false,
});

async function openTab(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.route(ORIGIN, (route) =>
    route.fulfill({ contentType: 'text/html', body: '<title>Storage</title>' }),
  );
  await page.goto(ORIGIN);
  await page.addScriptTag({ content: (await bundle).outputFiles[0].text });
  return page;
}

function get(page: Page, key: string): Promise<unknown> {
  return page.evaluate((key) => storage.get(key), key);
}

function set(page: Page, key: string, value: unknown): Promise<void> {
  return page.evaluate(([key, value]) => storage.set(key as string, value), [key, value]);
}

/** All that the browser holds in plain sight. */
function dump(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const request = indexedDB.open('fernwick');
    await new Promise((resolve) => (request.onsuccess = resolve));
    const all = request.result.transaction('values').objectStore('values').getAll();
    await new Promise((resolve) => (all.onsuccess = resolve));
    request.result.close();
    return JSON.stringify([all.result, { ...localStorage }]);
  });
}

test('keeps wallets sealed, and through a crash of the browser', async ({
  launchOptions,
}, info) => {
  test.slow(); // Starts two browsers of its own.
  const start = () => chromium.launchPersistentContext(info.outputPath('profile'), launchOptions);
  const context = await start();
  const page = await openTab(context);
  await page.evaluate((text) => localStorage.setItem('keys', text), SECRET);
  expect(await get(page, 'keys')).toBe(SECRET);

  await set(page, 'keys', { mnemonic: SECRET });
  const others = ['txsHistory-1', 'addressbook-livenet', 'coinbaseTxs-livenet', 'joiningKey-1'];
  for (const key of others) await set(page, key, '[1]');
  expect(await dump(page)).toContain('sealed:');
  expect(await dump(page)).not.toContain(SECRET);

  const browser = await context.newCDPSession(page);
  await Promise.all([context.waitForEvent('close'), browser.send('Browser.crash').catch(() => 0)]);
  const restarted = await start();
  const next = await openTab(restarted);
  expect(await get(next, 'keys')).toEqual({ mnemonic: SECRET });
  for (const key of others) expect(await get(next, key), key).toEqual([1]);
  expect(await dump(next)).not.toContain(SECRET);
  await restarted.close();
});

test('stores wallets when there is no room for the rest', async ({ context }) => {
  const page = await openTab(context);
  await set(page, 'survey', true);
  await page.evaluate(() => {
    for (let size = 2 ** 23; size >= 1; size /= 2)
      try {
        localStorage.setItem(`full-${size}`, 'x'.repeat(size));
      } catch {
        /* A smaller one may fit. */
      }
  });
  await expect(set(page, 'survey', 'x'.repeat(100))).rejects.toThrow('exceeded the quota');
  expect(await get(page, 'survey')).toBe(true);

  await set(page, 'txsHistory-1', 'x'.repeat(10_000_000));
  await set(page, 'keys', SECRET);
  expect(await get(page, 'keys')).toBe(SECRET);
});

test('changes nothing when the key of the wallets is lost', async ({ context }) => {
  const page = await openTab(context);
  await set(page, 'keys', SECRET);
  await page.evaluate(async () => {
    const request = indexedDB.open('fernwick');
    await new Promise((resolve) => (request.onsuccess = resolve));
    const removal = request.result.transaction('values', 'readwrite');
    removal.objectStore('values').delete('wrappingKey');
    await new Promise((resolve) => (removal.oncomplete = resolve));
  });
  const before = await dump(page);
  await page.close();

  const next = await openTab(context);
  await expect(get(next, 'keys')).rejects.toThrow('missing or damaged');
  await expect(set(next, 'keys', 'new')).rejects.toThrow('missing or damaged');
  expect(await dump(next)).toBe(before);
});

test('works in one tab at a time', async ({ context }) => {
  const first = await openTab(context);
  await set(first, 'keys', SECRET);

  const second = await openTab(context);
  await expect(get(second, 'keys')).rejects.toThrow('open in another tab');
  await expect(set(second, 'keys', 'new')).rejects.toThrow('open in another tab');
  await first.close();
  expect(await get(second, 'keys')).toBe(SECRET);
});

test('stores what was written when the tab closes', async ({ context }) => {
  const first = await openTab(context);
  await get(first, 'config');
  await first.evaluate(() => {
    void storage.set('config', { lock: 'pin' });
    location.reload();
  });
  await first.waitForLoadState();
  await first.close();
  expect(await get(await openTab(context), 'config')).toEqual({ lock: 'pin' });
});
