/*
 * Drives the whole app in a browser through links and clipboard texts that reach a simulated
 * phone, and checks which page, card or menu answers them. A test first stores a profile and opens
 * the wallet tab, then makes and funds what wallets it needs, and after that hands over a link or
 * a copied text. The later tests open a link while another payment or password prompt is still
 * under way, and check that the new page stays on top. Expected failures are taken out of the
 * shared errors list with splice, which returns the entries and empties the list in one go.
 */
import { type Page, expect } from '@playwright/test';
import type { Invoice } from '../services/payment-service/invoices';
import { createInvoice } from './app';
import { slideToAccept } from './finger';
import { PROFILE, type Phone, test } from './phone';
import { picture } from './picture';
import { holdAnswer } from './test';
import {
  appOf,
  createWallet,
  fund,
  openFunded,
  openWallet,
  openWalletTab,
  pushPage,
  skipBackup,
} from './wallets';

const BTC = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const KEY = 'L4rK1yDtCWekvXuE6oXD9jCYfFNV2cWRpVuPLBcCU2z8TrisoyY1';

/** The link as the app knows it. The services of a test listen elsewhere. */
const linkTo = ({ id }: Invoice) => `http://localhost:3234/i/${id}`;

/**
 * The profile has to lie among the phone's files before the app is opened, since the app is to
 * find it there when it starts.
 */
async function openHome(page: Page, phone: Phone): Promise<void> {
  phone.files.set('profile', PROFILE);
  await openWalletTab(page);
}

/** What a page beneath a new one asks of the stack comes after that one. */
async function untilPagesStay(page: Page): Promise<void> {
  // An empty task is queued on the turns of the tab now selected, and the wait ends when that task
  // has had its turn. The tabs of an open wallet take precedence over the main ones. Call it after
  // the new page was asked for and before checking that it is still there, or a late step back by
  // the old page could go unnoticed. The bracket notation reaches the member even where TypeScript
  // counts it as private.
  const app = await appOf(page);
  await app.evaluate(({ navigation, walletTabs }) =>
    (walletTabs.getTabNav() ?? navigation.tabs)!.selected['turns'].take(() => Promise.resolve()),
  );
}

/**
 * The text changes between pause and resume, as if the user had copied it in another app. Setting
 * the clipboard alone would give the app no event on which to look at it again.
 */
async function copyElsewhere(phone: Phone, text: string): Promise<void> {
  await phone.pause();
  phone.clipboard = text;
  await phone.resume();
}

test('the home page shows what the clipboard asks for', async ({
  page,
  phone,
  services,
  errors,
}) => {
  const invoice = await createInvoice(services);
  phone.clipboard = invoice.paymentCodes['BTC'].BIP73!;
  await openHome(page, phone);
  const card = page.locator('page-home .clipboard');
  // The s flag lets the dots run across line breaks. The port differs between runs, and the
  // countdown may read 15:00 or anything down to 14:00, which leaves about a minute for a slow
  // start.
  await expect(card).toHaveText(
    /Copied Payment URL.*Payment request.*From:\s+localhost:\d+.*0\.0000\d+ BTC.*1[45]:\d\d.*Pay Now/s,
  );
  await picture(page, 'home-clipboard-request');

  // The link keeps its form but names an invoice that the service doesn't have, so the request
  // ends in a 404. The card shows the reason and still offers to pay.
  await copyElsewhere(phone, linkTo({ ...invoice, id: 'gone' }));
  await expect(card).toHaveText(/There is no such invoice\s*Pay Now/);
  await picture(page, 'home-clipboard-failed');
  // Both the failed request and the app's own message are expected here. Taking them out leaves
  // the list empty for whatever comes later.
  expect(errors.splice(0)).toEqual([
    expect.stringContaining('404'),
    '[error] Quenro Get Invoice: ERROR There is no such invoice',
  ]);

  // Another request doesn't wear the amount of the one before.
  await copyElsewhere(phone, linkTo(invoice));
  await expect(card).toHaveText(/Copied Invoice URL.*From:\s+Quenro.*\$4\.50/s);
  await picture(page, 'home-clipboard-invoice');
  await card.getByText('Pay Now').click();
  await expect(page.locator('confirm-invoice-page')).toContainText('4.50 USD');
  await expect(page.getByText('Error: No Wallets Available')).toBeVisible();
  await picture(page, 'invoice-no-wallet');
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await expect(page.locator('info-sheet')).toHaveCount(0);
  await picture(page, 'invoice-none-chosen');
  await phone.pressBack();

  await expect(card).toBeVisible();
  // An empty clipboard has to take the card away, not leave the last request standing.
  await copyElsewhere(phone, '');
  await expect(card).toHaveCount(0);

  await copyElsewhere(phone, `bitcoin:${BTC}?amount=0.5`);
  await expect(card).toContainText('Copied Bitcoin URI');
  await picture(page, 'home-clipboard-uri');

  await copyElsewhere(phone, KEY);
  // The card shows bullets in place of the key, and the closing $ makes sure that nothing else
  // follows them.
  await expect(card).toHaveText(/Copied Private Key\s*•+$/);
  await card.getByText('•').click();
  const menu = page.locator('incoming-data-menu');
  // The menu does spell the key out. It can go into the pattern unescaped because it consists of
  // letters and digits, while the backslashes are doubled for the template string.
  await expect(menu).toHaveText(new RegExp(`Private Key\\s*${KEY}\\s*Sweep paper wallet\\s*Close`));
  await picture(page, 'sheet-scanned-key');
  await menu.getByText('Sweep paper wallet').click();
  await expect(page.locator('page-paper-wallet')).toBeVisible();
  await page.getByRole('button', { name: 'Ok' }).click();

  await card.getByRole('button', { name: 'Close' }).click();
  await expect(card).toHaveCount(0);
  // Closing the card also empties the phone's clipboard, so the key doesn't linger there. The
  // check polls because the clipboard may be written after the card has gone.
  await expect.poll(() => phone.clipboard).toBe('');
});

test('links open their pages', async ({ errors, page, phone, services }) => {
  await openHome(page, phone);
  await phone.openUrl(`bitcoin:${BTC}`);
  const reason = 'You have no Bitcoin wallet to pay this with.';
  await expect(page.getByText(reason)).toBeVisible();
  // The same sentence is shown to the user and logged, so one constant serves both checks.
  expect(errors.splice(0)).toEqual([`[error] ${reason}`]);
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await createWallet(page);
  // Without money, it depends on the moment whether this one is asked to pay.
  const { keyId, walletId } = await createWallet(page, { coin: 'eth' });
  await skipBackup(page, keyId);
  // The amount is in wei: 10^18 of them make 1 ETH.
  await fund(page, services, walletId, '1000000000000000000');
  await phone.openUrl(`bitcoin:${BTC}`);
  await expect(page.locator('page-amount')).toBeVisible();
  await phone.openUrl((await createInvoice(services)).paymentCodes['ETH'].EIP681!);
  await expect(page.locator('page-confirm')).toBeVisible();
  // A web address isn't opened right away. It gets a menu that leaves the decision to the user.
  await phone.openUrl('https://example.org');
  await expect(page.locator('incoming-data-menu')).toHaveText(
    /Website\s*https:\/\/example.org\s*Open website\s*Copy to clipboard\s*Close/,
  );
  await picture(page, 'sheet-scanned-url');

  // The next page doesn't open beneath it.
  await phone.openUrl(`bitcoin:${BTC}`);
  await expect(page.locator('incoming-data-menu')).toHaveCount(0);
});

test('a link is paid in its own coin, whichever wallet is open', async ({
  page,
  phone,
  services,
}) => {
  await openHome(page, phone);
  // The order matters: the NVX wallet comes last and is therefore the one open when the bitcoin
  // link arrives. The two Bitcoin wallets before it give the payer something to choose from.
  for (const [name, coin] of [
    ['Savings', 'btc'],
    ['Travels', 'btc'],
    ['Shells', 'nvx'],
  ] as const) {
    const { keyId, walletId } = await createWallet(page, { name, coin });
    await skipBackup(page, keyId);
    await fund(page, services, walletId, '25000000');
    await openWallet(page, walletId, 1);
    const details = page.locator('page-wallet-details');
    await expect(details).toContainText(name);
    // The same 25000000 units read differently by coin: with eight decimals they are 0.25 BTC,
    // with seven 2.50 NVX.
    await expect(details.locator('.total')).toHaveText(coin === 'nvx' ? '2.50 NVX' : '0.25 BTC');
  }
  await phone.openUrl(`bitcoin:${BTC}`);
  const amount = page.locator('page-amount');
  await expect(amount).toContainText('BTC');
  await expect(amount).not.toContainText('NVX');
  await amount.getByRole('button', { name: 'Send Max' }).click();

  // Who has closed the choice can open it again.
  const choice = page.locator('wallet-selector');
  await choice.getByText('Travels').click({ trial: true }); // Waits until it has slid in.
  // Going back closes the choice but leaves the payment without a wallet, a state from which
  // "Select a wallet" must lead on.
  await phone.pressBack();
  await expect(choice).toHaveCount(0);
  await picture(page, 'pay-no-wallet');
  await page.getByText('Select a wallet').click();
  await choice.getByText('Travels').click();
  await expect(page.locator('page-confirm')).toContainText(/From\s+Travels/);
});

test('the back button leaves a shop that gives no answer', async ({ page, phone, services }) => {
  await openHome(page, phone);
  await createWallet(page);
  const link = (await createInvoice(services)).paymentCodes['BTC'].BIP73!;
  // A handler that neither fulfils, continues nor aborts a route leaves its request pending, which
  // keeps the app in its fetching state for as long as the test needs.
  await page.route(/\/i\//, () => undefined); // Never answered.
  await phone.openUrl(link);
  const busy = page.getByText('Fetching payment information');
  await expect(busy).toBeVisible();
  await phone.pressBack();
  await expect(busy).toHaveCount(0);

  // With the route gone, the same link reaches the service. Opening it again shows that the
  // abandoned attempt doesn't block a new one.
  await page.unroute(/\/i\//);
  await phone.openUrl(link);
  await expect(page.locator('page-confirm')).toContainText('Tea');
});

test('a shop is paid by its link', async ({ page, phone, services }) => {
  await openHome(page, phone);
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  await fund(page, services, walletId, '25000000');
  const invoice = await createInvoice(services, { price: 0.01, currency: 'BTC' });
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details')).toContainText('0.25 BTC');
  await phone.openUrl(invoice.paymentCodes['BTC'].BIP73!);
  await expect(page.locator('page-confirm')).toContainText('Tea');
  await picture(page, 'pay-request');
  const pay = page.getByRole('button', { name: 'Slide to pay' });
  // Pressing a key focuses the button first. If the title took the focus in between, Enter would
  // miss the button, so the test waits until the page has settled.
  await expect(pay).toBeEnabled();
  // Once the page has come in, its title gets the focus.
  await expect(page.getByRole('heading', { name: 'Confirm' })).toBeFocused();
  await pay.press('Enter');
  await page.getByRole('button', { name: 'Confirm' }).click();
  await expect(page.getByText('Payment Sent')).toBeVisible();
  // The service itself is asked for the status, so the check doesn't rest on what the app claims
  // on its last page.
  const response = await fetch(`${services['payments']}/invoices/${invoice.id}`);
  expect(await response.json()).toMatchObject({ data: { status: 'paid' } });
});

test('an invoice is paid from the wallet that its payer chooses', async ({
  page,
  phone,
  services,
}) => {
  await openHome(page, phone);
  const invoice = await createInvoice(services, { price: 50 });
  for (const name of ['Savings', 'Travels']) await openFunded(page, services, name);
  await phone.openUrl(linkTo(invoice));
  const confirm = page.locator('confirm-invoice-page');
  // The price is 50 USD, and the pattern accepts 50.00 to 59.99, which leaves room for costs on
  // top. Savings, the wallet made first, is the one already chosen.
  await expect(confirm).toContainText(/0\.000\d+ BTC.*5\d\.\d\d USD.*Savings/s);
  await picture(page, 'invoice-phone');
  await confirm.getByText('Savings').click();
  await page.locator('wallet-selector').getByText('Travels').click();
  await expect(confirm).toContainText('Travels');
  await slideToAccept(page);
  await expect(page.getByText('Payment Sent')).toBeVisible();
  // Without exact, the name would match any button whose name contains "ok", in whatever case.
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await expect(page.locator('page-wallet-details')).toContainText('Travels');
  const response = await fetch(`${services['payments']}/invoices/${invoice.id}`);
  expect(await response.json()).toMatchObject({ data: { status: 'paid' } });

  // Nobody should have to try it to learn that it is too late.
  await phone.openUrl(linkTo(await createInvoice(services, { price: 50, lifetime: -1 })));
  await expect(confirm.getByRole('alert')).toHaveText('This invoice payment request has expired.');
});

test('a link takes the place of a payment that waits for its password', async ({
  page,
  phone,
  services,
}) => {
  await openHome(page, phone);
  const walletId = await openFunded(page, services);
  const app = await appOf(page);
  // The function runs inside the page and can't see the test's variables, so the wallet id is
  // handed over as an argument. From here on the key can't sign without its password.
  await app.evaluate(({ keys, profile }, walletId) => {
    const { keyId } = profile.getWallet(walletId)!;
    return keys['lock'](keys.getKey(keyId)!, 'secret');
  }, walletId);
  // The first payment is 1000000 satoshis, or 0.01 BTC, and the link below asks for 0.02, so the
  // two can be told apart by amount.
  await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress: BTC, amount: '1000000' });
  await slideToAccept(page);
  const password = page.getByRole('alertdialog').getByRole('textbox');
  await expect(password).toBeVisible();

  await phone.openUrl(`bitcoin:${BTC}?amount=0.02`);
  await expect(password).toHaveCount(0);
  // The confirm page of the first payment may still be in the document beneath, hence the
  // restriction to the visible one.
  await expect(page.locator('page-confirm:visible')).toContainText('0.02 BTC');
  await slideToAccept(page);
  await password.fill('secret');
  await password.press('Enter');
  await expect(page.getByText('Payment Sent')).toBeVisible();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  const payments = page.locator('page-wallet-details history-row');
  // An array demands exactly these rows in this order: the payment of 0.02 BTC above the 0.25 BTC
  // received. A row of 0.01 BTC would mean that the replaced payment had been sent after all.
  await expect(payments).toHaveText([/0\.02 BTC/, /0\.25 BTC/]);
});

test('a link stays open over a page that asked for the password of a key', async ({
  page,
  phone,
  services,
}) => {
  await openHome(page, phone);
  const walletId = await openFunded(page, services);
  const app = await appOf(page);
  const keyId = await app.evaluate(async ({ keys, profile }, walletId) => {
    const { keyId } = profile.getWallet(walletId)!;
    await keys['lock'](keys.getKey(keyId)!, 'secret');
    return keyId;
  }, walletId);
  // The page asks for the password as it opens. When a link closes that prompt, the page gets no
  // password and may want to leave the stack, which must not take the newly opened page with it.
  await pushPage(page, 'WalletGroupExtendedPrivateKeyPage', { keyId });
  const password = page.getByRole('alertdialog').getByRole('textbox');
  await expect(password).toBeVisible();

  await phone.openUrl(`bitcoin:${BTC}?amount=0.02`);
  await expect(password).toHaveCount(0);
  await untilPagesStay(page);
  await expect(page.locator('page-confirm:visible')).toContainText('0.02 BTC');
  // Checked once more after the wait, because the page beneath could have asked again in the
  // meantime.
  await expect(password).toHaveCount(0);
});

test('a link stays open over a payment that could not be made', async ({
  errors,
  page,
  phone,
  services,
}) => {
  await openHome(page, phone);
  await openFunded(page, services);
  // 30000000 satoshis are 0.3 BTC, more than the 0.25 BTC that the wallet holds, so the payment
  // fails while it is being prepared.
  await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress: BTC, amount: '30000000' });
  const sheet = page.locator('info-sheet');
  await expect(sheet).toContainText('Insufficient funds');
  // The last entry is the one that counts here. Others may have been logged before it, and splice
  // removes them as well.
  expect(errors.splice(0).at(-1)).toContain('more funds than you have');

  await phone.openUrl(`bitcoin:${BTC}?amount=0.02`);
  await expect(sheet).toHaveCount(0);
  await untilPagesStay(page);
  await expect(page.locator('page-confirm:visible')).toContainText('0.02 BTC');
});

// The same course is run from two main tabs, since pages are pushed onto the tab that is selected
// at the time.
for (const tab of ['Wallet', 'Shop'])
  test(`a link stays open over a payment on the tab ${tab} that costs too much`, async ({
    errors,
    page,
    phone,
    services,
  }) => {
    await openHome(page, phone);
    await openFunded(page, services);
    await page.keyboard.press('Escape');
    await page.getByRole('tab', { name: tab }).click();
    const payment = { coin: 'btc', toAddress: BTC } as const;
    // An amount page lies beneath the confirm page, so closing the sheet has somewhere to go back
    // to. The link's page must survive that step.
    await pushPage(page, 'AmountPage', payment);
    await pushPage(page, 'ConfirmPage', { ...payment, amount: '30000000', useSendMax: false });
    const sheet = page.getByRole('dialog', { name: 'Not enough funds' });
    await expect(sheet).toBeVisible();
    // What the failed payment logged doesn't matter to this test and is dropped without a look.
    errors.length = 0;

    await phone.openUrl(`bitcoin:${BTC}?amount=0.02`);
    await expect(sheet).toHaveCount(0);
    await untilPagesStay(page);
    await expect(page.locator('page-confirm:visible')).toContainText('0.02 BTC');
  });

test('a payment that a link has opened is made after the one that was being sent', async ({
  page,
  phone,
  services,
}) => {
  await openHome(page, phone);
  const { keyId, walletId } = await createWallet(page);
  await skipBackup(page, keyId);
  // The payments add up to 0.07 BTC. Either one alone covers the 0.01 or the 0.02 BTC sent below,
  // so the second payment need not wait for the change of the first.
  for (const amount of ['3000000', '4000000']) await fund(page, services, walletId, amount);
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText('0.07 BTC');
  // The answer to the broadcast is held back until the returned function is called. That keeps the
  // first payment in the middle of being sent while the link opens.
  const letAnswerCome = await holdAnswer(page, /broadcastTxProposal/);
  await pushPage(page, 'ConfirmPage', { coin: 'btc', toAddress: BTC, amount: '1000000' });
  // The wait has to be set up before the slide, or a quick request could pass unseen. It is
  // awaited further down, once the payment has been confirmed.
  const isSending = page.waitForRequest(/broadcastTxProposal/);
  await slideToAccept(page);
  await page.getByRole('button', { name: 'Confirm' }).click();
  await isSending;
  await phone.openUrl(`bitcoin:${BTC}?amount=0.02`);
  await untilPagesStay(page);
  await letAnswerCome();
  const finish = page.locator('page-finish');
  // The result of the first payment appears over the confirm page of the second. It names its 0.01
  // BTC, so nobody takes it for the payment still open.
  await expect(finish).toContainText(/Payment Sent\s*0\.01 BTC/);
  await finish.getByRole('button').click();
  await expect(finish).toHaveCount(0);

  // Nobody comes back to the one that is paid.
  await expect(page.locator('page-confirm')).toHaveCount(1);
  await expect(page.locator('page-confirm')).toContainText('0.02 BTC');
  await slideToAccept(page);
  await page.getByRole('button', { name: 'Confirm' }).click();
  // The anchors leave no room for an amount: the payment just confirmed ends with the title and
  // the button alone.
  await expect(finish).toHaveText(/^Payment Sent\s*OK$/);
});
