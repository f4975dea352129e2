import { type Page, expect } from '@playwright/test';
import { hash160 } from '@scure/btc-signer/utils.js';
import { Client, type CoinCode } from 'wallet-client';
import { encodeAddress } from 'wallet-client/addresses/codec';
import { type PaperKey, paperKeyText, paperPublicKey } from 'wallet-client/private-keys';
import { ask } from '../services/testing';
import { playDevice } from './app';
import { picture } from './picture';
import { control, holdAnswer, test } from './test';
import {
  appOf,
  createWallet,
  fund,
  openWallet,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

const ENCRYPTED = '6PRVWUbkzzsbcVac2qwfssoUJAN1Xhrg6bNk8J7Nzm5H7kxEbn2Nh2ZoGg';

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
});

test('a paper wallet is swept into the wallet that is chosen', async ({
  errors,
  page,
  services,
}) => {
  await makeWallet(page, 'Cash', 'bch');
  await makeWallet(page, 'Daily');
  const walletId = await makeWallet(page, 'Savings');
  const key = newPaperKey();
  await pushPage(page, 'ScanPage');
  await pushPage(page, 'PaperWalletPage', { privateKey: paperKeyText(key, 'livenet') });
  await expect(page.getByText('No funds found')).toBeVisible();
  await picture(page, 'sweep-nothing');
  await answer(page, 'No funds found');
  await expect(page.locator('page-paper-wallet')).toHaveCount(0);

  await fundPaper(services, key, '5000000');
  await pushPage(page, 'PaperWalletPage', { privateKey: paperKeyText(key, 'livenet') });
  const sweeper = page.locator('page-paper-wallet');
  await expect(sweeper.locator('.amount')).toHaveText(['0.05 BTC']);
  await picture(page, 'sweep');
  await sweeper.getByText('Daily').click();
  const sheet = page.locator('wallet-selector');
  await expect(sheet.locator('ion-item')).toHaveCount(2);
  await picture(page, 'sweep-choice');
  await sheet.getByText('Savings').click();
  await expect(sweeper.getByText('Savings')).toBeVisible();

  const fault = { path: '/broadcastRawTx', status: 500 };
  await control(services, '/faults', [{ ...fault, times: 2 }]);
  const sweep = sweeper.getByRole('button', { name: 'Sweep' });
  await sweep.click();
  await expect(page.getByRole('alertdialog', { name: 'Error sweeping wallet:' })).toBeVisible();
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  expect(errors.splice(0).join()).not.toContain(paperKeyText(key, 'livenet'));

  await control(services, '/faults', [{ ...fault, times: 1, afterWork: true }]);
  await sweep.click();
  await expect(page.getByText('Sweep Completed')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(page.locator('page-paper-wallet, page-scan')).toHaveCount(0);
  const app = await appOf(page);
  const received = () =>
    app.evaluate(
      ({ profile }, id) => profile.getWallet(id)?.cachedStatus?.totalBalanceSat,
      walletId,
    );
  // All but the fee.
  await expect.poll(received, { timeout: 30_000 }).toBeGreaterThan(4_980_000);
  errors.length = 0; // The browser reports the answer that got lost.
});

test('a paper wallet that was emptied after a failure was told counts as swept', async ({
  errors,
  page,
  services,
}) => {
  const key = await openFunded(page, services);
  const late = { path: '/broadcastRawTx', status: 504, workDelay: 1000 };
  await control(services, '/faults', [late]);
  const sweep = page.getByRole('button', { name: 'Sweep' });
  await sweep.click();
  await expect(page.getByRole('alertdialog', { name: 'Error sweeping wallet:' })).toBeVisible();
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  await expect.poll(() => coinsOn(services, key)).toEqual([]);
  await sweep.click();
  await expect(page.getByText('Sweep Completed')).toBeVisible();
  errors.length = 0; // The browser reports the answers that failed.
});

test('a paper wallet that someone else has emptied does not count as swept', async ({
  errors,
  page,
  services,
}) => {
  const key = await openFunded(page, services);
  const sweep = page.getByRole('button', { name: 'Sweep' });
  const failure = page.getByRole('alertdialog', { name: 'Error sweeping wallet:' });
  await control(services, '/faults', [{ path: '/broadcastRawTx', status: 500 }]);
  for (const isEmptied of [false, true]) {
    if (isEmptied) await emptyPaper(services, key);
    await sweep.click();
    await expect(failure).toBeVisible();
    await page.getByRole('button', { name: 'Ok', exact: true }).click();
    await control(services, '/faults', []);
  }
  errors.length = 0; // The browser reports the answers that failed.
});

test('a paper wallet with more payments than fit into a transaction is swept in steps', async ({
  page,
  services,
}) => {
  await openFunded(page, services, 700);
  const amount = page.locator('page-paper-wallet .amount');
  const sweep = page.getByRole('button', { name: 'Sweep' });
  await sweep.click();
  await answer(page, 'A total of 1.25 BTC was excluded.');
  await expect(amount).toHaveText(['1.25 BTC']);
  await sweep.click();
  await expect(page.getByText('Sweep Completed')).toBeVisible();
});

test('what a paper wallet holds of another coin is told, also over an open wallet', async ({
  page,
  services,
}) => {
  const walletId = await makeWallet(page, 'Daily');
  await makeWallet(page, 'Cash', 'bch');
  const key = newPaperKey();
  await fundPaper(services, key, '5000000');
  await fundPaper(services, key, '7000000', 1, 'bch');
  await openWallet(page, walletId, 1);
  await page.locator('page-wallet-details').waitFor();
  await pushPage(page, 'PaperWalletPage', { privateKey: paperKeyText(key, 'livenet') });
  const amounts = page.locator('page-paper-wallet .amount');
  await expect(amounts).toHaveText(['0.05 BTC', '0.07 BCH']);
  await page.getByRole('button', { name: 'Sweep' }).click();
  await expect(page.getByText('Sweep Completed')).toBeVisible();
  await expect(page.getByText('This private key still holds 0.07 BCH.')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(page.locator('page-paper-wallet, page-wallet-tabs')).toHaveCount(0);
});

test('the end of a sweep leaves the payment open that a link has opened meanwhile', async ({
  page,
  services,
}) => {
  const walletId = await makeWallet(page, 'Daily');
  await fund(page, services, walletId, '2000000');
  const key = newPaperKey();
  await fundPaper(services, key, '5000000');
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText('0.02 BTC');
  await pushPage(page, 'PaperWalletPage', { privateKey: paperKeyText(key, 'livenet') });
  const letAnswerCome = await holdAnswer(page, /broadcastRawTx/);
  const isSending = page.waitForRequest(/broadcastRawTx/);
  await page.getByRole('button', { name: 'Sweep' }).click();
  await isSending;
  const toAddress = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';
  await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress, amount: '1000000' });
  await letAnswerCome();
  await page.getByText('Sweep Completed').waitFor();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(page.locator('page-finish, page-paper-wallet')).toHaveCount(0);
  await expect(page.locator('page-confirm')).toBeVisible();
});

test('a paper wallet asks for no fee that was meant for more payments', async ({
  errors,
  page,
  services,
}) => {
  const key = await openFunded(page, services, 700);
  await expect(page.getByText('Miner fee').locator('..')).toContainText('BTC');
  await emptyPaper(services, key, 100_000);
  const sweep = page.getByRole('button', { name: 'Sweep' });
  await sweep.click();
  await answer(page, 'This payment is out of date. Please try again.');
  await sweep.click();
  await expect(page.getByText('Sweep Completed')).toBeVisible();
  errors.length = 0; // The app logs the failure.
});

test('on a phone, an encrypted paper wallet opens by its passphrase only', async ({
  errors,
  page,
  services,
}) => {
  test.slow(); // Opening one takes a second or more, by design.
  await playDevice(page, { isPhoneShell: true });
  await makeWallet(page, 'Daily');
  const privateKey = Uint8Array.from(
    Buffer.from('cbf4b9f70470856bb4f40f80b87edb90865997ffee6df315ab166d713af433a5', 'hex'),
  );
  await fundPaper(services, { privateKey, isCompressed: false }, '1000000');
  for (const passphrase of ['guess', 'TestingOneTwoThree']) {
    await pushPage(page, 'PaperWalletPage', { privateKey: ENCRYPTED });
    await expect(page.getByText('Private key encrypted. Enter password')).toBeVisible();
    await picture(page, 'sweep-locked');
    await page.getByRole('alertdialog').getByRole('textbox').fill(passphrase);
    await page.getByRole('button', { name: 'Ok', exact: true }).click();
    if (passphrase !== 'guess') continue;
    await answer(page, 'Wrong password');
    await expect(page.locator('page-paper-wallet')).toHaveCount(0);
    expect(errors.splice(0)).toHaveLength(1);
  }
  await expect(page.locator('page-paper-wallet .amount')).toHaveText(['0.01 BTC']);
  await picture(page, 'sweep-phone');
});

test('a paper wallet needs a wallet that can receive', async ({ page }) => {
  await createWallet(page, { name: 'Not backed up' });
  await pushPage(page, 'PaperWalletPage', { privateKey: ENCRYPTED });
  await answer(page, 'No wallets available to receive funds');
  await expect(page.locator('page-paper-wallet')).toHaveCount(0);
});

async function makeWallet(page: Page, name: string, coin?: 'bch'): Promise<string> {
  const { keyId, walletId } = await createWallet(page, { name, coin });
  await skipBackup(page, keyId);
  return walletId;
}

/** A paper wallet beside one that can take its money. */
async function openFunded(
  page: Page,
  services: Record<string, string>,
  payments = 1,
): Promise<PaperKey> {
  await makeWallet(page, 'Daily');
  const key = newPaperKey();
  await fundPaper(services, key, '5000000', payments);
  await pushPage(page, 'PaperWalletPage', { privateKey: paperKeyText(key, 'livenet') });
  return key;
}

async function answer(page: Page, text: string): Promise<void> {
  await expect(page.getByText(text)).toBeVisible();
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
}

function newPaperKey(): PaperKey {
  return { privateKey: crypto.getRandomValues(new Uint8Array(32)), isCompressed: true };
}

function addressOf(key: PaperKey, coin: CoinCode = 'btc'): string {
  const target = { type: 'pkh', hash: hash160(paperPublicKey(key)) } as const;
  return encodeAddress(coin, 'livenet', target);
}

async function coinsOn(services: Record<string, string>, key: PaperKey): Promise<unknown[]> {
  const response = await fetch(`${services['wallet']}/tws/api/v1/getAddressFunds`, {
    method: 'POST',
    body: JSON.stringify({ coin: 'btc', network: 'livenet', address: addressOf(key) }),
  });
  return ((await response.json()) as { utxos: unknown[] }).utxos;
}

/** As the one who has printed the key can do. */
async function emptyPaper(
  services: Record<string, string>,
  key: PaperKey,
  fee = 1000,
): Promise<void> {
  const client = new Client({ baseUrl: `${services['wallet']}/tws/api` });
  const text = paperKeyText(key, 'livenet');
  const toAddress = addressOf(newPaperKey());
  const tx = await ask<{ serialize(): string }>((done) =>
    client.buildTxFromPrivateKey(text, toAddress, { coin: 'btc', fee }, done),
  );
  const request = { rawTx: tx.serialize(), network: 'livenet', coin: 'btc' } as const;
  await ask<string>((done) => client.broadcastRawTx(request, done));
}

function fundPaper(
  services: Record<string, string>,
  key: PaperKey,
  amount: string,
  count = 1,
  coin: CoinCode = 'btc',
) {
  const payments = Array.from({ length: count }, () => ({ address: addressOf(key, coin), amount }));
  return control(services, '/mine', { coin, network: 'livenet', payments });
}
