import { expect } from '@playwright/test';
import appConfig from '../src/assets/appConfig.json' with { type: 'json' };
import { slideToAccept } from './finger';
import { PROFILE, test } from './phone';
import { createWallet, fund, openWallet, skipBackup } from './wallets';

test('a card is bought from a wallet and delivered', async ({ page, phone, services }) => {
  const _enabledExtensions = { ...appConfig._enabledExtensions, giftcards: true };
  await page.route('**/appConfig.json', (route) =>
    route.fulfill({ json: { ...appConfig, _enabledExtensions } }),
  );
  phone.files.set('profile', PROFILE);
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await fund(page, services, walletId, '25000000');
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText('0.25 BTC');
  await page.keyboard.press('Escape');

  const home = page.locator('page-home');
  await home.getByRole('button', { name: 'Buy Gift Cards' }).click();
  await page.locator('card-catalog-page').getByText('Quillmoor').click();
  await page.getByRole('button', { name: 'Enter Amount' }).click();
  await page.keyboard.type('40');
  await page.keyboard.press('Enter');
  await page.locator('wallet-selector').getByText('Savings').click();
  const confirm = page.locator('confirm-card-purchase-page');
  await expect(confirm).toContainText(/Quillmoor Gift Card\s*\$40\.00/);
  await expect(confirm).toContainText(/Discount\s*-2\.00 USD/);
  await expect(confirm).toContainText(/Total\s*3\d\.\d\d USD/);
  await slideToAccept(page);
  await expect(page.getByText('Gift card generated and ready to use.')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();

  const details = page.locator('card-details-page');
  await expect(details).toContainText('$40.00');
  await expect(details).toContainText(/[A-Z\d]{4}(-[A-Z\d]{4}){3}/);
  await details.locator('ion-back-button').click();
  await expect(home.locator('gift-card-item')).toContainText('$40.00');
});
