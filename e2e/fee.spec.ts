/*
 * Takes a single payment of 0.01 BTC from a funded wallet to its entry in the history. Control
 * runs through the amount page, the confirmation, the fee chooser and the slide control, and each
 * step needs the page that the step before it has opened. What is entered on one page is checked
 * on a later one: the fee level on the confirmation, the memo in the details of the sent payment.
 */
import { expect } from '@playwright/test';
import { typeAmount } from './app';
import { slideToAccept } from './finger';
import { test } from './phone';
import { picture } from './picture';
import { openFunded, openWalletTab } from './wallets';

test('on a phone, a payment is slid, at the fee that its user chose', async ({
  page,
  phone,
  services,
}) => {
  await openWalletTab(page);
  await openFunded(page, services);
  await page.getByRole('tab', { name: 'Send' }).click();
  await page.getByPlaceholder('Enter Address').fill('1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8');
  const amount = page.locator('page-amount');
  // The unit is switched before anything is typed, so that 0.01 counts as bitcoin and not as
  // dollars. The total of '0.01 BTC' below rests on this.
  await amount.getByRole('button', { name: 'BTC USD' }).click();
  await page.getByRole('button', { name: 'Crypto' }).click();
  await typeAmount(page, '0.01');
  await amount.getByRole('button', { name: 'Send', exact: true }).click();

  const confirm = page.locator('page-confirm');
  const fee = confirm.locator('.fee');
  await expect(confirm.locator('.total')).toHaveText('0.01 BTC');
  await expect(fee).toContainText(/Normal\s+0\.\d+ BTC/);

  await fee.click();
  const chooser = page.locator('page-choose-fee-level');
  await expect(chooser).toContainText('30 minutes');
  await picture(page, 'pay-fee');
  const choose = async (level: string) => {
    await chooser.locator('ion-select').click();
    await page.getByRole('radio', { name: level, exact: true }).click();
    await picture(page, 'pay-fee-levels');
    await page.getByRole('button', { name: 'Ok' }).click();
  };
  await choose('Urgent');
  await expect(chooser).toContainText('10 minutes');
  await choose('Custom');
  const rate = chooser.getByLabel('Enter custom fee in sat/byte');
  // The custom rate starts as some whole number. Which one is left open, so the pattern asks for
  // digits alone.
  await expect(rate).toHaveValue(/^\d+$/);
  await rate.clear();
  await expect(chooser).toContainText('Transactions without fee are not supported.');
  await picture(page, 'pay-fee-none');
  await rate.fill('0.5');
  await expect(chooser).toContainText('lower than recommended');
  await picture(page, 'pay-fee-low');
  await rate.clear();
  // Sent key by key, unlike `fill`, which sets the whole value at once. The decimal comma has to
  // be understood: '12,5' comes back as '12.5' when the chooser is opened again.
  await rate.pressSequentially('12,5');
  await chooser.getByRole('button', { name: 'Apply changes' }).click();
  await expect(fee).toContainText(/Custom\s+0\.\d+ BTC/);

  await fee.click();
  await expect(rate).toHaveValue('12.5');
  await chooser.getByRole('button', { name: 'Close' }).click();

  const control = page.locator('page-slide-to-accept');
  // The control has to leave the view while the keyboard is up, and be back in full before
  // `slideToAccept` measures where its knob is.
  await phone.moveKeyboard('keyboardWillShow');
  await expect(control).not.toBeInViewport();
  await confirm.getByLabel('Memo').fill('For the boat');
  await phone.moveKeyboard('keyboardWillHide');
  await expect(control).toBeInViewport({ ratio: 1 });
  await slideToAccept(page);
  await page.getByRole('button', { name: 'Confirm' }).click();
  await expect(page.getByText('Payment Sent')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  const sent = page.locator('history-row').first();
  await expect(sent).toContainText(/Sending\s+0\.01 BTC/);
  await sent.click();
  const memo = page.locator('page-tx-details').getByRole('textbox', { name: 'Memo' });
  await expect(memo).toHaveValue('For the boat');
  await picture(page, 'tx-sent');
});
