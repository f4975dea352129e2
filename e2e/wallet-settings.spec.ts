import { type Page, expect } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import type { Credentials, KeyRecord } from 'wallet-client';
import { decrypt } from 'wallet-client/crypto-helper';
import { PROFILE, test } from './phone';
import { appOf, createWallet, pushPage } from './wallets';

async function start(page: Page): Promise<void> {
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
}

async function lockKey(page: Page, keyId: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(({ keys }, id) => keys.getKey(id)!.encrypt('secret'), keyId);
}

async function answer(page: Page, password: string): Promise<void> {
  await page.getByRole('alertdialog').getByRole('textbox').fill(password);
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
}

function open(backup: string) {
  return JSON.parse(decrypt('sealed', backup)) as {
    credentials: Credentials;
    key?: KeyRecord;
  };
}

test('a wallet is saved as a file, sealed with a password', async ({ page, errors }) => {
  await start(page);
  const { keyId, walletId } = await createWallet(page);
  await lockKey(page, keyId);
  await pushPage(page, 'WalletExportPage', { walletId });

  const save = page.getByRole('button', { name: 'Download' });
  const password = page.getByLabel('Set up a password');
  const repeated = page.getByLabel('Repeat the password');
  await password.fill('sealed');
  await repeated.fill('sealed ');
  await password.focus();
  await expect(page.getByText('Passwords do not match')).toBeVisible();
  await expect(save).toBeDisabled();
  await repeated.fill('sealed');
  await expect(page.getByText('Passwords do not match')).toBeHidden();

  await save.click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await save.click();
  await answer(page, 'guess');
  await page.getByText('Wrong password').waitFor();
  await page.getByRole('button', { name: 'GOT IT' }).click();
  expect(errors.splice(0)).toEqual(['[error] Could not export the wallet: Wrong password']);

  await save.click();
  const download = page.waitForEvent('download');
  await answer(page, 'secret');
  const file = await download;
  expect(file.suggestedFilename()).toBe('Savings-Fernwickbackup.aes.json');
  const backup = open(await readFile(await file.path(), 'utf8'));
  expect(backup).toMatchObject({ credentials: { walletId }, key: { id: keyId } });
  await expect(page.locator('page-wallet-export')).toHaveCount(0);
});

test('a phone copies and mails the sealed text', async ({ page, phone }) => {
  phone.files.set('profile', PROFILE);
  await start(page);
  const { keyId, walletId } = await createWallet(page);
  await lockKey(page, keyId);
  await pushPage(page, 'WalletExportPage', { walletId });
  await page.getByLabel('Set up a password').fill('sealed');
  await page.getByLabel('Repeat the password').fill('sealed');

  await page.getByRole('button', { name: 'Copy to clipboard' }).click();
  await answer(page, 'secret');
  await page.getByText('Copied to clipboard').waitFor();
  await expect.poll(() => phone.clipboard).toMatch(/^{/);
  expect(open(phone.clipboard).key?.id).toBe(keyId);

  // The page has kept the password of the key.
  const send = page.getByRole('button', { name: 'Send by email' });
  await send.click();
  await expect.poll(() => phone.mail?.['subject']).toBe('Fernwick Wallet Backup: Savings');
  const text = /\{.*\}(?=\n)/.exec(phone.mail!['body'])![0];
  expect(open(text).key?.id).toBe(keyId);

  phone.mail = null;
  await page.getByRole('button', { name: 'Show advanced options' }).click();
  await page.getByRole('checkbox', { name: 'Do not include private key' }).click();
  await send.click();
  await expect
    .poll(() => phone.shared['title'])
    .toBe('Fernwick Wallet Backup: Savings(No Private Key)');
});
