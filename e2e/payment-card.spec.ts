/*
 * Follows a debit card through the app on a phone, in one long test that links it, tops it up and
 * unlinks it. The steps build on each other: the top-up needs both the funded wallet and the
 * linked card, and the settings can unlink only what was linked before. What the phone is sent,
 * such as the invitation's link, comes in through `phone`, the rest through the page.
 */
import { type Page, expect } from '@playwright/test';
import { inviteCardHolder, offer, typeAmount } from './app';
import { slideToAccept } from './finger';
import { PROFILE, type Phone, test } from './phone';
import { picture } from './picture';
import { openFunded, openWalletTab } from './wallets';

/** With cards, which the build leaves out. */
async function start(page: Page, phone: Phone): Promise<void> {
  await offer(page, 'debitcard');
  // Has to be there before the app opens, or reading it fails with 'File does not exist'.
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
}

async function createFunded(page: Page, services: Record<string, string>): Promise<void> {
  await openFunded(page, services);
  // Goes back from the wallet to the home page, and waits until the wallet's pages have left the
  // DOM.
  await page.keyboard.press('Escape');
  await expect(page.locator('page-wallet-tabs')).toHaveCount(0);
}

test('a card is linked, topped up from a wallet and unlinked', async ({
  page,
  phone,
  services,
}) => {
  await start(page, phone);
  await createFunded(page, services);
  const home = page.locator('page-home');
  const getStarted = home.getByRole('button', { name: 'Get Started' });
  await getStarted.waitFor();
  await picture(page, 'payment-card-home', 1400);
  await getStarted.click();
  await expect(page.locator('page-quenro-card-intro')).toContainText('swipe anywhere');
  await picture(page, 'payment-card-intro');
  await page.locator('page-quenro-card-intro ion-back-button').click();

  // By its type `code` may be undefined; with `twoFactor` there is one, which the alert asks for.
  const { link, code } = await inviteCardHolder(services, { twoFactor: true });
  // Reaches the running app as an `appUrlOpen` event, without a reload.
  await phone.openUrl(link);
  await page.locator('ion-alert input').fill(code!);
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('ion-alert')).toContainText(
    'Quenro account - Ann Baker, ann@example.com',
  );
  await page.getByRole('button', { name: 'Add account' }).click();

  const card = page.locator('page-quenro-card');
  await expect(card).toContainText('220.55 USD');
  await expect(card.locator('page-card-item')).toHaveCount(5);
  // The `s` flag lets the dot cross line breaks between the shop and the sum.
  await expect(card.locator('page-card-item').first()).toContainText(/page & sons.*-12\.75 USD/s);
  await picture(page, 'payment-card-activity', 1100);
  await expect(page.locator('page-quenro-card-intro')).toHaveCount(0);

  await card.getByRole('button', { name: 'Add funds' }).click();
  await typeAmount(page, '25');
  await page.keyboard.press('Enter');
  const payer = page.locator('wallet-selector').getByText('Savings');
  await payer.click({ trial: true }); // Waits until it has slid in.
  await picture(page, 'payment-card-top-up-choose');
  await payer.click();
  const topUp = page.locator('page-quenro-card-top-up');
  // Anything from 24.00 to 25.99 passes here, though 25 was typed; the card's page must then show
  // 25.00.
  await expect(topUp).toContainText(/Funds to be added\s*2[45]\.\d\d USD/);
  await picture(page, 'payment-card-top-up-phone');
  await slideToAccept(page);
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText('Funds were added to debit card')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  // The new top-up stands above an older, completed entry.
  await expect(card).toContainText(/Confirming.*25\.00 USD.*Completed/s);

  await card.locator('ion-back-button').click();
  await expect(home.getByText(/Card \(\d{4}\)/)).toBeVisible();
  // This element tells the state: it is absent while a card is linked, and back at the end of the
  // test.
  await expect(home.locator('quenro-card-home')).toHaveCount(0);
  await home.getByRole('button', { name: 'Settings', exact: true }).click();
  const addCard = page.getByRole('button', { name: 'Add Card' });
  await addCard.waitFor();
  await picture(page, 'settings', 1800);
  await addCard.click();
  // Two quick taps must open one list: a second would make the next locator ambiguous, which
  // Playwright refuses.
  await page.getByRole('button', { name: 'Connect my Quenro Card' }).dblclick();
  await page.getByRole('button', { name: 'Ann (ann@example.com)' }).click();
  await page.getByRole('button', { name: /^Quenro Visa/ }).click();
  const unlink = page.getByRole('button', { name: 'Unlink account' });
  await unlink.waitFor();
  await picture(page, 'payment-card-settings');
  await unlink.click();
  await page.locator('ion-alert').getByRole('button', { name: 'Ok' }).click();
  await page.locator('page-settings ion-back-button').click();
  await expect(home.locator('quenro-card-home')).toBeVisible();
});
