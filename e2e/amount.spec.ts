/*
 * Enters amounts by the keypad and by the keyboard, and checks where they arrive: in the code of a
 * payment request, and on the page that confirms a payment. The first test reads the QR code
 * itself, so the check covers what a scanner would get. The second leaves the Send tab and returns
 * to it before typing, so the keys have to reach the page that is in view.
 */
import { type Page, expect } from '@playwright/test';
import type { ReceivePage } from '../src/pages/receive/receive.page';
import { typeAmount } from './app';
import { picture } from './picture';
import { readQr } from './read-qr';
import { test } from './test';
import { createWallet, openFunded, openWallet, openWalletTab, skipBackup } from './wallets';

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
});

/**
 * Taps one button per character, in order: "0.0125" makes six taps. `exact` keeps a digit from
 * matching a button whose name merely contains it.
 */
async function press(page: Page, keys: string): Promise<void> {
  const keypad = page.locator('page-amount pin-pad');
  for (const name of keys) await keypad.getByRole('button', { name, exact: true }).click();
}

test('an amount that is typed in coins stands in the request for it', async ({ page }) => {
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await openWallet(page, walletId, 0);
  const receive = page.locator('page-receive');
  await receive.locator('qr-code').waitFor();
  const address = await receive.locator('.address button').first().innerText();
  // No button leads to the options yet.
  await receive.evaluate((element) => ng.getComponent<ReceivePage>(element).showMoreOptions());
  await page.getByRole('button', { name: 'Request Specific Amount' }).click();

  await page.getByRole('button', { name: 'BTC USD' }).click();
  await page.getByRole('button', { name: 'Crypto' }).click();
  await press(page, '0.0125');
  await picture(page, 'amount-request');
  await page.locator('page-amount').getByRole('button', { name: 'Send' }).click();
  const code = page.locator('page-custom-amount qr-code');
  // The request writes the amount with eight decimals, so 0.0125 becomes 0.01250000.
  expect(await readQr(code)).toBe(`bitcoin:${address}?amount=0.01250000`);
});

test('Enter, pressed twice, leaves the tab alone that led to the amount', async ({
  page,
  services,
}) => {
  await openFunded(page, services);
  await page.getByRole('tab', { name: 'Send' }).click();
  await page.getByPlaceholder('Enter Address').fill('1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8');
  const amount = page.locator('page-amount output');
  await amount.waitFor();
  await page.getByRole('tab', { name: 'Receive' }).click();
  await page.getByRole('tab', { name: 'Send' }).click();
  // Typed with a comma, the amount is shown with a point.
  await typeAmount(page, '312,50');
  await expect(amount).toHaveText(/312\.50\s+USD/);
  await picture(page, 'amount-fiat');
  await page.keyboard.press('Enter');
  // Follows at once, so it may land while the page is changing. The focused heading below shows
  // that it pressed nothing else.
  await page.keyboard.press('Enter');
  await expect(page.locator('page-confirm .total')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Confirm' })).toBeFocused();
});
