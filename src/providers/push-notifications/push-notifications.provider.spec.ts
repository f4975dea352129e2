import { TestBed } from '@angular/core/testing';
import type { CoinCode } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { Push, PushMessaging } from '../../platform/push-messaging/push-messaging';
import { LocalServices } from '../../testing/local-services';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { AppInfo, AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { PlatformProvider } from '../platform/platform.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TwcProvider } from '../twc/twc.provider';
import { PushNotificationsProvider } from './push-notifications.provider';

/** The phone: its tokens in the order in which they are asked for, and what a test sends to it. */
class Phone implements Pick<PushMessaging, keyof PushMessaging> {
  readonly tokens: (string | undefined)[] = ['token'];
  receive!: (push: Push) => void;
  readonly getToken = vi.fn<PushMessaging['getToken']>(() => Promise.resolve(this.tokens.shift()));
  readonly clearAll = vi.fn(() => Promise.resolve());
  readonly listen = vi.fn((handler: (push: Push) => void) => {
    this.receive = handler;
    return Promise.resolve();
  });
}

const sheet = { present: () => Promise.resolve() };

let services: LocalServices;
let phone: Phone;
let profiles: ProfileProvider;
let pushes: PushNotificationsProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});

beforeEach(() => {
  for (const method of ['debug', 'info', 'warn', 'log'] as const)
    vi.spyOn(console, method).mockReturnValue();
});

afterEach(() => {
  vi.useRealTimers();
  for (const wallet of profiles.getWallets({ showHidden: true })) wallet.removeAllListeners();
});

afterAll(() => services.leave());

async function open(fields: Partial<PlatformProvider> = { isPhoneShell: true, isIOS: true }) {
  phone = new Phone();
  TestBed.configureTestingModule({
    providers: [
      { provide: PushMessaging, useValue: phone },
      { provide: ActionSheetProvider, useValue: { createInfoSheet: () => sheet } },
      { provide: PlatformProvider, useValue: { ua: 'phone', getOS: () => ({}), ...fields } },
    ],
  });
  TestBed.inject(AppProvider).info = { packageNameId: 'org.fernwick.wallet' } as AppInfo;
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(KeyProvider).load();
  profiles = TestBed.inject(ProfileProvider);
  profiles.createProfile();
  pushes = TestBed.inject(PushNotificationsProvider);
}

const createWallet = (coin: CoinCode = 'btc'): Promise<Wallet> =>
  profiles.createDefaultWallet(true, { coin });

const hashOf = ({ id }: Wallet) => TestBed.inject(TwcProvider).getCryptoHelper().sha256(id);

/** Log lines that tell how subscriptions went. */
const outcomes = () =>
  TestBed.inject(Logger)
    .get()
    .map(({ msg }) => msg)
    .filter((msg) => /ubscription Push/.test(msg));

it('subscribes all wallets, and unsubscribes them when switched off', async () => {
  await open();
  const hidden = await createWallet('bch');
  profiles.toggleHideWalletFlag(hidden.id);
  pushes.init();
  await vi.waitFor(() => expect(outcomes()).toHaveLength(1));
  const wallet = await createWallet();
  pushes.updateSubscription(wallet);
  await vi.waitFor(() => expect(outcomes()).toHaveLength(2));
  await services.announce('Hello', 'All is well');
  const sent = await services.pushes();
  expect(sent.map(({ message }) => message['walletId']).sort()).toEqual(
    [hidden, wallet].map(hashOf).sort(),
  );
  expect(sent[0]).toMatchObject({
    token: 'token',
    platform: 'ios',
    packageName: 'org.fernwick.wallet',
  });

  // What the service sends is understood.
  const heard: unknown[] = [];
  wallet.on('notification', ({ type, data }) => heard.push(type, data));
  for (const { message } of sent) phone.receive({ ...message, wasTapped: false });
  expect(heard).toEqual(['CustomMessage', { subject: 'Hello', message: 'All is well' }]);

  pushes.clearAllNotifications();
  expect(phone.clearAll).toHaveBeenCalledOnce();
  pushes.disable();
  pushes.clearAllNotifications();
  expect(phone.clearAll).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(outcomes()).toHaveLength(4));
  expect(outcomes()).toContain(`${wallet.name}: Unsubscription Push Notifications Success.`);
  await services.announce('Hello', 'Is someone there?');
  expect(await services.pushes()).toHaveLength(sent.length);
});

it('stays off if it was switched off while the service was slow to hear that it is on', async () => {
  await open();
  await createWallet();
  await services.fail({ path: 'pushNotificationsSubscribe', delay: 500, times: 1 });
  pushes.init();
  await vi.waitFor(() => expect(phone.listen).toHaveBeenCalled());
  pushes.disable();
  await vi.waitFor(() => expect(outcomes()).toHaveLength(2), 10_000);
  const sent = await services.pushes();
  await services.announce('Hello', 'Is someone there?');
  expect(await services.pushes()).toEqual(sent);
});

it('opens the wallet of a push that was tapped', async () => {
  await open();
  const [wallet, hidden] = [await createWallet(), await createWallet('bch')];
  profiles.toggleHideWalletFlag(hidden.id);
  pushes.init();
  await vi.waitFor(() => expect(phone.listen).toHaveBeenCalled());
  const opened: unknown[][] = [];
  TestBed.inject(EventsProvider).subscribe('OpenWallet', (...payload) => opened.push(payload));

  vi.useFakeTimers();
  const push = { notification_type: 'NewIncomingTx', wasTapped: true };
  phone.receive({ ...push, walletId: hashOf(wallet), wasTapped: false });
  phone.receive({ ...push, walletId: hashOf(hidden) });
  phone.receive({ ...push, walletId: wallet.id });
  phone.receive(push);
  await vi.advanceTimersByTimeAsync(2000);
  expect(opened).toEqual([]);

  phone.receive({ ...push, walletId: hashOf(wallet) });
  await vi.advanceTimersByTimeAsync(999);
  expect(opened).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(opened).toEqual([[wallet]]);

  pushes.disable();
  phone.receive({ ...push, walletId: hashOf(wallet) });
  await vi.advanceTimersByTimeAsync(2000);
  expect(opened).toHaveLength(1);
});

it('asks for a token until there is one, or pushes are switched off', async () => {
  await open();
  phone.tokens.unshift(undefined, undefined);
  vi.useFakeTimers();
  pushes.init();
  await vi.advanceTimersByTimeAsync(9999);
  expect(phone.getToken).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1);
  // The phone asks the user the first time only.
  expect(phone.getToken.mock.calls).toEqual([[true], [false], [false]]);
  expect(phone.listen).toHaveBeenCalledOnce();
  pushes.disable();

  phone.tokens.push(undefined, 'another');
  pushes.init();
  await vi.advanceTimersByTimeAsync(0);
  TestBed.inject(ConfigProvider).set({ pushNotificationsEnabled: false });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(phone.getToken).toHaveBeenCalledTimes(4);
  TestBed.inject(ConfigProvider).set({ pushNotificationsEnabled: true });
  pushes.init();
  await vi.advanceTimersByTimeAsync(0);
  expect(phone.getToken).toHaveBeenCalledTimes(5);
  expect(phone.listen).toHaveBeenCalledOnce();
});

it('does nothing in other builds', async () => {
  await open({ isPhoneShell: false });
  pushes.init();
  pushes.handlePushNotifications();
  const wallet = await createWallet();
  pushes.updateSubscription(wallet);
  pushes.unsubscribe(wallet);
  expect(phone.getToken).not.toHaveBeenCalled();
  expect(phone.listen).not.toHaveBeenCalled();
  expect(outcomes()).toEqual([]);
});

it('names the wallet that could not be subscribed', async () => {
  await open();
  await createWallet();
  await createWallet('bch');
  vi.spyOn(console, 'error').mockReturnValue();
  await services.fail({ path: 'pushNotificationsSubscribe', times: 1, status: 500 });
  pushes.init();
  await vi.waitFor(() => expect(outcomes()).toHaveLength(2));
  await services.fail();
  const texts = outcomes().join('\n'); // In any order.
  expect(texts).toMatch(/^Personal Wallet .*: Subscription Push Notifications error\. ./m);
  expect(texts).toMatch(/^Personal Wallet .*: Subscription Push Notifications success\.$/m);
});
