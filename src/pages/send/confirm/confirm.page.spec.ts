/*
 * Drives `ConfirmPage` from opening to approval and checks at the local services what was really
 * paid. A typical test funds a wallet, opens the page on it, waits with `ready` until it can be
 * approved, approves, and then compares `told` with what the payee holds. The services run for the
 * whole file and keep their chains, whereas device, user, stack and lists are new for each test.
 * Many tests first leave a payment in doubt with `payIntoSilence` or `sendIntoSilence`, and then
 * try the same one again to see that nothing is paid twice.
 */
import type { StaticProvider } from '@angular/core';
import type { Mock } from 'vitest';
import type { CoinCode, PayProDetails, Txp } from 'wallet-client';
import type { ParamsOf } from '../../../models/params';
import { MEMO_LIMIT, NAME_LIMIT } from '../../../models/text-limits';
import type { Wallet } from '../../../models/wallet';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { FeeProvider } from '../../../providers/fee/fee.provider';
import { NavigationProvider } from '../../../providers/navigation/navigation.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { Payments } from '../../../providers/payments/payments.provider';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { PayproProvider } from '../../../providers/paypro/paypro.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { Proposals } from '../../../providers/wallet/proposals';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { createPage } from '../../../testing/create-page';
import { TestDevice, TestUser } from '../../../testing/device';
import { type Funds, fundWallet, holdingsOf } from '../../../testing/funds';
import { LocalServices } from '../../../testing/local-services';
import { signElsewhere } from '../../../testing/sign-elsewhere';
import { WalletTabsPage } from '../../wallet-tabs/wallet-tabs.page';
import { ConfirmPage } from './confirm.page';

/** Payments as people make them, with all but the screen: at the real wallet service. */

class Payer extends TestUser {
  /**
   * The answer to each question without a title. A test changes it to refuse a payment.
   */
  agrees = true;
  readonly questions: string[] = [];

  /**
   * Questions with a title go to the base class. Those without one are kept in `questions`, so
   * that a test can check their words or that none was asked.
   */
  override showConfirm(title: string | null, message?: string): Promise<boolean> {
    if (title) return super.showConfirm(title);
    this.questions.push(message!);
    return Promise.resolve(this.agrees);
  }
}

/**
 * Shared by all the tests, so whatever one changes here, such as the gas price, it has to set back
 * itself.
 */
let services: LocalServices;
let device: TestDevice;
let user: Payer;
/** What sheets and the finish screen told. */
let told: unknown[];
/** The wallets that could be chosen from. */
let offered: Wallet[] | undefined;
/**
 * Stands for the page stack. Tests change `isOnTop` and `isAbove` to act as if a link had opened
 * another page.
 */
let stack: Record<'drop' | 'isAbove' | 'isOnTop' | 'leave' | 'popToRoot', Mock>;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  // Many tests bring about failures on purpose, which would fill the output.
  vi.spyOn(console, 'error').mockReturnValue();
  // `user` is assigned within the call, so the device asks the same object that the tests change.
  device = await TestDevice.start((user = new Payer()));
  // A page that an earlier test left busy tells its own list and stack.
  const heard: unknown[] = (told = []);
  // By default the page is on top and lies above no other page that it asks about.
  stack = {
    drop: vi.fn(),
    isAbove: vi.fn().mockResolvedValue(false),
    isOnTop: vi.fn().mockResolvedValue(true),
    leave: vi.fn(),
    popToRoot: vi.fn(),
  };
  offered = undefined;
  // Answers as soon as somebody listens, so no test has to close a sheet.
  const sheetOf = (answer?: unknown) =>
    ({ present: vi.fn(), onDidDismiss: (end: (answer: unknown) => void) => end(answer) }) as never;
  const sheets = device.get(ActionSheetProvider);
  // An error is noted by its text, any other sheet by its type. That is why `told` mixes sentences
  // with names like `miner-fee-notice`.
  vi.spyOn(sheets, 'createInfoSheet').mockImplementation((type, ...[params]) => {
    heard.push(type === 'default-error' ? (params as { msg: string }).msg : type);
    // "Send Max" where it is offered.
    return sheetOf(type === 'insufficient-funds' ? false : undefined);
  });
  // Notes the list and takes its first wallet. `offered` stays undefined as long as nobody was
  // asked to choose.
  vi.spyOn(sheets, 'createWalletSelector').mockImplementation(({ wallets }) => {
    offered = wallets;
    return sheetOf(wallets[0]);
  });
  // The finish screen is noted by its `finishText` if it has one, else by its name, so a plain
  // payment reads `FinishModalPage`. The result has no `closed`; a test that needs an answer from
  // a modal replaces the mock for one call.
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockImplementation((name, ...[params]) => {
    heard.push((params as { finishText?: string }).finishText ?? name);
    return { opened: Promise.resolve() } as never;
  });
  device.get(NavigationProvider).root = { setRoot: vi.fn() } as never;
});
afterEach(async () => {
  // Without arguments this lifts all faults, so that none reaches into the next test even if this
  // one broke off early.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

const fund = (...funds: Funds) => fundWallet(device, services, ...funds);
const holdings = (wallet: Wallet) => holdingsOf(device, services, wallet);

/**
 * Asks the service anew. Tests also call it just to bring `pendingTxps` and the balance of the
 * wallet object up to date.
 */
function statusOf(wallet: Wallet) {
  return device.get(WalletProvider).fetchStatus(wallet, { force: true });
}

function addressOf(wallet: Wallet): Promise<string> {
  return device.get(WalletProvider).getAddress(wallet);
}

/** Of a new wallet. */
async function newAddress(coin: CoinCode): Promise<string> {
  // The new wallet stays on the device, so it also belongs to the wallets a page can find there.
  return addressOf(await device.createWallet({ coin }));
}

/** The page as it is opened from within a wallet. */
function open(wallet: Wallet, params: Partial<ParamsOf<ConfirmPage>>): ConfirmPage {
  // The page finds its wallet through the tabs around it, of which it needs the id alone here.
  const parent = { provide: WalletTabsPage, useValue: { walletId: () => wallet.id } };
  return openAnywhere({ coin: wallet.coin, ...params }, parent);
}

/**
 * Without tabs around it the page has to find a wallet by itself. Nothing navigates here, so the
 * enter hook is called by hand.
 */
function openAnywhere(params: ParamsOf<ConfirmPage>, ...around: StaticProvider[]): ConfirmPage {
  const page = createPage(device, ConfirmPage, stack, params, ...around).instance;
  page.ionViewWillEnter();
  return page;
}

/**
 * Preparing a payment goes through the service, so this polls for up to ten seconds. It also
 * serves as the check that a payment can be approved at all.
 */
async function ready(page: ConfirmPage): Promise<void> {
  await vi.waitFor(() => expect(page.canApprove()).toBe(true), 10_000);
}

// The odd last digits would show any rounding. In btc 9000007 less 1234567 leaves 7765440, and
// from that just the fee may be missing. The eth amounts are strings because a number can't hold
// them exactly.
it.each([
  ['btc', '1234567', 9_000_007],
  ['bch', '1234567', 9_000_007],
  ['nvx', '1234567', 9_000_007],
  ['eth', '1234567890123456789', '2000000000000000001'],
] as const)('pays in %s what it shows', async (coin, amount, funds) => {
  const wallet = await fund(coin, funds);
  const toAddress = await newAddress(coin);
  const page = open(wallet, { toAddress, amount });
  await ready(page);
  // Read before the approval, so that the wallet is compared with the fee that was on the screen.
  const { fee } = page.dryRun()!;
  await page.approve();
  expect(told).toEqual(['FinishModalPage']);
  expect(await services.fundsOf(coin, toAddress)).toBe(BigInt(amount));
  expect(await holdings(wallet)).toBe(BigInt(funds) - BigInt(amount) - BigInt(fee));
});

// Two coins of 3000001 and 5000002 have to go out together: the amount and the fee make up
// 8000003, and nothing stays behind as change.
it.each([
  ['btc', ['3000001', '5000002']],
  ['bch', ['3000001', '5000002']],
  ['nvx', ['3000001', '5000002']],
  ['eth', ['1234567890123456789']],
] as const)('leaves nothing in %s when all is sent', async (coin, funds) => {
  const wallet = await fund(coin, ...funds);
  const toAddress = await newAddress(coin);
  const page = open(wallet, { toAddress, useSendMax: true });
  await ready(page);
  // The page works the amount out itself, so the test takes it from there.
  const { amount } = page.tx()!;
  await page.approve();
  expect(told).toEqual(['miner-fee-notice', 'FinishModalPage']);
  expect(await services.fundsOf(coin, toAddress)).toBe(BigInt(amount));
  expect(await holdings(wallet)).toBe(0n);
});

// Two coins of 4000000 are needed here. With a single one a second payment could fail for lack of
// funds, and the test would pass for the wrong reason.
it('pays once, however often it is approved', async () => {
  const wallet = await fund('btc', 4_000_000, 4_000_000);
  const toAddress = await newAddress('btc');
  const page = open(wallet, { toAddress, amount: 100_000 });
  await ready(page);
  // Two approvals at the same time stand for a double tap, and the one after them for a late tap.
  await Promise.all([page.approve(), page.approve()]);
  await page.approve();
  expect(await services.fundsOf('btc', toAddress)).toBe(100_000n);
});

// Each step towards a payment fails once, either before the service has done its work or after it,
// when just the answer is lost. The page can't tell these two apart.
it.each([
  ['createTxProposal', false],
  ['publishTxProposal', false],
  ['publishTxProposal', true],
  ['pushSignatures', false],
  ['pushSignatures', true],
  ['broadcastTxProposal', false],
  ['broadcastTxProposal', true],
])('pays once after %s has failed (after its work: %s)', async (path, afterWork) => {
  const wallet = await fund('btc', 4_000_000);
  const toAddress = await newAddress('btc');
  const page = open(wallet, { toAddress, amount: 100_000 });
  await ready(page);
  const fault = { status: 503, times: 1 };
  // `getTx` fails once as well, so the page can't find out by asking what became of the payment.
  await services.fail({ path, afterWork, ...fault }, { path: 'getTx', ...fault });
  await page.approve();
  await services.fail();
  // Before a proposal exists the failure is an ordinary one. After that the text has to leave open
  // whether there is a payment, and after the broadcast whether it was sent.
  const texts: Record<string, string> = {
    createTxProposal: 'The service has a problem at the moment. Please try again later.',
    broadcastTxProposal: 'The payment may have been sent.',
  };
  const text = texts[path] ?? 'There was no answer, and the payment may exist.';
  expect(told).toEqual([expect.stringContaining(text)]);
  // The slider has to come back, or nobody could try again.
  expect(page.hideSlideButton()).toBe(false);

  await page.approve();
  // In just this case the first try had reached the network, so the second finds it there instead
  // of paying.
  const isSent = path === 'broadcastTxProposal' && afterWork;
  expect(told.slice(1)).toEqual([isSent ? 'Already Paid' : 'FinishModalPage']);
  expect(await services.fundsOf('btc', toAddress)).toBe(100_000n);
  // Neither try may leave a proposal behind that could still be signed later.
  await statusOf(wallet);
  expect(wallet.pendingTxps).toEqual([]);
});

/** Approves a payment that is published, and then nobody answers. */
async function payIntoSilence(page: ConfirmPage): Promise<void> {
  await ready(page);
  // Emptied in place. A new array would cut `told` off from the mocks, which go on writing to the
  // old one.
  told.splice(0);
  // The signature doesn't arrive, nobody says how the proposal stands, and it can't be withdrawn
  // either. So it stays published at the service while the page knows nothing for sure.
  const paths = ['pushSignatures', 'getTx', 'removeTxProposal'];
  await services.fail(...paths.map((path) => ({ path, status: 503 })));
  await page.approve();
  // The faults have no `times`, so they last until they are lifted here.
  await services.fail();
  expect(told.splice(0)).toEqual([expect.stringContaining('the payment may exist')]);
}

/** Approves a payment that is sent, but no answer says so. */
async function sendIntoSilence(page: ConfirmPage): Promise<void> {
  await ready(page);
  told.splice(0);
  // The service does its work and then answers 503, so the payment is out although the page hears
  // of a failure.
  const lost = { status: 503, afterWork: true };
  await services.fail({ path: 'broadcastTxProposal', ...lost }, { path: 'getTx', status: 503 });
  await page.approve();
  await services.fail();
  expect(told.splice(0)).toEqual([expect.stringContaining('may have been sent')]);
}

// The service forgets its wallets here, so only the chain and what the device has kept can tell
// whether the first try was sent.
it.each([
  ['btc', true],
  ['btc', false],
  ['bch', true],
  ['eth', true],
] as const)(
  'pays once in %s though the service loses it (after sending: %s)',
  async (coin, isSent) => {
    // Funded twice with the same sum, so that a wrong second payment would find coins to spend.
    const [funds, amount] = coin === 'eth' ? [4e18, '1234567890123456789'] : [4e6, '100000'];
    const wallet = await fund(coin, funds, funds);
    const params = { toAddress: await newAddress(coin), amount };
    const page = open(wallet, params);
    await ready(page);
    const paths = ['getTx', 'removeTxProposal'];
    const silence = paths.map((path) => ({ path, status: 503 }));
    await services.fail(
      { path: 'broadcastTxProposal', status: 503, afterWork: isSent },
      ...silence,
    );
    await page.approve();
    await services.fail();
    // If the payment was sent, it gets into a block before the service forgets the wallets, and a
    // scan can find it again.
    await services.mine(coin);
    await services.loseWallets();

    // Nobody knows before the service has found the transactions.
    await services.fail({ path: 'startScan', status: 503 });
    await expect(device.get(WalletProvider).recreate(wallet)).rejects.toThrow('503');
    const payments = device.get(Payments);
    await payments.findUnknown(wallet);
    // As long as the scan can't start, an empty history proves nothing, so the payment has to stay
    // unknown.
    expect(payments.unknownOf(wallet)).toHaveLength(1);
    await services.fail();
    await payments.findUnknown(wallet);
    // The scan runs on at the service, and fetching the status shows when it is over.
    do await statusOf(wallet);
    while (wallet.scanning);
    await payments.findUnknown(wallet);
    // Now the question is settled in both cases, as sent or as never sent.
    expect(payments.unknownOf(wallet)).toEqual([]);

    const again = open(wallet, params);
    await ready(again);
    await again.approve();
    const end = isSent ? 'Already Paid' : 'FinishModalPage';
    expect(told).toEqual([expect.stringContaining('may have been sent'), end]);
    // Spying on a method that is already a spy returns the same mock, so its earlier calls can
    // still be read.
    const openModal = vi.spyOn(device.get(OverlayProvider), 'openModal');
    const { finishComment = '' } = openModal.mock.lastCall![1] as { finishComment?: string };
    // When the first try had been sent, the finish screen names the amount and says that it had
    // got through. A new payment needs no such comment.
    expect(finishComment).toMatch(isSent ? /^\d\.\d+ [A-Z]{3}\b.*: It had got through/ : /^$/);
    expect(await services.fundsOf(coin, params.toAddress)).toBe(BigInt(amount));
  },
);

// Signing from the wallet settles the open try. The same payment afterwards is a new wish and not
// a repetition, so the payee gets 100000 twice.
it('pays the same once more after the earlier one was sent from the wallet', async () => {
  const wallet = await fund('btc', 4_000_000, 4_000_000);
  const params = { toAddress: await newAddress('btc'), amount: 100_000 };
  await payIntoSilence(open(wallet, params));
  const { pendingTxps } = await statusOf(wallet);
  await device.get(WalletProvider).publishAndSign(wallet, pendingTxps[0]);

  const next = open(wallet, params);
  await ready(next);
  await next.approve();
  expect(await services.fundsOf('btc', params.toAddress)).toBe(200_000n);
});

// The renewed proposal takes the place of the one that the page had made, so the device has to
// note the new one too, or it would lose track after a restart.
it('goes on with an earlier payment of eth that was signed for a higher fee since', async () => {
  const wallet = await fund('eth', '2000000000000000000');
  const payment = { toAddress: await newAddress('eth'), amount: '100000000000000000' };
  const page = open(wallet, payment);
  await ready(page);
  const fault = { status: 503 };
  // `getTx` still answers here, unlike in `payIntoSilence`.
  await services.fail({ path: 'pushSignatures', ...fault }, { path: 'removeTxProposal', ...fault });
  await page.approve();
  await services.fail();

  await services.setGasPrice(30);
  try {
    const wallets = device.get(WalletProvider);
    const renewed = await wallets.renewTxp(wallet, (await statusOf(wallet)).pendingTxps[0]);
    await device.get(Proposals).signTx(wallet, renewed);
    // After this just what was stored is left, and the wallets are new objects, so the wallet has
    // to be fetched again below.
    await device.restart();
    const [restarted] = device.get(ProfileProvider).getWallets({ coin: 'eth' });
    // The key by which earlier tries are found: coin, network, amount and payee, with the address
    // of eth in small letters.
    const purpose = `eth livenet ${payment.amount} to ${payment.toAddress.toLowerCase()}`;
    const waiting = await device.get(Payments).findWaiting(purpose, restarted);
    expect(waiting).toMatchObject({ id: renewed.id, status: 'accepted', fee: renewed.fee });
  } finally {
    // In `finally`, because the services are shared and a later test would otherwise start with a
    // price of 30.
    await services.setGasPrice(6.4);
  }
});

// The wallet has one coin of 4000000, which the earlier proposal holds. Judged by its free funds
// alone it would drop out, though it is the one that can go on with the payment.
it('offers the only wallet again, whose funds an earlier try holds', async () => {
  const wallet = await fund('btc', 4_000_000);
  // A fixed address, because `newAddress` would add another wallet to the device. The chain
  // outlasts the test, so no other test here may pay to it.
  const toAddress = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';
  const params = { coin: 'btc', toAddress, amount: 100_000 } as const;
  await payIntoSilence(openAnywhere(params));
  await statusOf(wallet);
  const page = openAnywhere(params);
  await ready(page);
  await page.approve();
  expect(told).toEqual(['FinishModalPage']);
  expect(await services.fundsOf('btc', toAddress)).toBe(100_000n);
});

// Amount and payee are the same both times, and just the data differs. Going on with the first
// proposal would make another call than the one on the screen.
it('makes the call that is shown, not one of an earlier try', async () => {
  const wallet = await fund('eth', '2000000000000000000');
  const payment = { toAddress: await newAddress('eth'), amount: '100000000000000000' };
  await payIntoSilence(open(wallet, { ...payment, data: '0x01' }));
  const page = open(wallet, { ...payment, data: '0x02' });
  await ready(page);
  const send = vi.spyOn(device.get(Proposals), 'broadcastTx');
  await page.approve();
  expect(send.mock.calls.map(([, { exact }]) => exact.proposal.eth?.data)).toEqual(['0x02']);
  // The outdated proposal has to be gone as well, not merely left unsent.
  expect((await statusOf(wallet)).pendingTxps).toEqual([]);
});

// A payment that has been found is still remembered for a day, so that a hasty repetition is
// caught. After that the same one may well be meant anew, like a weekly rent.
it('takes the same payment for another one a day after its wallet has shown the first', async () => {
  const wallet = await fund('btc', 4_000_000, 4_000_000);
  const params = { toAddress: await newAddress('btc'), amount: 100_000 };
  await sendIntoSilence(open(wallet, params));
  await device.get(Payments).findUnknown(wallet);
  // Whoever tries again today is told of it, also after a restart.
  expect(await device.get(PersistenceProvider).getOpenPayments()).toHaveLength(1);
  const next = open(wallet, params);
  await ready(next);
  // Twenty-five hours, just over the day. The clock of the service is moved and not that of the
  // device, and not before the page is ready.
  vi.spyOn(wallet, 'serviceTime').mockReturnValue(Date.now() + 25 * 3600_000);
  await next.approve();
  expect(await services.fundsOf('btc', params.toAddress)).toBe(200_000n);
});

// What can't be written down must not be sent, as a restart would forget it. So the first approval
// ends with the error of the disk, and the next one finishes the earlier payment.
it('goes on with an earlier payment also after the disk was full', async () => {
  const wallet = await fund('btc', 4_000_000, 4_000_000);
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await payIntoSilence(page);
  const persistence = device.get(PersistenceProvider);
  const write = vi.spyOn(persistence, 'setOpenPayments').mockRejectedValue(new Error('Disk full'));
  await page.approve();
  write.mockRestore();
  await page.approve();
  expect(told).toEqual(['Disk full', 'FinishModalPage']);
  await statusOf(wallet);
  // One proposal was finished and no second one made, so none is left.
  expect(wallet.pendingTxps).toEqual([]);
});

// The same request may come back with another amount. The earlier proposal doesn't fit it, and yet
// it holds the single coin, so the page says that funds are locked.
it('takes up no earlier try of a request that asks for another amount by now', async () => {
  const wallet = await fund('btc', 4_000_000);
  const payProUrl = await services.createInvoice(50);
  const paypro = (await device.get(PayproProvider).getPayProDetails(payProUrl, 'btc'))!;
  const { amount, toAddress } = paypro;
  await payIntoSilence(open(wallet, { amount, toAddress, paypro, payProUrl }));
  const page = open(wallet, { amount: 10_000, toAddress, paypro, payProUrl });
  await vi.waitFor(() => expect(told).toEqual([expect.stringContaining('locked')]));
  expect(page.canApprove()).toBe(false);
  // With the amount of the earlier try the payment can go on, although the coin is still held.
  await ready(open(wallet, { amount, toAddress, paypro, payProUrl }));
});

// Guards against a late answer. The search for the first wallet is held open until the second one
// has been chosen and prepared.
it('shows what the chosen wallet pays, though an earlier try of another is found late', async () => {
  const toAddress = await newAddress('btc');
  const first = await fund('btc', 4_000_000);
  const second = await fund('btc', 9_000_000);
  await payIntoSilence(open(first, { toAddress, useSendMax: true }));
  const page = openAnywhere({ coin: 'btc', toAddress, useSendMax: true });
  // Assigned within the promise below, so the test decides when the search ends.
  let answer!: (earlier: Txp) => void;
  const find = vi.spyOn(device.get(Payments), 'findWaiting');
  find.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  page.onWalletSelect(first);
  await vi.waitFor(() => expect(find).toHaveBeenCalled());
  page.onWalletSelect(second);
  await ready(page);
  // This would bring the proposal of the first wallet onto the page if the page didn't notice that
  // the wallet has changed.
  answer((await statusOf(first)).pendingTxps[0]);
  await page.approve();
  // Nothing is left in the second wallet, so it was this one that paid.
  expect(await holdings(second)).toBe(0n);
});

// Both kinds of address mean the same in either case, so comparing them letter by letter would
// take the second try for another payment. The chain outlasts the test, so these payees must get
// nothing elsewhere in the file.
it.each([
  ['btc', 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4', 'toUpperCase'],
  ['eth', '0x9858EfFD232B4033E47d90003D41EC34EcaEda94', 'toLowerCase'],
] as const)(
  'pays an address of %s once, in whichever case it comes',
  async (coin, payee, change) => {
    const [amount, funds] =
      coin === 'btc' ? [1e5, 4e6] : ['100000000000000000', '900000000000000000'];
    const wallet = await fund(coin, funds, funds);
    await sendIntoSilence(open(wallet, { toAddress: payee, amount }));
    await services.mine(coin);
    // `change` is the name of a string method, which is called on the payee here.
    const again = open(wallet, { toAddress: payee[change](), amount });
    await ready(again);
    await again.approve();
    expect(told).toEqual(['Already Paid']);
    expect(await services.fundsOf(coin, payee)).toBe(BigInt(amount));
  },
);

// Being in a block is not yet being paid: a program can refuse a call, and the amount stays with
// the sender. Then the page has to pay again, but not if the same has been paid from elsewhere in
// the meantime.
it.each([
  ['', 'FinishModalPage'],
  [', unless another device has done so', 'Already Paid'],
])('pays again what the program that is paid had refused%s', async (isElsewhere, end) => {
  const wallet = await fund('eth', '3000000000000000000');
  // It takes 1 ETH a block.
  const toAddress = '0x5a1E5a1e5A1e5a1E5A1e5A1E5a1E5A1e5A1E5A1e';
  const amount = '600000000000000000';
  const wallets = device.get(WalletProvider);
  const request = { outputs: [{ toAddress, amount }], feeLevel: 'normal' };
  const payOnce = async () =>
    wallets.publishAndSign(wallet, await wallets.createTx(wallet, request));
  // The program keeps what it got from the other case, so just the difference counts.
  const before = await services.fundsOf('eth', toAddress);
  // This takes 0.6 of the 1 ETH that fits into the block, so the 0.6 of the page that follows is
  // refused.
  await payOnce();
  await sendIntoSilence(open(wallet, { toAddress, amount }));
  await services.mine('eth');
  if (isElsewhere) await payOnce();

  const again = open(wallet, { toAddress, amount });
  await ready(again);
  await again.approve();
  await services.mine('eth');
  expect(told).toEqual([end]);
  // Two payments of 0.6 arrive in both cases. The second comes from the page in one and from
  // `payOnce` in the other.
  expect((await services.fundsOf('eth', toAddress)) - before).toBe(2n * BigInt(amount));
});

// Another program with the same key takes the place of the sent payment. If it paid 1 wei, that is
// something else and the full amount follows, which makes 10^17 + 1. If it paid the same 10^17,
// the payee has what was due.
it.each([
  ['again', 'another one', 1n, 'FinishModalPage', 100_000_000_000_000_001n],
  ['no more', 'the same', 10n ** 17n, 'Already Paid', 10n ** 17n],
])('pays %s if another program has paid %s in its place', async (_, __, value, end, paid) => {
  const wallet = await fund('eth', '2000000000000000000');
  const params = { toAddress: await newAddress('eth'), amount: '100000000000000000' };
  await sendIntoSilence(open(wallet, params));
  // The foreign transaction is handed to the block directly, so it gets in instead of the one that
  // was sent.
  await services.mine('eth', 'livenet', [signElsewhere(device, wallet, params.toAddress, value)]);

  const again = open(wallet, params);
  await ready(again);
  await again.approve();
  await services.mine('eth');
  expect(told).toEqual([end]);
  expect(await services.fundsOf('eth', params.toAddress)).toBe(paid);
});

// While neither of the two is in a block, the replaced one could still be taken. Paying again at
// this point might pay twice, so the page asks for patience.
it('pays again only once no block can take the replaced payment any more', async () => {
  const wallet = await fund('eth', '2000000000000000000');
  const params = { toAddress: await newAddress('eth'), amount: '100000000000000000' };
  await sendIntoSilence(open(wallet, params));
  const rawTx = signElsewhere(device, wallet, await newAddress('eth'), 1n);
  await device.get(Payments).sweep(wallet, rawTx, () => Promise.resolve(undefined));

  const again = open(wallet, params);
  await ready(again);
  await again.approve();
  expect(told).toEqual([expect.stringContaining('not settled yet')]);
  // With the other transaction in a block the first one can't follow any more, and the next
  // approval may pay.
  await services.mine('eth');
  await again.approve();
  await services.mine('eth');
  expect(told.slice(1)).toEqual(['FinishModalPage']);
  expect(await services.fundsOf('eth', params.toAddress)).toBe(10n ** 17n);
});

// The first try covers 4000000, and 3000000 come in after it. Going on with that try would send
// less than the page shows by now.
it('sends all that is shown, though an earlier try was to send less', async () => {
  const wallet = await fund('btc', 4_000_000);
  const toAddress = await newAddress('btc');
  await payIntoSilence(open(wallet, { toAddress, useSendMax: true }));
  await services.fund('btc', await addressOf(wallet), 3_000_000);
  await services.mine('btc');
  await statusOf(wallet);
  const page = open(wallet, { toAddress, useSendMax: true });
  await ready(page);
  // Taken before the approval, as it is what the user agrees to.
  const { amount } = page.tx()!;
  await page.approve();
  expect(await services.fundsOf('btc', toAddress)).toBe(BigInt(amount));
});

// The broadcast is answered with an error while its work follows after 200 ms, and the withdrawal
// takes 500 ms. So the payment goes out just while the page tries to take it back.
it('tells that a payment was sent which got through while it was given up', async () => {
  const wallet = await fund('btc', 4_000_000);
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await ready(page);
  await services.fail(
    { path: 'broadcastTxProposal', status: 504, workDelay: 200 },
    { path: 'removeTxProposal', delay: 500 },
  );
  await page.approve();
  await services.fail();
  expect(told).toEqual(['FinishModalPage']);
});

// First a wallet with a password, then one without. Both have to stay usable after an approval
// that was broken off.
it('can be approved again after the password was not given, or the payment not confirmed', async () => {
  user.password = 'secret';
  const locked = await fund('btc', 4_000_000);
  const toAddress = await newAddress('btc');
  const page = open(locked, { toAddress, amount: 100_000 });
  await ready(page);
  // An empty answer stands for a closed prompt and gets no message, a wrong one is told, and the
  // third pays.
  for (const password of ['', 'wrong', 'secret']) {
    user.password = password;
    await page.approve();
  }
  expect(told).toEqual(['Wrong password', 'FinishModalPage']);
  // Whoever gives the password has agreed by that, so no further question is asked.
  expect(user.questions).toEqual([]);

  user.password = '';
  const unlocked = open(await fund('btc', 4_000_000), { toAddress, amount: 200_000 });
  await ready(unlocked);
  for (const agrees of [false, true]) {
    user.agrees = agrees;
    await unlocked.approve();
  }
  // Asked each time anew, as the refusal of the first time must not count for the second.
  expect(user.questions).toEqual([
    'Sending 0.00200000 BTC from your Personal Wallet [BTC] wallet',
    'Sending 0.00200000 BTC from your Personal Wallet [BTC] wallet',
  ]);
  // 100000 from the wallet with the password and 200000 from the other one.
  expect(await services.fundsOf('btc', toAddress)).toBe(300_000n);
});

/** That of Ann and Bob, both of whom have to sign. */
async function fundShared(other?: TestDevice, n = 2): Promise<Wallet> {
  // Two signatures are needed, whether two or three people take part.
  const opts = { coin: 'btc', name: 'Ours', myName: 'Ann', m: 2, n } as const;
  const shared = await device.createWallet(opts);
  const { wallet } = await statusOf(shared);
  // For `n` of 2 this gives Bob, for 3 Bob and Cid.
  for (const myName of ['Bob', 'Cid'].slice(0, n - 1)) {
    // A device that is passed in stays open, so that a test can act for Bob with it. Otherwise one
    // is started just to join and stopped again.
    const joining = other ?? (await TestDevice.start(new Payer()));
    await joining.get(ProfileProvider).joinWallet(false, { secret: wallet.secret!, myName });
    if (!other) joining.stop();
  }
  // Brings the wallet of Ann up to date with those who have joined, before it is asked for an
  // address.
  await statusOf(shared);
  await services.fund('btc', await addressOf(shared), 4_000_000);
  await services.mine('btc');
  await statusOf(shared);
  return shared;
}

// One signature of two can't move any funds, so nothing arrives and the proposal waits with its
// message.
it('leaves the payment of a shared wallet to its velkers', async () => {
  const shared = await fundShared();
  const toAddress = await newAddress('btc');
  const page = open(shared, { toAddress, amount: 100_000, description: 'Rent' });
  await ready(page);
  await page.approve();
  expect(told).toEqual(['Proposal created']);
  expect(await services.fundsOf('btc', toAddress)).toBe(0n);
  await statusOf(shared);
  expect(shared.pendingTxps).toMatchObject([
    { status: 'pending', amount: 100_000, message: 'Rent' },
  ]);
});

// Not having compared the members is no reason to keep the page from proposing, since the others
// still have to sign.
it('pays from a restored wallet whose velkers nobody has compared yet', async () => {
  const shared = await fundShared();
  const toAddress = await newAddress('btc');
  vi.spyOn(shared, 'areMembersKnown').mockReturnValue(false);
  const page = open(shared, { toAddress, amount: 100_000 });
  await ready(page);
  await page.approve();
  expect(told).toEqual(['Proposal created']);
});

// The name of the wallet travels with the proposal, where others who share it could read it. So it
// goes along from a wallet of one's own and is left out from a shared one.
it('names an own wallet that is paid, but not to the velkers of a shared one', async () => {
  const own = { recipientType: 'wallet', name: 'Savings', amount: 100_000 } as const;
  const customDataOf = async (wallet: Wallet) => {
    const page = open(wallet, { ...own, toAddress: await newAddress('btc') });
    await ready(page);
    return (page.dryRun() as { customData?: unknown }).customData;
  };
  expect(await customDataOf(await fund('btc', 4_000_000))).toEqual({ toWalletName: 'Savings' });
  expect(await customDataOf(await fundShared())).toBeUndefined();
});

// The proposal was published, but the first signature was never made, since the answer was lost
// before. A new proposal would leave two for the same payment, so the page has to sign the one
// that is there.
it('goes on with a proposal whose publication got no answer, so that its velkers see one', async () => {
  const shared = await fundShared();
  const params = { toAddress: await newAddress('btc'), amount: 100_000 };
  const first = open(shared, params);
  await ready(first);
  const fault = { status: 503, afterWork: true };
  await services.fail({ path: 'publishTxProposal', ...fault }, { path: 'getTx', ...fault });
  await first.approve();
  expect(told).toEqual([expect.stringContaining('the payment may exist')]);
  await services.fail();
  const { pendingTxps } = await statusOf(shared);
  // No actions, so nobody has signed it so far.
  expect(pendingTxps).toMatchObject([{ actions: [] }]);

  const again = open(shared, params);
  await ready(again);
  await again.approve();
  expect(told.slice(1)).toEqual(['Proposal created']);
  await statusOf(shared);
  // The same id with one acceptance: it was continued and not replaced.
  expect(shared.pendingTxps).toMatchObject([
    { id: pendingTxps[0].id, actions: [{ type: 'accept' }] },
  ]);
});

// This time the signature had arrived as well, so nothing is left to do. The finish screen says
// so, since `Proposal created` alone would sound like a second one.
it('tells of a proposal that was signed already that it is no second one', async () => {
  const shared = await fundShared();
  const page = open(shared, { toAddress: await newAddress('btc'), amount: 100_000 });
  await ready(page);
  const fault = { status: 503, afterWork: true };
  await services.fail({ path: 'pushSignatures', ...fault }, { path: 'getTx', ...fault });
  await page.approve();
  await services.fail();
  await page.approve();
  expect(told.slice(1)).toEqual(['Proposal created']);
  const openModal = vi.spyOn(device.get(OverlayProvider), 'openModal');
  expect(openModal.mock.lastCall![1]).toMatchObject({
    finishComment: expect.stringMatching(
      /^0\.001 BTC \([\d.,]+ USD\): It had got through before, so nothing was paid a second time\.$/,
    ) as string,
  });
  expect((await statusOf(shared)).pendingTxps).toHaveLength(1);
});

// Where both have to sign, a single refusal ends a proposal for good. An ended one must not keep
// the same payment from being proposed again.
it('proposes the same once more after the velkers have rejected it', async () => {
  const other = await TestDevice.start(new Payer());
  const shared = await fundShared(other);
  const params = { toAddress: await newAddress('btc'), amount: 100_000 };
  await payIntoSilence(open(shared, params));
  const [bobs] = other.get(ProfileProvider).getWallets();
  const wallets = other.get(WalletProvider);
  const [txp] = (await wallets.fetchStatus(bobs, { force: true })).pendingTxps;
  // Bob accepts first, so the proposal carries a signature when Ann refuses it.
  await wallets.publishAndSign(bobs, txp);
  other.stop();
  await device.get(WalletProvider).reject(shared, txp);

  const again = open(shared, params);
  await ready(again);
  await again.approve();
  expect(told).toEqual(['Proposal created']);
});

// With three people and two signatures the proposal could still pass without Ann. Her own refusal
// is enough all the same for her next try to count as a new one.
it('proposes the same once more after its velker has rejected it, whom the others can outvote', async () => {
  const shared = await fundShared(undefined, 3);
  const params = { toAddress: await newAddress('btc'), amount: 100_000 };
  await payIntoSilence(open(shared, params));
  const [txp] = (await statusOf(shared)).pendingTxps;
  await device.get(WalletProvider).reject(shared, txp);

  const again = open(shared, params);
  await ready(again);
  await again.approve();
  expect(told).toEqual(['Proposal created']);
  const { pendingTxps } = await statusOf(shared);
  // One proposal is listed, the one that she has accepted.
  expect(pendingTxps).toMatchObject([{ actions: [{ type: 'accept' }] }]);
});

// Without a key the page can publish a proposal but not sign it. So it stays pending with no
// actions, and the finish screen doesn't speak of a payment that was sent.
it('publishes what this device has no key for', async () => {
  const wallet = await fund('btc', 4_000_000);
  wallet.canSign = false;
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await ready(page);
  await page.approve();
  expect(told).toEqual(['Payment Published']);
  await statusOf(wallet);
  expect(wallet.pendingTxps).toMatchObject([{ status: 'pending', actions: [] }]);
});

// Goes through three ways in which the fee on the screen and the one that is paid could drift
// apart: answers in the wrong order, a new choice of the wallet, and a fee that rises before the
// approval.
it('never pays another fee than it shows', async () => {
  const wallet = await fund('btc', 4_000_000);
  const toAddress = await newAddress('btc');
  const page = open(wallet, { toAddress, amount: 100_000 });
  await ready(page);
  const tx = page.tx()!;
  const { fee } = page.dryRun()!;

  // Another level, whose answer comes after that of the next one
  await services.fail({ path: 'createTxProposal', delay: 500, times: 1 });
  tx.feeLevel = 'urgent';
  const urgent = page.updateTx(tx, wallet, { clearCache: true });
  expect(page.canApprove()).toBe(false);
  // Lets the first request reach the service, so that the delay hits it and not the second one.
  await new Promise((resolve) => setTimeout(resolve, 100));
  tx.feeLevel = 'economy';
  await page.updateTx(tx, wallet, { clearCache: true });
  // Awaited before the checks, because its late answer is what could overwrite the economy fee.
  await urgent;
  expect(tx.feeLevelName).toBe('Economy');
  expect(page.dryRun()!.fee).toBeLessThan(fee);

  // The same wallet once more, which begins at the usual level
  page.onWalletSelect(wallet);
  expect(page.canApprove()).toBe(false);
  await ready(page);
  expect(tx.feeLevelName).toBe('Normal');
  expect(page.dryRun()!.fee).toBe(fee);

  // A fee that has risen since
  tx.txp = { [wallet.id]: { ...page.dryRun()!, fee: fee - 1 } };
  await page.approve();
  expect(told).toEqual(['The miner fee has risen. Please check the payment and try again.']);
  // The page has taken over the real fee, so the second approval agrees to what is paid.
  expect(page.dryRun()!.fee).toBe(fee);
  await page.approve();
  expect(await holdings(wallet)).toBe(3_900_000n - BigInt(fee));
});

// Entering a page again runs the same hook as the first time, which must not begin anew: no second
// choice of a wallet, no new list, no lost text.
it('keeps what was typed and chosen while another tab is looked at', async () => {
  const toAddress = await newAddress('btc');
  await fund('btc', 4_000_000);
  const second = await fund('btc', 4_000_000);
  const page = openAnywhere({ coin: 'btc', toAddress, amount: 100_000, description: 'Lunch' });
  page.onWalletSelect(second);
  const { wallets } = page;
  const tx = page.tx()!;
  tx.description = 'Boat';
  tx.feeLevel = 'economy';
  page.ionViewWillLeave();
  // Reset, so that a second selector would be noticed.
  offered = undefined;
  page.ionViewWillEnter();
  await ready(page);
  expect(page.wallet).toBe(second);
  // Compared by identity, as a list that was built again would look equal.
  expect(page.wallets).toBe(wallets);
  expect(offered).toBeUndefined();
  expect(page.tx()).toMatchObject({ description: 'Boat', feeLevelName: 'Economy' });
});

// The page has counted on both coins, and then the other payment spends some of them. The approval
// must fail without sending less than was shown, and the page then works out the new amount.
it('shows what is left to send when some of all the funds was spent elsewhere', async () => {
  const wallet = await fund('btc', 1_000_000, 4_000_000);
  const toAddress = await newAddress('btc');
  const page = open(wallet, { toAddress, useSendMax: true });
  await ready(page);
  const other = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await ready(other);
  await other.approve();
  const before = Number(page.tx()!.amount);
  // Emptied in place, like in `payIntoSilence`, because the mocks hold the same array.
  told.length = 0;
  await page.approve();
  expect(told[0]).toBe('Insufficient funds');
  expect(await services.fundsOf('btc', toAddress)).toBe(0n);

  await ready(page);
  const { amount } = page.tx()!;
  expect(Number(amount)).toBeLessThan(before);
  await page.approve();
  // The notice comes again, since the amount was worked out anew.
  expect(told.slice(1)).toEqual(['miner-fee-notice', 'FinishModalPage']);
  expect(await services.fundsOf('btc', toAddress)).toBe(BigInt(amount));
});

// The wallet is chosen a second time, and this time its maximum can't be fetched. Amount and fee
// of the first time must not stay behind, or the approval below would pay by them.
it('keeps no fee of a wallet after a failure', async () => {
  const wallet = await fund('btc', 4_000_000);
  const page = open(wallet, { toAddress: await newAddress('btc'), useSendMax: true });
  await ready(page);
  await services.fail({ path: 'getSendMaxInfo', status: 503 });
  page.onWalletSelect(wallet);
  await vi.waitFor(() => expect(told).toContain('Error getting SendMax information'));
  await services.fail();
  expect(page.canApprove()).toBe(false);
  expect(page.amountStr()).toBe('0.00');
  await page.approve();
  expect(await holdings(wallet)).toBe(4_000_000n);
});

// In bch a tap on the fee opens no choice here; it just prepares the payment again. The fault
// counts for one request, so the next one gets through.
it('tries again when the fee is tapped after a failure, also where there is none to choose', async () => {
  const wallet = await fund('bch', 4_000_000);
  await services.fail({ path: 'createTxProposal', status: 503, times: 1 });
  const page = open(wallet, { toAddress: await newAddress('bch'), amount: 100_000 });
  await vi.waitFor(() =>
    expect(told).toEqual(['The service has a problem at the moment. Please try again later.']),
  );
  // The brackets reach a method that TypeScript keeps from the outside.
  await page['chooseFeeLevel']();
  expect(page.canApprove()).toBe(true);
});

// The level that comes back is the one the payment had before. It still has to lead to a new
// request, as the first one has failed.
it('tries again when the fee is chosen once more after a failure', async () => {
  const wallet = await fund('btc', 4_000_000);
  await services.fail({ path: 'createTxProposal', status: 503, times: 1 });
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await vi.waitFor(() =>
    expect(told).toEqual(['The service has a problem at the moment. Please try again later.']),
  );
  const closed = Promise.resolve({ data: { newFeeLevel: 'normal', customFeePerKB: null } });
  // Replaces the usual mock for one call, so this modal is not noted in `told`.
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockReturnValueOnce({ closed } as never);
  await page['chooseFeeLevel']();
  expect(page.canApprove()).toBe(true);
});

// A rate of 100000000 for 1000 bytes is 100000 for a byte, so the 4000000 of the wallet would pay
// for no more than 40 bytes.
it.each([
  ['that the balance can not cover', 'custom', '100000000', 'Insufficient funds for fee'],
  [
    'while the service is down',
    'urgent',
    null,
    'The service has a problem at the moment. Please try again later.',
  ],
])('tells of a fee %s, and keeps the one before', async (_, newFeeLevel, customFeePerKB, text) => {
  const wallet = await fund('btc', 4_000_000);
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await ready(page);
  const { fee } = page.dryRun()!;
  // The case without a typed rate is the one where the service is down.
  if (!customFeePerKB) await services.fail({ path: 'createTxProposal', status: 503, times: 1 });
  const closed = Promise.resolve({ data: { newFeeLevel, customFeePerKB } });
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockReturnValueOnce({ closed } as never);
  await page['chooseFeeLevel']();
  expect(told).toEqual([text]);
  // Level and fee go back together. If just the name did, the approval would pay another fee than
  // the page shows.
  expect(page.tx()!.feeLevelName).toBe('Normal');
  await page.approve();
  expect(await holdings(wallet)).toBe(3_900_000n - BigInt(fee));
});

// This letter takes three bytes in UTF-8, so a limit that counts bytes on the way would be passed
// long before the one that counts letters. Nothing is checked but that the payment gets ready.
it('takes as long a name and memo as can be typed, in any script', async () => {
  await device.createWallet({ coin: 'btc', name: '한'.repeat(NAME_LIMIT) });
  const wallet = await fund('btc', 4_000_000);
  const description = '한'.repeat(MEMO_LIMIT);
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000, description });
  await ready(page);
});

// Checking once when the page opens is not enough. The request runs out either before the approval
// or during it, while the prompt for the password is open.
it.each([
  ['after a sleep', ''],
  ['while the password is typed', 'secret'],
])('pays no request that has expired %s', async (_, password) => {
  user.password = password;
  const wallet = await fund('btc', 4_000_000);
  const toAddress = await newAddress('btc');
  const payProUrl = 'http://127.0.0.1:1/i/1';
  const page = open(wallet, {
    toAddress,
    amount: 100_000,
    payProUrl,
    paypro: {
      amount: 100_000,
      toAddress,
      network: 'livenet',
      payProUrl,
      verified: true,
      expires: new Date(Date.now() + 60_000).toISOString(),
    },
  });
  await ready(page);
  // 60 seconds are left at the start, so it reads 01:00 or a little less.
  expect(page.remainingTimeStr()).toMatch(/^0[01]:\d\d$/);
  expect(page.tx()!.paypro!.host).toBe('127.0.0.1:1');
  // Moves the clock 61 seconds ahead, one more than the request is good for.
  const expire = () => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000);
  vi.spyOn(user, 'showPrompt').mockImplementation(() => {
    expire();
    return Promise.resolve(password);
  });
  if (!password) expire();
  await page.approve();
  expect(told).toEqual(['This bitcoin payment request has expired.']);
  expect(page.canApprove()).toBe(false);
  // The clock is shared by everything that runs here, so it is set right again at once.
  vi.mocked(Date.now).mockRestore();
});

// Four cases in turn: no wallet with funds, one, several, and a page that stands in a wallet.
it('pays from the wallet that it stands in, else from one with funds, which is chosen if there are several', async () => {
  const toAddress = await newAddress('btc');
  const [paid] = device.get(ProfileProvider).getWallets();
  // Fetches the balance, so that the wallet is known to be empty.
  await statusOf(paid);
  const params = { coin: 'btc', toAddress, amount: 100_000, recipientType: 'wallet' } as const;
  expect(openAnywhere(params).wallet).toBeUndefined();

  const first = await fund('btc', 4_000_000);
  const page = openAnywhere(params);
  expect(page.wallet).toBe(first);
  // With a single wallet to pay from nobody is asked.
  expect(offered).toBeUndefined();
  await vi.waitFor(() => expect(page.toBalance()).toBe('0.00 BTC'));
  expect(page.fromBalance()).toBe('0.04 BTC');

  const second = await fund('btc', 4_000_000);
  openAnywhere(params);
  expect(offered).toEqual([first, second]);
  // The second one is taken without a question, though the selector would have taken the first.
  expect(open(second, params).wallet).toBe(second);
});

// An address of Ethereum looks the same on each network, so it can't say which one is meant, and
// the wallet has to. The link around the address is taken off as well.
it('pays Ethereum on the network of the wallet that it stands in', async () => {
  const wallet = await device.createWallet({ coin: 'eth', networkName: 'testnet' });
  const page = open(wallet, {
    toAddress: `ethereum:${await addressOf(wallet)}?value=1`,
    amount: 1,
  });
  expect(page.wallet).toBe(wallet);
  expect(page.tx()).toMatchObject({ network: 'testnet', toAddress: await addressOf(wallet) });

  // A shop says which one it means, and a link may.
  const { toAddress } = page.tx()!;
  // Names another network than that of the wallet, which therefore can't pay.
  const paypro = { network: 'livenet' } as PayProDetails;
  expect(open(wallet, { toAddress, paypro }).wallet).toBeUndefined();
  // The 1 after the @ is the chain id of the main network, so a wallet of the testnet doesn't fit.
  expect(open(wallet, { toAddress: `ethereum:${toAddress}@1` }).wallet).toBeUndefined();
});

it.each([
  [12.9, '12'],
  ['12.9', '12'],
  [1.5e21, '1500000000000000000000'],
])('pays no part of a base unit: %s', async (amount, expected) => {
  const page = openAnywhere({ coin: 'eth', toAddress: await newAddress('eth'), amount });
  expect(page.tx()!.amount).toBe(expected);
});

// The page asks, and goes back without having prepared any payment.
it('pays no address of another coin', async () => {
  const wallet = await device.createWallet({ coin: 'bch' });
  user.agrees = true;
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await vi.waitFor(() => expect(stack.leave).toHaveBeenCalled());
  expect(page.tx()).toBeUndefined();
  expect(user.questions).toEqual([expect.stringContaining('only supports Bitcoin Cash')]);
});

// Walks through the reasons for too little in one test, so `told` grows along the way and its
// first entry serves for comparison. Sending all is offered just where the amount was typed for
// this payment, which `useSendMax: false` says.
it('tells why there is too little, and offers to send all', async () => {
  const wallet = await fund('btc', 4_000_000);
  const params = { toAddress: await newAddress('btc'), amount: 5_000_000 };
  open(wallet, params);
  await vi.waitFor(() => expect(told).toEqual([expect.stringContaining('more funds than')]));
  // The amount can't be changed from here, so the whole way is left and not just this page.
  expect(stack.popToRoot).toHaveBeenCalled();
  expect(stack.leave).not.toHaveBeenCalled();

  // The list of recipients can be changed.
  const recipients = [{ ...params, recipientType: 'address' as const }];
  const totalAmount = params.amount;
  open(wallet, { fromMultiSend: true, network: 'livenet', totalAmount, recipients });
  await vi.waitFor(() => expect(stack.leave).toHaveBeenCalled());
  // The same text as for a single payee. Taking it off keeps the positions below right.
  expect(told.pop()).toBe(told[0]);

  // No block is mined after this, so the wallet has 8000000 in all but just 4000000 confirmed.
  // That is why 5000000 fails for another reason now.
  await services.fund('btc', await addressOf(wallet), 4_000_000);
  await statusOf(wallet);
  open(wallet, params);
  await vi.waitFor(() => expect(told[1]).toContain('enough confirmed funds'));

  // A link has opened over the amount page of another payment.
  stack.isAbove.mockResolvedValue(true);
  open(wallet, { ...params, amount: 9_000_000 });
  await vi.waitFor(() => expect(told.splice(2)).toEqual([told[0]]));

  const typed = { ...params, useSendMax: false };
  const page = open(wallet, { ...typed, amount: 9_000_000 });
  await ready(page);
  expect(told.splice(2)).toEqual(['insufficient-funds', 'miner-fee-notice']);
  // All means all that is confirmed, so the amount is 4000000 less the fee.
  expect(Number(page.tx()!.amount)).toBe(4_000_000 - page.dryRun()!.fee);

  // Enough but for the fee
  await ready(open(await fund('btc', 4_000_000), { ...typed, amount: 4_000_000 }));
  expect(told.splice(2)).toEqual(['insufficient-funds', 'miner-fee-notice']);
});

// Agreeing to send all was meant for the wallet with 1000000. With the larger one the typed amount
// has to count again, or 9000000 would go out instead of 2000000.
it('sends all of no other wallet than the one that was too small', async () => {
  // Fixed, so that the payee adds no wallet to the device. Other tests must not pay to it, since
  // the sum below is exact.
  const toAddress = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';
  const small = await fund('btc', 1_000_000);
  const large = await fund('btc', 9_000_000);
  stack.isAbove.mockResolvedValue(true);
  // The selector takes its first wallet, which is the small one.
  const page = openAnywhere({ coin: 'btc', toAddress, amount: 2_000_000, useSendMax: false });
  await ready(page);
  expect(page.wallet).toBe(small);
  expect(page.tx()!.sendMax).toBe(true);
  page.onWalletSelect(large);
  await ready(page);
  await page.approve();
  expect(await services.fundsOf('btc', toAddress)).toBe(2_000_000n);
});

// The bound is five times the urgent rate: exactly five passes in silence, and a little more
// brings the warning. The payment can be made either way.
it.each([
  ['btc', 5, []],
  ['btc', 5.1, ['miner-fee']],
  ['nvx', 5.1, ['miner-fee']],
] as const)(
  'warns of a high rate that a merchant prescribes: %s × %d',
  async (coin, times, warnings) => {
    const wallet = await fund(coin, 900_000_000);
    const urgent = await device.get(FeeProvider).getFeeRate(coin, 'livenet', 'urgent');
    // Whole, whatever the hour's rate is.
    const requiredFeeRate = Math.ceil(urgent! * times);
    const page = open(wallet, { toAddress: await newAddress(coin), amount: 1e8, requiredFeeRate });
    await ready(page);
    expect(told).toEqual(warnings);
    expect(page.merchantFeeLabel()).toBe('This payment requires a miner fee of:');
    const { fee, size } = page.dryRun()!;
    // The rate is for 1000 bytes and the quotient for one, and zero digits let them differ by less
    // than a half.
    expect(fee / size).toBeCloseTo(requiredFeeRate / 1000, 0);
  },
);

// A merchant insists on its price, so one that is too low stops the payment. The price in a link
// is a mere proposal, and the page takes the present fee in its place.
it('pays by the fee of now where the gas price of a link is too low, but not that of a merchant', async () => {
  const wallet = await fund('eth', '2000000000000000000');
  const toAddress = await newAddress('eth');
  const payment = { toAddress, amount: '100000000000000000', requiredFeeRate: '20' };
  const tooLow = 'The miner fee is too low right now. The payment would get stuck.';
  const paypro = { network: 'livenet' } as PayProDetails;
  const unpayable = open(wallet, { ...payment, paypro });
  await vi.waitFor(() => expect(told.splice(0)).toEqual([tooLow]));
  expect(unpayable.canApprove()).toBe(false);

  const page = open(wallet, payment);
  await ready(page);
  // An empty label, because the fee is no longer one that somebody prescribes.
  expect(page.merchantFeeLabel()).toBe('');
  await page.approve();
  expect(told.splice(0)).toEqual(['FinishModalPage']);

  // 10e9 is 10 Gwei, which is enough when the page opens and too little once the price has gone up
  // to 30.
  const late = open(wallet, { ...payment, requiredFeeRate: 10e9 });
  await ready(late);
  await services.setGasPrice(30);
  try {
    // The first approval is stopped by the new price, and the second pays by the fee of that
    // moment.
    await late.approve();
    await late.approve();
  } finally {
    await services.setGasPrice(6.4);
  }
  expect(told).toEqual([tooLow, 'FinishModalPage']);
  // Two payments of 10^17, one from `page` and one from `late`.
  expect(await services.fundsOf('eth', toAddress)).toBe(200_000_000_000_000_000n);
});

it('pays several at once, in one payment', async () => {
  const wallet = await fund('bch', 9_000_000);
  const payees = [await newAddress('bch'), await newAddress('bch')];
  // The amounts differ by one unit, so that mixing up the payees would be noticed. They add up to
  // the 200001 of `totalAmount`.
  const recipients = payees.map((address, index) => ({
    toAddress: `bitcoincash:${address}?label=x`,
    amount: 100_000 + index,
    recipientType: 'address' as const,
  }));
  const page = open(wallet, {
    fromMultiSend: true,
    recipientType: 'multi',
    network: 'livenet',
    totalAmount: 200_001,
    recipients,
  });
  await ready(page);
  expect(page.amountStr()).toBe('0.00200001');
  // The page writes the address without the label into the recipients it was given.
  expect(recipients[1]).toMatchObject({ addressToShow: `bitcoincash:${payees[1]}` });
  // Also once the page was covered
  page.ionViewWillEnter();
  await ready(page);
  await page.approve();
  const paid = await Promise.all(payees.map((address) => services.fundsOf('bch', address)));
  expect(paid).toEqual([100_000n, 100_001n]);
});

// The approval is under way but not awaited when the link arrives. It has to stop silently, as the
// user is looking at something else.
it('pays nothing any more once a link has opened another page', async () => {
  const wallet = await fund('btc', 4_000_000);
  const toAddress = await newAddress('btc');
  const page = open(wallet, { toAddress, amount: 100_000 });
  await ready(page);
  const paying = page.approve();
  device
    .get(EventsProvider)
    .publish('IncomingDataRedir', { name: 'AmountPage', params: { toAddress } });
  await paying;
  expect(told).toEqual([]);
  expect(await services.fundsOf('btc', toAddress)).toBe(0n);
});

// The payment can't be stopped any more, so it is finished and told, but without moving the user
// away from the new page. The finish screen names the amount, since the page behind it shows
// another matter.
it('leaves the page alone that a link has opened while the payment was sent, and tells which was', async () => {
  const wallet = await fund('btc', 4_000_000);
  const page = openAnywhere({ coin: 'btc', toAddress: await newAddress('btc'), amount: 100_000 });
  await ready(page);
  const openWallet = vi.fn();
  device.get(EventsProvider).subscribe('OpenWallet', openWallet);
  // Reads the spy that `beforeEach` has put in place of the real root.
  const setRoot = vi.spyOn(device.get(NavigationProvider).root, 'setRoot');
  const openModal = vi.spyOn(device.get(OverlayProvider), 'openModal');
  stack.isOnTop.mockResolvedValue(false);
  await page.approve();
  expect(told).toEqual(['FinishModalPage']);
  expect(openModal.mock.lastCall![1]).toEqual({
    finishComment: expect.stringMatching(/^0\.001 BTC \([\d.,]+ USD\)$/) as string,
  });
  expect(openWallet).not.toHaveBeenCalled();
  expect(setRoot).not.toHaveBeenCalled();
  // The finished page lies below the other one, so it is taken out of the stack instead of being
  // left by going back.
  expect(stack.drop).toHaveBeenCalled();
  expect((await statusOf(wallet)).pendingTxps).toEqual([]);
});

// The first payment ended well and without any doubt, and still has to be remembered. The second
// coin of 4000000 would otherwise pay the same once more.
it('pays once though a link has opened the same payment again while it was sent', async () => {
  const wallet = await fund('btc', 4_000_000, 4_000_000);
  const params = { toAddress: await newAddress('btc'), amount: 100_000 };
  const page = open(wallet, params);
  await ready(page);
  stack.isOnTop.mockResolvedValue(false);
  await page.approve();
  // The page that is opened again is the one on top now.
  stack.isOnTop.mockResolvedValue(true);
  const again = open(wallet, params);
  await ready(again);
  await again.approve();
  expect(told).toEqual(['FinishModalPage', 'Already Paid']);
  expect(await services.fundsOf('btc', params.toAddress)).toBe(100_000n);
});

// With another page in front, an error without a name would seem to belong to that one. The title
// gives the amount, 100000 being 0.001 BTC.
it('tells which payment has failed while a link has opened another page', async () => {
  const wallet = await fund('btc', 4_000_000);
  const page = open(wallet, { toAddress: await newAddress('btc'), amount: 100_000 });
  await ready(page);
  stack.isOnTop.mockResolvedValue(false);
  await services.fail({ path: 'createTxProposal', status: 503 });
  const createSheet = vi.spyOn(device.get(ActionSheetProvider), 'createInfoSheet');
  await page.approve();
  await services.fail();
  expect(createSheet.mock.lastCall![1]).toMatchObject({ title: '0.001 BTC' });
});

// The order of the payees doesn't change what is paid, so it must not make another payment out of
// it.
it('pays several once, in whichever order they are typed again', async () => {
  const wallet = await fund('btc', 4_000_000, 4_000_000);
  const payees = [await newAddress('btc'), await newAddress('btc')];
  const recipients = payees.map((toAddress) => ({
    toAddress,
    amount: 100_000,
    recipientType: 'address' as const,
  }));
  const params = { fromMultiSend: true, network: 'livenet', totalAmount: 200_000 } as const;
  const page = open(wallet, { ...params, recipients });
  await ready(page);
  // The same silence as in `sendIntoSilence`: sent, but with no word of it.
  const lost = { status: 503, afterWork: true };
  await services.fail({ path: 'broadcastTxProposal', ...lost }, { path: 'getTx', status: 503 });
  await page.approve();
  await services.fail();
  await services.mine('btc');
  // A reversed copy, which leaves the first list as it was.
  const again = open(wallet, { ...params, recipients: recipients.toReversed() });
  await ready(again);
  await again.approve();
  expect(told.slice(1)).toEqual(['Already Paid']);
  expect(await services.fundsOf('btc', payees[0])).toBe(100_000n);
});

// Pays a real invoice of the local shop, whose details come from the request itself. 36.990003 ETH
// is far more in wei than a number holds exactly, so a digit lost on the way would miss the price.
it.each([
  ['btc', 50, 'USD'],
  ['eth', 50, 'USD'],
  // A number holds more digits of it than it shows.
  ['eth', 36.990003, 'ETH'],
] as const)('pays what a shop asks for in %s: %d %s', async (coin, price, currency) => {
  const wallet = await fund(coin, coin === 'btc' ? 9_000_000 : '40000000000000000000');
  const payProUrl = await services.createInvoice(price, { currency });
  const paypro = (await device.get(PayproProvider).getPayProDetails(payProUrl, coin))!;
  const { amount, toAddress, data, requiredFeeRate } = paypro;
  const page = open(wallet, {
    ...{ amount, toAddress, data, paypro, payProUrl },
    requiredFeeRate: coin === 'eth' ? requiredFeeRate : requiredFeeRate! * 1024,
  });
  await ready(page);
  // The shop refuses once. The fault is matched by the last ten characters of the address of the
  // invoice.
  await services.fail({ path: payProUrl.slice(-10), status: 400, times: 1 });
  await page.approve();
  // After a refusal the same page can be approved again, and the shop then counts the invoice as
  // paid.
  await page.approve();
  expect(told).toEqual(['The merchant refused the payment', 'FinishModalPage']);
  expect(await services.isPaid(payProUrl)).toBe(true);
});
