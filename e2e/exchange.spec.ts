/*
 * Buys and sells at the exchange, with the login before and the logout after. `start` has to come
 * first, since it turns the offer on before the app opens, and `connect` then logs in. In a
 * browser the login is a popup whose code is copied by hand; on a phone it is a link that leads
 * back into the app. Trades take time to settle, so `expectActivity` makes blocks until the list
 * shows the outcome.
 */
import { type Page, expect } from '@playwright/test';
import { offer, typeAmount } from './app';
import { shortenPauses } from './pauses';
import { PROFILE, test as onPhone } from './phone';
import { picture } from './picture';
import { control, test } from './test';
import {
  createWallet,
  openFunded,
  openWallet,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

/** As in a build that offers the exchange. */
async function start(page: Page): Promise<void> {
  await shortenPauses(page);
  await offer(page, 'coinbase');
  await openWalletTab(page);
}

/** Logs in at the exchange, and brings the code back as people do. */
async function connect(page: Page): Promise<void> {
  await pushPage(page, 'CoinbasePage');
  // Waits for the popup before the click that opens it, as the event could otherwise be missed. It
  // is awaited only afterwards, or the click would never come.
  const opened = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Connect Coinbase Account' }).click();
  const login = await opened;
  await login.getByRole('button', { name: 'Authorize' }).click();
  // Read before the popup is closed, as the field goes with it.
  const code = await login.getByLabel('Code').inputValue();
  await login.close();
  await picture(page, 'exchange-code');
  await page.getByLabel('OAuth Code').fill(code);
  await page.getByRole('button', { name: 'Connect Coinbase Account' }).click();
  await expect(page.locator('page-coinbase')).toContainText('/BTC');
}

/** Blocks come until the list says so, which is brought up to date whenever the page is shown. */
async function expectActivity(
  page: Page,
  services: Record<string, string>,
  text: RegExp,
): Promise<void> {
  // Each round makes a block, opens the page anew and gives the row two seconds. The pages pile
  // up, so the last one is the one to look at. With no limit of its own, this repeats until the
  // time of the test runs out.
  await expect(async () => {
    await control(services, '/mine', { coin: 'btc', network: 'livenet' });
    await pushPage(page, 'CoinbasePage');
    const row = page.locator('page-coinbase').last().getByText(text);
    await expect(row).toBeVisible({ timeout: 2000 });
  }).toPass();
}

/**
 * Enter takes the amount to the next page, where the trade still has to be confirmed.
 */
async function typeDollars(page: Page, action: 'Buy' | 'Sell', dollars: string): Promise<void> {
  await page.getByRole('button', { name: action }).click();
  await typeAmount(page, dollars);
  await page.keyboard.press('Enter');
}

test('what is bought at the exchange reaches the wallet', async ({ page, services }) => {
  await start(page);
  const { keyId, walletId } = await createWallet(page, { name: 'Savings' });
  await skipBackup(page, keyId);
  await connect(page);
  await typeDollars(page, 'Buy', '50');
  await expect(page.getByText('Total to pay')).toBeVisible();
  await picture(page, 'exchange-buy', 900);
  // A double click must lead to one question, since the next click fails if two buttons match.
  // `exact` there keeps "Confirm purchase" from matching too.
  await page.getByRole('button', { name: 'Confirm purchase' }).dblclick();
  await page.getByRole('button', { name: 'Confirm', exact: true }).click();
  await expect(page.getByText('Bitcoin purchase completed')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(page.locator('page-coinbase')).toContainText('Pending');
  await picture(page, 'exchange-account');

  // Fifty dollars buy less than a thousandth of a bitcoin. The digits after the zeros are left
  // open, and the same pattern has to fit the wallet once the coins have arrived.
  await expectActivity(page, services, /^Bought 0\.000\d+ BTC/);
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText(/^0\.000\d+ BTC/);
});

test('what a wallet sends to the exchange is sold', async ({ page, services }) => {
  await start(page);
  await openFunded(page, services);
  // Leaves the wallet that `openFunded` has opened, and the next line waits until it is gone, so
  // that the exchange is not opened over it.
  await page.keyboard.press('Escape');
  await expect(page.locator('page-wallet-tabs')).toHaveCount(0);
  await connect(page);
  await typeDollars(page, 'Sell', '100');
  await expect(page.getByText('Estimated sale value')).toContainText(/\$98\.51 USD/);
  await picture(page, 'exchange-sell', 1160);
  await page.getByRole('button', { name: 'Confirm sale' }).click();
  await page.getByRole('button', { name: 'Confirm', exact: true }).click();
  await expect(page.getByText('Funds sent to Coinbase Account')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await page
    .locator('page-coinbase')
    .getByText(/^-0\.00\d+ BTC/)
    .click();
  await expect(page.locator('page-coinbase-tx-details')).toContainText('Fernwick Wallet: Savings');
  await picture(page, 'exchange-operation');
  await page.getByRole('button', { name: 'Close' }).click();

  await expectActivity(page, services, /^Sold -0\.00\d+ BTC/);

  await pushPage(page, 'CoinbaseSettingsPage');
  await expect(page.locator('page-coinbase-settings')).toContainText('ann@example.com');
  await picture(page, 'exchange-settings');
  await page.getByRole('button', { name: 'Log out' }).click();
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-coinbase-settings')).toHaveCount(0);
  // Opened once more to see that the logout lasts: a fresh page offers to connect again.
  await pushPage(page, 'CoinbasePage');
  await expect(page.getByRole('button', { name: 'Connect Coinbase Account' })).toBeVisible();
});

test('who has withdrawn the access at the exchange is told, and logged out', async ({
  page,
  services,
  errors,
}) => {
  await start(page);
  await connect(page);
  const revoked = { errors: [{ id: 'revoked_token', message: 'The access was revoked' }] };
  // Sends its arguments as one list, so a call without any clears all faults.
  const setFaults = (...faults: object[]) => control(services, '/faults', faults);
  await setFaults({ path: '/v2/accounts', status: 401, body: revoked });
  await pushPage(page, 'CoinbasePage');
  await expect(page.getByText('The access was revoked')).toBeVisible();
  // Lifted before the message is dismissed, so that the logout which follows does not run into the
  // same answer.
  await setFaults();
  await page.getByRole('button', { name: 'Ok' }).click();
  // `connect` opened one page and the test a second; after the message one of them is left, and it
  // offers to connect.
  await expect(page.locator('page-coinbase')).toHaveCount(1);
  await expect(page.getByRole('button', { name: 'Connect Coinbase Account' })).toBeVisible();
  expect(errors.splice(0).join()).toContain('The access was revoked');
});

onPhone(
  'on a phone the login leads back, but no other link does',
  async ({ page, phone, services, errors }) => {
    // Placed before the app starts, so that it finds a profile when it first looks for one.
    phone.files.set('profile', PROFILE);
    await start(page);
    await pushPage(page, 'CoinbasePage');
    // The link has the right form, but its state belongs to no login begun in this app. It must be
    // refused, with exactly one error.
    await phone.openUrl('fernwick://coinbase?code=of-somebody-else&state=made-up');
    await expect(page.getByText('This login was not started here')).toBeVisible();
    expect(errors.splice(0)).toHaveLength(1);
    await page.getByRole('button', { name: 'Ok' }).click();
    await page.getByRole('button', { name: 'back' }).last().click();
    await expect(page.locator('page-coinbase')).toHaveCount(1);

    await picture(page, 'exchange-link');
    await page.getByRole('button', { name: 'Connect Coinbase Account' }).click();
    // On a phone the login opens outside the page, so its address is taken from the record of
    // opened links. It is polled because the link follows some time after the tap.
    await expect.poll(() => phone.opened).toEqual([expect.stringContaining('authorize')]);
    const { pathname, search } = new URL(phone.opened[0]);
    // Takes the place of the login page: path and query of the opened link, with all that the app
    // put into them, go to the exchange of this test. The fields of its answer then become the
    // query of the link that leads back.
    const answer = await fetch(services['exchange'] + pathname + search, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: '{"email":"ann@example.com"}',
    });
    const query = new URLSearchParams((await answer.json()) as Record<string, string>);
    await page.waitForTimeout(500); // The app ignores links that come at once.
    await phone.openUrl(`fernwick://coinbase?${query}`);
    await expect(page.locator('page-coinbase').last()).toContainText('/BTC');
    // The link has to finish the login in the page that is already open, and not add a second one.
    await expect(page.locator('page-coinbase')).toHaveCount(1);
  },
);
