import { type Browser, type Page, expect } from '@playwright/test';
import type { TxpRequest } from 'wallet-client';
import type { Wallet } from '../src/models/wallet';
import type { WalletProvider } from '../src/providers/wallet/wallet.provider';
import { collectErrors, test } from './test';
import { appOf, createWallet, openWallet, skipBackup } from './wallets';

const NEWS = { timeout: 30_000 }; // The app asks for them every few seconds.
const CHAIN = { coin: 'btc', network: 'livenet' };
const PAYEE = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';

async function control(services: Record<string, string>, path: string, body: object) {
  const response = await fetch(services['control'] + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  expect(response.ok).toBe(true);
}

interface Activity {
  onGoingProcess: { clear(): void };
  wallet: Wallet;
  walletProvider: WalletProvider;
}

/** Both look at a wallet that needs both of them, and that holds some coins. */
async function shareWallet(
  browser: Browser,
  ann: Page,
  services: Record<string, string>,
  coins = 1,
): Promise<Page> {
  const ben = await browser.newPage();
  for (const page of [ann, ben]) {
    await page.goto('/?ionic:animated=false');
    await page.getByRole('tab', { name: 'Wallet' }).click();
  }
  const { keyId, walletId } = await createWallet(ann, { name: 'Boat', myName: 'Ann', m: 2, n: 2 });
  const app = await appOf(ann);
  const secret = await app.evaluate(
    ({ profile }, walletId) =>
      new Promise<string>((resolve) =>
        profile
          .getWallet(walletId)!
          .getStatus({}, (_error, status) => resolve(status.wallet.secret!)),
      ),
    walletId,
  );
  const joined = await (
    await appOf(ben)
  ).evaluate(async ({ profile }, secret) => {
    const { keyId } = await profile.joinWallet(true, { secret, myName: 'Ben' });
    return keyId;
  }, secret);
  await skipBackup(ben, joined);
  await skipBackup(ann, keyId);
  await app.evaluate(
    ({ profile }, walletId) =>
      new Promise<void>((resolve) => profile.getWallet(walletId)!.openWallet(() => resolve())),
    walletId,
  );

  await openWallet(ann, walletId, 1);
  await openWallet(ben, walletId, 1);
  const address = await ann.locator('page-wallet-details .address button.ellipsis').innerText();
  for (let i = 0; i < coins; i++) {
    await control(services, '/faucet', { ...CHAIN, address, amount: '1000000' });
  }
  await control(services, '/mine', CHAIN);
  for (const page of [ann, ben]) {
    await page.locator('page-wallet-details .total').click();
    await expect(page.locator('page-wallet-details .total')).toHaveText(`0.0${coins} BTC`, NEWS);
  }
  return ben;
}

/** Proposes a payment, as the sending pages do. */
async function propose(page: Page, message: string, isSigned = false): Promise<void> {
  const request: TxpRequest = {
    outputs: [{ toAddress: PAYEE, amount: 150_000, message }],
    feeLevel: 'normal',
    message,
  };
  await page.evaluate(
    async ([request, isSigned]) => {
      const { onGoingProcess, wallet, walletProvider } = ng.getComponent<Activity>(
        document.querySelector('page-wallet-details'),
      );
      const txp = await walletProvider.createTx(wallet, request);
      if (isSigned) await walletProvider.publishAndSign(wallet, txp);
      else await walletProvider.onlyPublish(wallet, txp);
      if (isSigned) onGoingProcess.clear();
    },
    [request, isSigned] as const,
  );
}

test('two members pay together', async ({ browser, errors, page: ann, services }) => {
  test.slow();
  const ben = await shareWallet(browser, ann, services);
  const bensErrors = collectErrors(ben);
  await propose(ann, 'New sails', true);

  await ben.getByText('New sails').click(NEWS);
  const details = ben.locator('page-txp-details');
  await expect(details).toContainText('0.0015 BTC');
  await expect(details.locator('payment-timeline li')).toHaveText([
    /Accepted\s*Ann/,
    /Created\s*Ann/,
  ]);
  await details.getByRole('button', { name: 'Click to send' }).click();
  await expect(ben.locator('page-finish')).toContainText('Payment Sent');
  await ben.getByRole('button', { name: 'OK' }).click();
  await expect(details).toHaveCount(0);

  for (const page of [ann, ben]) {
    await expect(page.locator('history-row').first()).toHaveText(/Sending.*0\.0015 BTC/, NEWS);
    await expect(page.locator('page-txp')).toHaveCount(0);
  }
  expect([errors, bensErrors]).toEqual([[], []]);
});

test('a proposal changes on the screen of whoever looks at it', async ({
  browser,
  errors,
  page: ann,
  services,
}) => {
  test.slow();
  const ben = await shareWallet(browser, ann, services, 2);
  const open = async (page: Page, message: string) => {
    await page.getByText(message).click(NEWS);
    return page.locator('page-txp-details');
  };

  await test.step('rejected by one, as the others see at once', async () => {
    await propose(ann, 'Anchor');
    const annsView = await open(ann, 'Anchor');
    const bensView = await open(ben, 'Anchor');
    await bensView.getByRole('button', { name: 'Reject Payment Proposal' }).click();
    await ben.getByRole('button', { name: 'Ok' }).click();
    await expect(bensView).toHaveCount(0);
    await expect(annsView).toContainText('Payment Rejected', NEWS);
    await expect(annsView.locator('payment-timeline li').first()).toContainText('Ben');
    await expect(annsView.getByRole('button', { name: 'Click to' })).toHaveCount(0);
    await annsView.getByRole('button', { name: 'Close' }).click();
  });

  await test.step('not deleted once another has signed', async () => {
    await propose(ann, 'Paint');
    const annsView = await open(ann, 'Paint');
    await annsView.getByRole('button', { name: 'Delete Payment Proposal' }).click();
    const bensView = await open(ben, 'Paint');
    await bensView.getByRole('button', { name: 'Click to accept' }).click();
    await ben.getByRole('button', { name: 'OK' }).click();

    await ann.getByRole('button', { name: 'Ok' }).click();
    const sheet = ann.locator('info-sheet');
    await expect(sheet).toContainText('Could not delete payment proposal');
    await expect(sheet).toContainText('Locktime in effect');
    await sheet.getByRole('button').click();
    await expect(annsView).toBeVisible();
    expect(errors.splice(0)).toEqual([expect.stringContaining('400 (Bad Request)')]);
    await annsView.getByRole('button', { name: 'Close' }).click();
  });

  await test.step('deleted while another reads it', async () => {
    await propose(ann, 'Flag');
    const bensView = await open(ben, 'Flag');
    const annsView = await open(ann, 'Flag');
    await annsView.getByRole('button', { name: 'Delete Payment Proposal' }).click();
    await ann.getByRole('button', { name: 'Ok' }).click();
    await expect(annsView).toHaveCount(0);
    await expect(bensView).toContainText('The payment was removed by creator', NEWS);
    await expect(bensView.getByRole('button', { name: /Click|Reject|Delete/ })).toHaveCount(0);
  });
});

test('signs several proposals at once, and tells how many failed', async ({
  browser,
  page: ann,
  services,
}) => {
  test.slow();
  const ben = await shareWallet(browser, ann, services, 3);
  for (const message of ['Anchor', 'Paint', 'Flag']) await propose(ann, message, true);
  const proposals = ben.locator('page-proposals');
  await expect(ben.locator('page-wallet-details page-txp')).toHaveCount(3, NEWS);
  await ben.locator('page-wallet-details ion-list-header ion-button').click();
  await proposals.getByRole('button', { name: 'Select several' }).click();
  await proposals.getByRole('button', { name: 'Select all' }).click();
  await proposals.getByRole('checkbox', { name: 'Select' }).first().click();
  await proposals.getByRole('checkbox', { name: 'Select' }).first().click();

  await ann.evaluate(async () => {
    const { wallet, walletProvider } = ng.getComponent<Activity>(
      document.querySelector('page-wallet-details'),
    );
    const { pendingTxps } = await walletProvider.fetchStatus(wallet, { force: true });
    await walletProvider.removeTx(wallet, pendingTxps[0]);
  });
  await proposals.getByRole('button', { name: 'Sign selected proposals' }).click();
  const sheet = ben.locator('info-sheet');
  await expect(sheet).toContainText('problem while trying to sign 1 of your transactions');
  await sheet.getByRole('button').click();
  await expect(ben.locator('page-finish')).toContainText('2 proposals signed');
  await ben.getByRole('button', { name: 'OK' }).click();
  await expect(proposals).toHaveCount(0, NEWS);
  await expect(ben.locator('history-row').filter({ hasText: 'Sending' })).toHaveCount(2, NEWS);
});
