/*
 * Drives the confirm page through whole purchases, with wallets funded for the test and services
 * that can be told to fail. Sheets, modals and page changes are replaced by spies that write into
 * `told`, so most tests compare that list and the stored cards with what they expect. A test funds
 * a wallet, lets `open` prepare the purchase, sets faults if it needs any, and then calls
 * `buyConfirm`. Faults have to be set after `open` when only the payment is to meet them, as
 * `open` already orders the card.
 */
import { firstValueFrom } from 'rxjs';
import type { CoinCode } from 'wallet-client';
import type { Wallet } from '../../../../models/wallet';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import { KeyProvider } from '../../../../providers/key/key.provider';
import { OnGoingProcessProvider } from '../../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../../providers/overlay/overlay.provider';
import { PersistenceProvider } from '../../../../providers/persistence/persistence.provider';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import { RateProvider } from '../../../../providers/rate/rate.provider';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { createPage } from '../../../../testing/create-page';
import { TestDevice, TestUser } from '../../../../testing/device';
import { type Funds, fundWallet } from '../../../../testing/funds';
import { LocalServices } from '../../../../testing/local-services';
import { ConfirmCardPurchasePage } from './confirm-card-purchase.page';

/** Cards of the real payment service, bought from wallets of the real wallet service. */

let services: LocalServices;
/**
 * Replaced before each test, while `services` is started once for all of them.
 */
let device: TestDevice;
/** What the user was told and asked, and where the page led. */
let told: string[];

/**
 * In the order of events: the closing comment is told first, and the page of the card opens after
 * it.
 */
const DELIVERED = ['Gift card generated and ready to use.', 'CardDetailsPage'];
const PENDING = ['Your purchase is pending.', 'CardDetailsPage'];

/** The payment is sent, but nobody tells. */
const SILENCE = [
  { path: '/broadcastTxProposal', status: 503, afterWork: true },
  ...['/getTx', '/removeTxProposal', '/inv'].map((path) => ({ path, status: 503 })),
];

// One start serves all tests, so what a test changes in the services has to be undone in
// `afterEach`.
beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start(new TestUser());
  // Needs the new device, since the spies are set on its providers.
  listen();
});
afterEach(async () => {
  // Called without faults, this ends those of the test before. They would otherwise hit the next
  // test, as the services keep running.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

/** Also after a restart. */
function listen(): void {
  // A fresh list, so nothing from before a restart can satisfy an expectation that comes after it.
  told = [];
  const sheets = device.get(ActionSheetProvider);
  // The selector closes at once and hands over no wallet. The tests choose one themselves through
  // `onWalletSelect`.
  vi.spyOn(sheets, 'createWalletSelector').mockImplementation(() => {
    told.push('wallets');
    return { present: vi.fn(), onDidDismiss: (done: () => void) => done() } as never;
  });
  // A sheet with a title is noted as "title: message", such as "Could not send transaction: Disk
  // full". One without a title leaves just its name. `Object` makes missing parameters an empty
  // object, so that reading them does not throw.
  vi.spyOn(sheets, 'createInfoSheet').mockImplementation((name, ...[params]) => {
    const { title, msg } = Object(params) as { title?: string; msg?: string };
    told.push(title ? `${title}: ${msg}` : name);
    return { present: vi.fn(), onDidDismiss: (done: () => void) => done() } as never;
  });
  // Notes the comment on the result of the purchase. `opened` is already resolved, so that whoever
  // waits for the modal goes on.
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockImplementation((_name, ...[params]) => {
    told.push((params as { finishComment: string }).finishComment);
    return { opened: Promise.resolve() } as never;
  });
}

const fund = (...funds: Funds) => fundWallet(device, services, ...funds);

/** Ends when the purchase can be approved, or why not was told. */
async function open(
  wallet: Wallet,
  [cardName, amount, currency]: [string, number, string] = ['Tavrello', 50, 'USD'],
): Promise<ConfirmCardPurchasePage> {
  // Stands in for the navigation. The page is told that it is on top, so it goes on to open the
  // card; `leave` and `push` are noted, `popToRoot` is not, which keeps `told` down to where the
  // user ends up.
  const stack = {
    isOnTop: () => Promise.resolve(true),
    leave: () => told.push('back'),
    popToRoot: () => Promise.resolve(),
    push: (name: string) => told.push(name),
  };
  const params = { cardName, amount, currency };
  const page = createPage(device, ConfirmCardPurchasePage, stack, params).instance;
  // The hooks are called by hand. Entering resets the chosen wallet, so it has to come before
  // `choose`.
  page.ngOnInit();
  page.ionViewWillEnter();
  await choose(page, wallet);
  return page;
}

async function choose(page: ConfirmCardPurchasePage, wallet: Wallet): Promise<void> {
  // Drops what came before, so that the wait below ends with something that this choice has
  // caused.
  told = [];
  // Clears the shown purchase at once, before anything is awaited. A second choice therefore does
  // not take the details of the first one for its own.
  page.onWalletSelect(wallet);
  await vi.waitFor(() => expect(page.details() ?? told[0]).toBeDefined(), 10_000);
}

async function stored(cardName = 'Tavrello'): Promise<string[]> {
  // Each card becomes one line such as "50 USD SUCCESS", so one comparison covers the number of
  // cards as well as their state.
  const cards = await device.get(GiftCardProvider).getPurchasedCards(cardName);
  return cards.map(({ amount, currency, status }) => `${amount} ${currency} ${status}`);
}

// The funds for eth are a string because 2000000000000000001 is above 9007199254740991, the
// largest integer up to which a number is exact; as a number it would lose its last digit. The
// amounts cover a fraction, a second currency and JPY.
it.each<[CoinCode, number | string, [string, number, string]]>([
  ['btc', 9_000_000, ['Quillmoor', 12.34, 'USD']],
  ['bch', 900_000_000, ['Zelquist', 20, 'EUR']],
  ['nvx', 90_000_000_000, ['Tavrello', 25, 'USD']],
  ['eth', '2000000000000000001', ['Umikoro Rail', 5000, 'JPY']],
])('buys a card from a wallet of %s, once', async (coin, funds, card) => {
  const wallet = await fund(coin, funds);
  const page = await open(wallet, card);
  // What is ordered must not follow the rates.
  await choose(page, wallet);
  // Two confirmations at once and a third one afterwards must together lead to one payment, one
  // message and one stored card.
  await Promise.all([page.buyConfirm(), page.buyConfirm()]);
  await page.buyConfirm();
  // With eth the card is still pending here and gets its code after a block is mined.
  // `firstValueFrom` rejects if the update ends without any card, so the test also fails when
  // nothing was updated.
  expect(told).toEqual(coin === 'eth' ? PENDING : DELIVERED);
  if (coin === 'eth') {
    await services.mine(coin);
    const giftCards = device.get(GiftCardProvider);
    await firstValueFrom(giftCards.updatePendingGiftCards(await giftCards.getActiveCards()));
  }
  expect(await stored(card[0])).toEqual([`${card[1]} ${card[2]} SUCCESS`]);
});

it('buys from a wallet that was imported without the key for memos', async () => {
  const wallet = await fund('btc', 9_000_000);
  // Removed before the page opens, because the message of the payment is made while the purchase
  // is being prepared.
  delete wallet.credentials.sharedEncryptingKey;
  const page = await open(wallet);
  await page.buyConfirm();
  expect(told).toEqual(DELIVERED);
});

it('calls no cost 0 while there are no rates', async () => {
  const wallet = await fund('btc', 9_000_000);
  // Without a rate the fee has to stay undefined, which the page can show as "...", whereas 0
  // would read as a free payment.
  vi.spyOn(device.get(RateProvider), 'toFiat').mockReturnValue(null);
  expect((await open(wallet)).details()!.networkFee).toBeUndefined();
});

it('leads over the list of the brand if there are more cards', async () => {
  const wallet = await fund('btc', 9_000_000);
  await (await open(wallet)).buyConfirm();
  // The first payment is mined and the status fetched anew, so that the second purchase starts
  // from the balance after the first.
  await services.mine('btc');
  await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  await (await open(wallet)).buyConfirm();
  // The list is opened before the card and so lies beneath it: going back from the card leads to
  // the list.
  expect(told).toEqual([DELIVERED[0], 'PurchasedCardsPage', DELIVERED[1]]);
});

it('delivers a card that was paid although the answer got lost', async () => {
  const page = await open(await fund('btc', 9_000_000));
  // Neither what the payment service says of the payment comes back, nor what it is asked next.
  await services.fail({ path: '/i/', status: 500, afterWork: true });
  await page.buyConfirm();
  expect(told).toEqual(DELIVERED);
});

it('buys no second card while it is unknown whether the first one is paid', async () => {
  const wallet = await fund('btc', 9_000_000);
  const page = await open(wallet);
  await services.fail(...SILENCE);
  await page.buyConfirm();
  expect(told).toEqual([expect.stringContaining('may have been sent')]);
  // The card was stored before the payment and has to stay while the outcome is unknown, because
  // its key is needed once the payment turns out to be made.
  expect(await stored()).toEqual(['50 USD UNREDEEMED']);
  await choose(page, wallet);
  expect(told).toEqual([expect.stringContaining('not settled yet')]);

  await services.fail();
  // No confirmation follows here: choosing a wallet is enough to find the earlier payment and to
  // deliver its card.
  await choose(page, wallet);
  // `choose` returns with the first message, while the page of the card is pushed a little later.
  // Hence the wait for the whole list.
  await vi.waitFor(() => expect(told).toEqual(DELIVERED));
  expect(await stored()).toEqual(['50 USD SUCCESS']);
});

it.each([500, 504])('keeps a card that may be paid yet after a %i', async (status) => {
  const wallet = await fund('btc', 9_000_000);
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(wallet.keyId);
  const page = await open(wallet);
  // Fails once, so the later tries meet a working service.
  await services.fail({ path: '/i/', status, times: 1 });
  await page.buyConfirm();
  // `splice(0)` hands over the messages and empties the list in one step.
  expect(told.splice(0)).toEqual([expect.stringContaining('may exist')]);
  // After a first try that may have paid, a missing or wrong password must not remove the card,
  // unlike in a purchase where nothing was sent.
  for (const password of ['', 'guess']) {
    device.user.password = password;
    await page.buyConfirm();
    expect(await stored()).toEqual(['50 USD UNREDEEMED']);
  }
  told = [];
  device.user.password = 'secret';
  await page.buyConfirm();
  expect(told).toEqual(DELIVERED);
});

it('buys no second card after the wallet was deleted that has paid', async () => {
  const wallet = await fund('btc', 9_000_000);
  const other = await fund('btc', 9_000_000);
  const page = await open(wallet);
  await services.fail(...SILENCE);
  await page.buyConfirm();
  await services.fail();
  // The earlier payment is looked up by brand and not by wallet, so it has to be found from the
  // other wallet too.
  await device.get(ProfileProvider).deleteWalletGroup(wallet.keyId, [wallet]);
  await choose(page, other);
  await vi.waitFor(() => expect(told).toEqual(DELIVERED));
  expect(await stored()).toEqual(['50 USD SUCCESS']);
});

it.each([
  ['', false],
  [', though it has come meanwhile', true],
])('delivers the card of another page, if that one was paid%s', async (_name, hasCome) => {
  const wallet = await fund('btc', 9_000_000);
  const first = await open(wallet);
  // Gives the wallet more to spend before the second page prepares its own payment beside that of
  // the first.
  await services.fund('btc', await device.get(WalletProvider).getAddress(wallet), 9_000_000);
  await services.mine('btc');
  const second = await open(wallet, ['Tavrello', 25, 'USD']);
  await services.fail(...SILENCE);
  await first.buyConfirm();
  await services.fail();
  const giftCards = device.get(GiftCardProvider);
  const cards = await giftCards.getActiveCards();
  // In this case the first card is complete before the second page is confirmed. The user has just
  // approved a payment, so the page has to show that card even though it is already delivered.
  if (hasCome) await firstValueFrom(giftCards.updatePendingGiftCards(cards));
  told = [];
  await second.buyConfirm();
  expect(told).toEqual(DELIVERED);
  // The 25 USD card of the second page must be neither paid nor left in the store.
  expect(await stored()).toEqual(['50 USD SUCCESS']);
});

it('tells of a card that was paid before the app was ended, and buys no second one', async () => {
  const { id } = await fund('btc', 9_000_000);
  const page = await open(device.get(ProfileProvider).getWallet(id)!);
  await services.fail({ path: '/gift-cards/redeem', delay: 60_000 });
  // Not awaited: the answer is held back for 60 seconds, so that the restart falls between the
  // payment and the delivery.
  void page.buyConfirm();
  await vi.waitFor(() => expect(device.busy).toContain('buyingGiftCard'), 10_000);
  await device.restart();
  listen();
  await services.fail();
  // The wallet is looked up by its id again, as the object from before the restart belongs to the
  // ended app.
  await open(device.get(ProfileProvider).getWallet(id)!);
  await vi.waitFor(() => expect(told).toEqual(DELIVERED));
  expect(await stored()).toEqual(['50 USD SUCCESS']);
});

it('pays no high price for a card that seems to be free', async () => {
  const wallet = await fund('btc', 9_000_000);
  const { id: invoiceId } = await services.readInvoice(await services.createInvoice(100));
  // A discount of 50 on a card of 50 passes the range check and brings the price down to 0 before
  // any activation fee, while the invoice behind it was created for 100. The payment has to be
  // held against the price, not just against the invoice.
  const body = { accessKey: 'a', invoiceId, totalDiscount: 50 };
  await services.fail({ path: '/gift-cards/pay', body });
  const page = await open(wallet);
  await page.buyConfirm();
  expect(told).toEqual([expect.stringContaining('far more is asked for than this costs')]);
});

it('keeps no card if the app ends while it asks for the password', async () => {
  const wallet = await fund('btc', 9_000_000);
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(wallet.keyId);
  const page = await open(wallet);
  // The prompt is never answered, which holds the purchase at the password. A card stored before
  // that point would survive the restart.
  const prompt = vi.spyOn(device.user, 'showPrompt').mockReturnValue(new Promise(() => undefined));
  void page.buyConfirm();
  await vi.waitFor(() => expect(prompt).toHaveBeenCalled(), 10_000);
  await device.restart();
  expect(await stored()).toEqual([]);
});

it.each([1, 2])('keeps a card that %i have paid, whatever becomes of its invoice', async (n) => {
  const wallets = device.get(WalletProvider);
  const wallet = await device.createWallet({ coin: 'btc', name: 'Ours', myName: 'Ann', m: n, n });
  const other = await TestDevice.start();
  const others = other.get(WalletProvider);
  const { secret } = (await wallets.fetchStatus(wallet, { force: true })).wallet;
  const joined = { secret: secret!, myName: 'Bob' };
  // With one signer nobody joins and `shared` is false. With two, the wallet is fetched again
  // below, to learn of the second signer before it is asked for an address.
  const shared = n > 1 && (await other.get(ProfileProvider).joinWallet(false, joined));
  await wallets.fetchStatus(wallet, { force: true });
  await services.fund('btc', await wallets.getAddress(wallet), 9_000_000);
  await services.mine('btc');
  await wallets.fetchStatus(wallet, { force: true });
  const page = await open(wallet);
  await services.fail({ path: '/gift-cards/redeem', status: 500 });
  await page.buyConfirm();
  if (shared) {
    // The payment from the page is still a proposal that lacks a signature. The second signer
    // completes it here.
    const { pendingTxps } = await others.fetchStatus(shared, { force: true });
    await others.publishAndSign(shared, pendingTxps[0]);
  }
  other.stop();
  // As for a payment that the network has not confirmed in time.
  await services.fail(
    { path: '/gift-cards/redeem', status: 500 },
    { path: '/invoices/', body: { data: { status: 'invalid' } } },
  );
  const giftCards = device.get(GiftCardProvider);
  await firstValueFrom(giftCards.updatePendingGiftCards(await giftCards.getActiveCards()));
  // An invoice reported as invalid must not remove the card, since the money may have left the
  // wallet.
  expect(await stored()).toEqual(['50 USD PENDING']);
});

it('keeps a card that was paid when the service fails, and gets its code later', async () => {
  const page = await open(await fund('btc', 9_000_000));
  await services.fail({ path: '/gift-cards/redeem', status: 500 });
  await page.buyConfirm();
  expect(told).toEqual(PENDING);
  expect(await stored()).toEqual(['50 USD PENDING']);

  await services.fail();
  // After the restart just the stored card is left to work with, so its code has to be obtainable
  // from that alone.
  await device.restart();
  const giftCards = device.get(GiftCardProvider);
  const update = giftCards.updatePendingGiftCards(await giftCards.getActiveCards());
  expect((await firstValueFrom(update)).claimCode).toMatch(/^\d{16}$/);
  expect(await stored()).toEqual(['50 USD SUCCESS']);
});

it('forgets a card whose payment failed', async () => {
  const page = await open(await fund('btc', 9_000_000));
  // A 400 counts as a final no, unlike the 500 and 504 above, so the card is removed and the
  // wallet has to be chosen again.
  await services.fail({ path: '/i/', status: 400, body: 'Too late' });
  await page.buyConfirm();
  expect(told).toEqual([expect.stringMatching(/^Could not send transaction: /)]);
  expect(page.wallet).toBeUndefined();
  expect(await stored()).toEqual([]);
});

it('is busy from the confirmation on, so that nobody leaves while money moves', async () => {
  const page = await open(await fund('btc', 9_000_000));
  const set = vi.spyOn(device.get(OnGoingProcessProvider), 'set');
  // Not awaited yet, so the next line sees what was set in the synchronous part of the call.
  // Awaiting it afterwards keeps the payment from running on beyond the test.
  const payment = page.buyConfirm();
  expect(set).toHaveBeenCalledWith('sendingTx');
  await payment;
});

it('pays nothing if the card can not be stored', async () => {
  const wallet = await fund('btc', 9_000_000);
  const page = await open(wallet);
  const persistence = device.get(PersistenceProvider);
  const write = vi.spyOn(persistence, 'setGiftCards').mockRejectedValue(new Error('Disk full'));
  await page.buyConfirm();
  write.mockRestore();
  expect(told).toEqual(['Could not send transaction: Disk full']);
  const { balance } = await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  // Nothing spent and nothing locked: no proposal was left behind that holds back funds.
  expect(balance).toMatchObject({ totalAmount: 9_000_000, lockedAmount: 0 });
});

it('can be confirmed again after a wrong password', async () => {
  const wallet = await fund('btc', 9_000_000);
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(wallet.keyId);
  const page = await open(wallet);
  for (const password of ['', 'guess']) {
    device.user.password = password;
    await page.buyConfirm();
    expect(await stored()).toEqual([]);
  }
  // Two tries, one message: just one of them is reported. The page keeps its wallet and its
  // payment, so the right password completes the same purchase.
  expect(told).toEqual(['Could not send transaction: Wrong password']);
  device.user.password = 'secret';
  await page.buyConfirm();
  expect(told.slice(1)).toEqual(DELIVERED);
});

// With a card of 50, discounts of -950 and 51 lie outside the range from 0 to 50. The 'back' after
// each text shows that the page closes once the reason is told.
it.each([
  [{ status: 400, body: { message: 'Sales are SUSPENDED' } }, 'Service not available: Tavrello '],
  [{ status: 400, body: { message: 'Sold out' } }, 'Error creating the invoice: Sold out'],
  [{ status: 500, body: '' }, 'Error creating the invoice: Unable to complete your purchase'],
  [{ body: { invoiceId: 'a' } }, 'Error: No access key defined'],
  [{ body: { accessKey: 'a', totalDiscount: -950 } }, 'Error: Unable to complete your purchase'],
  [{ body: { accessKey: 'a', totalDiscount: 51 } }, 'Error: Unable to complete your purchase'],
])('tells why no card can be bought: %j', async (fault, text) => {
  const wallet = await fund('btc', 9_000_000);
  await services.fail({ path: '/gift-cards/pay', ...fault });
  await open(wallet);
  expect(told).toEqual([expect.stringContaining(text), 'back']);
});
