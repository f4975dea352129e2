/*
 * Follows payments of ether through what can become of them: waiting for a lower fee, failing in a
 * block, and losing their place to another payment. `pay` sends from the app, `control` sets the
 * gas price and makes blocks, and `signElsewhere` produces the rival transaction. The steps build
 * on each other, as each payment uses up a nonce of the one account.
 */
import { type Page, expect } from '@playwright/test';
import { addr, Transaction } from 'micro-eth-signer';
import { SALE } from '../services/chains/contracts';
import { Key } from '../wallet-client/key';
import { control, test } from './test';
import {
  appOf,
  createWallet,
  fund,
  openWallet,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

const CHAIN = { coin: 'eth', network: 'livenet' };
/**
 * Derived from a fixed private key of 32 equal bytes, so it is the same address in each run.
 */
const BOB = addr.fromPrivateKey(new Uint8Array(32).fill(7));

/**
 * The amount is in wei. It ends with the wallet open, so that the history can be read right after
 * it.
 */
async function pay(page: Page, toAddress: string, amount: string): Promise<void> {
  await pushPage(page, 'ConfirmPage', { coin: 'eth', toAddress, amount });
  await page.getByRole('button', { name: 'Click to send' }).click();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await expect(page.getByText('Payment Sent')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(page.locator('page-confirm')).toHaveCount(0);
  // The wallet opens anew.
  await page.locator('page-wallet-details').waitFor();
}

/** By another program that holds the phrase of the wallet. */
async function signElsewhere(page: Page, keyId: string, nonce: bigint): Promise<string> {
  const app = await appOf(page);
  const phrase = await app.evaluate(({ keys }, id) => keys.getKey(id)!.get().mnemonic!, keyId);
  // The path of the account and then m/0/0 lead to the first address of the wallet, the one the
  // app pays from. A transaction signed by any other key would not compete for its nonce.
  const { privateKey } = Key.fromMnemonic(phrase).accountKey("m/44'/60'/0'").derive('m/0/0');
  // A price of 20 gwei, and 21000 gas, which is what a plain transfer of ether takes. The value of
  // 1 wei hardly matters, as the transaction is there to use up the nonce.
  const gas = { gasPrice: 20_000_000_000n, gasLimit: 21_000n };
  return Transaction.prepare({ type: 'legacy', chainId: 1n, to: BOB, value: 1n, nonce, ...gas })
    .signBy(privateKey!)
    .toHex();
}

test('the history tells which payments of ether wait, failed, or were replaced', async ({
  page,
  services,
}) => {
  test.slow(); // The app asks for news every few seconds.
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page, { coin: 'eth' });
  await skipBackup(page, keyId);
  // Two ether in wei. The number is beyond what a plain number holds exactly, hence the bigint.
  await fund(page, services, walletId, String(2n * 10n ** 18n));
  await openWallet(page, walletId, 1);
  const rows = page.locator('page-wallet-details history-row');
  await expect(page.locator('page-wallet-details .total')).toHaveText('2.00 ETH');

  await pay(page, SALE, '600000000000000000');
  // Rises to 50 gwei between the two payments, and the newest row then has to tell that it is
  // waiting. The fall to 3 gwei and a block further down let it through, into a contract where it
  // fails.
  await control(services, '/gas-price', { ...CHAIN, gasPrice: 50e9 });
  await pay(page, SALE, '700000000000000000');
  await expect(rows.first()).toContainText('Waiting for a lower network fee');
  await rows.first().click();
  const details = page.locator('page-tx-details');
  await expect(details).toContainText('This payment goes through when the fee falls again.');
  await details.locator('ion-back-button').click();

  await control(services, '/gas-price', { ...CHAIN, gasPrice: 3e9 });
  await control(services, '/mine', CHAIN);
  await expect(rows.first()).toContainText('Failed', { timeout: 30_000 });
  await rows.first().click();
  await expect(details).toContainText('Failed. Nothing was paid; the fee is gone.');
  await details.locator('ion-back-button').click();

  await pay(page, BOB, '100000000000000000');
  // The two payments before took the nonces 0 and 1, so the one to BOB has 2. The transaction from
  // elsewhere bears the same nonce and goes into the block, after which the payment of the app can
  // no longer be carried out.
  await control(services, '/mine', { ...CHAIN, others: [await signElsewhere(page, keyId, 2n)] });
  // Found by its text, as the order of the rows may change once the other payment is in the
  // history too.
  const replaced = rows.filter({ hasText: 'Not paid' });
  await expect(replaced).toContainText(BOB, { timeout: 30_000 });
  await expect(replaced).toContainText('0.10 ETH');
  await replaced.click();
  await expect(details).toContainText('Not paid. Another payment took its place.');
});
