/*
 * Drives payments through the app's own pages, up to the entry in the wallet's history. The tests
 * push `ConfirmPage` or `AmountPage` with ready parameters, and where no wallet is open, the app
 * asks which one pays. The amounts given to `ConfirmPage` are in satoshi, so '1000000' is 0.01
 * BTC. The last test plays a phone, where one slides instead of clicking.
 */
import { expect } from '@playwright/test';
import { typeAmount } from './app';
import { slideToAccept } from './finger';
import { PROFILE, test } from './phone';
import { picture } from './picture';
import { openFunded, openWalletTab, pushPage } from './wallets';

/** The address of someone else. */
const toAddress = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';

test.beforeEach(({ page }) => openWalletTab(page));

test('a payment is made once, and shows in its wallet', async ({ page, services }) => {
  await openFunded(page, services, 'Savings');
  await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress, amount: '1000000' });
  const send = page.getByRole('button', { name: 'Click to send' });
  await send.waitFor();
  await picture(page, 'pay-address');
  // Two questions would make the next locator match twice, which Playwright refuses.
  await send.dblclick();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await expect(page.getByText('Payment Sent')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();

  const activity = page.locator('page-wallet-details');
  // An array demands just these rows in this order, the newest first: a second payment would add a
  // third row.
  await expect(activity.locator('history-row')).toHaveText([/0\.01 BTC/, /0\.25 BTC/]);
  await expect(page.locator('page-confirm')).toHaveCount(0);
});

test('outside of a wallet, one is chosen, and opens in the end', async ({ page, services }) => {
  for (const name of ['Savings', 'Travels']) await openFunded(page, services, name);
  // Leaves the wallet, so that the payment starts without one.
  await page.keyboard.press('Escape');
  await expect(page.locator('page-wallet-details')).toHaveCount(0);
  await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress, amount: '10000' });
  await page.locator('wallet-selector').getByText('Travels').click();
  // The fee is a large part of so little.
  await page.getByRole('button', { name: 'GOT IT' }).click();
  const send = page.getByRole('button', { name: 'Click to send' });
  await send.waitFor();
  await picture(page, 'pay-fee-too-high');
  await send.click();
  await expect(page.getByText('Payment Sent')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(page.locator('page-wallet-details')).toContainText('0.0001 BTC');
  await expect(page.locator('page-wallet-details')).toContainText('Travels');
});

test('who typed more than there is changes the amount, or sends all', async ({
  page,
  services,
  errors,
}) => {
  const id = await openFunded(page, services, 'Savings');
  await pushPage(page, 'AmountPage', { id, toAddress, coin: 'btc' });
  const confirm = page.locator('page-confirm');
  const sheet = page.getByRole('dialog', { name: 'Not enough funds' });
  // The first answer leads back to the amount, where the second round types again. 'Send Max' goes
  // on to the confirm page, so it comes last.
  for (const answer of ['Change Amount', 'Send Max']) {
    await typeAmount(page, '90000'); // USD
    await page.keyboard.press('Enter');
    await sheet.waitFor();
    await picture(page, 'pay-too-much');
    // The page beneath has a button of the same name.
    await sheet.getByRole('button', { name: answer }).click();
    // Until the sheet is gone, keys might reach it instead of the amount.
    await expect(sheet).toHaveCount(0);
  }
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await expect(confirm).toContainText('Sending maximum amount');
  // The 0.25 BTC less the fee: any fee up to 0.001 BTC passes.
  await expect(confirm).toContainText(/0\.249\d+ BTC/);
  await picture(page, 'pay-max');
  // The service refused the payment twice.
  expect(errors.splice(0)).toHaveLength(2);
});

test('on a phone one slides again if the payment was not confirmed', async ({
  page,
  phone,
  services,
}) => {
  phone.files.set('profile', PROFILE);
  // `phone` is set up after the hook above has opened the app, and its init scripts take effect at
  // the next load, so the app is opened again.
  await openWalletTab(page);
  await openFunded(page, services, 'Savings');
  await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress, amount: '1000000' });
  await page.locator('page-slide-to-accept .knob:enabled').waitFor();
  await picture(page, 'pay-phone');
  // A refusal must leave the knob ready for a second slide.
  for (const answer of ['Cancel', 'Confirm']) {
    await slideToAccept(page);
    await page.locator('ion-alert').getByRole('button', { name: answer }).click();
  }
  await expect(page.getByText('Payment Sent')).toBeVisible();
});
