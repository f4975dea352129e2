/*
 * Runs whole swaps on a test device with wallets funded at local services, and checks what the
 * user is told, which swaps are stored and what is left in the wallet. `openPage` enables swaps,
 * funds what is needed and waits for the offer. A test then plants a fault, a password or a later
 * clock and calls `confirmTx`. The `tell` spy collects the alerts, and `readShifts` reads the
 * stored swaps back.
 */
import type { MockInstance } from 'vitest';
import type { Wallet } from '../../../../models/wallet';
import { KeyProvider } from '../../../../providers/key/key.provider';
import type { OpenOverlay } from '../../../../providers/overlay/overlay';
import { OverlayProvider } from '../../../../providers/overlay/overlay.provider';
import { Payments } from '../../../../providers/payments/payments.provider';
import { PersistenceProvider } from '../../../../providers/persistence/persistence.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import {
  ShapeshiftProvider,
  type ShiftMap,
  type ShiftRecord,
} from '../../../../providers/shapeshift/shapeshift.provider';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { enableSwaps, logInToSwaps } from '../../../../testing/accounts';
import { createPage } from '../../../../testing/create-page';
import { TestDevice } from '../../../../testing/device';
import { type Funds, fundWallet } from '../../../../testing/funds';
import { LocalServices } from '../../../../testing/local-services';
import { ShapeshiftConfirmPage } from './shapeshift-confirm.page';

/** A swap at the real local service. */

let services: LocalServices;
let device: TestDevice;
let tell: MockInstance<PopupProvider['showAlert']>;
/**
 * Stands in for the page stack. The page takes itself for the one on top, and its navigation is
 * only recorded.
 */
const stack = {
  isOnTop: () => Promise.resolve(true),
  leave: vi.fn(),
  popToRoot: vi.fn(),
  push: vi.fn(),
};

beforeAll(async () => {
  // The services are started once for all tests, while each test gets a device of its own.
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  const popup = device.get(PopupProvider);
  // Every question is agreed to, so `confirmTx` gets past its confirmation without a user.
  vi.spyOn(popup, 'showConfirm').mockResolvedValue(true);
  tell = vi.spyOn(popup, 'showAlert').mockResolvedValue();
});
afterEach(async () => {
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

const fund = (...funds: Funds) => fundWallet(device, services, ...funds);

/** A wallet of two velkers, both of whom have to sign, and the second one's view of it. */
async function fundShared(other: TestDevice): Promise<[Wallet, Wallet]> {
  const wallets = device.get(WalletProvider);
  const opts = { coin: 'btc', name: 'Ours', myName: 'Ann', m: 2, n: 2 } as const;
  const shared = await device.createWallet(opts);
  // The status brings the secret that the second velker needs to join.
  const { wallet } = await wallets.fetchStatus(shared, { force: true });
  const secret = wallet.secret!;
  const view = await other.get(ProfileProvider).joinWallet(false, { secret, myName: 'Bob' });
  // Read again after the join, so that this side knows the wallet is complete before it asks for
  // an address.
  await wallets.fetchStatus(shared, { force: true });
  await services.fund('btc', await wallets.getAddress(shared), 25_000_000);
  // A mined block confirms the coins, so the payment does not depend on whether unconfirmed ones
  // may be spent.
  await services.mine('btc');
  await wallets.fetchStatus(shared, { force: true });
  return [shared, view];
}

/** The page of a swap that can be confirmed. */
async function openPage(payer?: Wallet, payee?: Wallet): Promise<ShapeshiftConfirmPage> {
  await enableSwaps(device);
  await logInToSwaps(device);
  const from = payer ?? (await fund('btc', 25_000_000));
  const to = payee ?? (await fund('bch', 10_000_000));
  // The amount is in coins, while funds are in base units: 0.02 BTC out of 25,000,000, which is
  // 0.25 BTC.
  const params = { id: from.id, toWalletId: to.id, amount: 0.02, useSendMax: false };
  const page = createPage(device, ShapeshiftConfirmPage, stack, params).instance;
  await page.ionViewDidEnter();
  // A failed preparation ends in an alert. Checking here stops the test at the cause and not at
  // some later line.
  expect(tell.mock.calls).toEqual([]);
  return page;
}

async function readShifts(): Promise<ShiftRecord[]> {
  const shifts = await new Promise<ShiftMap | undefined>((resolve) =>
    device.get(ShapeshiftProvider).getShapeshift((_error, shifts) => resolve(shifts)),
  );
  // No stored swaps at all reads as an empty list.
  return Object.values(shifts ?? {});
}

/**
 * With these two failing as well, the app can neither look up what became of a proposal nor take
 * it back.
 */
const SILENCE = ['getTx', 'removeTxProposal'].map((path) => ({ path, status: 503 }));

// With `SILENCE` the end of the payment stays unknown, so the swap must stay listed. In the last
// row only publishing fails, so the app can make sure that nothing was paid and removes the swap.
it.each([
  [
    'may have been sent',
    1,
    [{ path: 'broadcastTxProposal', status: 503, afterWork: true }, ...SILENCE],
  ],
  ['payment may exist', 1, [{ path: 'publishTxProposal', status: 503 }, ...SILENCE]],
  ['Could not send', 0, [{ path: 'publishTxProposal', status: 503 }]],
])('says "%s" after a failure, and keeps %i swaps', async (text, kept, faults) => {
  const page = await openPage();
  // The faults come after `openPage`, since the offer itself has to succeed.
  await services.fail(...faults);
  await page.confirmTx();
  expect(tell.mock.calls).toEqual([['Error', expect.stringContaining(text)]]);
  expect(await readShifts()).toHaveLength(kept);
});

it('pays no offer that expires while the password is asked for', async () => {
  const page = await openPage();
  const wallet = page.fromWallet()!;
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(wallet.keyId);
  const inAnHour = wallet.serviceTime() + 3_600_000;
  // The clock jumps only when the prompt opens: the offer is still valid when `confirmTx` starts
  // and has run out when the password is given.
  vi.spyOn(device.user, 'showPrompt').mockImplementation(() => {
    vi.spyOn(wallet, 'serviceTime').mockReturnValue(inAnHour);
    return Promise.resolve('secret');
  });
  await page.confirmTx();
  expect(tell.mock.calls).toEqual([['Error', 'This offer has expired. Please try again.']]);
  expect(await readShifts()).toEqual([]);
  const { balance } = await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  // A locked amount of 0 shows that no proposal was left behind holding coins.
  expect(balance).toMatchObject({ totalAmount: 25_000_000, lockedAmount: 0 });
});

it('lists no swap if the app ends while it asks for the password', async () => {
  const page = await openPage();
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(page.fromWallet()!.keyId);
  // This promise never settles, so the payment hangs at the prompt until the restart. For the same
  // reason `confirmTx` is not awaited below.
  const prompt = vi.spyOn(device.user, 'showPrompt').mockReturnValue(new Promise(() => undefined));
  void page.confirmTx();
  await vi.waitFor(() => expect(prompt).toHaveBeenCalled(), 10_000);
  await device.restart();
  await enableSwaps(device);
  expect(await readShifts()).toEqual([]);
});

it('lets no velker of a shared wallet sign once the offer has expired', async () => {
  const other = await TestDevice.start();
  const [shared, view] = await fundShared(other);
  const openModal = vi.spyOn(device.get(OverlayProvider), 'openModal');
  openModal.mockReturnValue({ closed: Promise.resolve({}) } as OpenOverlay<never>);
  // The app ends before the user can read it.
  vi.spyOn(device.get(Payments), 'noteTold').mockResolvedValueOnce();
  const page = await openPage(shared);
  await page.confirmTx();
  // The same two wallets give the same purpose, by which the page finds the earlier payment and
  // makes no second one.
  await openPage(shared, page.toWallet());
  const finishText = 'Proposal created';
  const finishComment = expect.stringMatching(/^0\.02 BTC .* nothing was paid a second/) as string;
  const told = openModal.mock.calls.map(([, texts]) => texts);
  expect(told).toEqual([{ finishText }, { finishText, finishComment }]);

  const { pendingTxps } = await other.get(WalletProvider).fetchStatus(view, { force: true });
  // Only Bob's clock is moved on. He never saw the offer, so the refusal has to come from the time
  // stored with the proposal.
  vi.spyOn(view, 'serviceTime').mockReturnValue(Date.now() + 3_600_000);
  const results = await other.get(Payments).signMultipleTxps(view, pendingTxps);
  expect(results).toEqual(['This offer has expired. Please try again.']);
  const { pendingTxps: left } = await other.get(WalletProvider).fetchStatus(view, { force: true });
  // The one acceptance is Ann's, from her own confirmation; the proposal still waits for a second.
  expect(left).toMatchObject([{ status: 'pending', actions: [{ type: 'accept' }] }]);
  other.stop();
});

it('pays nothing if the swap can not be stored', async () => {
  const page = await openPage();
  const write = vi.spyOn(device.get(PersistenceProvider), 'setShapeshift');
  // The swap is stored before anything is published, so a failing disk has to stop the payment.
  write.mockRejectedValue(new Error('Disk full'));
  await page.confirmTx();
  expect(tell.mock.calls).toEqual([['Error', 'Could not send transaction']]);
  const wallet = page.fromWallet()!;
  const { balance } = await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  expect(balance).toMatchObject({ totalAmount: 25_000_000, lockedAmount: 0 });
});

it('keeps a swap from before its payment on, also from a wallet that was not updated yet', async () => {
  const page = await openPage();
  page.fromWallet()!.cachedStatus = undefined;
  const wallet = page.fromWallet()!;
  // Bound before the spy replaces the method, so that the mock can still call the real one.
  const publish = wallet.publishTxProposal.bind(wallet);
  let kept = 0;
  // Reads the store at the moment of publishing. If `kept` is 1, the swap was there before any
  // coins could move.
  vi.spyOn(wallet, 'publishTxProposal').mockImplementationOnce((...payment) => {
    void readShifts().then((shifts) => {
      kept = shifts.length;
      publish(...payment);
    });
  });
  const closed = Promise.resolve({});
  const openModal = vi.spyOn(device.get(OverlayProvider), 'openModal');
  openModal.mockReturnValue({ closed } as OpenOverlay<never>);
  // A web page instead of a status must not disturb a payment that is made: the swap keeps the
  // status it was stored with.
  await services.fail({ path: '/txStat', body: '<h1>Welcome to our network</h1>' });
  await page.confirmTx();
  expect(tell.mock.calls).toEqual([]);
  expect(kept).toBe(1);
  expect(await readShifts()).toMatchObject([{ amount: '0.02 BTC', status: 'no_deposits' }]);
  expect(stack.push).toHaveBeenCalledWith('ShapeshiftPage', {}, { animated: false });
});
