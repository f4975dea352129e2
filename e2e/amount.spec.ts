import { type Page, expect } from '@playwright/test';
import { readQr } from './read-qr';
import { test } from './test';
import { createWallet, openWallet, skipBackup } from './wallets';

test.beforeEach(async ({ page }) => {
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
});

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
  await receive.evaluate((element) =>
    ng.getComponent<{ showMoreOptions(): void }>(element).showMoreOptions(),
  );
  await page.getByRole('button', { name: 'Request Specific Amount' }).click();

  await page.getByRole('button', { name: 'BTC USD' }).click();
  await page.getByRole('button', { name: 'Crypto' }).click();
  await press(page, '0.0125');
  await page.locator('page-amount').getByRole('button', { name: 'Send' }).click();
  const code = page.locator('page-custom-amount qr-code');
  expect(await readQr(code)).toBe(`bitcoin:${address}?amount=0.01250000`);
});
