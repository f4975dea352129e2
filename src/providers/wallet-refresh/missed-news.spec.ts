/*
 * Follows payments that arrive while the app is in the background, with a real device setup and a
 * local wallet service. Two wallets are made for each test and stripped of their listeners, so
 * that news reaches WalletRefresh only when payWallet publishes it. A test then pauses and resumes
 * the platform around payments and waits until history and balance agree with them.
 */
import { Platform } from '@ionic/angular';
import type { Notification } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { EventsProvider } from '../events/events.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import { WalletRefresh } from './wallet-refresh.provider';

let services: LocalServices;
let device: TestDevice;
let wallet: Wallet;
let other: Wallet;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
  wallet = await device.createWallet({ coin: 'btc' });
  other = await device.createWallet({ coin: 'bch' });
  // The tests say when there is news.
  for (const client of [wallet, other]) client.removeAllListeners();
  device.get(WalletRefresh).start();
  // Both first statuses have to be in, or a request left over from the start could be taken for
  // one that the test caused.
  await vi.waitFor(() => {
    for (const { cachedStatus } of [wallet, other]) expect(cachedStatus?.isValid).toBe(true);
  });
});
afterEach(() => device.stop());
afterAll(() => services.leave());

const pause = () => device.get(Platform).pause.next();
const resume = () => device.get(Platform).resume.next();

async function payWallet(amount: number): Promise<void> {
  await services.fund('btc', await device.get(WalletProvider).getAddress(wallet), amount);
  device.get(EventsProvider).publish('twsEvent', wallet.id, 'NewIncomingTx', {} as Notification);
}

/**
 * Takes the amounts with the newest first, as the history lists them. It needs at least one, since
 * the sum has no start value.
 */
function expectPayments(...amounts: number[]): Promise<void> {
  return vi.waitFor(() => {
    expect(wallet.completeHistory?.map(({ amount }) => amount)).toEqual(amounts);
    const total = amounts.reduce((sum, amount) => sum + amount);
    expect(wallet.cachedStatus).toMatchObject({ isValid: true, totalBalanceSat: total });
  });
}

it('asks on the return to the app about what had news, and about nothing else', async () => {
  const asked = [wallet, other].map((wallet) => vi.spyOn(wallet, 'getStatus'));
  pause();
  resume();
  pause();
  await payWallet(5000);
  // In the background the news only marks the status as outdated: the balance is still 0, although
  // 5000 have been paid.
  expect(wallet.cachedStatus).toMatchObject({ isValid: false, totalBalanceSat: 0 });
  resume();
  await expectPayments(5000);
  expect(asked.map(({ mock }) => mock.calls.length > 0)).toEqual([true, false]);
});

it('shows what was paid meanwhile, though an answer of before that comes last', async () => {
  let arrive: (() => void) | undefined;
  const getStatus = wallet.getStatus.bind(wallet);
  // The service is asked at once, before any payment, but its answer is held in `arrive`. Only
  // this first call is held; later ones get through. The old answer is let go after both payments,
  // and the balance must still end at 5700.
  vi.spyOn(wallet, 'getStatus').mockImplementationOnce((options, done) =>
    getStatus(options, (...answer) => (arrive = () => done(...answer))),
  );
  device.get(EventsProvider).publish('Local/WalletFocus', { walletId: wallet.id, force: true });
  await vi.waitFor(() => expect(arrive).toBeDefined());
  pause();
  await payWallet(5000);
  resume();
  await payWallet(700);
  arrive!();
  await expectPayments(700, 5000);
});

it('shows what reached a new wallet before its news were first asked for', async () => {
  // Holds back the first request for news, so the payment falls between the first status, which is
  // still empty, and the first notifications. Unlike the two wallets above, this one keeps its
  // listeners.
  const letNewsCome = services.hold('/getNotifications');
  const fresh = await device.createWallet({ coin: 'btc' });
  await vi.waitFor(() => expect(fresh.cachedStatus?.isValid).toBe(true));
  await services.fund('btc', await device.get(WalletProvider).getAddress(fresh), 5000);
  letNewsCome();
  await vi.waitFor(() => expect(fresh.cachedStatus?.totalBalanceSat).toBe(5000), 5000);
  expect(fresh.completeHistory).toBeUndefined();
});
