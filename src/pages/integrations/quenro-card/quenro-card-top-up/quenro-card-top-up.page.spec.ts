/*
 * Runs the top-up page against locally started services and a test device, with the popups, the
 * wallet sheet and the modal replaced by stubs that write to `told`. A test funds a wallet, calls
 * `open`, passes the wallet to `choose`, approves with `topUpConfirm`, and then checks `told` or a
 * balance. `open` and `choose` both empty `told`, so an expectation sees only what came after
 * them. The services are started once for all tests, while the device is started and the card
 * linked again before each one.
 */
import type { Wallet } from '../../../../models/wallet';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../../providers/config/config.provider';
import { OverlayProvider } from '../../../../providers/overlay/overlay.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import type { CardHistory } from '../../../../providers/quenro-card/activity';
import { QuenroCardProvider } from '../../../../providers/quenro-card/quenro-card.provider';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { linkCard } from '../../../../testing/accounts';
import { createPage } from '../../../../testing/create-page';
import { TestDevice } from '../../../../testing/device';
import { type Funds, fundWallet } from '../../../../testing/funds';
import { LocalServices } from '../../../../testing/local-services';
import { signElsewhere } from '../../../../testing/sign-elsewhere';
import { QuenroCardTopUpPage } from './quenro-card-top-up.page';

/** A card of the real payment service, topped up from wallets of the real wallet service. */

let services: LocalServices;
let device: TestDevice;
let cardId: string;
/** What the user was told and asked, and where the page led. */
let told: string[];

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  told = [];
  const popup = device.get(PopupProvider);
  // The answer is yes each time, so `topUpConfirm` goes straight on to the payment.
  vi.spyOn(popup, 'showConfirm').mockImplementation((_title, message) => {
    told.push(message!);
    return Promise.resolve(true);
  });
  const sheets = device.get(ActionSheetProvider);
  vi.spyOn(sheets, 'createWalletSelector').mockImplementation(() => {
    told.push('wallets');
    // The sheet closes at once with nothing chosen. The choice comes from `choose`, which calls
    // `onWalletSelect` itself.
    return { present: vi.fn(), onDidDismiss: (done: () => void) => done() } as never;
  });
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockImplementation((_name, ...[params]) => {
    told.push((params as { finishComment: string }).finishComment);
    // The modal counts as closed at once, so the page moves on without a user.
    return { closed: Promise.resolve({}) } as never;
  });
  cardId = await linkCard(device, services);
  // Replaced only after `linkCard`, which therefore still runs with the alert of the device.
  vi.spyOn(popup, 'showAlert').mockImplementation((title, text) => {
    told.push(`${title}: ${text}`);
    return Promise.resolve();
  });
});
afterEach(async () => {
  // Without arguments this ends the failures that a test has set, so they do not reach the next
  // one.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

const fund = (...funds: Funds) => fundWallet(device, services, ...funds);

/**
 * Wallets must be funded before this call, because entering the page is what reads the list of
 * wallets. A null amount stands for sending all.
 */
function open(amount: number | null, currency = 'USD'): QuenroCardTopUpPage {
  told = [];
  const stack = {
    isOnTop: () => Promise.resolve(true),
    leave: () => told.push('back'),
    popToRoot: () => Promise.resolve(),
    push: (name: string) => told.push(name),
  };
  const params = { id: cardId, amount, currency, useSendMax: amount === null };
  const page = createPage(device, QuenroCardTopUpPage, stack, params).instance;
  page.ngOnInit();
  page.ionViewWillEnter();
  return page;
}

/** Ends when the payment can be approved, or why not was told. */
async function choose(page: QuenroCardTopUpPage, wallet: Wallet): Promise<void> {
  // The page shows the wallets only after it has loaded the card. `onWalletSelect` needs that
  // card, as it reads its currency for the rate.
  await vi.waitFor(() => expect(told).toContain('wallets'));
  told = [];
  page.onWalletSelect(wallet);
  // `details` has a value once the payment is prepared, and `told[0]` once a failure was told.
  // Whichever comes first ends the wait.
  await vi.waitFor(() => expect(page.details() ?? told[0]).toBeDefined(), 10_000);
}

/**
 * A failed request gives NaN, which matches no expected balance, so it can not pass for a real
 * one.
 */
function balance(): Promise<number> {
  return new Promise((resolve) =>
    device
      .get(QuenroCardProvider)
      .updateHistory(cardId, {}, (_error, history?: CardHistory) =>
        resolve(Number(history?.currentCardBalance)),
      ),
  );
}

// Funds are in the smallest unit of the coin: 9,000,000 is 0.09 BTC. Those of ETH are text,
// because 2000000000000000001 is beyond the whole numbers that a JavaScript number holds exactly.
it.each([
  ['btc', 9_000_000, 25, 'USD', '25.00 USD'],
  ['bch', 900_000_000, 0.1, 'BCH', '0.10 BCH'],
  ['nvx', 90_000_000_000, 25, 'USD', '25.00 USD'],
  ['eth', '2000000000000000001', 0.01, 'ETH', '0.01 ETH'],
] as const)('pays from a wallet of %s, once', async (coin, funds, amount, currency, text) => {
  const wallet = await fund(coin, funds);
  const page = open(amount, currency);
  await choose(page, wallet);
  const value = page.details()!.amount!;
  // Two approvals at the same time and one after the end must together give one question, one
  // finish text and one change of page. The exact list below would show a second payment.
  await Promise.all([page.topUpConfirm(), page.topUpConfirm()]);
  await page.topUpConfirm();
  expect(told).toEqual([`Load ${text}`, 'Funds were added to debit card', 'QuenroCardPage']);
  await services.mine(coin);
  // With 0 digits a difference below 0.5 is accepted. A top-up of 25 USD should give about 245.55.
  expect(await balance()).toBeCloseTo(220.55 + value, 0);
});

it.each([
  ['btc', 2_123_456, 'normal'],
  ['eth', '1234567890123456789', 'normal'],
  // The merchant asks for more.
  ['eth', '1234567890123456789', 'superEconomy'],
  ['nvx', 90_000_000_000, 'superEconomy'],
] as const)('pays all that a wallet of %s can send', async (coin, funds, feeLevel) => {
  device.get(ConfigProvider).set({ wallet: { settings: { feeLevel } } });
  const wallet = await fund(coin, funds);
  const page = open(null);
  await choose(page, wallet);
  await page.topUpConfirm();
  expect(told.at(-1)).toBe('QuenroCardPage');
  const { balance } = await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  // The invoice is in cents, and its fee is estimated.
  expect(balance.totalAmount / Number(funds)).toBeLessThan(0.01);
});

it('tells why a card can not be topped up, and what can be done then', async () => {
  open(25);
  await vi.waitFor(() => expect(told).toEqual(['Error: No wallets available', 'back']));
  const poor = await fund('btc', 700);
  const wallet = await fund('btc', 9_000_000);
  await choose(open(null), poor);
  // The amount could not be worked out, so the page offers the wallets again after the alert.
  await vi.waitFor(() => expect(told).toEqual(['Error: Insufficient funds for fee', 'wallets']));
  await choose(open(25), poor);
  // Here the invoice already exists when the transaction fails, so no wallet sheet follows the
  // alert.
  expect(told).toEqual(['Could not create transaction: Insufficient funds']);

  const page = open(25);
  await choose(page, wallet);
  await services.fail({ path: 'broadcast', status: 500 });
  await page.topUpConfirm();
  expect(told).toEqual(['Load 25.00 USD', expect.stringMatching(/^Could not send transaction: /)]);
  // A payment that was surely not made is dropped together with its wallet, and the balance stays
  // as it was.
  expect(page.wallet).toBeUndefined();
  expect(await balance()).toBe(220.55);
});

it('tells that nothing was paid now, if an earlier top-up had got through', async () => {
  const wallet = await fund('btc', 9_000_000);
  const page = open(25);
  await choose(page, wallet);
  // The broadcast takes effect although its answer is 503. The other calls fail as well, so the
  // page can not find out how the payment ended.
  await services.fail(
    { path: '/broadcastTxProposal', status: 503, afterWork: true },
    ...['/getTx', '/removeTxProposal', '/inv'].map((path) => ({ path, status: 503 })),
  );
  await page.topUpConfirm();
  await services.fail();
  await choose(open(50), wallet);
  await vi.waitFor(() => expect(told).toContain('QuenroCardPage'));
  // The second page asked for 50 USD, but the text gives an amount in the twenties: it speaks of
  // the earlier top-up, not of a new one.
  expect(told[0]).toMatch(/^0\.\d+ BTC \(2\d\.\d\d USD\): .* nothing was paid a second time/);
});

it('does not call a card topped up whose payment another program has replaced', async () => {
  const wallet = await fund('eth', '2000000000000000000');
  const page = open(25);
  await choose(page, wallet);
  await services.fail(
    { path: '/broadcastTxProposal', status: 503, afterWork: true },
    { path: '/getTx', status: 503 },
  );
  await page.topUpConfirm();
  await services.fail();
  const toAddress = await device.get(WalletProvider).getAddress(wallet);
  // Another transaction of the same wallet is mined while the end of the top-up is still unknown
  // to the page.
  await services.mine('eth', 'livenet', [signElsewhere(device, wallet, toAddress, 1n)]);

  // The page has kept its payment, so this approval takes up the same one and now learns that it
  // failed.
  await page.topUpConfirm();
  expect(told.at(-1)).toMatch(/^Could not send transaction: .* Please try again\.$/);
  const next = open(25);
  await choose(next, wallet);
  await next.topUpConfirm();
  await services.mine('eth');
  // Only the last top-up counts: 220.55 + 25 = 245.55. Had both arrived, it would be about 270.55.
  expect(await balance()).toBeCloseTo(245.55, 0);
});

it('tops up from a wallet whose only coin an earlier try holds', async () => {
  const wallet = await fund('btc', 9_000_000);
  const page = open(25);
  await choose(page, wallet);
  // Signing fails and so does the removal of the proposal, which therefore goes on holding the
  // only coin of the wallet.
  const paths = ['/pushSignatures', '/getTx', '/removeTxProposal'];
  await services.fail(...paths.map((path) => ({ path, status: 503 })));
  await page.topUpConfirm();
  await services.fail();
  await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  const next = open(25);
  await choose(next, wallet);
  await next.topUpConfirm();
  expect(told.at(-1)).toBe('QuenroCardPage');
});
