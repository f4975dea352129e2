/*
 * Tests the browser's storage class without the app. esbuild bundles the class, `openTab` puts it
 * into an empty page as the global `storage`, and `get` and `set` call it there, while `dump`
 * reads the database and localStorage beneath it. Tabs of one context share an origin and so their
 * data, which lets a test close a tab, or crash the browser, and look again from a new one.
 */
import { BrowserContext, Page, chromium, test, expect } from '@playwright/test';
import { build } from 'esbuild';
import { join } from 'node:path';
import { Keys, type StorageKey } from '../src/providers/persistence/keys';
import type { StorageBackend } from '../src/providers/persistence/storage/storage-backend';

declare global {
  /** The store of the browser build, put into an empty page. */
  const storage: StorageBackend;
}

/**
 * Nothing has to listen here, since `openTab` answers the address itself. It is needed because
 * databases and localStorage belong to an origin, which a blank page lacks.
 */
const ORIGIN = 'http://127.0.0.1:4399/';
const SECRET = 'abandon ability able';
const KEYS = [{ mnemonic: SECRET }];

/**
 * Built once when the tests are loaded; each tab awaits the same promise. `write: false` keeps the
 * result in memory, and `resolveDir` is where the relative import starts from.
 */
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
  // The script lives as long as the loaded document: after a reload `storage` is gone, and a new
  // tab has to be opened.
  await page.addScriptTag({ content: (await bundle).outputFiles[0].text });
  return page;
}

function get(page: Page, key: StorageKey): Promise<unknown> {
  return page.evaluate((key) => storage.get(key), key);
}

function set(page: Page, key: StorageKey, value: unknown): Promise<void> {
  return page.evaluate(([key, value]) => storage.set(key, value), [key, value] as const);
}

/** All that the browser holds in plain sight. */
function dump(page: Page): Promise<string> {
  // Needs a database that the store has already set up: opening one that doesn't exist would
  // create it without the `values` store, and the transaction would throw. The connection is
  // closed at the end, as an open one can block a later change of the database.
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
  // Both starts use the same profile folder, so the second browser finds what the first one left
  // on disk.
  const start = () => chromium.launchPersistentContext(info.outputPath('profile'), launchOptions);
  const context = await start();
  const page = await openTab(context);
  // Plain text in localStorage, which the store must be able to read before anything is sealed.
  await page.evaluate((text) => localStorage.setItem('keys', text), JSON.stringify(KEYS));
  expect(await get(page, Keys.KEYS)).toEqual(KEYS);

  await set(page, Keys.KEYS, KEYS);
  const others = [
    Keys.TX_HISTORY('1'),
    Keys.HIDE_BALANCE('1'),
    Keys.BACKUP_WALLET_GROUP('1'),
    Keys.HIDE_WALLET('1'),
    Keys.LAST_ADDRESS('1'),
  ];
  for (const key of others) await set(page, key, '[1]');
  expect(await dump(page)).toContain('sealed:');
  // The plain copy may outlast the write for a moment, hence the poll.
  await expect.poll(() => dump(page)).not.toContain(SECRET);

  const browser = await context.newCDPSession(page);
  // The wait for the closing begins before the crash is sent. The command gets no proper answer
  // from a browser that dies of it, so its rejection is swallowed.
  await Promise.all([context.waitForEvent('close'), browser.send('Browser.crash').catch(() => 0)]);
  const restarted = await start();
  const next = await openTab(restarted);
  expect(await get(next, Keys.KEYS)).toEqual(KEYS);
  // The text '[1]' was written and the list [1] comes back: text that is JSON is read as its
  // value.
  for (const key of others) expect(await get(next, key), key.text).toEqual([1]);
  expect(await dump(next)).not.toContain(SECRET);
  await restarted.close();
});

test('finds what earlier versions kept in localStorage, but no more once it is removed', async ({
  context,
}) => {
  const page = await openTab(context);
  const leave = () => page.evaluate(() => localStorage.setItem('survey', 'true'));
  await leave();
  expect(await get(page, Keys.SURVEY)).toBe(true);
  await page.evaluate((key) => storage.remove(key), Keys.SURVEY);
  // So it is after a crash of the browser.
  await leave();
  // The old entry lies in localStorage again, but the removal is remembered and wins over it.
  expect(await get(page, Keys.SURVEY)).toBeUndefined();
});

test('finds no secret again that it had moved to the database and then removed', async ({
  context,
}) => {
  const page = await openTab(context);
  const text = JSON.stringify({ credentials: KEYS });
  const leave = () => page.evaluate((text) => localStorage.setItem('profileOld', text), text);
  await leave();
  expect(await get(page, Keys.PROFILE_OLD)).toEqual({ credentials: KEYS });
  await page.evaluate((key) => storage.remove(key), Keys.PROFILE_OLD);
  // So it is after a crash of the browser.
  await leave();
  expect(await get(page, Keys.PROFILE_OLD)).toBeUndefined();
});

test('changes nothing when the key of the wallets is lost', async ({ context }) => {
  const page = await openTab(context);
  await set(page, Keys.KEYS, KEYS);
  await page.evaluate(async () => {
    const request = indexedDB.open('fernwick');
    await new Promise((resolve) => (request.onsuccess = resolve));
    const removal = request.result.transaction('values', 'readwrite');
    removal.objectStore('values').delete('wrappingKey');
    // The deletion counts once its transaction is complete; a dump or a new tab before that could
    // still find the key.
    await new Promise((resolve) => (removal.oncomplete = resolve));
  });
  const before = await dump(page);
  await page.close();

  const next = await openTab(context);
  await expect(get(next, Keys.KEYS)).rejects.toThrow('missing or damaged');
  await expect(set(next, Keys.KEYS, 'new')).rejects.toThrow('missing or damaged');
  // The refused write may neither replace the sealed value nor make a new key, as either would put
  // the old wallets out of reach for good.
  expect(await dump(next)).toBe(before);
});

test('works in one tab at a time', async ({ context }) => {
  const first = await openTab(context);
  await set(first, Keys.KEYS, KEYS);

  const second = await openTab(context);
  await expect(get(second, Keys.KEYS)).rejects.toThrow('open in another tab');
  await expect(set(second, Keys.KEYS, 'new')).rejects.toThrow('open in another tab');
  await first.close();
  // The second tab works as soon as the first is closed, without a reload. It reads the old value,
  // so its refused write was not made up for later.
  expect(await get(second, Keys.KEYS)).toEqual(KEYS);
});

test('stores what was written when the tab closes', async ({ context }) => {
  const first = await openTab(context);
  // Waits until the store has answered once, so that the write below is not held up by its
  // opening.
  await get(first, Keys.CONFIG);
  await first.evaluate((key) => {
    // The write is not awaited and the reload follows in the same breath, so the page begins to go
    // away with the write just started.
    void storage.set(key, { lock: 'pin' });
    location.reload();
  }, Keys.CONFIG);
  await first.waitForLoadState();
  await first.close();
  expect(await get(await openTab(context), Keys.CONFIG)).toEqual({ lock: 'pin' });
});
