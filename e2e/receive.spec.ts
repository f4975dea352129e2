import { type Page, expect } from '@playwright/test';
import type { CoinCode } from 'wallet-client';
import { readQr } from './read-qr';
import { finish, tapWords, writeDown } from './recovery-phrase';
import { test } from './test';
import { createWallet, openWallet, pushPage, skipBackup } from './wallets';

test.beforeEach(async ({ page }) => {
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
});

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
  await page.getByRole('button', { name: 'Write Down Recovery Phrase' }).click();
  await tapWords(page, await writeDown(page));
  await finish(page);

  const shown = page.locator('page-receive .address button').first();
  const code = page.locator('page-receive qr-code');
  await expect(code).toBeVisible();
  const address = await shown.innerText();
  expect(await readQr(code)).toBe(address);

  await page.getByPlaceholder('Enter Amount').fill('0.25');
  expect(await readQr(code)).toBe(`bitcoin:${address}?amount=0.25`);
  const payment = { coin: 'btc', network: 'livenet', address, amount: '25000000' };
  const answer = await fetch(`${services['control']}/faucet`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(payment),
  });
  expect(answer.ok).toBe(true);

  await expect(shown).not.toHaveText(address, { timeout: 30_000 });
  await expect(page.locator('page-receive .total')).toHaveText('0.25 BTC', { timeout: 30_000 });
  const next = await shown.innerText();
  await expect.poll(() => readQr(code)).toBe(`bitcoin:${next}?amount=0.25`);
});

test('a payment text holds the amount in plain digits, in coins or in wei', async ({ page }) => {
  const address = page.locator('page-receive .address button').first();
  const amount = page.getByPlaceholder('Enter Amount');
  const code = page.locator('page-receive qr-code');

  await test.step('Bitcoin Cash has its scheme once', async () => {
    await receive(page, 'bch');
    await amount.fill('-1.250');
    await expect(amount).toHaveValue('1.250');
    await amount.press('Home');
    await amount.press('-');
    await expect(amount).toHaveValue('1.250');
    const text = await readQr(code);
    expect(text).toBe(`${await address.innerText()}?amount=1.25`);
    expect(text).toMatch(/^bitcoincash:[a-z0-9]+\?/);
  });

  await test.step('Ethereum is asked for in wei, also by its value', async () => {
    await receive(page, 'eth');
    await expect(page.getByRole('button', { name: 'Generate New Address' })).toHaveCount(0);
    await amount.fill('0.07');
    expect(await readQr(code)).toBe(
      `ethereum:${await address.innerText()}?value=70000000000000000`,
    );

    await page.locator('page-receive ion-select').click();
    await page.getByRole('radio', { name: 'USD' }).click();
    await expect(amount).toHaveValue('');
    expect(await readQr(code)).toBe(await address.innerText());
    await amount.fill('5000');
    await expect(page.locator('page-receive address-qr')).toContainText(/5000USD\(\d\.\d{18}ETH\)/);
    expect(await readQr(code)).toMatch(/\?value=\d{19}$/);
  });
});

test('an address that can not be had may be asked for again', async ({
  page,
  services,
  errors,
}) => {
  const setFaults = (...faults: object[]) =>
    fetch(`${services['control']}/faults`, {
      method: 'PUT',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(faults),
    });
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await setFaults({ path: '/createAddress', status: 500 });
  await openWallet(page, walletId, 0);
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await expect(page.getByText('Something goes wrong...')).toBeVisible();
  await setFaults({ path: '/createAddress', delay: 2000 });
  const renew = page.getByRole('button', { name: 'Generate New Address' });
  await renew.click();
  await expect(renew).toBeDisabled(); // Each tap would use up an address.
  await expect(page.locator('page-receive qr-code')).toBeVisible();
  await setFaults();
  expect(errors.splice(0)).toHaveLength(4);
});

test('a request for one amount shows its exact text, and copies it', async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read']);
  const id = await receive(page, 'nvx');
  const address = await page.locator('page-receive .address button').first().innerText();
  await pushPage(page, 'CustomAmountPage', { id, amount: 1.23456789, currency: 'NVX' });
  const code = page.locator('page-custom-amount qr-code');
  const text = `norvane:${address}?amount=1.23456790`;
  expect(await readQr(code)).toBe(text);
  await code.click();
  await expect(page.getByText(text)).toBeVisible();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(text);
  await page.getByRole('button', { name: 'OK' }).click();
  await page.locator('page-custom-amount').getByRole('button', { name: 'Close' }).click();

  await pushPage(page, 'CustomAmountPage', { id, amount: 5, currency: 'USD' });
  await expect(page.locator('page-custom-amount ion-card')).toContainText('5.00 USD');
  expect(await readQr(code)).toMatch(/\?amount=\d+\.\d{8}$/);
});
