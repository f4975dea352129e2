/*
 * Checks how a wallet is paid: which address the receive page shows, and which payment text its QR
 * code holds for a typed amount. Most checks read the code from a picture of the screen and
 * compare it with the address written beside it. Each test starts on the wallet tab and makes its
 * own wallets, either through the receive helper or step by step where the backup notice or a
 * failure matters.
 */
import { type Page, expect } from '@playwright/test';
import type { CoinCode } from 'wallet-client';
import { picture } from './picture';
import { readQr } from './read-qr';
import { finish, tapWords, writeDown } from './recovery-phrase';
import { control, holdAnswer, test } from './test';
import { createWallet, openWallet, openWalletTab, pushPage, skipBackup } from './wallets';

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
});

/**
 * Skips the backup and waits for the code, so that a caller can read the address at once. It can
 * be called again in one test, for a wallet of another coin.
 */
async function receive(page: Page, coin: CoinCode): Promise<string> {
  const { keyId, walletId } = await createWallet(page, { coin });
  await skipBackup(page, keyId);
  await openWallet(page, walletId, 0);
  await expect(page.locator('page-receive qr-code')).toBeVisible();
  return walletId;
}

test('a new wallet is backed up, and paid at a fresh address each time', async ({
  page,
  services,
}) => {
  test.slow(); // The app asks for news every 15 seconds.
  const { walletId } = await createWallet(page);
  await openWallet(page, walletId, 0);
  const backUp = page.getByRole('button', { name: 'Write Down Recovery Phrase' });
  await backUp.waitFor();
  await picture(page, 'receive-needs-backup');
  await backUp.click();
  // writeDown ends on the page that asks for the words, so they are tapped there in the order in
  // which they were read.
  await tapWords(page, await writeDown(page));
  await picture(page, 'backup-confirm');
  await finish(page);

  const shown = page.locator('page-receive .address button').first();
  const code = page.locator('page-receive qr-code');
  await expect(code).toBeVisible();
  const address = await shown.innerText();
  expect(await readQr(code)).toBe(address);
  await picture(page, 'receive-address');

  await page.getByPlaceholder('Enter Amount').fill('0.25');
  expect(await readQr(code)).toBe(`bitcoin:${address}?amount=0.25`);
  await picture(page, 'receive-amount');
  // 25,000,000 satoshis are the 0.25 BTC that the code asks for.
  const payment = { coin: 'btc', network: 'livenet', address, amount: '25000000' };
  await control(services, '/faucet', payment);

  await expect(shown).not.toHaveText(address, { timeout: 30_000 });
  await expect(page.locator('page-receive .total')).toHaveText('0.25 BTC', { timeout: 30_000 });
  const next = await shown.innerText();
  // The typed amount outlasts the change of address. Polled, since the code may be drawn a moment
  // after the address text.
  await expect.poll(() => readQr(code)).toBe(`bitcoin:${next}?amount=0.25`);
});

test('the first code is all in sight, though the notice before it was long', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 480 });
  const { keyId, walletId } = await createWallet(page);
  await openWallet(page, walletId, 0);
  await page.getByRole('button', { name: 'Write Down Recovery Phrase' }).click();
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await skipBackup(page, keyId);
  await page.locator('page-backup-key ion-back-button').click();
  // A ratio of 1 means that the whole code is in view, not just an edge of it.
  await expect(page.locator('page-receive qr-code')).toBeInViewport({ ratio: 1 });
});

test('a payment text holds the amount in plain digits, in coins or in wei', async ({ page }) => {
  const address = page.locator('page-receive .address button').first();
  const amount = page.getByPlaceholder('Enter Amount');
  const code = page.locator('page-receive qr-code');

  await test.step('Bitcoin Cash has its scheme once', async () => {
    await receive(page, 'bch');
    // The minus is dropped and the typed zero stays in the field, while the payment text below has
    // 1.25 without it.
    await amount.fill('-1.250');
    await expect(amount).toHaveValue('1.250');
    // A minus typed in front of the number must be refused too, not only one that comes with the
    // whole text.
    await amount.press('Home');
    await amount.press('-');
    await expect(amount).toHaveValue('1.250');
    const text = await readQr(code);
    expect(text).toBe(`${await address.innerText()}?amount=1.25`);
    // The address shown already begins with the scheme. The pattern allows no second colon, so a
    // scheme put in front again would fail.
    expect(text).toMatch(/^bitcoincash:[a-z0-9]+\?/);
  });

  await test.step('Ethereum is asked for in wei, also by its value', async () => {
    await receive(page, 'eth');
    await expect(page.getByRole('button', { name: 'Generate New Address' })).toHaveCount(0);
    await amount.fill('0.07');
    // One coin is 10^18 wei, so 0.07 becomes a 7 with sixteen zeros.
    expect(await readQr(code)).toBe(
      `ethereum:${await address.innerText()}?value=70000000000000000`,
    );

    await page.locator('page-receive ion-select').click();
    await page.getByRole('radio', { name: 'USD' }).click();
    // Another unit empties the field, so that 0.07 coins do not turn into 0.07 dollars. Without an
    // amount the code holds the bare address.
    await expect(amount).toHaveValue('');
    expect(await readQr(code)).toBe(await address.innerText());
    await amount.fill('9000');
    // The rate is not fixed here, only its size: 9000 USD must come to between 1 and 10 ETH. One
    // digit and eighteen decimals make the 19 digits of wei below.
    await expect(page.locator('page-receive address-qr')).toContainText(/9000USD\(\d\.\d{18}ETH\)/);
    expect(await readQr(code)).toMatch(/\?value=\d{19}$/);
  });
});

test('a request is for what was typed, or for nothing', async ({ page }) => {
  await receive(page, 'btc');
  const address = await page.locator('page-receive .address button').first().innerText();
  const amount = page.getByPlaceholder('Enter Amount');
  const code = page.locator('page-receive qr-code');
  const refusal = page.getByText('Unclear amount');

  // A decimal comma is understood, but the payment text has a point.
  await amount.pressSequentially('0,25');
  expect(await readQr(code)).toBe(`bitcoin:${address}?amount=0.25`);
  await expect(page.locator('page-receive address-qr')).toContainText('0.25BTC');
  await amount.hover();
  // Turning the wheel over the field must not change the amount.
  await page.mouse.wheel(0, -100);
  await expect(amount).toHaveValue('0,25');

  // Put in directly, 1,125 counts as 1.125. The same text pasted below is refused as unclear.
  await amount.fill('1,125');
  expect(await readQr(code)).toBe(`bitcoin:${address}?amount=1.125`);
  // Who copied it may have meant thousands.
  await amount.press('ControlOrMeta+a');
  await amount.press('ControlOrMeta+x');
  await amount.press('ControlOrMeta+v');
  await expect(refusal).toBeVisible();
  // While the amount is refused, the code asks for none and holds only the address.
  expect(await readQr(code)).toBe(address);
  await amount.fill('1 500');
  await expect(refusal).toBeVisible();
  await amount.fill('');
  await expect(refusal).toBeHidden();
});

test('an address that can not be had may be asked for again', async ({
  page,
  services,
  errors,
}) => {
  const setFaults = (...faults: object[]) => control(services, '/faults', faults);
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  // Without times this fault lasts until setFaults() is called with no arguments, which sends an
  // empty list.
  await setFaults({ path: '/createAddress', status: 500 });
  await openWallet(page, walletId, 0);
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await expect(page.getByText('Something went wrong...')).toBeVisible();
  await picture(page, 'receive-failed');
  await setFaults();
  // Set up before the tap, so that the answer waits and the disabled button can be seen. Calling
  // the returned function lets the answer through.
  const letAddressCome = await holdAnswer(page, /createAddress/);
  const renew = page.getByRole('button', { name: 'Generate New Address' });
  await renew.click();
  await expect(renew).toBeDisabled(); // Each tap would use up an address.
  await letAddressCome();
  await expect(page.locator('page-receive qr-code')).toBeVisible();
  expect(errors.splice(0)).toHaveLength(4);
});

test('a request for one amount shows its exact text, and copies it', async ({ page, context }) => {
  // The test reads the clipboard itself further down, which the browser allows only with this
  // permission.
  await context.grantPermissions(['clipboard-read']);
  const id = await receive(page, 'nvx');
  const address = await page.locator('page-receive .address button').first().innerText();
  await pushPage(page, 'CustomAmountPage', { id, amount: 1.23456789, currency: 'NVX' });
  const code = page.locator('page-custom-amount qr-code');
  const text = `norvane:${address}?amount=1.23456790`;
  expect(await readQr(code)).toBe(text);
  await picture(page, 'receive-request');
  await code.click();
  await expect(page.getByText(text)).toBeVisible();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(text);
  await page.getByRole('button', { name: 'OK' }).click();
  await page.locator('page-custom-amount').getByRole('button', { name: 'Close' }).click();

  await pushPage(page, 'CustomAmountPage', { id, amount: 5, currency: 'USD' });
  await expect(page.locator('page-custom-amount ion-card')).toContainText('5.00 USD');
  // The dollars are turned into coins at a rate the test does not know, so only the form is
  // checked: eight decimals.
  expect(await readQr(code)).toMatch(/\?amount=\d+\.\d{8}$/);
});
