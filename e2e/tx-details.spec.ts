/*
 * Opens the details of a payment to a new wallet and tests the memo field there. The first test
 * takes a memo through a failing save, a slow save and a reload. The second lets a new block
 * arrive during typing. `openTx` brings both to the same page, and `control` makes the faults and
 * the blocks.
 */
import { type Page, expect } from '@playwright/test';
import { picture } from './picture';
import { control, test } from './test';
import { openFunded, openWallet, openWalletTab } from './wallets';

/** Pays a new wallet, and opens the payment. */
async function openTx(page: Page, services: Record<string, string>): Promise<string> {
  await openWalletTab(page);
  const walletId = await openFunded(page, services);
  await page.locator('page-wallet-details history-row').click();
  return walletId;
}

test('a payment is explained, and keeps the memo that is written on it', async ({
  page,
  services,
  errors,
}) => {
  const walletId = await openTx(page, services);
  const details = page.locator('page-tx-details');
  await expect(details).toContainText('Received Funds');
  await expect(details.locator('.band').last()).toHaveText(
    /Received\s+0\.25 BTC\s+[\d,]+(\.\d\d)? USD @ [\d,]+(\.\d\d)? USD per BTC/,
  );
  await picture(page, 'tx-received', 1100);

  const memo = details.getByRole('textbox', { name: 'Memo' });
  await control(services, '/faults', [{ path: '/editTxNote', status: 500 }]);
  await memo.fill('Birthday');
  await memo.blur();
  await expect(page.getByText('Could not save the memo')).toBeVisible();
  await page.getByRole('button', { name: 'GOT IT' }).click();
  // A failed save must not take the text away, and the next step relies on it still being there.
  await expect(memo).toHaveValue('Birthday');
  // The failed request has to leave at least one error, which is taken out here so that the
  // fixture finds none.
  expect(errors.splice(0)).not.toEqual([]);

  // This list replaces the earlier one, so saving works again but takes two seconds.
  await control(services, '/faults', [{ path: '/editTxNote', delay: 2000 }]);
  await memo.focus();
  // Nothing is typed anew: leaving the page is enough to save the memo that failed before, and the
  // list shows it.
  await details.locator('ion-back-button').click();
  const row = page.locator('page-wallet-details history-row');
  await expect(row).toContainText('Birthday');

  // Drops what the app holds in memory, so the memo must come from storage or the service.
  await page.reload();
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await openWallet(page, walletId, 1);
  await row.click();
  await expect(memo).toHaveValue('Birthday');
});

test('a new block is counted, and leaves what is being typed alone', async ({ page, services }) => {
  test.slow(); // The app asks for news every few seconds.
  await openTx(page, services);
  const details = page.locator('page-tx-details');
  const confirmations = details.locator('ion-item', { hasText: 'Confirmations' });
  await expect(confirmations).toHaveText(/Confirmations\s*1/);
  const memo = details.getByRole('textbox', { name: 'Memo' });
  // The field keeps the focus and the memo isn't saved, so an update of the page could overwrite
  // it.
  await memo.fill('Half a th');
  await control(services, '/mine', { coin: 'btc', network: 'livenet' });
  await expect(confirmations).toHaveText(/Confirmations\s*2/, { timeout: 30_000 });
  await expect(memo).toHaveValue('Half a th');
});
