/*
 * Drives the page of an open Bitcoin wallet through payments, long histories, trouble of the
 * service and the loss of the wallet. The app runs in the browser while `control` steers the
 * services behind it: payments, blocks and faults are set up there, and the page is then watched
 * until it shows them. `open` leads from the wallet tab to a fresh wallet and the address that
 * payments go to. Waits of 30 seconds stand where the app has to learn of something by itself; a
 * tap on the total makes it ask at once.
 */
import { type Page, expect } from '@playwright/test';
import type { TxHistoryItem } from '../src/models/wallet';
import { picture } from './picture';
import { control, holdAnswer, test } from './test';
import { appOf, createWallet, openWallet, openWalletTab, skipBackup } from './wallets';

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
});

/** Opens a new wallet and gives its address, as the page shows it. */
async function open(page: Page): Promise<{ walletId: string; address: string }> {
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  // The last argument picks what is shown: 1 leads to the details with the history, while 0 leads
  // to the page for receiving.
  await openWallet(page, walletId, 1);
  const shown = page.locator('page-wallet-details .address > button');
  // The text below is read once, without waiting, so an address that is still on its way would be
  // given back as an empty string.
  await expect(shown).not.toBeEmpty();
  return { walletId, address: await shown.innerText() };
}

const CHAIN = { coin: 'btc', network: 'livenet' };

test('a payment arrives while the wallet is open, without a touch', async ({ page, services }) => {
  test.slow(); // The app asks for news every few seconds.
  const app = await appOf(page);
  // Set before the wallet is opened, so that the value below the balance comes in euros. The check
  // further down asks for a digit and the currency, as the rate is left open.
  await app.evaluate(({ config }) =>
    config.set({ wallet: { settings: { alternativeIsoCode: 'EUR', alternativeName: 'Euro' } } }),
  );
  const { address } = await open(page);
  const activity = page.locator('page-wallet-details');
  await expect(activity.getByText('No transactions')).toBeVisible();
  await expect(activity.locator('.total')).toHaveText('0.00 BTC');
  await picture(page, 'wallet-empty');

  // Amounts go to the services in satoshis: 25000000 of them are the 0.25 BTC expected below. No
  // block holds the payment yet, which is why the row says "Receiving" first and "Received" once
  // `/mine` has run.
  await control(services, '/faucet', { ...CHAIN, address, amount: '25000000' });
  const row = activity.locator('history-row');
  await expect(row).toContainText('Receiving', { timeout: 30_000 });
  await expect(row).toContainText('0.25 BTC');
  await expect(activity.locator('.total')).toHaveText('0.25 BTC');
  await expect(activity.locator('.fiat')).toHaveText(/\d EUR/);

  await control(services, '/mine', CHAIN);
  await expect(row).toContainText('Received', { timeout: 30_000 });

  await activity.getByRole('button', { name: 'Hide balance' }).click();
  // The stars take the place of the digits, so a balance that still shows any digit fails here.
  await expect(activity.locator('.total')).toHaveText('*.** btc');
  await picture(page, 'wallet-masked');
  await row.click();
  await expect(page.locator('page-tx-details')).toBeVisible();
});

test('a payment that comes before the app hears of news is not missed', async ({
  page,
  services,
}) => {
  // Has to be in place before the wallet opens, or the first question for news would be answered
  // before the payment is made.
  const letNewsCome = await holdAnswer(page, /getNotifications/);
  const { address } = await open(page);
  const total = page.locator('page-wallet-details .total');
  // Waiting for the zero makes sure that the app has read the balance once already. The payment
  // below then comes after that reading and before the news, which is the gap under test.
  await expect(total).toHaveText('0.00 BTC');
  await control(services, '/mine', { ...CHAIN, payments: [{ address, amount: '25000000' }] });
  await letNewsCome();
  await expect(total).toHaveText('0.25 BTC', { timeout: 30_000 });
});

test('a balance that fees would eat up is told, without fetching all that it is made of', async ({
  page,
  services,
}) => {
  const fetched: string[] = [];
  // Listens before the wallet is opened, so that requests made while it opens are counted as well.
  page.on('request', (request) => fetched.push(request.url()));
  const { address } = await open(page);
  await control(services, '/faucet', { ...CHAIN, address, amount: '1000' });
  const warning = page.getByRole('button', { name: 'will need significant Bitcoin network fees' });
  await expect(warning).toBeVisible({ timeout: 30_000 });
  // Looked at after the warning is there, when the app has done its work for it, and before the
  // tap, as the page behind the warning may well need the outputs.
  expect(fetched.filter((url) => url.endsWith('/getUtxos'))).toEqual([]);
  await warning.click();
  await expect(page.locator('page-wallet-addresses')).toContainText('1 [0.00001 BTC]');
});

test('a long history comes by page and by month, and is searched as a whole', async ({
  page,
  services,
}) => {
  const { walletId, address } = await open(page);
  // The amounts run from 100000 to 2500000 satoshis, so from 0.001 to 0.025 BTC, and no two are
  // alike. The seventeenth (i = 16) is 1700000, the 0.017 BTC that the search has to find later.
  const payments = Array.from({ length: 25 }, (_, i) => ({ address, amount: `${i + 1}00000` }));
  await control(services, '/mine', { ...CHAIN, payments });
  const activity = page.locator('page-wallet-details');
  await activity.locator('.total').click();
  const rows = activity.locator('history-row');
  // The 25 payments come ten at a time: 10 rows at first, 20 after one scroll, and 25 after the
  // next, which brings the remaining five.
  await expect(rows).toHaveCount(10);
  await expect(activity.locator('ion-item-divider')).toHaveText('Recent');

  await rows.last().scrollIntoViewIfNeeded();
  // The count is awaited before the next scroll, because `rows.last()` is looked up anew each
  // time. Without the wait it could still be the tenth row, and nothing more would be loaded.
  await expect(rows).toHaveCount(20);
  await rows.last().scrollIntoViewIfNeeded();
  await expect(rows).toHaveCount(25);
  await picture(page, 'wallet-history-long');

  await activity.getByRole('button', { name: 'Search Transactions' }).click();
  const search = page.locator('page-search-tx-modal');
  await search.getByRole('searchbox').fill('btc');
  await expect(search.locator('history-row')).toHaveCount(10);
  // Ten found rows and 15 more make up all 25, so the search looks at the whole history.
  await expect(search.getByText('15 more')).toBeVisible();
  await picture(page, 'wallet-search');
  await page.setViewportSize({ width: 430, height: 932 }); // Too high to scroll ten.
  // Other letters start a new search for the same rows. Where ten of them do not fill the screen,
  // the next ten must come without a scroll: 20 are shown and 5 are left. `exact` matters, as "15
  // more" contains "5 more" too.
  await search.getByRole('searchbox').fill('BTC');
  await expect(search.getByText('5 more', { exact: true })).toBeVisible();
  await search.getByRole('searchbox').fill('0.017 BTC');
  await search.locator('history-row').filter({ hasText: '0.017 BTC' }).click();
  await expect(search).toHaveCount(0);
  await expect(page.locator('page-tx-details')).toBeVisible();
  await page.locator('page-tx-details ion-back-button').click();

  const app = await appOf(page);
  // Puts four entries of known months in place of the history inside the app, since payments made
  // during a test all bear the present date. The event then announces the change to the page.
  await app.evaluate(({ events, profile }, walletId) => {
    const wallet = profile.getWallet(walletId)!;
    // Months count from zero, so 4 is May and 2 is March. The middle of the month keeps the time
    // zone from moving a date into another month, and the division turns milliseconds into
    // seconds.
    const at = (year: number, month: number) => new Date(year, month, 15).getTime() / 1000;
    const times = [at(2020, 4), at(2020, 4), at(2020, 2), at(2019, 2)];
    const [entry] = wallet.completeHistory!;
    wallet.completeHistory = times.map((time): TxHistoryItem => ({ ...entry, time }));
    events.publish('Local/WalletHistoryUpdate', { walletId, finished: true });
  }, walletId);
  // Four entries give three headings: the two of May share one, while March 2020 and March 2019
  // stay apart although their headings read the same.
  await expect(activity.locator('ion-item-divider')).toHaveText(['May', 'March', 'March']);
});

test('trouble of the service is told beside the last balance, and ends with a tap', async ({
  page,
  services,
  errors,
}) => {
  const { walletId, address } = await open(page);
  const activity = page.locator('page-wallet-details');
  await control(services, '/mine', { ...CHAIN, payments: [{ address, amount: '25000000' }] });
  await activity.locator('.total').click();
  // The balance has to be on the page before the fault is set, or there would be no last balance
  // to show beside the failure.
  await expect(activity.locator('.total')).toHaveText('0.25 BTC');

  await control(services, '/faults', [{ path: '/getStatus', status: 500 }]);
  // Tap and check are repeated together, as a status that was asked for before the fault was set
  // can still be answered well.
  await expect(async () => {
    await activity.locator('.total').click();
    await expect(activity.locator('.failure')).toBeVisible();
  }).toPass();
  await expect(activity.locator('.total')).toHaveText('0.25 BTC');
  await expect(activity.locator('history-row')).toBeVisible();
  await picture(page, 'wallet-failed');
  // An empty list takes back the faults that were set before.
  await control(services, '/faults', []);
  await activity.locator('.total').click();
  await expect(activity.locator('.failure')).toHaveCount(0);

  // Set before the reload, so that even the first question stays open. The 0.25 BTC shown
  // afterwards can then come only from what the app has kept.
  await page.route('**/getStatus*', () => undefined); // Never answered.
  await page.reload();
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await openWallet(page, walletId, 1);
  await expect(activity.locator('.total')).toHaveText('0.25 BTC');
  await picture(page, 'wallet-loading');
  // `splice(0)` empties the list of errors while reading it, so what was expected is no longer in
  // it when the test ends. With no errors at all the check would pass too.
  expect(errors.splice(0).every((error) => error.includes('500'))).toBe(true);
});

test('a lost wallet is recreated, and a new address made, or the reason told why not', async ({
  page,
  services,
  errors,
}) => {
  await open(page);
  const activity = page.locator('page-wallet-details');
  const alert = page.locator('ion-alert');
  // Both the status and the code in the body tell that the wallet is unknown, unlike the plain 503
  // of `trouble`, which stands for a passing problem.
  const lost = { path: '/getStatus', status: 404, body: { code: 'WALLET_NOT_FOUND' } };
  const trouble = (path: string) => ({ path, status: 503 });

  await control(services, '/faults', [trouble('/createAddress')]);
  await activity.getByRole('button', { name: 'Generate new address' }).click();
  await expect(alert).toContainText('Could not create address');
  await alert.getByRole('button').click();

  // Or the first status would tell already that the wallet is lost.
  await expect(activity.locator('.total')).toBeVisible();
  // The two faults work together: the status makes the page offer to recreate the wallet, and the
  // failing `/getWallet` makes that attempt end in an alert with its reason.
  await control(services, '/faults', [lost, trouble('/getWallet')]);
  await activity.locator('.total').click();
  await activity.getByRole('button', { name: 'Tap to recreate' }).click();
  await expect(alert).toContainText(
    'The service has a problem at the moment. Please try again later.',
  );
  await alert.getByRole('button').click();
  await expect(alert).toHaveCount(0);
  await picture(page, 'wallet-unknown');

  // With the faults gone the same button succeeds: the offer disappears and no alert comes.
  await control(services, '/faults', []);
  await activity.getByRole('button', { name: 'Tap to recreate' }).click();
  await expect(activity.locator('.recreate')).toHaveCount(0);
  await expect(alert).toHaveCount(0);
  expect(errors.splice(0).every((error) => /404|503/.test(error))).toBe(true);
});
