/*
 * Lets several people set up a shared wallet through the app, from the invitation to the open
 * wallet, and also covers giving one up. The first person creates the wallet and reads the
 * invitation out of a sheet; join takes that text to the other pages. The helpers at the end are
 * stages of this walk, and start has to come first, as it loads the app.
 */
import { Page, expect } from '@playwright/test';
import { pushOnTab } from './app';
import { collectErrors, test } from './test';

test('three people make a wallet together', async ({ browser, errors, page: ann }) => {
  test.slow(); // News of others come every 15 seconds.
  // browser.newPage gives each page a context of its own, so the three share no storage and count
  // as different people.
  const [ben, cleo] = await Promise.all([browser.newPage(), browser.newPage()]);
  // Collecting starts before either page loads the app, so errors at startup are caught too.
  const othersErrors = [ben, cleo].map((page) => collectErrors(page));

  await start(ann);
  await ann.getByText('Shared Wallet', { exact: true }).click();
  await ann.getByText('Bitcoin (BTC)').click();
  await ann.getByLabel('Wallet name').fill('Family');
  await expect(ann.getByRole('button', { name: 'Create' })).toBeDisabled();
  await ann.getByLabel('Your name').fill('Ann');
  await ann.keyboard.press('Enter');
  await learnWhatAKeyIs(ann);
  await goWithoutPassword(ann);
  await expect(ann.getByText('Family [2-of-3]')).toBeVisible();
  await ann.getByRole('button', { name: 'Wallet Invitation' }).click();
  const invitation = (await ann.locator('info-sheet .code').innerText()).trim();
  await ann.getByRole('button', { name: 'OK' }).click();

  await join(ben, 'Ben', invitation);
  // Each person is Me on their own page, and Waiting marks the third place, which is still free.
  await expect(ben.locator('page-velkers ion-item')).toHaveText(['Ann', 'Me', 'Waiting']);
  // Ann's page learns of Ben with the news; 30 seconds leave room for two rounds of 15.
  await expect(ann.locator('page-velkers ion-item')).toHaveText(['Me', 'Ben', 'Waiting'], {
    timeout: 30_000,
  });

  await join(cleo, 'Cleo', invitation);
  for (const page of [cleo, ann, ben]) {
    await expect(page.locator('page-wallet-tabs')).toBeVisible({ timeout: 30_000 });
  }
  expect([errors, ...othersErrors]).toEqual([[], [], []]);
});

test('gives up a wallet that nobody joined', async ({ page }) => {
  await start(page);
  await page.getByText('Shared Wallet', { exact: true }).click();
  await page.getByText('Norvane (NVX)').click();
  await page.getByLabel('Wallet name').fill('Boat');
  await page.getByLabel('Your name').fill('Ann');
  await page.getByRole('button', { name: 'Create' }).click();
  await learnWhatAKeyIs(page);
  await goWithoutPassword(page);
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-velkers')).toBeHidden();
  await page.reload();
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushOnTab(page, 'AddWalletPage');
  await expect(page.getByText('Create New Key')).toBeVisible();
  // No row means that the key made for this wallet is gone too, not just the wallet.
  await expect(page.locator('page-add-wallet ion-item')).toHaveCount(0);
});

async function start(page: Page): Promise<void> {
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await pushOnTab(page, 'AddPage');
}

async function join(page: Page, name: string, invitation: string): Promise<void> {
  await start(page);
  await page.getByText('Join Shared Wallet').click();
  await page.getByLabel('Your name').fill(name);
  await page.getByLabel('Wallet invitation').fill(`velk:${invitation}`);
  // Moving the focus away from the invitation brings up its message; the prefixed text has to be
  // refused before the plain one is accepted.
  await page.getByLabel('Your name').focus();
  await expect(page.getByText('Bad wallet invitation')).toBeVisible();
  await page.getByLabel('Wallet invitation').fill(invitation);
  await page.getByRole('button', { name: 'Join' }).click();
  await goWithoutPassword(page);
}

async function learnWhatAKeyIs(page: Page): Promise<void> {
  for (const title of ['Your funds, on your device', 'The "Key" to your funds']) {
    // A ratio of 1 waits until the title is entirely in sight, so Next is not clicked while the
    // slide is still coming in.
    await expect(page.getByText(title)).toBeInViewport({ ratio: 1 });
    await page.getByRole('button', { name: 'Next' }).click();
  }
  await page.getByRole('button', { name: 'I understand' }).click();
}

/** Protects a new key by nothing but the browser. */
async function goWithoutPassword(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: "I'm sure" }).click();
}
