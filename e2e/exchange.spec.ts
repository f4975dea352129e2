import { type Page, expect } from '@playwright/test';
import { PROFILE, test as onPhone } from './phone';
import { test } from './test';
import { createWallet, fund, openWallet, pushPage, skipBackup } from './wallets';

/** As in a build that offers the exchange. The app's long pauses between requests are short here. */
async function start(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const setTimeout = window.setTimeout.bind(window);
    const faster = (work: () => void, time = 0) => setTimeout(work, time < 8000 ? time : time / 50);
    Object.assign(window, { setTimeout: faster });
  });
  await page.route('**/appConfig.json', async (route) => {
    const info = (await (await route.fetch()).json()) as { _enabledExtensions: object };
    info._enabledExtensions = { ...info._enabledExtensions, coinbase: true };
    await route.fulfill({ json: info });
  });
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'Wallet' }).click();
}

/** Logs in at the exchange, and brings the code back as people do. */
async function connect(page: Page): Promise<void> {
  await pushPage(page, 'CoinbasePage');
  const opened = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Connect Coinbase Account' }).click();
  const login = await opened;
  await login.getByRole('button', { name: 'Authorize' }).click();
  const code = await login.getByLabel('Code').inputValue();
  await login.close();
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
  await expect(async () => {
    await fetch(services['control'] + '/mine', {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ coin: 'btc', network: 'livenet' }),
    });
    await pushPage(page, 'CoinbasePage');
    const row = page.locator('page-coinbase').last().getByText(text);
    await expect(row).toBeVisible({ timeout: 2000 });
  }).toPass();
}

async function typeDollars(page: Page, action: 'Buy' | 'Sell', dollars: string): Promise<void> {
  await page.getByRole('button', { name: action }).click();
  await expect(page.locator('page-amount')).toBeVisible();
  await page.keyboard.type(dollars);
  await page.keyboard.press('Enter');
}

test('what is bought at the exchange reaches the wallet', async ({ page, services }) => {
  await start(page);
  const { keyId, walletId } = await createWallet(page, { name: 'Savings' });
  await skipBackup(page, keyId);
  await connect(page);
  await typeDollars(page, 'Buy', '50');
  await expect(page.getByText('Total to pay')).toBeVisible();
  await page.getByRole('button', { name: 'Confirm purchase' }).dblclick();
  await page.getByRole('button', { name: 'Confirm', exact: true }).click();
  await expect(page.getByText('Bitcoin purchase completed')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('page-coinbase')).toContainText('Pending');

  await expectActivity(page, services, /^Bought 0\.000\d+ BTC/);
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText(/^0\.000\d+ BTC/);
});

test('what a wallet sends to the exchange is sold', async ({ page, services }) => {
  await start(page);
  const { keyId, walletId } = await createWallet(page, { name: 'Savings' });
  await skipBackup(page, keyId);
  await fund(page, services, walletId, '25000000');
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText('0.25 BTC');
  await page.keyboard.press('Escape');
  await connect(page);
  await typeDollars(page, 'Sell', '100');
  await expect(page.getByText('Estimated sale value')).toContainText(/\$98\.51 USD/);
  await page.getByRole('button', { name: 'Confirm sale' }).click();
  await page.getByRole('button', { name: 'Confirm', exact: true }).click();
  await expect(page.getByText('Funds sent to Coinbase Account')).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await page
    .locator('page-coinbase')
    .getByText(/^-0\.00\d+ BTC/)
    .click();
  await expect(page.locator('page-coinbase-tx-details')).toContainText('Fernwick Wallet: Savings');
  await page.getByRole('button', { name: 'Close' }).click();

  await expectActivity(page, services, /^Sold -0\.00\d+ BTC/);

  await pushPage(page, 'CoinbaseSettingsPage');
  await expect(page.locator('page-coinbase-settings')).toContainText('ann@example.com');
  await page.getByRole('button', { name: 'Log out' }).click();
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-coinbase-settings')).toHaveCount(0);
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
  const setFaults = (...faults: object[]) =>
    fetch(services['control'] + '/faults', {
      method: 'PUT',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(faults),
    });
  await setFaults({ path: '/v2/accounts', status: 401, body: revoked });
  await pushPage(page, 'CoinbasePage');
  await expect(page.getByText('The access was revoked')).toBeVisible();
  await setFaults();
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-coinbase')).toHaveCount(1);
  await expect(page.getByRole('button', { name: 'Connect Coinbase Account' })).toBeVisible();
  expect(errors.splice(0).join()).toContain('The access was revoked');
});

onPhone(
  'on a phone the login leads back, but no other link does',
  async ({ page, phone, services, errors }) => {
    phone.files.set('profile', PROFILE);
    await start(page);
    await pushPage(page, 'CoinbasePage');
    await phone.openUrl('fernwick://coinbase?code=of-somebody-else&state=made-up');
    await expect(page.getByText('This login was not started here')).toBeVisible();
    expect(errors.splice(0)).toHaveLength(1);
    await page.getByRole('button', { name: 'Ok' }).click();
    await page.getByRole('button', { name: 'back' }).last().click();
    await expect(page.locator('page-coinbase')).toHaveCount(1);

    await page.getByRole('button', { name: 'Connect Coinbase Account' }).click();
    await expect.poll(() => phone.opened).toEqual([expect.stringContaining('authorize')]);
    const { pathname, search } = new URL(phone.opened[0]);
    const answer = await fetch(services['exchange'] + pathname + search, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: '{"email":"ann@example.com"}',
    });
    const query = new URLSearchParams((await answer.json()) as Record<string, string>);
    await page.waitForTimeout(500); // The app ignores links that come at once.
    await phone.openUrl(`fernwick://coinbase?${query}`);
    await expect(page.locator('page-coinbase').last()).toContainText('/BTC');
    await expect(page.locator('page-coinbase')).toHaveCount(1);
  },
);
