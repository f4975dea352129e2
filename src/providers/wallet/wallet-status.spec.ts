/*
 * Tests how the status of a wallet is fetched, cached and turned into the amounts, proposals and
 * address that the app shows. Each test gets a new device with one btc wallet, while the local
 * services run for all of them. Where balances or proposals have to be exact, answerWith replaces
 * getStatus on the wallet; elsewhere the request goes to the local service. Many checks compare
 * object identity with wallet.cachedStatus, which tells a kept status from a replaced one.
 */
import { computed } from '@angular/core';
import type { Balance, Status, Txp } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { answerOf } from '../twc/answer-of';
import { WalletProvider } from './wallet.provider';

let services: LocalServices;
let device: TestDevice;
let wallets: WalletProvider;
let wallet: Wallet;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
  wallets = device.get(WalletProvider);
  wallet = await device.createWallet({ coin: 'btc' });
});
afterEach(() => {
  vi.useRealTimers();
  device.stop();
});
afterAll(() => services.leave());

/**
 * The numbers fit together: 100 - 10 locked leaves 90 available, and of the 70 confirmed, 70 - 5
 * leaves 65. The remaining 30 are unconfirmed. The tests below derive their expected amounts from
 * these.
 */
const balance: Balance = {
  totalAmount: 100,
  totalConfirmedAmount: 70,
  lockedAmount: 10,
  lockedConfirmedAmount: 5,
  availableAmount: 90,
  availableConfirmedAmount: 65,
  byAddress: [],
};

/** Lets the service tell balances and proposals that are hard to come by. */
function answerWith(
  fields: Partial<Status>,
  scanStatus: Status['wallet']['scanStatus'] = 'success',
) {
  // The given fields come last and so replace the defaults. Calling this again in a test changes
  // the answer for later requests.
  return vi.spyOn(wallet, 'getStatus').mockImplementation((_options, done) =>
    done(null, {
      wallet: { status: 'complete', velkers: [], singleAddress: false, scanStatus },
      balance,
      pendingTxps: [],
      preferences: {},
      serverMessages: [],
      ...fields,
    }),
  );
}

it('runs one fetch of a wallet at a time', async () => {
  // Not awaited, so that the second call meets a fetch that is still under way.
  const first = wallets.fetchStatus(wallet);
  await expect(wallets.fetchStatus(wallet)).rejects.toThrow('INPROGRESS');
  expect(await first).toBe(wallet.cachedStatus);
  expect(await wallets.fetchStatus(wallet)).toBe(wallet.cachedStatus);
});

it('says when the service does not know the wallet', async () => {
  const refusal = { status: 401, body: { code: 'NOT_AUTHORIZED' } };
  // Refused only once, so the second fetch shows that the wallet is usable again as soon as the
  // service answers.
  await services.fail({ path: 'getStatus', times: 1, ...refusal });
  await expect(wallets.fetchStatus(wallet)).rejects.toThrow('WALLET_NOT_REGISTERED');
  await wallets.fetchStatus(wallet);
});

/**
 * 60 is the 70 confirmed less all 10 locked, while 65 takes off only the 5 locked among confirmed
 * funds.
 */
const CONFIRMED = { spendableAmount: 60, lockedBalanceSat: 5, availableBalanceSat: 65 };

// Without unconfirmed funds 30 are pending, 100 - 70. With them nothing is pending, and 100 - 10
// leaves 90 to spend. For eth the setting makes no difference: the amounts are those of confirmed
// funds.
it.each<['btc' | 'eth', boolean, object]>([
  ['btc', false, { pendingAmount: 30, ...CONFIRMED, totalBalanceStr: '0.000001 BTC' }],
  ['btc', true, { pendingAmount: 0, spendableAmount: 90, availableBalanceSat: 90 }],
  ['eth', true, { pendingAmount: 30, ...CONFIRMED }],
])('counts the balance of %s, unconfirmed funds to spend: %s', async (...terms) => {
  const [coin, spendUnconfirmed, amounts] = terms;
  wallet.coin = coin;
  device.get(ConfigProvider).set({ wallet: { spendUnconfirmed } });
  answerWith({});
  expect(await wallets.fetchStatus(wallet)).toMatchObject({ isValid: true, ...amounts });
});

it('has nothing to spend, not less, once another velker has locked unconfirmed funds', async () => {
  // 0 confirmed less 10 locked would be -10, which must show as 0.
  answerWith({ balance: { ...balance, totalConfirmedAmount: 0 } });
  const status = await wallets.fetchStatus(wallet);
  expect(status).toMatchObject({ spendableAmount: 0, spendableBalanceStr: '0.00 BTC' });
});

it('follows a new currency without asking the service', async () => {
  const getStatus = answerWith({ balance: { ...balance, totalAmount: 1e8 } });
  await wallets.fetchStatus(wallet);
  // Read through computed, so the value changes only if signals announce it. It has no digits
  // until a rate has arrived, which happens after the fetch has returned.
  const shown = computed(() => wallet.cachedStatus!.totalBalanceAlternative);
  await vi.waitFor(() => expect(shown()).toMatch(/^\d/), 10_000);
  const dollars = shown();

  device.get(ConfigProvider).set({ wallet: { settings: { alternativeIsoCode: 'EUR' } } });
  await wallets.fetchStatus(wallet);
  await vi.waitFor(() => expect(shown()).not.toBe(dollars), 10_000);
  expect(wallet.cachedStatus).toMatchObject({ alternativeIsoCode: 'EUR' });

  // No source names it, which doesn't make the coins worthless.
  device.get(ConfigProvider).set({ wallet: { settings: { alternativeIsoCode: 'XYZ' } } });
  await wallets.fetchStatus(wallet);
  expect(shown()).toBeUndefined();
  // One request serves all three currencies: the later fetches only bring the cached status in
  // line with the settings.
  expect(getStatus).toHaveBeenCalledTimes(1);
});

// A balance of 100 is always answered, so a row with 1 request counts as reached and one with 6 as
// never reached. For eth a difference of 128 is ignored, the distance between neighbouring numbers
// around 1e18, but 2e13 is not. For btc a difference of 1 already counts.
it.each([
  ['btc', 101, 6],
  ['btc', 100, 1],
  // Less than numbers can tell apart in a large amount.
  ['eth', 100 + 128, 1],
  ['eth', 100 + 2e13, 6],
] as const)('waits for a balance of %s %s with %s requests', async (coin, totalAmount, count) => {
  wallet.coin = coin;
  const times: number[] = [];
  const getStatus = answerWith({});
  // Taken before the mock is replaced, as the new one passes each request on to it.
  const answer = getStatus.getMockImplementation()!;
  vi.useFakeTimers({ now: 0 });
  getStatus.mockImplementation((...request) => {
    times.push(Date.now());
    answer(...request);
  });
  const fetching = wallets.fetchStatus(wallet, { until: { totalAmount } });
  await vi.runAllTimersAsync();
  expect(await fetching).toBe(wallet.cachedStatus);
  // The waits grow by 1600 ms each time: 0, 1600, 3200, 4800, 6400. After the sixth request the
  // fetch gives the latest status instead of failing.
  expect(times).toEqual([0, 0, 1600, 4800, 9600, 16_000].slice(0, count));

  // The cached balance already meets this condition, so no request is added.
  await wallets.fetchStatus(wallet, { until: { totalAmount: 100 } });
  expect(getStatus).toHaveBeenCalledTimes(count);
});

it('keeps the balance while the service looks for funds', async () => {
  answerWith({});
  const known = await wallets.fetchStatus(wallet);
  // During a search the service may tell too little. The caller gets that answer, but the wallet
  // keeps its known status and is marked as scanning.
  answerWith({ balance: { ...balance, totalAmount: 1 } }, 'running');
  const status = await wallets.fetchStatus(wallet, { force: true });
  expect(status.balance.totalAmount).toBe(1);
  expect(wallet.cachedStatus).toBe(known);
  expect(wallet.scanning).toBe(true);
});

it('keeps the latest balance when a request fails, however late, and asks again', async () => {
  const getStatus = answerWith({});
  const known = await wallets.fetchStatus(wallet);
  // The error reaches the caller, yet the cached status stays on the wallet.
  getStatus.mockImplementation((_options, done) => done(new Error('offline'), undefined!));
  await expect(wallets.fetchStatus(wallet, { force: true })).rejects.toThrow('offline');
  expect(wallet.cachedStatus).toBe(known);

  let fail!: () => void;
  // Holds the answer back until fail is called. That works only if a request was made, so it also
  // shows that an unforced fetch asks again after a failure.
  getStatus.mockImplementation(
    (_options, done) => (fail = () => done(new Error('late'), undefined!)),
  );
  const late = wallets.fetchStatus(wallet);
  answerWith({ balance: { ...balance, totalAmount: 200 } });
  // A fetch that waits for a balance is not refused while another one is under way.
  const newer = await wallets.fetchStatus(wallet, { until: { totalAmount: 200 } });
  fail();
  // The late failure is outdone by the newer status, so the earlier caller gets that one and no
  // error.
  expect(await late).toBe(newer);
  expect(wallet.cachedStatus).toBe(newer);
});

it('asks again if something happened meanwhile', async () => {
  // The spy only counts; requests still reach the local service.
  const getStatus = vi.spyOn(wallet, 'getStatus');
  const fetching = wallets.fetchStatus(wallet);
  // Comes while the first answer is on its way, so the same fetch asks a second time before it
  // returns. What it then gives is valid, and the next call needs no request.
  wallets.invalidateCache(wallet);
  await fetching;
  expect(getStatus).toHaveBeenCalledTimes(2);
  await wallets.fetchStatus(wallet);
  expect(getStatus).toHaveBeenCalledTimes(2);
});

it('marks what waits for this velker', async () => {
  const txp = (fields: object) =>
    ({
      status: 'pending',
      outputs: [],
      actions: [],
      amount: 1,
      fee: 1,
      ...fields,
    }) as unknown as Txp;
  // The vote's actions replace the empty list in txp. By default the vote is that of this wallet's
  // velkerId; one by another leaves the proposal pending for us.
  const vote = (type: string, velkerId = wallet.velkerId) => ({ actions: [{ type, velkerId }] });
  answerWith({
    pendingTxps: [
      txp({ createdOn: 9e9, ...vote('accept', 'another') }),
      txp({ createdOn: 1, ...vote('accept'), deleteLockTime: 1 }),
      txp({ createdOn: 1, ...vote('reject') }),
    ],
  });
  await wallets.fetchStatus(wallet);
  const [waiting, accepted, rejected] = wallet.pendingTxps!;
  expect(waiting).toMatchObject({ statusForUs: 'pending', pendingForUs: true, canBeRemoved: true });
  // 9e9 seconds lies far in the future and is brought back to the present at most, while the 1 of
  // the accepted proposal stays.
  expect(waiting.createdOn * 1000).toBeLessThanOrEqual(Date.now());
  expect(waiting.wallet).toBe(wallet);
  expect(accepted).toMatchObject({ statusForUs: 'accepted', createdOn: 1 });
  expect(accepted).not.toHaveProperty('pendingForUs');
  expect(accepted).not.toHaveProperty('canBeRemoved');
  expect(rejected).toMatchObject({ statusForUs: 'rejected' });
});

it('renews an address that was paid', async () => {
  const address = await wallets.getAddress(wallet);
  await services.fund('btc', address, 100_000);
  await wallets.fetchStatus(wallet);
  // The paid address is still given out right after the fetch. Its replacement comes later, hence
  // the repeated check below.
  expect(await wallets.getAddress(wallet)).toBe(address);
  // Other devices have used up all that the service gives out.
  for (let i = 0; i < 20; i++) await answerOf<object>((done) => wallet.createAddress({}, done));
  // Set before the fetch, so that an alert during the renewal would be counted.
  const showAlert = vi.spyOn(device.user, 'showAlert');
  await wallets.fetchStatus(wallet);
  // Asserts inside the function, so that waitFor repeats it until a different address is given.
  const renewed = async () => expect(await wallets.getAddress(wallet)).not.toBe(address);
  await vi.waitFor(renewed, 10_000);
  expect(showAlert).not.toHaveBeenCalled();
});
