/*
 * Swaps coins between two wallets of the app through the ShapeShift pages, with a login at the
 * service in a popup. Before each test the app gets the service's settings, a clock that can be
 * moved and two funded wallets. Most tests then go through `connect`, which types the login code
 * by hand; the last two hand the values of the login's link to the page instead. Time is shared
 * state: the account is tested at most every ten seconds, so `passTenSeconds` stands before steps
 * that ask for it again. `holdAnswer` and `control` decide when answers come and which requests
 * fail.
 */
import { type Page, expect } from '@playwright/test';
import { offer, playDevice, typeAmount } from './app';
import { slideToAccept } from './finger';
import { picture } from './picture';
import { control, holdAnswer, test } from './test';
import { createWallet, fund, openWalletTab, pushPage, skipBackup } from './wallets';

type Services = Record<string, string>;

/** As a build that offers swaps. Its wallets hold 0.25 BTC and 100 BCH. */
test.beforeEach(async ({ page, services }) => {
  const settings = (await (await fetch(services['swaps'])).json()) as object;
  await offer(page, 'shapeshift');
  await page.route('**/externalServices.json', (route) => route.fulfill({ json: settings }));
  await page.clock.install();
  await openWalletTab(page);
  // Amounts are in the smallest unit, 100,000,000 to a coin: 25,000,000 makes 0.25 BTC and
  // 10,000,000,000 makes 100 BCH.
  for (const [coin, name, amount] of [
    ['btc', 'Savings', '25000000'],
    ['bch', 'Travels', '10000000000'],
  ] as const) {
    const { keyId, walletId } = await createWallet(page, { coin, name });
    await skipBackup(page, keyId);
    await fund(page, services, walletId, amount);
  }
  await openWalletTab(page);
  // Waits until both balances are shown, as the swap pages work with them. The `s` flag lets the
  // pattern reach across lines.
  await expect(page.locator('page-home')).toContainText(/Savings\s*0\.25BTC.*GROUP 2 \$\d\d/s);
});

async function open(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'ShapeShift', exact: true }).click();
}

/** Gives the page of the service that tells the code. */
async function logIn(page: Page, isVerified = true): Promise<Page> {
  // Listening begins before the click, or the popup could open unnoticed.
  const login = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Connect to ShapeShift Account' }).click();
  const service = await login;
  // Who was verified once stays so.
  await service.getByLabel('Email').fill(`${isVerified}@example.com`);
  await service.getByLabel('Verified').setChecked(isVerified);
  await service.getByRole('button', { name: 'Log in' }).click();
  return service;
}

/** Logs in at the service, and types the code that it gives. */
async function connect(page: Page, isVerified = true): Promise<void> {
  await open(page);
  const service = await logIn(page, isVerified);
  const code = await service.getByLabel('Code').inputValue();
  await service.close();
  await page.getByLabel('OAuth Code').fill(code);
  // The button has the label of the one that opened the service, but now it sends the code. The
  // page then closes by itself, so it is opened once more to see the linked account.
  await page.getByRole('button', { name: 'Connect to ShapeShift Account' }).click();
  await expect(page.locator('page-shapeshift')).toHaveCount(0);
  await open(page);
  await expect(page.locator('page-shapeshift')).toContainText('Transactions');
  await passTenSeconds(page);
}

/** The link to the account is tested every ten seconds at most: who asks sooner has to wait. */
async function passTenSeconds(page: Page): Promise<void> {
  // `fastForward` jumps, and timers that fell due in between fire once at most, unlike `runFor`,
  // which would run each of their rounds.
  await page.clock.fastForward(10_000);
}

/** Chooses the wallets that are offered first, and types the amount. */
async function enterAmount(page: Page, amount: string): Promise<void> {
  await page.getByRole('button', { name: 'Shift', exact: true }).click();
  // Without a rate there is nothing to go on with, so it is awaited before the terms are ticked.
  await expect(page.locator('page-shapeshift-shift')).toContainText(/Rate\s+\d+\.\d+ BCH per BTC/);
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await typeAmount(page, amount);
  // Enter leads to the page that asks for an offer, and so for the account; the pause must lie
  // before it.
  await passTenSeconds(page);
  await page.keyboard.press('Enter');
}

function mine(services: Services, coin: string): Promise<void> {
  return control(services, '/mine', { coin, network: 'livenet' });
}

test('bitcoin is swapped into bitcoin cash once', async ({ page, services }) => {
  await picture(page, 'swap-home', 1200);
  await connect(page);
  await picture(page, 'swap-list-empty');
  // Held from before the request is made, so that the loading state stays long enough for its
  // checks and its picture. Calling the returned function lets the offer through.
  const letOfferCome = await holdAnswer(page, /\/sendamount$/);
  await enterAmount(page, '0.01');
  const confirm = page.locator('page-shapeshift-confirm');
  await expect(confirm).toContainText('Travels');
  await picture(page, 'swap-confirm-loading');
  await letOfferCome();
  await expect(confirm).toContainText(/A total of 0\.01 BTC .* will be exchanged for \d\.\d+ BCH/);
  await picture(page, 'swap-confirm', 900);
  // A double click must still give one swap. The check of the list further down would fail with
  // two entries, because a text is checked on a single element.
  await page.getByRole('button', { name: 'Click to confirm' }).dblclick();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText('Transaction Sent')).toBeVisible();
  await passTenSeconds(page);
  await page.getByRole('button', { name: 'OK' }).click();

  const swap = page.locator('page-shapeshift ion-item');
  await expect(swap).toHaveText(/BTC to BCH\s*Pending\s*0\.01 BTC/);
  await picture(page, 'swap-list');
  const details = page.locator('page-shapeshift-details');
  await swap.click();
  const close = details.getByRole('button', { name: 'Close' });
  await close.waitFor();
  await picture(page, 'swap-details');
  await close.click();
  await swap.click();
  // The list is read once more beneath the details.
  const answer = page.waitForResponse(/token\/details/);
  await passTenSeconds(page);
  await (await answer).finished();
  // No single step is sure to bring the news, so each round mines, lets ten seconds pass and looks
  // for up to three seconds, for about twenty seconds in all.
  await expect(async () => {
    await mine(services, 'btc');
    await passTenSeconds(page); // News are asked for now and then.
    await expect(details).toContainText('Completed', { timeout: 3000 });
  }).toPass({ timeout: 20_000 });
  // The list lies beneath the details and must have learned the new state as well.
  await expect(swap).toContainText('Completed');
  await expect(details).toContainText(/Withdraw.*Amount\s*\d\.\d+ BCH/s);
  await picture(page, 'swap-details-done', 900);
  await details.getByRole('button', { name: 'Remove' }).click();
  await expect(details).toHaveCount(0);
  await expect(swap).toHaveCount(0);
});

test('who sends all swaps as much as the service takes, and slides on a phone', async ({
  page,
}) => {
  await connect(page);
  await openWalletTab(page);
  // On a phone the payment is confirmed by sliding, which is why `slideToAccept` takes the place
  // of the button below.
  await playDevice(page, { isPhoneShell: true });
  await open(page);
  await page.getByRole('button', { name: 'Shift', exact: true }).click();
  const pair = page.locator('page-shapeshift-shift');
  await pair.getByText('Savings').click();
  await page.locator('wallet-selector').getByText('Travels').click();
  // Savings stood as the source. Choosing Travels there turns the direction round, and the rate
  // with it, from BCH per BTC to BTC per BCH.
  await expect(pair).toContainText('BTC per BCH');
  await picture(page, 'swap-pair', 900);
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: 'Continue' }).click();
  // The wallet holds 100 BCH, more than the service takes, so the app offers the service's maximum
  // instead of the balance.
  await page.getByRole('button', { name: 'Send Max' }).click();
  const alert = page.getByRole('alertdialog');
  await expect(alert).toContainText(
    /ShapeShift max limit reached.*Maximum amount allowed is [\d.]+/s,
  );
  // The first entry of the match is the whole text, so it is skipped. The number is kept to
  // compare it with the amount on the confirmation page.
  const [, most] = /allowed is ([\d.]+)/.exec(await alert.innerText())!;
  await passTenSeconds(page);
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-shapeshift-confirm')).toContainText(`BCH to BTC ${most}`);
  await picture(page, 'swap-confirm-phone');
  await slideToAccept(page);
  await page.getByRole('button', { name: 'OK' }).click();
  await page.getByText('Transaction Sent').waitFor();
  await passTenSeconds(page);
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('page-shapeshift ion-item')).toContainText('BCH to BTC');
});

test('who can not swap is told why, and goes back to the amount', async ({
  page,
  services,
  errors,
}) => {
  // Each call replaces the list of faults, and a call without arguments clears it.
  const fail = (...faults: object[]) => control(services, '/faults', faults);
  const alert = page.getByRole('alertdialog');
  const confirm = page.locator('page-shapeshift-confirm');
  await connect(page);
  // The market fails late, when the user is a page further.
  await fail({ path: '/marketinfo', status: 500 });
  const letMarketFail = await holdAnswer(page, /marketinfo/);
  await page.getByRole('button', { name: 'Shift', exact: true }).click();
  await page.getByRole('checkbox').click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.locator('page-amount')).toBeVisible();
  // The failure arrives while the amount page lies on top. No alert may disturb the typing there;
  // it comes once the user goes back, and the pair page then closes.
  await letMarketFail();
  await typeAmount(page, '0.01');
  await expect(page.locator('page-amount')).toContainText('0.01');
  await expect(alert).toHaveCount(0);
  await page.getByRole('button', { name: 'back' }).last().click();
  await expect(alert).toContainText('ShapeShift is not available at this moment');
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(page.locator('page-shapeshift-shift')).toHaveCount(0);

  await fail();
  await passTenSeconds(page);
  await enterAmount(page, '0.00001');
  // 0.00001 BTC lies below the minimum, which begins at the fourth decimal.
  await expect(alert).toContainText(/Minimum amount required is 0\.000\d+/);
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(confirm).toHaveCount(0);

  // The service's own words must reach the user, not a general message.
  await fail({
    path: '/sendamount',
    status: 500,
    body: { error: { message: 'Closed for repairs' } },
  });
  await typeAmount(page, '0.01');
  await passTenSeconds(page);
  await page.keyboard.press('Enter');
  await expect(alert).toContainText('Closed for repairs');
  await page.getByRole('button', { name: 'Ok' }).click();
  await expect(confirm).toHaveCount(0);

  await fail();
  await typeAmount(page, '0.01');
  await passTenSeconds(page);
  await page.keyboard.press('Enter');
  const button = page.getByRole('button', { name: 'Click to confirm' });
  await expect(button).toBeEnabled();
  // The offer runs out while the question is open.
  await button.click();
  // The wallet service would tell the app that its clock is ahead.
  await page.route('**/tws/api/**', () => undefined);
  // Eleven minutes, written as minutes and seconds. The question opened before the jump is still
  // there, so its OK comes too late and must not send anything.
  await page.clock.fastForward('11:00');
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(alert).toContainText('This offer has expired');
  await expect(confirm).toContainText(/Expires:\s*Expired/);
  await picture(page, 'swap-confirm-expired');
  await expect(button).toBeDisabled();
  // Beside what the browser reports of the requests.
  const logged = errors.splice(0).filter((text) => text.startsWith('[error]'));
  // The count is exact, so an extra message fails the test just as a missing one does.
  expect(logged).toHaveLength(6);
});

test('who is not verified is led to it, or logs out', async ({ page, errors }) => {
  await connect(page, false);
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText('Do you want to verify your account now?');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(page.locator('page-shapeshift')).toHaveCount(0);

  await pushPage(page, 'ShapeshiftSettingsPage');
  const settings = page.locator('page-shapeshift-settings');
  // `connect` has let ten seconds pass, but the page opened since then may have asked for the
  // account again.
  await passTenSeconds(page);
  await expect(settings).toContainText('Please complete your account verification');
  await picture(page, 'swap-settings-unverified');
  await settings.getByRole('button', { name: 'Log out' }).click();
  await question.getByRole('button', { name: 'Ok' }).click();
  await expect(settings).toHaveCount(0);
  await open(page);
  await expect(page.locator('page-shapeshift')).toContainText('Sign Up for ShapeShift');
  await picture(page, 'swap-unlinked');

  await pushPage(page, 'ShapeshiftSettingsPage');
  await settings.getByRole('switch', { name: 'Show in Home' }).click();
  await openWalletTab(page);
  // The wallet is awaited first, because a count of zero would also hold on a page that is still
  // empty.
  await expect(page.getByText('Savings')).toBeVisible();
  await expect(page.getByRole('button', { name: 'ShapeShift', exact: true })).toHaveCount(0);
  const logged = errors.splice(0);
  // Errors may be logged here as long as each ends in `unverified_account`; none is demanded.
  expect(logged.filter((text) => !text.endsWith('unverified_account'))).toEqual([]);
});

test('a link back from a login counts only if the login began in the app', async ({ page }) => {
  const requests: string[] = [];
  page.on('request', (request) => requests.push(request.url()));
  // No login was begun, so the app can't know this state. It must refuse before it sends the code
  // anywhere, which the recorded requests show.
  await pushPage(page, 'ShapeshiftPage', { code: 'a', state: '1' });
  await expect(page.getByRole('alert')).toContainText('This login did not begin here');
  expect(requests.filter((url) => url.includes('/oauth/'))).toEqual([]);

  await pushPage(page, 'ShapeshiftPage', await readLogin(await logIn(page)));
  // The login was begun on a page of this kind and the link pushes another; a single one may
  // remain.
  await expect(page.locator('page-shapeshift')).toHaveCount(1);
  await expect(page.locator('page-shapeshift')).toContainText('Transactions');
});

test('a login leads back to an app that was ended meanwhile', async ({ page }) => {
  await open(page);
  const login = await readLogin(await logIn(page));
  await picture(page, 'swap-code');
  await openWalletTab(page);
  // The link is used after the page that began the login was left, so its state must have been
  // kept outside that page.
  await pushPage(page, 'ShapeshiftPage', login);
  await expect(page.locator('page-shapeshift')).toContainText('Transactions');
  await passTenSeconds(page);
  await pushPage(page, 'ShapeshiftSettingsPage');
  await expect(page.locator('page-shapeshift-settings')).toContainText('true@example.com');
  await picture(page, 'swap-settings');
});

/** What the link back to the app holds. */
async function readLogin(service: Page): Promise<{ code: string; state: string }> {
  // The link is read rather than followed, and its `code` and `state` are handed to the page as
  // parameters.
  const link = await service.getByRole('link', { name: 'Back to Fernwick' }).getAttribute('href');
  const { code, state } = Object.fromEntries(new URL(link!).searchParams);
  return { code, state };
}
