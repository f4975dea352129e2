/*
 * Opens real info sheets through `ActionSheetProvider` and checks what the user sees and what the
 * opener is told. `CASES` holds the expected icon, title, text and buttons of the messages, and
 * one parametrised test walks through it. The tests after it cover what a table can't: repeated
 * closing, links that leave the app, and markup or markdown that comes in by the params. They all
 * go through `openSheet`, which presents a sheet, records its answers and returns helpers for
 * reading the DOM, so they depend on the empty page that `beforeEach` prepares.
 */
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import type { InfoSheetType } from './info-sheets';

/**
 * Serves as param and as expected text alike, so a sheet that shortened or altered an address
 * would fail.
 */
const ADDRESS = 'bc1qxy2kgdygjrsqtzq2n0yrf2493p83kkfjhx0wlh';
/**
 * Has no redeem instructions, so the claim code case gets the default sentence with the website in
 * it. The markdown test passes instructions instead.
 */
const CARD = { website: 'example.com' };
/**
 * The whole text of 'request-feature' and the end of that of 'report-issue', whose entry holds it
 * within one longer paragraph.
 */
const SUPPORT =
  'If you need immediate help with a problem you are having, then get help by contacting our support team.';

/**
 * One opening of a sheet and what it has to show. A type may come more than once:
 * 'copied-invoice-url' is listed without and with an error, which changes both icon and title.
 */
interface Case {
  type: InfoSheetType;
  /**
   * Left out for messages that are opened without params. As a plain `object` it isn't checked
   * against `InfoSheetParams`, so a misspelt name shows up as a failed text, not as a compile
   * error.
   */
  params?: object;
  /**
   * The image's file name without its ending, not the alert type: 'love' is expected as
   * 'icon-heart'. 'info' and 'notice' share one image, so this field can't tell them apart.
   */
  icon: string;
  /**
   * As shown, after the params are filled in: 'Copied {coin} address' with the coin 'nvx' is
   * expected as 'Copied NVX address', in capitals.
   */
  title: string;
  /**
   * Without tags where the message takes markup: 'From <b>Ann</b>' is expected as 'From Ann'.
   * 'default-error' isn't markup, so its tags and even its `{coin}` are expected literally.
   */
  text: string;
  /**
   * In order, as the position decides the answer. A single label means that the second button
   * stays blank.
   */
  buttons: string[];
}

// prettier-ignore
const CASES: Case[] = [
  { type: 'address-copied', params: { coin: 'nvx', address: ADDRESS }, icon: 'green-check-circled', title: 'Copied NVX address', text: ADDRESS, buttons: ['OK'] },
  { type: 'custom-amount', params: { qrAddress: `bitcoin:${ADDRESS}?amount=1` }, icon: 'green-check-circled', title: 'Copied', text: `bitcoin:${ADDRESS}?amount=1`, buttons: ['OK'] },
  { type: 'velkers', params: { secret: 'Nd2qqJ1s2qj' }, icon: 'green-check-circled', title: 'Copied', text: 'Nd2qqJ1s2qj', buttons: ['OK'] },
  { type: 'receiving-bitcoin', params: { coinName: 'Norvane' }, icon: 'icon-info-blue', title: 'Receiving Norvane address', text: 'Your wallet address is similar to a bank account number. You can add funds to your wallet by withdrawing funds you may have stored on an exchange to your wallet address. Or other Norvane users can send you money by scanning your QR code.', buttons: ['GOT IT'] },
  { type: 'backup-needed-with-activity', icon: 'icon-info-blue', title: 'Needs Backup', text: "Congratulations! It looks like you've recently received money. It's highly advised that you verify your recovery phrase so that your funds can be recovered in case your phone was lost or stolen.", buttons: ['Continue', 'Not right now'] },
  { type: 'import-no-wallet-warning', icon: 'icon-warning-circled', title: "We couldn't find your wallet!", text: 'There are no records of your wallet on our servers. If you are importing a BIP44 compatible wallet from a 3rd party you can continue to recreate it. If you wallet is not BIP44 compatible, you will not be able to access its funds.', buttons: ['Go Back', 'Continue Anyway'] },
  { type: 'default-error', params: { title: 'Error', msg: 'Expected <b>bold</b> {coin}' }, icon: 'icon-danger', title: 'Error', text: 'Expected <b>bold</b> {coin}', buttons: ['GOT IT'] },
  { type: 'backup-later-warning', icon: 'icon-warning-circled', title: 'Do this later?', text: 'Receiving funds will be temporary disabled until you can verify your recovery phrase has been stored away securely. You can always complete this later from your wallet settings.', buttons: ['Ok', 'Continue Backup'] },
  { type: 'backup-ready', params: { walletType: 'Bitcoin' }, icon: 'green-check-circled', title: 'Your Bitcoin wallet is backed up!', text: 'Be sure to store your recovery phrase in a secure place. If this app is deleted, your money cannot be recovered without it.', buttons: ['GOT IT'] },
  { type: 'backup-safeguard-warning', icon: 'icon-info-blue', title: 'Safeguard your recovery phrase', text: 'Your recovery phrase is composed of 12 randomly selected words. Please carefully write down each word in the order they appear.', buttons: ['GOT IT'] },
  { type: 'sensitive-info', icon: 'icon-warning-circled', title: 'Sensitive Data', text: 'The information you are about to share/export may contain sensitive data such us wallet IDs, addresses, balances, etc. Please be sure you trust the person or entity with whom you are sharing this information.', buttons: ['I understand', 'Go Back'] },
  { type: 'copy-to-clipboard', icon: 'green-check-circled', title: 'Copied to Clipboard', text: '', buttons: ['GOT IT'] },
  { type: 'backup-failed', icon: 'icon-danger', title: 'Incorrect backup phrase', text: "It's important that you write your recovery phrase down correctly. If something happens to your wallet, you'll need it to recover your money. Please review and try again.", buttons: ['START OVER'] },
  { type: 'payment-request', params: { amount: '1.50 BTC', name: 'Savings' }, icon: 'icon-info-blue', title: 'Payment Request info', text: 'Share this QR code to receive 1.50 BTC in your wallet Savings.', buttons: ['GOT IT'] },
  { type: 'in-app-notification', params: { title: 'Payment received', body: 'From <b>Ann</b>' }, icon: 'green-check-circled', title: 'Payment received', text: 'From Ann', buttons: ['OK'] },

  { type: 'miner-fee-notice', params: { coinName: 'Bitcoin', fee: 0.0001, coin: 'BTC', msg: '' }, icon: 'icon-warning-circled', title: 'Miner Fee Notice', text: 'Because you are sending the maximum amount contained in this wallet, the Bitcoin miner fee (0.0001 BTC) will be deducted from the total.', buttons: ['GOT IT'] },
  { type: 'miner-fee', icon: 'icon-danger', title: 'Network Fee Warning', text: 'This transaction requires a high network fee because either the sending amount is too small or the network is experiencing congestion. Fernwick does not receive and does not control miner fees.', buttons: ['GOT IT'] },
  { type: 'insufficient-funds', icon: 'icon-danger', title: 'Not enough funds', text: 'You are trying to send more funds than you have available. Make sure you do not have funds locked by pending transaction proposals. You can also try with a lower amount or send max.', buttons: ['Change Amount', 'Send Max'] },
  { type: 'legacy-address-info', params: { appName: 'Fernwick' }, icon: 'icon-info-blue', title: 'Fernwick BCH wallets use the CashAddr format by default', text: 'If you need to send to "old" addresses (like the one you just pasted), and you are SURE those are BCH addresses, you can "translate" them using the BCH Translator tool and paste the corresponding address in CashAddr format for that "old" address.', buttons: ['Translate address', 'GOT IT'] },
  { type: 'clipboard-address-info', params: { appName: ADDRESS }, icon: 'clipboard', title: 'Wallet Address was found in your clipboard', text: `Do you want to use address: ${ADDRESS} for sending?`, buttons: ['Use this address', 'Cancel'] },
  { type: 'convert-to-fiat-notice', icon: 'icon-info-blue', title: 'Preferred Currency Type', text: 'What currency do you prefer to use when sending a payment ?', buttons: ['Crypto', 'Fiat'] },

  { type: 'copied-gift-card-claim-code', params: { claimCode: 'AB-12', cardConfig: CARD }, icon: 'green-check-circled', title: 'Copied: AB-12', text: 'Paste this code on example.com. This gift card cannot be recovered if your claim code is lost.', buttons: ['GOT IT'] },
  { type: 'copied-invoice-url', params: { invoiceUrl: 'https://example.com/i/1', error: null, cardConfig: { redeemInstructions: 'Open it.' } }, icon: 'green-check-circled', title: 'Copied: https://example.com/i/1', text: 'Open it.', buttons: ['GOT IT', 'OPEN IN BROWSER'] },
  { type: 'copied-invoice-url', params: { invoiceUrl: 'https://example.com/i/1', error: 'No Wallets Available', cardConfig: { redeemInstructions: 'Open it.' } }, icon: 'icon-danger', title: 'Error: No Wallets Available', text: 'Open it.', buttons: ['GOT IT', 'OPEN IN BROWSER'] },
  { type: 'archive-all-gift-cards', params: { brand: 'Acme' }, icon: 'icon-warning-circled', title: 'Archive All Acme Gift Cards?', text: 'Have you redeemed all of your Acme Gift Cards? Archived gift cards will still be accessible in settings.', buttons: ['YES'] },
  { type: 'archive-gift-card', icon: 'icon-warning-circled', title: 'Archive this Card?', text: 'Have you redeemed the entire balance of this gift card?', buttons: ['YES'] },
  { type: 'hide-gift-card-discount-item', icon: 'icon-warning-circled', title: 'Hide discount?', text: 'Would you like to hide this gift card discount?', buttons: ['YES'] },
  { type: 'gift-card-archived', icon: 'green-check-circled', title: 'Card Archived', text: 'You can continue to view your archived cards here if you need to access them.', buttons: ['OK'] },
  { type: 'activation-fee-included', params: { displayName: 'Acme', fee: 3.95, currency: 'USD' }, icon: 'icon-info-blue', title: 'Activation Fee', text: 'Acme gift cards contain an additional activation fee of 3.95 USD.', buttons: ['OK'] },
  { type: 'gift-cards-unavailable', icon: 'icon-danger', title: 'Temporarily Unavailable', text: 'Gift card purchases are temporarily unavailable. Please try again later.', buttons: ['OK'] },
  { type: 'below-minimum-gift-card-amount', params: { minAmount: 5, currency: 'USD' }, icon: 'icon-danger', title: 'Below Minimum Amount', text: 'The purchase amount must be at least 5 USD. Please modify your amount.', buttons: ['GOT IT'] },
  { type: 'above-maximum-gift-card-amount', params: { maxAmount: 2000, currency: 'USD' }, icon: 'icon-danger', title: 'Purchase Limit Reached', text: 'The purchase amount is limited to 2000 USD per day. Please modify your amount.', buttons: ['GOT IT'] },
  { type: 'appreciate-review', params: { storeName: 'Play Store' }, icon: 'icon-heart', title: 'We appreciate your review', text: '5-star ratings help us get Fernwick Wallet into more hands, and more users means more resources can be committed to the app!', buttons: ['Rate on the Play Store'] },
  { type: 'print-required', params: { displayName: 'Acme' }, icon: 'icon-info-blue', title: 'Printed Gift Card Required', text: 'Acme requires you to present a printed gift card at redemption. You will be able to print this gift card upon completing your purchase.', buttons: ['GOT IT'] },
  { type: 'request-feature', icon: 'icon-info-blue', title: 'Request a new feature', text: SUPPORT, buttons: ['Get help', 'Request feature'] },
  { type: 'report-issue', icon: 'icon-info-blue', title: 'Report an issue', text: `Found something broken? Please report it as a bug. ${SUPPORT}`, buttons: ['Get help', 'Report issue'] },
];

// Ionic puts its overlays into `ion-app`. A new one for each test also drops sheets that an
// earlier test left open, which `openSheet` would otherwise find first, as it takes the first
// `info-sheet` of the document.
beforeEach(() => document.body.replaceChildren(document.createElement('ion-app')));

/**
 * Resolves once the sheet is presented and rendered, so callers can read texts and click at once.
 */
async function openSheet(type: InfoSheetType, params?: object) {
  // The cast lets tests pass any type with any params, which the compiler checks for each type.
  const create = TestBed.inject(ActionSheetProvider).createInfoSheet.bind(
    TestBed.inject(ActionSheetProvider),
  ) as (type: InfoSheetType, params?: object) => ReturnType<ActionSheetProvider['createInfoSheet']>;
  const sheet = create(type, params);
  // A list rather than the last value, so that a second answer can't go unnoticed. It keeps
  // undefined too, which stands for a sheet closed without an answer.
  const answers: (boolean | undefined)[] = [];
  // Registered before the sheet is presented, so no answer can come too early to be recorded.
  sheet.onDidDismiss((answer) => answers.push(answer));
  await sheet.present();
  // Presenting alone doesn't promise that Angular has filled in the texts; this waits until no
  // rendering is pending.
  await TestBed.inject(ApplicationRef).whenStable();
  const element = document.querySelector('info-sheet')!;
  // Joins all matches with a space, so the two paragraphs of 'miner-fee' read as one string. Runs
  // of white space shrink to one space and the ends are trimmed: the empty `{msg}` of
  // 'miner-fee-notice' leaves a space after 'total.' that mustn't count. No match gives an empty
  // string, not an error.
  const textOf = (selector: string) =>
    [...element.querySelectorAll(selector)]
      .map((part) => part.textContent.replace(/\s+/g, ' ').trim())
      .join(' ');
  // The template renders two buttons whatever the message, and the second is blank if it has no
  // label. Blank ones are dropped, so `buttons[1]` exists just for messages with two choices.
  const buttons = [...element.querySelectorAll('ion-button')].filter((button) =>
    button.textContent.trim(),
  );
  // `buttons` is a list taken once, so its elements can still be clicked after the sheet has
  // closed. `textOf` searches `element` anew at each call.
  return { sheet, answers, element, textOf, buttons };
}

// Named by the type alone, so both cases of 'copied-invoice-url' run under the same name.
it.each(CASES)('$type', async ({ type, params, icon, title, text, buttons }) => {
  const sheet = await openSheet(type, params);
  // The `src` property is resolved to a full URL, hence a match on its end part rather than
  // equality.
  expect(sheet.element.querySelector('img')!.src).toContain(`infosheet/${icon}.svg`);
  expect(sheet.textOf('h2')).toBe(title);
  // Reads the elements directly inside the marked part; a bare text node there wouldn't be found.
  expect(sheet.textOf('[sheet-text] > *')).toBe(text);
  expect(sheet.buttons.map((button) => button.textContent.trim())).toEqual(buttons);
  sheet.buttons[0].click();
  // Checked without waiting: the answer has to arrive during the click itself. The first button
  // emits true in `InfoSheetTemplate`.
  expect(sheet.answers).toEqual([true]);
});

it('answers once, however often it is closed', async () => {
  const { sheet, answers, buttons } = await openSheet('sensitive-info');
  // The second button goes first, so the expected false differs from the true that both later
  // attempts would give.
  buttons[1].click();
  buttons[0].click();
  // A third way to close, by the opener's own call, after two clicks. It must neither add an
  // answer nor hang.
  await sheet.dismiss(true);
  expect(answers).toEqual([false]);
  // The answer may come before the element has left the page, so its removal is polled for.
  await expect.poll(() => document.querySelector('info-sheet')).toBeNull();
});

it('opens an invoice outside of the app, and answers nothing', async () => {
  // Returning null keeps the test from opening a real window.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // `find` takes the first of the two cases, the one whose error is null.
  const { params } = CASES.find(({ type }) => type === 'copied-invoice-url')!;
  const { answers, buttons } = await openSheet('copied-invoice-url', params);
  buttons[1].click();
  // One entry that is undefined, not an empty list: the sheet does close and tell its opener, but
  // with neither true nor false, although the second button was clicked.
  expect(answers).toEqual([undefined]);
  // The window may be opened after the answer. Until then there is no call to read, and the
  // optional chaining lets the poll go on instead of throwing.
  await expect.poll(() => open.mock.calls[0]?.[0]).toBe('https://example.com/i/1');
});

it.each([
  ['<script>alert(1)</script>Hello<br>you', 'Hello<br>you'],
  ['<img src="x" onerror="alert(1)">', '<img src="x">'],
  ['<a href="javascript:alert(1)">a</a>', '<a target="_blank">a</a>'],
  ['<a href="fernwick://scan">a</a>', '<a target="_blank">a</a>'],
  ['<a href="https://example.com/">a</a>', '<a href="https://example.com/" target="_blank">a</a>'],
  ['<p id="b" class="ion-page"><b class="band">a</b></p>', '<p><b>a</b></p>'],
])('shows the markup %s harmless', async (body, shown) => {
  // This message is used because its `body` is markup that comes from its opener.
  const { element } = await openSheet('in-app-notification', { title: '', body });
  // Compares the exact markup, so attributes that stay count as much as those that go. A link with
  // a `javascript:` or `fernwick:` address loses its `href` but still gets `target`, while an
  // https address is kept.
  expect(element.querySelector('outside-markup div')!.innerHTML).toBe(shown);
});

it('shows markdown, whose links open outside of the app', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // Given without a website, so the link can come from nowhere but the markdown.
  const redeemInstructions = 'Paste it on [our site](https://example.com/redeem).';
  const params = { claimCode: 'AB-12', cardConfig: { redeemInstructions } };
  const { element } = await openSheet('copied-gift-card-claim-code', params);
  // The markdown may be rendered after the sheet is stable, so the link is polled for; its text
  // proves that the brackets were turned into an element.
  await expect.poll(() => element.querySelector('a')?.textContent).toBe('our site');
  await new Promise((resolve) => setTimeout(resolve, 550));
  element.querySelector('a')!.click();
  // Exact arguments, since 'noopener' is what keeps the opened page from reaching the app through
  // `window.opener`. The call is expected during the click, unlike that of the invoice button.
  expect(open).toHaveBeenCalledWith('https://example.com/redeem', '_blank', 'noopener');
});
