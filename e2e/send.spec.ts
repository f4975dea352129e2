/*
 * Follows a recipient from the Send page to the amount or the confirmation, or to the message that
 * refuses it. openSend makes a wallet with money and opens the page; the recipient then comes by
 * typing, by the clipboard, by a shop's link or from the list of wallets and contacts. Each test
 * starts on the wallet tab, with the app already loaded. Where timing matters, an answer is held
 * back, the user moves on, and the answer is then released to show that it leads nowhere.
 */
import { type Page, expect } from '@playwright/test';
import type { TransferToPage } from '../src/pages/send/transfer-to/transfer-to.page';
import { createInvoice } from './app';
import { picture } from './picture';
import { holdAnswer, test } from './test';
import { appOf, createWallet, fund, openWallet, openWalletTab, skipBackup } from './wallets';

const ADDRESS = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';

test.beforeEach(async ({ page }) => {
  await openWalletTab(page);
});

/** Opens a new wallet that has money. */
async function openSend(
  page: Page,
  services: Record<string, string>,
  opts: Parameters<typeof createWallet>[1] = {},
): Promise<void> {
  const { keyId, walletId } = await createWallet(page, opts);
  await skipBackup(page, keyId);
  // 25000000 of the smallest unit is the 0.25 BTC that the amount page shows below.
  await fund(page, services, walletId, '25000000');
  await openWallet(page, walletId, 1);
  // Waits for the money to arrive: one digit from 1 to 9 is enough, so 0.00 keeps waiting and 0.25
  // passes. Without it the Send tab could open on an empty wallet, which offers "Add funds"
  // instead of the field.
  await expect(page.locator('page-wallet-details .total')).toHaveText(/[1-9]/);
  await page.getByRole('tab', { name: 'Send' }).click();
}

test('an address in the clipboard is offered, and asked an amount for', async ({
  page,
  context,
  services,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  // As a chat may hand it over
  const copied = `\u2068${ADDRESS.slice(0, 9)}\n${ADDRESS.slice(9)}\u2069`;
  // The copied text has direction marks around it and a line break after the ninth character. The
  // app has to drop all three to recognise the address.
  await page.evaluate((text) => navigator.clipboard.writeText(text), copied);
  await openSend(page, services);
  await page.getByRole('button', { name: 'Cancel' }).click();

  const field = page.getByPlaceholder('Enter Address');
  await expect(field).toHaveValue('');
  await page.getByRole('button', { name: 'Paste' }).click();
  await expect(page.locator('page-amount')).toContainText('0.25 BTC');
  await picture(page, 'amount-empty');
  await page.locator('page-amount ion-back-button').click();
  await expect(field).toHaveValue('');

  await page.getByRole('button', { name: 'Use this address' }).click();
  await expect(page.locator('page-amount')).toBeVisible();
});

test('what the wallet can not pay is refused, and the reason told', async ({ page, services }) => {
  const field = page.getByPlaceholder('Enter Address');
  const sheet = page.locator('info-sheet');

  await openSend(page, services, { coin: 'bch' });
  // The wallet holds Bitcoin Cash. The first three belong to other networks; the last two are
  // addresses in the older notation, refused even behind the right prefix.
  for (const [text, reason] of [
    ['0x32ed5be73f5c395621287f5cbe1da96caf3c5dec', 'does not match'],
    ['mipcBbFg9gMiCh81Kj8tqqdgoZub1ZJRfn', 'does not match'],
    ['bchtest:pr6m7j9njldwwzlg9v7v53unlr4jkmx6eyvwc0uz5t', 'does not match'],
    [ADDRESS, 'CashAddr format'],
    [`bitcoincash:${ADDRESS}`, 'CashAddr format'],
  ]) {
    await field.fill(text);
    await expect(sheet, text).toContainText(reason);
    await page.getByRole('button', { name: 'GOT IT' }).click();
    await expect(field).toHaveValue('');
    // The sheet has to be gone before the next round, or its old reason could satisfy the next
    // row.
    await expect(sheet).toHaveCount(0);
  }

  await field.fill('https://example.org');
  await expect(page.getByRole('alert')).toHaveText('Invalid address');
  await picture(page, 'send-refused');
  await page.getByRole('button', { name: 'Clear' }).click();
  await expect(field).toHaveValue('');

  await field.fill('qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a');
  await expect(page.locator('page-amount')).toBeVisible();
});

test('a link of Norvane is never paid in Bitcoin', async ({ errors, page, services }) => {
  await openSend(page, services);
  const field = page.getByPlaceholder('Enter Address');
  await field.fill(`norvane:${ADDRESS}`);
  const reason = 'You have no Norvane wallet to pay this with.';
  await expect(page.getByText(reason)).toBeVisible();
  // splice(0) empties the collected errors while it reads them, so the expected one is not left
  // behind for a later comparison.
  expect(errors.splice(0)).toEqual([`[error] ${reason}`]);
  await page.getByRole('button', { name: 'GOT IT' }).click();

  await openSend(page, services, { name: 'Shells', coin: 'nvx' });
  // The Bitcoin wallet is made last and is the one open. The link must still be paid from Shells,
  // which the confirmation names at the end.
  await openSend(page, services);
  await field.fill(`norvane:${ADDRESS}`);
  const amount = page.locator('page-amount');
  await expect(amount).toContainText('NVX');
  await expect(amount).not.toContainText('BTC');
  await amount.locator('pin-pad').getByRole('button', { name: '1', exact: true }).click();
  await page.keyboard.press('Enter');
  await expect(page.locator('page-confirm')).toContainText(/From\s+Shells/);
});

for (const coin of ['btc', 'nvx'] as const) {
  test(`the link of a shop is followed if it is for ${coin}, as the wallet`, async ({
    page,
    services,
  }) => {
    const { paymentCodes } = await createInvoice(services);
    await openSend(page, services, { coin });
    const field = page.getByPlaceholder('Enter Address');
    // The same invoice is asked for in a coin the wallet does not hold, then in its own; for btc
    // that link is found under BTC.
    await field.fill(paymentCodes['BCH'].BIP73!);
    await expect(page.locator('info-sheet')).toContainText('does not match');
    await picture(page, `send-mismatch-${coin}`);
    await page.getByRole('button', { name: 'GOT IT' }).click();
    await expect(field).toHaveValue('');
    await field.fill(paymentCodes[coin.toUpperCase()].BIP73!);
    await expect(page.locator('page-confirm')).toContainText('Payment Expires');
  });
}

test('wallets and contacts are found by name, and paid without an address', async ({
  page,
  services,
}) => {
  const { keyId } = await createWallet(page, { name: 'Holidays' });
  await skipBackup(page, keyId);
  await createWallet(page, { name: 'Other coin', coin: 'bch' });
  const app = await appOf(page);
  await app.evaluate(async ({ persistence }, address) => {
    const key = `bitcoin:${address}`;
    await persistence.setAddressBook('livenet', { [key]: { name: 'Ann', address: key } });
  }, ADDRESS);

  await openSend(page, services);
  const list = page.locator('page-send page-transfer-to ion-item');
  // An array asks for exactly these rows in this order: neither the Bitcoin Cash wallet nor the
  // paying wallet itself may appear.
  await expect(list).toHaveText(['Ann', 'Holidays']);
  await picture(page, 'send');
  await page.getByPlaceholder('Enter Address').fill('HOLI');
  await expect(list).toHaveText(['Holidays']);
  await picture(page, 'send-found');
  await expect(page.getByRole('button', { name: 'Clear' })).toHaveCount(0);
  await list.click();
  await expect(page.locator('page-amount')).toContainText('0.25 BTC');
});

test('the reason is told if the clipboard can not be read, or a shop does not answer', async ({
  page,
  services,
  errors,
}) => {
  const sheet = page.locator('info-sheet');
  await openSend(page, services);
  // No clipboard permission was granted in this test, so reading it fails.
  await page.getByRole('button', { name: 'Paste' }).click();
  await expect(sheet).toContainText('Could not read the clipboard');
  await page.getByRole('button', { name: 'GOT IT' }).click();
  await expect(sheet).toHaveCount(0);

  // The link carries no address, just a place to ask for the payment, where nothing is expected to
  // listen. Encoding keeps that whole URL one parameter.
  const link = 'bitcoin:?r=' + encodeURIComponent('http://127.0.0.1:1/i/1');
  await page.getByPlaceholder('Enter Address').fill(link);
  await expect(sheet).toContainText('The merchant gave no answer');
  await expect(page.getByText('Invalid address')).toHaveCount(0);
  // The failed request makes the browser log errors of its own; their number is left open, but
  // each must be a network error.
  expect(errors.splice(0).every((error) => error.includes('ERR_'))).toBe(true);
});

test('who has gone on is not led elsewhere by a late answer', async ({ page, services }) => {
  const { keyId } = await createWallet(page, { name: 'Holidays' });
  await skipBackup(page, keyId);
  await openSend(page, services);

  // Choosing a wallet asks for a new address of it. That answer is held while another recipient is
  // typed, so two ways to the amount page compete.
  const letAddressCome = await holdAnswer(page, /createAddress/);
  await page.locator('page-transfer-to').getByText('Holidays').click();
  await page.getByPlaceholder('Enter Address').fill(ADDRESS);
  await expect(page.locator('page-amount')).toBeVisible();
  await letAddressCome();
  // Reads a private field through the component, which a development build hands out. Once it is
  // false, the late answer has been dealt with; counting the pages before that would prove
  // nothing.
  const isOpening = () =>
    page
      .locator('page-transfer-to')
      .evaluate((element) => ng.getComponent<TransferToPage>(element)['isOpening']);
  await expect.poll(isOpening).toBe(false);
  await expect(page.locator('page-amount')).toHaveCount(1);

  await page.locator('page-amount ion-back-button').click();
  await expect(page.locator('page-amount')).toHaveCount(0);
  const { paymentCodes } = await createInvoice(services);
  const letRequestCome = await holdAnswer(page, /\/i\//);
  // The wait is set up before the link is entered; set up afterwards, it could miss the request.
  const isAsked = page.waitForRequest(/\/i\//);
  await page.getByPlaceholder('Enter Address').fill(paymentCodes['BTC'].BIP73!);
  await isAsked;
  await page.getByRole('tab', { name: 'Activity' }).click();
  // Who follows the link asks there again.
  const questions: string[] = [];
  // Listening starts after the first question has gone out, so a URL with /i/ in the list would be
  // a second one.
  page.on('request', (request) => questions.push(request.url()));
  await letRequestCome();
  await expect(page.getByPlaceholder('Enter Address')).toHaveValue('');
  expect(questions.filter((url) => url.includes('/i/'))).toEqual([]);
  await expect(page.locator('page-confirm')).toHaveCount(0);

  const app = await appOf(page);
  // The handle keeps an object with functions alive in the page, which a plain evaluate could not
  // return. readText is replaced by one that stays pending, and createInfoSheet by one that notes
  // each type before it opens the sheet as usual.
  const clipboard = await app.evaluateHandle(({ sheets }, text) => {
    let answer!: (text: string) => void;
    const answered = new Promise<string>((resolve) => (answer = resolve));
    let isAsked = false;
    navigator.clipboard.readText = () => {
      isAsked = true;
      return answered;
    };
    const offers: string[] = [];
    const createInfoSheet = sheets.createInfoSheet.bind(sheets);
    sheets.createInfoSheet = (type, ...params) => {
      offers.push(type);
      return createInfoSheet(type, ...params);
    };
    return {
      isAsked: () => isAsked,
      /** Gives what was offered as soon as the text was there. */
      answer: async () => {
        answer(text);
        // A timer runs after the pending promise callbacks, so the app has had its turn with the
        // text before the offers are read.
        await new Promise((resolve) => setTimeout(resolve));
        return offers;
      },
    };
  }, ADDRESS);
  await page.getByRole('tab', { name: 'Send' }).click();
  await expect.poll(() => clipboard.evaluate(({ isAsked }) => isAsked())).toBe(true);
  await page.locator('page-send').getByRole('button', { name: 'Close' }).click();
  await expect(page.locator('page-send')).toHaveCount(0);
  expect(await clipboard.evaluate(({ answer }) => answer())).toEqual([]);
});

test('one of several recipients is chosen, with the amount, in a modal', async ({ page }) => {
  const { keyId, walletId } = await createWallet(page, { name: 'Holidays' });
  await skipBackup(page, keyId);
  const { walletId: payer } = await createWallet(page);
  const app = await appOf(page);
  const added = await app.evaluateHandle(({ events, overlays, profile }, payer) => {
    overlays.openModal('TransferToModalPage', { wallet: profile.getWallet(payer)! });
    // The promise is wrapped in an object because evaluateHandle would wait for a bare one, and
    // nothing is chosen yet.
    return { recipient: new Promise((resolve) => events.subscribe('addRecipient', resolve)) };
  }, payer);
  await page.getByPlaceholder('Search Wallets or Contacts').fill('holi');
  const choice = page.locator('page-transfer-to-modal ion-item');
  await choice.waitFor();
  await picture(page, 'send-recipients');
  await choice.click();
  await page.locator('page-amount').getByRole('button', { name: 'Close' }).click();
  await choice.click();
  await page.locator('page-amount pin-pad').getByRole('button', { name: '5' }).click();
  await page.keyboard.press('Enter');

  const address = await app.evaluate(
    ({ profile }, walletId) =>
      new Promise((resolve) => {
        const wallet = profile.getWallet(walletId)!;
        wallet.getMainAddresses({ limit: 1 }, (_, found) => resolve(found?.[0].address));
      }),
    walletId,
  );
  expect(await added.evaluate(({ recipient }) => recipient)).toMatchObject({
    recipientType: 'wallet',
    name: 'Holidays',
    toAddress: address,
    coin: 'btc',
  });
  await expect(page.locator('ion-modal')).toHaveCount(0);
});

test('several are paid at once in every coin but eth, whose payments have one recipient', async ({
  page,
  services,
}) => {
  await openSend(page, services);
  const several = page.getByRole('button', { name: 'Multiple Recipients' });
  await expect(several).toBeVisible();
  await picture(page, 'send-alone');

  const { keyId, walletId } = await createWallet(page, { coin: 'eth' });
  await skipBackup(page, keyId);
  // Ether is counted in units of 10^-18, so this is the 1.00 ETH expected below.
  await fund(page, services, walletId, '1000000000000000000');
  await openWallet(page, walletId, 1);
  await expect(page.locator('page-wallet-details .total')).toHaveText('1.00 ETH');
  await page.getByRole('tab', { name: 'Send' }).click();
  // The field is awaited first, since the button would also be absent while the page is still
  // opening.
  await expect(page.getByPlaceholder('Enter Address')).toBeVisible();
  await expect(several).toHaveCount(0);
});

test('an empty wallet leads to where it is paid', async ({ page }) => {
  const { keyId, walletId } = await createWallet(page, { coin: 'nvx' });
  await skipBackup(page, keyId);
  await openWallet(page, walletId, 2);
  const addFunds = page.getByRole('button', { name: 'Add funds' });
  await addFunds.waitFor();
  await picture(page, 'send-nothing');
  await addFunds.click();
  await expect(page.getByText('Receiving Norvane address')).toBeVisible();
  await expect(page.locator('page-receive qr-code')).toBeVisible();
});
