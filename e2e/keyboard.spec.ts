/*
 * Walks through a payment by keyboard and checks at every stop that the focus lies on the title of
 * the page or on the dialog that has opened. One helper checks the focus and the other presses Tab
 * until a named button has it, so the test depends on the order in which focus moves.
 */
import { Page, expect } from '@playwright/test';
import { test } from './test';
import { createWallet, fund, openWallet, skipBackup } from './wallets';

/** A screen reader tells what takes the focus: a page by its title, what opens over it as a whole. */
async function hears(page: Page, name: string): Promise<void> {
  const named = page.getByRole('heading', { name }).or(page.getByRole('dialog', { name }));
  await expect(named.and(page.locator(':focus'))).toBeVisible();
}

/** Goes on to the next control of that name. */
async function tabTo(page: Page, name: string): Promise<void> {
  const control = page.getByRole('button', { name }).and(page.locator(':focus'));
  // Each round presses Tab once and gives the button 100 ms to show that it has the focus. There
  // is no pause between rounds.
  await expect(async () => {
    await page.keyboard.press('Tab');
    await expect(control).toBeVisible({ timeout: 100 });
  }).toPass({ intervals: [0] });
}

test('who pays by keys alone hears of each page, sheet and modal', async ({ page, services }) => {
  await page.goto('/');
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await fund(page, services, walletId, '100000000');
  await openWallet(page, walletId, 2);
  await hears(page, 'Savings');

  await page.getByRole('textbox', { name: 'Recipient' }).focus();
  await page.keyboard.type('1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8');
  await hears(page, 'Savings');
  // The digit is typed while the title has the focus, so the page must take amounts without a
  // field being chosen first.
  await page.keyboard.type('4');
  await page.keyboard.press('Enter');
  await hears(page, 'Network Fee Warning');
  await tabTo(page, 'GOT IT');
  await page.keyboard.press('Enter');
  await hears(page, 'Confirm');

  await tabTo(page, 'Miner fee');
  await page.keyboard.press('Enter');
  await hears(page, 'Fee level');
  await page.keyboard.press('Escape');
  // Closing the sheet must return the focus to the button that opened it, or a keyboard user would
  // lose their place.
  await expect(page.getByRole('button', { name: 'Miner fee' })).toBeFocused();
  await tabTo(page, 'Click to send');
  await page.keyboard.press('Enter');
  await hears(page, 'Payment Sent');
  await tabTo(page, 'OK');
  // The wallet opens anew beneath.
  await page.locator('page-wallet-details').waitFor();
  await page.keyboard.press('Enter');
  await hears(page, 'Savings');
});
