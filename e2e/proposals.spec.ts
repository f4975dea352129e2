/*
 * Drives payment proposals through the app's pages, from the proposal to the sent, rejected,
 * removed or expired payment. The tests with two members hold one page for Ann and one for Ben,
 * and what one does must show on the other's page. Each test first creates a wallet and funds it,
 * since a proposal needs coins to spend. Faults, held requests and routes bring about failures at
 * a chosen moment. Where a failure is expected, its messages are taken out of the shared errors
 * list.
 */
import { type Browser, type Page, expect } from '@playwright/test';
import type { Status } from 'wallet-client';
import { slideToAccept } from './finger';
import { test } from './phone';
import { picture } from './picture';
import { collectErrors, control } from './test';
import { PAYEE, propose, shareWallet, shownWallet } from './shared-wallet';
import { appOf, createWallet, openWallet, openWalletTab, skipBackup } from './wallets';

const NEWS = { timeout: 30_000 }; // The app asks for them every few seconds.
const CHAIN = { coin: 'btc', network: 'livenet' };

/** Sends hundredths of a coin to the wallet that the pages show. */
async function fund(services: Record<string, string>, coins: number, ...pages: Page[]) {
  // The first page gives the address. All pages passed in must show the same wallet, because each
  // is then checked for the same total.
  const activity = pages[0].locator('page-wallet-details');
  const address = await activity.locator('.address short-address').innerText();
  // One payment for each coin, of 1,000,000 satoshis or 0.01 BTC. With coins = 3 the wallet gets
  // three separate payments, so that several proposals can be open at once.
  const payments = Array.from({ length: coins }, () => ({ address, amount: '1000000' }));
  await control(services, '/mine', { ...CHAIN, payments });
  for (const page of pages) {
    const total = page.locator('page-wallet-details .total');
    await total.click();
    // The text is put together from digits, so coins must be from 1 to 9: 3 gives 0.03 BTC, but 10
    // would give 0.010.
    await expect(total).toHaveText(`0.0${coins} BTC`, NEWS);
  }
}

/** Gives Ben's page: he and Ann look at a wallet that needs both of them. */
async function startWithBen(browser: Browser, ann: Page): Promise<Page> {
  // A page made by the browser itself gets its own context, so Ben shares no storage with Ann.
  const ben = await browser.newPage();
  await shareWallet({ Ann: ann, Ben: ben });
  return ben;
}

test('two members pay together', async ({ browser, errors, page: ann, services }) => {
  test.slow();
  const ben = await startWithBen(browser, ann);
  await fund(services, 1, ann, ben);
  // Ben's errors count only from here on, not those from joining and funding.
  const bensErrors = collectErrors(ben);
  await propose(ann, 'New sails', { isSigned: true });
  await ann.locator('page-wallet-details ion-list-header ion-button').click(NEWS);
  await ann.locator('page-proposals').getByText('New sails').click();
  const annsView = ann.locator('page-txp-details');
  // Ann has signed already, so the list holds two entries: created and accepted.
  await expect(annsView.locator('payment-timeline li')).toHaveCount(2);
  await picture(ann, 'proposal-signed', 1200);

  await ben.getByText('New sails').click(NEWS);
  const details = ben.locator('page-txp-details');
  await expect(details).toContainText('0.0015 BTC');
  // An array asks for exactly these entries in this order, the newest first. Ben's own signature
  // must not be there yet.
  await expect(details.locator('payment-timeline li')).toHaveText([
    /Accepted\s*Ann/,
    /Created\s*Ann/,
  ]);
  await picture(ben, 'proposal-pending', 1200);
  await details.getByRole('button', { name: 'Click to send' }).click();
  await expect(ben.locator('page-finish')).toContainText('Payment Sent');
  await ben.locator('page-finish').getByRole('button').click();
  await expect(details).toHaveCount(0);
  // Ann's page has stayed open since before Ben signed, and must change without a touch of hers.
  await expect(annsView).toContainText('Payment Sent', NEWS);
  await picture(ann, 'proposal-sent', 1200);
  await annsView.getByRole('button', { name: 'Close' }).click();

  for (const page of [ann, ben]) {
    await expect(page.locator('history-row').first()).toHaveText(/Sending.*0\.0015 BTC/, NEWS);
    // A sent payment moves from the proposals to the history, so no pending row may be left on
    // either page.
    await expect(page.locator('page-txp')).toHaveCount(0);
  }
  await ben.locator('history-row').first().click();
  // Two more entries than before: Ben's signature and the broadcast, both above the older ones.
  await expect(ben.locator('page-tx-details payment-timeline li')).toHaveText([
    /Broadcast/,
    /Accepted/,
    /Accepted\s*Ann/,
    /Created\s*Ann/,
  ]);
  await picture(ben, 'tx-shared', 1300);
  // Both lists are compared in one go, so a failure shows the errors of both members.
  expect([errors, bensErrors]).toEqual([[], []]);
});

test('a proposal changes on the screen of whoever looks at it', async ({
  browser,
  errors,
  page: ann,
  services,
}) => {
  test.slow();
  const ben = await startWithBen(browser, ann);
  await fund(services, 2, ann, ben);
  // Waits long enough for a proposal that was made on the other page to arrive, and returns the
  // open view.
  const open = async (page: Page, message: string) => {
    await page.getByText(message).click(NEWS);
    return page.locator('page-txp-details');
  };

  await test.step('rejected by one, as the others see at once', async () => {
    await propose(ann, 'Anchor');
    // Both views are open before Ben rejects. Otherwise Ann would just load the final state, and
    // the test would not show that an open view changes.
    const annsView = await open(ann, 'Anchor');
    const bensView = await open(ben, 'Anchor');
    await bensView.getByRole('button', { name: 'Reject Payment Proposal' }).click();
    await ben.getByRole('button', { name: 'Ok', exact: true }).click();
    await expect(bensView).toHaveCount(0);
    await expect(annsView).toContainText('Payment Rejected', NEWS);
    await expect(annsView.locator('payment-timeline li').first()).toContainText('Ben');
    // The name matches as a part, so this covers both "Click to send" and "Click to accept".
    await expect(annsView.getByRole('button', { name: 'Click to' })).toHaveCount(0);
    await picture(ann, 'proposal-rejected', 1200);
    await annsView.getByRole('button', { name: 'Close' }).click();
  });

  await test.step('not deleted once another has signed', async () => {
    await propose(ann, 'Paint');
    const annsView = await open(ann, 'Paint');
    // This only opens the question. It stays unanswered while Ben signs, so that Ann's Ok further
    // down asks for a removal that has come too late.
    await annsView.getByRole('button', { name: 'Delete Payment Proposal' }).click();
    const bensView = await open(ben, 'Paint');
    await bensView.getByRole('button', { name: 'Click to accept' }).click();
    await ben.locator('page-finish').getByRole('button').click();

    await ann.getByRole('button', { name: 'Ok', exact: true }).click();
    const sheet = ann.locator('info-sheet');
    await expect(sheet).toContainText('Could not delete payment proposal');
    await expect(sheet).toContainText('Locktime in effect');
    await sheet.getByRole('button').click();
    await expect(annsView).toBeVisible();
    // Exactly one failed request is expected. splice(0) also empties the list, so this error does
    // not count again later.
    expect(errors.splice(0)).toEqual([expect.stringContaining('400 (Bad Request)')]);
    await annsView.getByRole('button', { name: 'Close' }).click();
  });

  await test.step('deleted while another reads it', async () => {
    await propose(ann, 'Flag');
    const bensView = await open(ben, 'Flag');
    // Ben's view is opened first and left alone. He must learn of the removal from the page he is
    // reading.
    const annsView = await open(ann, 'Flag');
    await annsView.getByRole('button', { name: 'Delete Payment Proposal' }).click();
    await ann.getByRole('button', { name: 'Ok', exact: true }).click();
    await expect(annsView).toHaveCount(0);
    await expect(bensView).toContainText('The payment was removed by creator', NEWS);
    // None of the actions may be left, whether to sign, reject or delete a payment that is gone.
    await expect(bensView.getByRole('button', { name: /Click|Reject|Delete/ })).toHaveCount(0);
    await picture(ben, 'proposal-removed', 1200);
  });
});

test('signs several proposals at once, and tells how many failed', async ({
  browser,
  page: ann,
  services,
}) => {
  test.slow();
  const ben = await startWithBen(browser, ann);
  await fund(services, 3, ann, ben);
  // Ann's signature is on all three, so each needs only Ben's to be complete.
  for (const message of ['Anchor', 'Paint', 'Flag'])
    await propose(ann, message, { isSigned: true });
  const proposals = ben.locator('page-proposals');
  await expect(ben.locator('page-wallet-details page-txp')).toHaveCount(3, NEWS);
  await picture(ben, 'wallet-shared');
  const activity = ben.locator('page-wallet-details');
  await activity.getByRole('button', { name: 'Hide balance' }).click();
  const locked = activity.locator('ion-item', { hasText: 'Total Locked Balance' });
  // The pattern runs to the end of the text, so no real figure may follow the stars in either
  // currency.
  await expect(locked).toHaveText(/Balance\s*\*\.\*\* BTC\s*\*\.\*\* USD\s*$/);
  await activity.getByRole('button', { name: 'Show balance' }).click();
  await ben.getByText('Total Locked Balance').click();
  const balance = ben.locator('page-wallet-balance');
  // Three coins of 0.01 BTC make 0.03 BTC.
  await expect(balance).toContainText('0.03 BTC');
  await picture(ben, 'wallet-balance', 1100);
  await balance.locator('ion-back-button').click();
  await ben.locator('page-wallet-details ion-list-header ion-button').click();
  await expect(proposals.locator('page-txp')).toHaveCount(3);
  await picture(ben, 'proposals');
  await proposals.getByRole('button', { name: 'Select several' }).click();
  await proposals.getByRole('button', { name: 'Select all' }).click();
  // After "Select all" the first click takes one proposal out and the second puts it back. All
  // three are selected again, which the counts below rely on.
  await proposals.getByRole('checkbox', { name: 'Select' }).first().click();
  await proposals.getByRole('checkbox', { name: 'Select' }).first().click();
  await picture(ben, 'proposals-selected');

  // Ben hears of the removal only after his tap.
  let tap!: () => void;
  const tapped = new Promise<void>((resolve) => (tap = resolve));
  // Ben's status requests wait here until tap() settles the promise. Ann's page has no such route,
  // so her removal goes through meanwhile.
  await ben.route('**/getStatus', (route) => tapped.then(() => route.continue()));
  const annsApp = await appOf(ann);
  // Removes one proposal through the app's own objects inside Ann's page, without her screen. It
  // asks for the status first, to get a proposal that is still pending.
  await annsApp.evaluate(
    async ({ wallets }, wallet) => {
      const { pendingTxps } = await new Promise<Status>((resolve) =>
        wallet.getStatus({}, (_error, status) => resolve(status)),
      );
      await wallets.removeTx(wallet, pendingTxps[0]);
    },
    await shownWallet(ann),
  );
  await proposals.getByRole('button', { name: 'Sign selected proposals' }).click();
  // Must come after the click on the sign button. Let go earlier, the news could take the removed
  // proposal out of Ben's selection, and nothing would fail.
  tap();
  const sheet = ben.locator('info-sheet');
  await expect(sheet).toContainText('problem while trying to sign 1 of your transaction proposals');
  await sheet.getByRole('button').click();
  // Three were selected and one was removed, so two are signed.
  await expect(ben.locator('page-finish')).toContainText('2 proposals signed');
  await ben.locator('page-finish').getByRole('button').click();
  await expect(proposals).toHaveCount(0, NEWS);
  await expect(ben.locator('history-row').filter({ hasText: 'Sending' })).toHaveCount(2, NEWS);
});

test('a payment is signed by sliding, and sent later if that failed at first', async ({
  errors,
  page,
  phone,
  services,
}) => {
  test.slow();
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await openWallet(page, walletId, 1);
  await fund(services, 1, page);
  await propose(page, 'New sails');
  const app = await appOf(page);
  // Turns the fingerprint check on for this wallet through the app's own objects, so that sliding
  // asks for a finger.
  await app.evaluate(
    ({ wallets }, wallet) => wallets.setTouchId([wallet], true),
    await shownWallet(page),
  );
  await picture(page, 'wallet-phone');
  await page.getByText('New sails').click();
  const details = page.locator('page-txp-details');
  await expect(details.getByText('Slide to send')).toBeVisible();
  // The phone's back button must close the view, and the proposal must open again as unsigned as
  // before.
  await phone.pressBack();
  await expect(details).toHaveCount(0);
  await page.getByText('New sails').click();
  await expect(details).toContainText('Slide to send');
  await picture(page, 'proposal-phone');

  phone.finger = 'userCancel';
  // Empties the list in place, so that the poll below can only find a call that this slide caused.
  phone.calls.length = 0;
  await slideToAccept(page);
  await expect.poll(() => phone.calls).toContain('BiometricAuthNative.internalAuthenticate');
  // A cancelled fingerprint is no failure: the slider can be used again and no message appears.
  await expect(details.locator('.knob')).toBeEnabled();
  await expect(page.locator('info-sheet')).toHaveCount(0);

  phone.finger = undefined;
  // The signature goes through and only the broadcast fails, once. What is left is a signed
  // payment that was not sent.
  await control(services, '/faults', [{ path: '/broadcastTxProposal', times: 1, status: 500 }]);
  await slideToAccept(page);
  await expect(page.locator('info-sheet')).toContainText('The payment may have been sent');
  await page.locator('info-sheet').getByRole('button').click();

  // Now that it is signed, the view offers the broadcast alone. The locator looks the button up
  // anew at each use, so it also serves after the view is closed and opened again.
  const broadcast = details.getByRole('button', { name: 'Broadcast Payment' });
  await expect(broadcast).toBeVisible(NEWS);
  await picture(page, 'proposal-accepted', 1200);
  // Without times, this fault lasts until the empty list below clears it.
  await control(services, '/faults', [{ path: '/broadcastTxProposal', status: 500 }]);
  // With the lookup cut off as well, the app can not find out what became of the payment. The
  // message must therefore leave it open and not claim a failure.
  await page.route('**/getTx', (route) => route.abort());
  await broadcast.click();
  await expect(page.locator('info-sheet')).toContainText('The payment may have been sent');
  await expect(page.locator('info-sheet')).not.toContainText('Could not');
  await control(services, '/faults', []);
  await page.unroute('**/getTx');
  await page.locator('info-sheet').getByRole('button').click();
  // Asks only that a 500 is among the errors, since the aborted lookups may have left others.
  expect(errors.splice(0)).toContainEqual(expect.stringContaining('500'));

  await details.getByRole('button', { name: 'Close' }).click();
  await expect(details).toHaveCount(0);
  await page.getByText('New sails').click();
  await broadcast.click();
  await expect(page.locator('page-finish')).toContainText('Payment Sent');
  await page.locator('page-finish').getByRole('button').click();
  await expect(details).toHaveCount(0);
  await expect(page.locator('page-txp')).toHaveCount(0);
  await expect(page.locator('history-row').first()).toContainText('Sending');
});

test('a payment request is signed before it expires, or not at all', async ({
  errors,
  page,
  services,
}) => {
  // The route below answers for this address, so nothing has to listen there until the route is
  // taken away.
  const payProUrl = 'http://127.0.0.1:1/order';
  const request = { amount: 150_000, toAddress: PAYEE, network: 'livenet', memo: 'Thank you' };
  const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' };
  // The expiry is worked out anew at each request, 200 seconds ahead. That is 3:20, so the page
  // shows a time that starts with 0.
  await page.route(payProUrl, (route) =>
    route.fulfill({
      json: { ...request, expires: new Date(Date.now() + 200_000).toISOString() },
      headers,
    }),
  );
  // Installed before the app opens, so that its timers run on the clock that is moved later.
  await page.clock.install();
  await openWalletTab(page);
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await openWallet(page, walletId, 1);
  await fund(services, 1, page);
  await propose(page, 'Order 12', { payProUrl });
  await page.getByText('Order 12').click();
  const details = page.locator('page-txp-details');
  const accept = details.getByRole('button', { name: 'Click to send' });
  await expect(details).toContainText(/Expires\s*0\d:\d\d\s*Merchant Message\s*Thank you/);
  await expect(accept).toBeVisible();
  await picture(page, 'proposal-request', 1200);
  // Four minutes are 240 seconds, more than the 200 that the request had.
  await page.clock.fastForward('04:00');
  await expect(details).toContainText(/Expired\s*now/);
  await expect(accept).toHaveCount(0);
  await picture(page, 'proposal-expired', 1200);
  await details.getByRole('button', { name: 'Close' }).click();
  await expect(details).toHaveCount(0);

  await test.step('nor under the name of a merchant who asks for something else', async () => {
    // The route added last answers first, so this one hides the earlier one. It asks for 9 where
    // the proposal was made for 150,000.
    await page.route(payProUrl, (route) =>
      route.fulfill({ json: { ...request, amount: 9 }, headers }),
    );
    await page.getByText('Order 12').click();
    const sheet = page.locator('info-sheet');
    await expect(sheet).toContainText('asks for another payment than this');
    await sheet.getByRole('button').click();
    await expect(accept).toHaveCount(0);
    // The merchant's message must not stand beside a payment that the merchant did not ask for.
    await expect(details).not.toContainText('Thank you');
    await details.getByRole('button', { name: 'Close' }).click();
    await expect(details).toHaveCount(0);
  });

  // Without a handler this removes both routes, so the next request really goes out and fails.
  await page.unroute(payProUrl);
  await page.getByText('Order 12').click();
  await expect(page.locator('info-sheet')).toContainText('Error fetching this invoice');
  await expect(accept).toHaveCount(0);
  expect(errors.splice(0)).toEqual([expect.stringContaining('Failed to load resource')]);
});
