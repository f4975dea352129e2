/*
 * Drives the tab bar of the app in a browser. One test counts the pages inside the tabs to show
 * when each is built. The other aborts the script files that hold three pages, looks at the notice
 * shown in their place, and then lets the files through. It finds these files by searching the
 * built scripts on disk, so a development build must be there before it runs.
 */
import { type Route, expect } from '@playwright/test';
import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { openWallet } from './app';
import { picture } from './picture';
import { test } from './test';
import { createWallet } from './wallets';

test('the app opens on its tab bar, and builds each tab when it is first shown, but the wallets ahead', async ({
  page,
}) => {
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  await expect(page.locator('ion-tab-button')).toHaveText([
    'Trade',
    'Wallet',
    'News',
    'Shop',
    'Chat',
  ]);
  const pages = page.locator('ion-tab .ion-page');
  await expect(page.locator('page-home')).toBeAttached();
  // The visible page-topcoins and the hidden page-home, which is built ahead. Opening Shop adds a
  // third below, while page-topcoins is hidden but stays built.
  await expect(pages).toHaveCount(2);

  await page.getByRole('tab', { name: 'Shop' }).click();
  await expect(page.locator('page-nvxbazaar')).toBeVisible();
  await expect(page.locator('page-topcoins')).toBeHidden();
  await expect(pages).toHaveCount(3);

  // The list goes on while nobody sees it.
  await createWallet(page, { name: 'Savings' });
  const wallet = page.locator('page-home wallet-item-content');
  await expect(wallet).toContainText('Savings');
  await expect(wallet).toBeHidden();
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await expect(wallet).toBeVisible();
});

/** The files that hold these pages. */
async function scriptsOf(...pages: string[]): Promise<string[]> {
  const folder = 'dist/development/browser';
  const files = (await readdir(folder)).filter((name) => /^chunk.*js$/.test(name));
  const texts = await Promise.all(files.map((name) => readFile(join(folder, name), 'utf8')));
  // The result keeps the order of the arguments. A page that no chunk mentions gives index -1 and
  // so undefined, and then no request would be held up for it.
  return pages.map((page) => files[texts.findIndex((text) => text.includes(`[["${page}"]]`))]);
}

test('pages that the network does not bring say so, and come once it is back', async ({
  errors,
  page,
}) => {
  // The others load by and by, and not all can be waited for.
  const missing = await scriptsOf('page-news', 'page-nvxbazaar', 'page-wallet-tabs');
  // The route below calls whatever this variable holds at the time of a request, so assigning a
  // new function changes the behaviour without a second route.
  let answer = (route: Route) => route.abort();
  await page.route(
    ({ pathname }) => missing.includes(pathname.slice(1)),
    (route) => answer(route),
  );
  await page.goto('/in-parts.html?ionic:animated=false');
  await expect(page.locator('page-topcoins')).toBeVisible();
  const late = (tab: string) => page.getByRole('tabpanel', { name: tab }).locator('page-late');
  await page.getByRole('tab', { name: 'Shop' }).click();
  await expect(late('Shop').getByText('No connection')).toBeVisible();
  await picture(page, 'tabs-late');
  await openWallet(page, 'savings');
  await page.locator('ion-modal').getByRole('button', { name: 'Close' }).click();
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await page.getByRole('tab', { name: 'News' }).click();
  await expect(late('News').getByText('No connection')).toBeVisible();

  // The page also asks by itself now and then, and would go before the tap.
  let letPagesCome!: () => void;
  const isBack = new Promise<void>((resolve) => (letPagesCome = resolve));
  // Requests wait for the promise, so the button is still there when it is tapped. Once resolved,
  // the promise lets later requests pass at once, as those for Shop.
  answer = (route) => isBack.then(() => route.continue());
  await late('News').getByRole('button', { name: 'Try again' }).click();
  letPagesCome();
  await expect(page.locator('page-news ion-item').first()).toBeVisible();
  await page.getByRole('tab', { name: 'Shop' }).click();
  // Just the routes failed and the browser never lost its connection, so the event has to be sent
  // by hand. Shop then comes without a tap on its button.
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect(page.locator('page-nvxbazaar .tile').first()).toBeVisible();
  // The aborted requests are reported as console errors. Taking them out keeps the `errors`
  // fixture from failing the test at its end.
  expect(errors.splice(0).join()).toContain('ERR_FAILED');
});
