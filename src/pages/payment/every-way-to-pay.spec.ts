/*
 * Takes every entry of WAYS through the steps of a payment: the entry gives `begin`, that gives
 * `open` for one payment, and that gives `approve`. The first test lets the faults of TROUBLES
 * strike during approval, then restarts the app and opens the same payment again until the user is
 * told. The second ends the app just before it tells. Both then compare what the wallet service
 * has with the number of payments begun, so a wallet keeps its history from round to round.
 */
import type { Status } from 'wallet-client';
import type { Fault } from '../../../services/fault';
import { wait } from '../../models/wait';
import { answerOf } from '../../providers/twc/answer-of';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { WAYS, payer, prepareDevice, setStage, stage } from '../../testing/ways-to-pay';

/**
 * Every way to pay, with trouble at each step: whatever gets lost, what was approved leaves the wallet
 * once, and the user hears of it.
 */

setStage();

const SILENCE: Fault[] = ['getTx', 'removeTxProposal', '/invoices/'].map((path) => ({
  path,
  status: 503,
}));

/**
 * Two single rows and five for each of three paths make 17, all paid from one wallet in this
 * order, so the last row expects 17 payments.
 */
const TROUBLES: [string, ...Fault[]][] = [
  // When everyone has given it up.
  ['the merchant takes it late', { path: '/i/', status: 504, times: 1, workDelay: 100 }],
  ['createTxProposal fails', { path: 'createTxProposal', status: 503, times: 1 }],
  ...['publishTxProposal', 'pushSignatures', 'broadcastTxProposal'].flatMap(
    (path): typeof TROUBLES => [
      [`${path} fails`, { path, status: 503, times: 1 }],
      [`${path} is answered in vain`, { path, status: 503, times: 1, afterWork: true }],
      [`${path} fails, and nobody answers`, { path, status: 503 }, ...SILENCE],
      [`${path} is done, but nobody answers`, { path, status: 503, afterWork: true }, ...SILENCE],
      [`${path} is done late`, { path, status: 504, times: 1, workDelay: 100 }],
    ],
  ),
];

/** What the service has of the paying wallet. */
async function readWallet() {
  const status = await answerOf<Status>((done) => payer().getStatus({}, done));
  const history = await answerOf<{ action: string }[]>((done) => payer().getTxHistory({}, done));
  // Received funds are left out, since they are no payments. A proposal left behind would show in
  // the other two figures even if nothing was paid twice.
  return {
    payments: history.filter(({ action }) => action !== 'received').length,
    proposals: status.pendingTxps.length,
    locked: status.balance.lockedAmount,
  };
}

it.each(Object.keys(WAYS))('pays once, whatever happens: %s', { timeout: 120_000 }, async (way) => {
  const begin = await WAYS[way]();
  for (const [index, [trouble, ...faults]] of TROUBLES.entries()) {
    // A flag left from the round before would skip the retries and pass the check below.
    stage.isToldOf = false;
    const open = await begin();
    const approve = await open();
    await stage.services.fail(...faults);
    // Two approvals at once, like a double tap, have to make one payment.
    await Promise.all([approve(), approve()]);
    await stage.services.fail();
    // Work that is done late must land before the retry looks for it: a `workDelay` of 100 waits
    // 200 ms, and faults without one wait 0.
    await wait(Math.max(0, ...faults.map(({ workDelay = 0 }) => 2 * workDelay)));
    for (let tries = 0; !stage.isToldOf && tries < 3; tries++) {
      await stage.device.restart();
      await prepareDevice();
      const approveAgain = await open();
      // Opening may already tell of the earlier payment, and then there is nothing left to
      // approve.
      if (!stage.isToldOf) await approveAgain();
    }
    expect.soft(stage.isToldOf, trouble).toBe(true);
    await stage.services.mine('btc');
    // The count grows by one with each round: the third trouble, at index 2, expects 3.
    const expected = { payments: index + 1, proposals: 0, locked: 0 };
    expect(await readWallet(), trouble).toEqual(expected);
    await stage.device.get(WalletProvider).fetchStatus(payer(), { force: true });
  }
});

// A gift card that was delivered stands among the user's cards, and the next one is another.
const UNSEEN = Object.keys(WAYS).filter((way) => way !== 'gift card');

it.each(UNSEEN)('pays once, though the app ends before it tells so: %s', async (way) => {
  const open = await (await WAYS[way]())();
  const approve = await open();
  // `PaymentFinish.tell` waits for `opened` before it calls `noteTold`. With a promise that never
  // settles, the payment is made but not noted as told, which is the moment to end the app.
  const never = new Promise<never>(() => undefined);
  const tell = vi.spyOn(stage.device.get(OverlayProvider), 'openModal');
  tell.mockReturnValue({ opened: never, closed: never } as never);
  // Not awaited, because it may hang on the modal for good.
  void approve();
  await vi.waitFor(() => expect(tell).toHaveBeenCalled(), 20_000);
  await stage.device.restart();
  await prepareDevice();
  const approveAgain = await open();
  if (!stage.isToldOf) await approveAgain();
  expect(stage.isToldOf).toBe(true);
  await stage.services.mine('btc');
  expect(await readWallet()).toMatchObject({ payments: 1 });
});
