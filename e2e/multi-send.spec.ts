import { expect } from '@playwright/test';
import { typeAmount } from './app';
import { picture } from './picture';
import { test } from './test';
import { createWallet, fund, openWallet, openWalletTab, skipBackup } from './wallets';

const ADDRESSES = ['1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8', '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu'];

test('several recipients are paid at once, each with an amount of its own', async ({
  page,
  services,
}) => {
  await page.addInitScript(() => localStorage.setItem('view:FiatConverter', 'true'));
  await openWalletTab(page);
  const { keyId } = await createWallet(page, { name: 'Holidays' });
  await skipBackup(page, keyId);
  const payer = await createWallet(page);
  await skipBackup(page, payer.keyId);
  await fund(page, services, payer.walletId, '25000000');
  await openWallet(page, payer.walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText(/0\.25/);
  await page.getByRole('tab', { name: 'Send' }).click();
  await page.getByRole('button', { name: 'Multiple Recipients' }).click();

  const list = page.locator('page-multi-send');
  const cards = list.locator('ion-card');
  const field = list.getByPlaceholder('Enter address');
  const add = list.getByRole('button', { name: 'Add Recipient' });
  const proceed = list.getByRole('button', { name: 'Continue' });
  await expect(list).toContainText('To get started');
  await picture(page, 'multi-send-empty');

  await field.fill(`bitcoin:${ADDRESSES[0]}?amount=0.0015`);
  await add.click();
  await expect(cards).toHaveText([/Recipient 1.*Amount: 0\.0015 BTC\s+\(.* USD\)/]);
  await field.fill(`bitcoin:${ADDRESSES[1]}`);
  await add.click();
  await expect(cards.last()).toContainText('Please enter the amount');
  await expect(proceed).toBeDisabled();
  await picture(page, 'multi-send-recipients');
  await cards.last().locator('ion-item').click();
  await typeAmount(page, '0.0025');
  await page.keyboard.press('Enter');
  await expect(cards.last()).toContainText('Amount: 0.0025 BTC');

  await field.fill(ADDRESSES[1]);
  await add.click();
  await page.locator('page-amount').getByRole('button', { name: 'Close' }).click();
  await expect(field).toHaveValue('');
  await expect(cards).toHaveCount(2);

  await list.getByRole('button', { name: 'Transfer to' }).click();
  await page.locator('page-transfer-to-modal ion-item').click();
  await typeAmount(page, '0.01');
  await page.keyboard.press('Enter');
  await expect(cards.last()).toContainText(/Recipient 3.*Holidays.*0\.01 BTC/s);
  await cards.first().getByRole('button', { name: 'Remove' }).click();
  await expect(cards).toHaveText([/Recipient 1/, /Recipient 2/]);

  await proceed.click();
  const send = page.getByRole('button', { name: 'Click to send' });
  await send.waitFor();
  await picture(page, 'pay-several');
  await send.click();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await expect(page.getByText('Payment Sent')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  const paid = page.locator('page-wallet-details history-row').first();
  await expect(paid).toContainText('0.0125 BTC');
  await paid.click();
  await page.getByText('Multiple recipients').click();
  await expect(page.locator('page-tx-details')).toContainText('0.0025 BTC');
  await picture(page, 'tx-many', 1100);
});
