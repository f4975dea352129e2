/*
 * Runs payments through `WalletProvider` against a locally started service, from proposal to
 * broadcast, rejection or removal, often with a fault set at one step. The services are started
 * once and shared, while each test gets a new device and a funded bitcoin wallet in `wallet`. The
 * helpers read that variable when called, so a test that assigns another wallet to it redirects
 * them too. What the provider announces is gathered in `actions`, which shows whether the screens
 * would be told of a change, and which balance they should wait for.
 */
import type { Txp } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { WalletProvider } from './wallet.provider';

let services: LocalServices;
let device: TestDevice;
let wallets: WalletProvider;
let wallet: Wallet;
let actions: object[];

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
  wallets = device.get(WalletProvider);
  wallet = await device.createWallet({ coin: 'btc' });
  for (let i = 0; i < 3; i++) {
    // Three deposits on three addresses make 300,000, the sum that the expected balances below
    // start from. Each of them alone covers a payment of 50,000 with its fee, so several can be
    // pending at once.
    await services.fund('btc', await wallets.getAddress(wallet, true), 100_000);
  }
  await services.mine('btc');
  await wallets.fetchStatus(wallet);
  actions = [];
  // The callback looks up `actions` at each event, so a test may assign a new array halfway and
  // still receive what follows.
  device.get(EventsProvider).subscribe('Local/TxAction', (action) => actions.push(action));
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(async () => {
  // The services outlive the test, so a fault left in place would hit the next one.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

/** Gives the key of the wallet a password. */
async function protect(): Promise<void> {
  device.user.password = 'secret';
  await device.get(KeyProvider).encrypt(wallet.keyId);
  // Encrypting may have asked for the password as well. Counting starts after it, so that a test
  // sees just the prompts of its payments.
  device.user.prompts = 0;
}

/**
 * Creates a payment without publishing it. It goes to the wallet's own current address, so no
 * second wallet is needed.
 */
async function propose(): Promise<Txp> {
  const outputs = [{ toAddress: await wallets.getAddress(wallet), amount: 50_000 }];
  return wallets.createTx(wallet, { outputs, feeLevel: 'normal' });
}

/** As when the service is away. */
async function loseBalance(): Promise<void> {
  // Clearing the cache is not enough, as paying would ask for the balance again. The fault makes
  // that question fail, too.
  wallet.cachedStatus = undefined;
  await services.fail({ path: 'getBalance', status: 503 });
}

async function pending(): Promise<string[]> {
  const { pendingTxps } = await wallets.fetchStatus(wallet, { force: true });
  return pendingTxps.map(({ status }) => status);
}

// Each row spoils one condition for signing. The last column need only be a part of the error,
// since `toThrow` searches for a string within the message.
it.each([
  ['the password is missing', () => (device.user.password = ''), 'PASSWORD_CANCELLED'],
  ['the password is wrong', () => (device.user.password = 'x'), 'WRONG_PASSWORD'],
  ['the balance is unknown', loseBalance, 'not known'],
  [
    'the key is lost',
    () => device.get(KeyProvider).removeKey(wallet.keyId),
    'There is no private key',
  ],
])('publishes nothing if %s', async (_case, change, message) => {
  await protect();
  const txp = await propose();
  // The change comes after the proposal was created, so that the failure belongs to
  // `publishAndSign`.
  await change();
  await expect(wallets.publishAndSign(wallet, txp)).rejects.toThrow(message);
  // The fault has to go before `pending` asks for the status.
  await services.fail();
  // A published proposal would be listed here, so the empty list shows that the checks come before
  // publishing.
  expect(await pending()).toEqual([]);
  expect(actions).toEqual([]);
});

it('asks for a balance that got lost, also while the wallet is refreshed', async () => {
  const txp = await propose();
  wallet.cachedStatus = undefined;
  // Not awaited on purpose: the payment has to cope with a refresh that is still under way.
  const refresh = wallets.fetchStatus(wallet);
  await expect(wallets.publishAndSign(wallet, txp)).resolves.toMatchObject({
    status: 'broadcasted',
  });
  const until = { totalAmount: 300_000 - txp.amount - txp.fee };
  expect(actions).toEqual([{ walletId: wallet.id, until }]);
  await refresh;
});

it('signs several payments with one password, and tells which failed', async () => {
  await protect();
  for (let i = 0; i < 3; i++) await wallets.onlyPublish(wallet, await propose());
  const { pendingTxps: txps } = await wallets.fetchStatus(wallet);
  // `txps` still holds the removed payment, so signing meets one that the service no longer knows.
  await wallets.removeTx(wallet, txps[1]);
  // Removing a payment announces it, which must not count among the events of signing.
  actions = [];
  const openKey = vi.spyOn(device.get(KeyProvider), 'signer');
  const results = await wallets.signMultipleTxps(wallet, txps);
  expect(openKey).toHaveBeenCalledTimes(1);
  // Results keep the order of the payments, with a message in the place of the one that failed.
  expect(results).toMatchObject([
    { id: txps[0].id, status: 'broadcasted' },
    'Spend proposal not found',
    { id: txps[2].id, status: 'broadcasted' },
  ]);
  expect(device.user.prompts).toBe(1);
  // Two of three are paid. With a fee of 500 each, 300,000 − 2 × 50,500 leaves 199,000.
  const totalAmount = 300_000 - 2 * (txps[0].amount + txps[0].fee);
  expect(actions).toHaveLength(3);
  expect(actions).toContainEqual({ walletId: wallet.id });
  expect(actions).toContainEqual({ walletId: wallet.id, until: { totalAmount } });
});

it('sends several payments of eth in the order that the network takes', async () => {
  wallet = await device.createWallet({ coin: 'eth' });
  // One ether in wei is beyond the integers that a number holds exactly, hence the bigint turned
  // into a string.
  await services.fund('eth', await wallets.getAddress(wallet), 10n ** 18n + '');
  await services.mine('eth');
  for (let i = 0; i < 3; i++) await wallets.onlyPublish(wallet, await propose());
  const { pendingTxps } = await wallets.fetchStatus(wallet);
  // The network takes payments of one account by ascending nonce. Reversing the list checks that
  // the order of the argument doesn't decide, though the results still follow it.
  const txps = pendingTxps.toReversed();
  const results = await wallets.signMultipleTxps(wallet, txps);
  expect(results).toMatchObject(txps.map(({ id }) => ({ id, status: 'broadcasted' })));
});

it('knows that a payment of eth was sent which another device has signed meanwhile', async () => {
  wallet = await device.createWallet({ coin: 'eth' });
  await services.fund('eth', await wallets.getAddress(wallet), 10n ** 18n + '');
  await services.mine('eth');
  await wallets.onlyPublish(wallet, await propose());
  const [txp] = (await wallets.fetchStatus(wallet, { force: true })).pendingTxps;
  const { txid } = await wallets.publishAndSign(wallet, txp);
  // The same object as listed before the first signature is passed again. An equal `txid` shows
  // that the payment was found, not made twice.
  expect(await wallets.publishAndSign(wallet, txp)).toMatchObject({ status: 'broadcasted', txid });
});

it('knows that a payment was sent, though the answer got lost', async () => {
  const txp = await propose();
  // With `afterWork` the service does its work and then answers with an error, so only a look at
  // the proposal tells that it was sent.
  await services.fail({ path: 'broadcastTxProposal', status: 503, afterWork: true });
  const sent = await wallets.publishAndSign(wallet, txp);
  expect(sent.status).toBe('broadcasted');
  expect(sent.txid).toBeTruthy();

  // Here the lookup fails as well, so neither success nor failure may be claimed.
  await services.fail(
    { path: 'broadcast', status: 503, afterWork: true },
    { path: 'getTx', status: 503 },
  );
  const doubt = 'The payment may have been sent.';
  await expect(wallets.publishAndSign(wallet, await propose())).rejects.toThrow(doubt);

  // The service is slow, and sends it later.
  await services.fail({ path: 'broadcastTxProposal', status: 504, workDelay: 100 });
  // A lookup during the delay finds the payment not yet broadcast. That must not be taken as proof
  // that it never will be.
  await expect(wallets.publishAndSign(wallet, await propose())).rejects.toThrow(doubt);
});

it('goes on after a vote of which only the answer got lost', async () => {
  // One failure each: the lookup has to find the wallet's own vote, or a completed payment, and go
  // on from there.
  const fault = { status: 503, afterWork: true, times: 1 };
  await services.fail({ path: 'pushSignatures', ...fault }, { path: 'rejectTx', ...fault });
  const sent = await wallets.publishAndSign(wallet, await propose());
  expect(sent.status).toBe('broadcasted');
  await wallets.onlyPublish(wallet, await propose());
  const { pendingTxps } = await wallets.fetchStatus(wallet, { force: true });
  expect((await wallets.reject(wallet, pendingTxps[0])).status).toBe('rejected');
});

it('tells all who give the last signature at once that the payment was sent', async () => {
  const secret = () =>
    wallets.fetchStatus(wallet, { force: true }).then((status) => status.wallet.secret!);
  wallet = await device.createWallet({ coin: 'btc', name: 'Ours', myName: 'Ann', m: 2, n: 3 });
  const others = await Promise.all(['Bob', 'Carol'].map(() => TestDevice.start()));
  const velkers: [WalletProvider, Wallet][] = [];
  for (const other of others) {
    const joined = { secret: await secret(), myName: 'Member' };
    const wallet = await other.get(ProfileProvider).joinWallet(false, joined);
    velkers.push([other.get(WalletProvider), wallet]);
  }
  // The secret is not used here. The forced status lets the first device learn that all have
  // joined, as an incomplete wallet gets no address.
  await secret();
  await services.fund('btc', await wallets.getAddress(wallet, true), 100_000);
  await services.mine('btc');
  await wallets.fetchStatus(wallet, { force: true });
  // This is the first of two signatures, so either of the other devices can complete the payment.
  await wallets.publishAndSign(wallet, await propose());
  // Both sign at once though one signature is enough. The one that comes too late must find the
  // payment complete instead of failing.
  const sent = await Promise.all(
    velkers.map(async ([wallets, wallet]) => {
      const { pendingTxps } = await wallets.fetchStatus(wallet, { force: true });
      return wallets.publishAndSign(wallet, pendingTxps[0]);
    }),
  );
  expect(sent).toMatchObject([{ status: 'broadcasted' }, { status: 'broadcasted' }]);
  for (const other of others) other.stop();
});

it('pays although the browser repeats requests whose connection ends', async () => {
  const send = fetch;
  const repeated = new Set<string>();
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    // The first request to an address is sent twice and its first answer dropped, so the service
    // may get the same order again after having done it.
    if (!repeated.has(address)) await send(address, options);
    repeated.add(address);
    return send(address, options);
  });
  try {
    const sent = await wallets.publishAndSign(wallet, await propose());
    expect(sent.status).toBe('broadcasted');
    expect(await pending()).toEqual([]);
  } finally {
    vi.stubGlobal('fetch', send);
  }
});

it('removes a payment that the payee refuses', async () => {
  const txp = await propose();
  const body = { code: 'MERCHANT_REFUSED', message: 'Zu spät' };
  await services.fail({ path: 'broadcastTxProposal', status: 409, body });
  await expect(wallets.publishAndSign(wallet, txp)).rejects.toThrow(/^Zu spät$/);
  // `sendTx` rejects without waiting for the removal, so the list is polled until the payment is
  // gone.
  await vi.waitFor(async () => expect(await pending()).toEqual([]), 10_000);
});

it('expects nothing to be paid after a signature that failed', async () => {
  const txp = await propose();
  await services.fail({ path: 'pushSignatures', status: 503 });
  await expect(wallets.publishAndSign(wallet, txp)).rejects.toThrow('has a problem');
  // Without `until` the screens refresh but wait for no particular balance.
  expect(actions).toEqual([{ walletId: wallet.id }]);
  // Publishing had succeeded before the signature failed, so the payment stays and can be signed
  // later.
  expect(await pending()).toEqual(['pending']);
});

it('does not mind if a payment to remove is gone', async () => {
  const txp = await propose();
  // A payment that was just created is not accepted, so this is refused before the service is
  // asked.
  await expect(wallets.broadcastTx(wallet, txp)).rejects.toThrow('TX_NOT_ACCEPTED');
  expect(await wallets.removeTx(wallet, txp)).toBeUndefined();
  // The refusal is returned, not thrown, and the screens are told in both cases, which makes two
  // events.
  expect(await wallets.removeTx(wallet, txp)).toBeInstanceOf(Error);
  expect(actions).toHaveLength(2);
  await expect(wallets.getTxp(wallet, txp.id)).rejects.toThrow('Transaction proposal not found');
});

it('refuses to work on nothing', async () => {
  const nothing = undefined as unknown as Txp;
  await expect(wallets.removeTx(wallet, nothing)).rejects.toThrow('MISSING_PARAMETER');
});
