/*
 * Plays whole payments through `WalletProvider` on several test devices against one set of local
 * services that all tests share. A `Person` ties a device to a wallet id and keeps the balance
 * that the last payment announced, which the next `status()` waits for and uses up. The tests
 * create wallets, fund them, let people pay, sign, reject or remove, and wait for the news on the
 * other devices before they go on. The first two then compare the funds at the addresses with what
 * came in less the fees, in bigint.
 */
import type { CoinCode, Txp } from 'wallet-client';
import { UnsettledPayment } from '../../models/unsettled-payment';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { EventsProvider } from '../events/events.provider';
import { ProfileProvider } from '../profile/profile.provider';
import type { ExpectedBalance } from './wallet-status';
import { WalletProvider } from './wallet.provider';

/** What people do with their wallets, on devices of their own, until each base unit is accounted for. */

let services: LocalServices;
const devices: TestDevice[] = [];

beforeAll(async () => {
  services = await LocalServices.start();
});
afterEach(() => {
  // `splice(0)` empties the list as it hands the devices over, so the next test doesn't stop them
  // a second time.
  for (const device of devices.splice(0)) device.stop();
});
afterAll(() => services.leave());

/** Someone with a device and a wallet on it. */
class Person {
  /** What the app expects of the balance after a payment. */
  until?: ExpectedBalance;

  constructor(
    readonly device: TestDevice,
    private readonly walletId: string,
  ) {
    const wallet = this.wallet;
    void device.get(ProfileProvider).setBackupGroupFlag(wallet.keyId);
    device.get(ProfileProvider).setWalletBackup(walletId);
    wallet.setNotificationsInterval(0.1);
    // Each event overwrites the field, so one without an expected balance clears what an earlier
    // payment left.
    device.get(EventsProvider).subscribe('Local/TxAction', ({ until }) => (this.until = until));
  }

  /**
   * Looked up at each use and not kept, so after `device.restart()` a person goes on with the
   * wallet that the profile holds then.
   */
  get wallet(): Wallet {
    return this.device.get(ProfileProvider).getWallet(this.walletId)!;
  }

  get wallets(): WalletProvider {
    return this.device.get(WalletProvider);
  }

  /** Waits for what the last payment has left. */
  status() {
    const { until } = this;
    // Cleared before the fetch, or a later call would wait for a balance that is already history.
    // An unmet amount costs up to six requests with pauses of 0, 1.6, 3.2, 4.8 and 6.4 seconds,
    // and then the last answer is taken as it is.
    this.until = undefined;
    return this.wallets.fetchStatus(this.wallet, { force: true, until });
  }

  address(): Promise<string> {
    return this.wallets.getAddress(this.wallet);
  }

  async receive(amount: string): Promise<void> {
    const { coin } = this.wallet;
    await services.fund(coin, await this.address(), amount);
    await services.mine(coin);
    await this.status();
  }

  /** Proposes a payment, and signs it. */
  async pay(payee: Person, amount: number): Promise<Txp> {
    const outputs = [{ toAddress: await payee.address(), amount }];
    const txp = await this.wallets.createTx(this.wallet, { outputs, feeLevel: 'normal' });
    return this.wallets.publishAndSign(this.wallet, txp);
  }

  /** The one payment that waits for something. */
  async pending(): Promise<Txp> {
    await this.status();
    // Callers sign, reject or remove what this returns, so a leftover proposal must fail here and
    // not be picked by accident.
    expect(this.wallet.pendingTxps).toHaveLength(1);
    return this.wallet.pendingTxps![0];
  }

  hears(type: string): Promise<void> {
    // Passes at once if the type is in the news already, so it can't tell a second event of a type
    // from the first.
    return vi.waitFor(() => expect(this.device.news).toContain(type), 10_000);
  }

  async history(): Promise<string[]> {
    const history = await this.wallets.fetchTxHistory(this.wallet, undefined, { force: true });
    return history!.map(({ action }) => action);
  }

  /**
   * The status supplies just the addresses; the amounts come from `fundsOf` as bigints, so
   * rounding in the app's own totals can't hide a lost unit. Without addresses the sum is 0n.
   */
  async holdings(): Promise<bigint> {
    const { byAddress } = (await this.status()).balance;
    const { coin } = this.wallet;
    const funds = byAddress.map(({ address }) => services.fundsOf(coin, address));
    return (await Promise.all(funds)).reduce((sum, amount) => sum + amount, 0n);
  }
}

async function start(create: (profile: ProfileProvider) => Promise<Wallet>): Promise<Person> {
  const device = await TestDevice.start();
  // Listed before the wallet is created, so the device is stopped even if `create` fails.
  devices.push(device);
  const { id } = await create(device.get(ProfileProvider));
  return new Person(device, id);
}

function startSingle(coin: CoinCode): Promise<Person> {
  const singleAddress = coin === 'eth';
  return start((profile) => profile.createDefaultWallet(false, { coin, singleAddress }));
}

async function startShared(coin: CoinCode): Promise<Person[]> {
  const ann = await start((profile) =>
    profile.createWallet(false, { coin, name: 'Ours', myName: 'Ann', m: 2, n: 3 }),
  );
  const { secret } = (await ann.status()).wallet;
  const join = (myName: string) =>
    start((profile) => profile.joinWallet(false, { secret: secret!, myName }));
  const others = [await join('Bob'), await join('Carol')];
  // Bob joined before the group was full, so all three fetch their status again once Ann hears
  // that it is complete.
  await ann.hears('WalletComplete');
  for (const person of [ann, ...others]) await person.status();
  return [ann, ...others];
}

const feeOf = ({ exact }: Txp) => BigInt(exact.proposal.fee);

it.each(['btc', 'bch', 'nvx', 'eth'] as const)('people pay each other in %s', async (coin) => {
  const [ann, bob] = [await startSingle(coin), await startSingle(coin)];
  const unit = coin === 'eth' ? 10n ** 14n : 1n;
  // For eth this is 300000100000000000001, far beyond 2^53, so its last unit is lost wherever the
  // amount passes through a number. The round payments of 2 * 10^20 and 10^20 convert exactly.
  const received = 3_000_001n * unit + 1n;
  await ann.receive(String(received));

  const sent = await ann.pay(bob, Number(2_000_000n * unit));
  expect(sent).toMatchObject({ status: 'broadcasted' });
  expect(ann.device.busy).toEqual(['sendingTx', 'signingTx', 'broadcastingTx']);
  const left = Number(received - 2_000_000n * unit - feeOf(sent));
  // To as many digits as a number has.
  expect(ann.until!.totalAmount! / left).toBeCloseTo(1, 14);
  await ann.status();
  await bob.hears('NewIncomingTx');
  await services.mine(coin);

  await ann.device.restart();
  await bob.status();
  const back = await bob.pay(ann, Number(1_000_000n * unit));
  expect(await ann.history()).toEqual(['received', 'sent', 'received']);
  const fees = feeOf(sent) + feeOf(back);
  expect((await ann.holdings()) + (await bob.holdings())).toBe(received - fees);
});

it.each(['btc', 'bch', 'nvx'] as const)('people share a wallet of %s', async (coin) => {
  const payee = await startSingle(coin);
  const [ann, bob, carol] = await startShared(coin);
  await ann.receive('9000007');
  await bob.status();

  // Signed by two
  expect(await ann.pay(payee, 1_000_000)).toMatchObject({ status: 'pending' });
  // One signature of the two needed moves no funds, so there is no new balance to expect.
  expect(ann.until).toBeUndefined();
  await bob.hears('NewTxProposal');
  const first = await bob.wallets.publishAndSign(bob.wallet, await bob.pending());
  await carol.hears('NewOutgoingTx');

  // Rejected by two
  await services.mine(coin);
  await ann.status();
  await ann.pay(payee, 2_000_000);
  await bob.wallets.reject(bob.wallet, await bob.pending());
  // With two of three against it, two signatures can't be reached any more, so the second
  // rejection is final.
  const rejected = await carol.wallets.reject(carol.wallet, await carol.pending());
  expect(rejected).toMatchObject({ status: 'rejected' });
  await ann.hears('TxProposalFinallyRejected');

  // Removed
  await carol.pay(payee, 3_000_000);
  // `removeTx` returns a refusal instead of throwing it, so undefined is what shows success.
  expect(await carol.wallets.removeTx(carol.wallet, await carol.pending())).toBeUndefined();
  await ann.hears('TxProposalRemoved');

  // Sent later, by another velker
  await ann.pay(payee, 4_000_000);
  await services.fail({ path: 'broadcastTxProposal', status: 503, times: 1 });
  const signing = bob.wallets.publishAndSign(bob.wallet, await bob.pending());
  await expect(signing).rejects.toThrow('may have been sent');
  // Bob's signature was the second and stays valid though his broadcast failed, so Carol just
  // sends the payment and doesn't sign.
  const second = await carol.wallets.broadcastTx(carol.wallet, await carol.pending());

  await services.mine(coin);
  await ann.device.restart();
  expect(await ann.history()).toEqual(['sent', 'sent', 'received']);
  // Only the payments of 1,000,000 and 4,000,000 went out, which leaves 4,000,007 less their two
  // fees. The rejected and the removed one cost nothing.
  const left = 9_000_007n - 5_000_000n - feeOf(first) - feeOf(second);
  expect(await ann.holdings()).toBe(left);
  expect(ann.wallet.pendingTxps).toEqual([]);
  expect(ann.wallet.cachedStatus).toMatchObject({ totalBalanceSat: Number(left) });
  expect(await payee.holdings()).toBe(5_000_000n);
});

it('tells the last who signs that a silent merchant may take the payment yet', async () => {
  const [ann, bob] = await startShared('btc');
  await ann.receive('9000000');
  const payProUrl = await services.createInvoice(50);
  const outputs = [{ toAddress: await ann.address(), amount: 1_000_000 }];
  const order = { outputs, feeLevel: 'normal', payProUrl };
  await ann.wallets.publishAndSign(ann.wallet, await ann.wallets.createTx(ann.wallet, order));
  // Set after Ann has signed, so that the single failure meets Bob, whose signature completes the
  // payment and has it sent.
  await services.fail({ path: payProUrl.slice(-10), status: 504, times: 1 });
  const signing = bob.wallets.publishAndSign(bob.wallet, await bob.pending());
  await expect(signing).rejects.toThrow(UnsettledPayment);
});
