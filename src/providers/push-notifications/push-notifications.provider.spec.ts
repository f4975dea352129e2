/*
 * Runs the push provider on a test device with a fake phone, against local services that record
 * the pushes they send. Most checks don't look at subscriptions but at their effect: the service
 * announces something, and the pushes to this phone's token show which wallets it is subscribed
 * for. The device, the phone and the providers are shared variables that `open` fills, so a test
 * calls it before anything else, and `restart` fetches the providers anew but keeps the phone.
 * After a test, the timers and the services are put back in order and the device is stopped.
 */
import { Platform } from '@ionic/angular';
import type { Wallet } from '../../models/wallet';
import { Push, PushMessaging } from '../../platform/push-messaging/push-messaging';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Outbox } from '../outbox/outbox.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TwcProvider } from '../twc/twc.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import { PushNotificationsProvider } from './push-notifications.provider';

/**
 * Numbers the phones, so that tokens differ between tests. The services outlive a test, and a
 * subscription left by an earlier phone must not count for the present one.
 */
let phones = 0;

/** The phone: what a test sends to it, and its tokens, if it is to have none or another at times. */
class Phone implements Pick<PushMessaging, keyof PushMessaging> {
  readonly token = `token ${++phones}`;
  readonly tokens: (string | undefined)[] = [];
  receive!: (push: Push) => void;
  /**
   * Answers from `tokens` as long as it holds something, then with the phone's own token. The
   * length decides, not the value, because an undefined entry is an answer too: the phone has no
   * token.
   */
  readonly getToken = vi.fn<PushMessaging['getToken']>(() =>
    Promise.resolve(this.tokens.length ? this.tokens.shift() : this.token),
  );
  readonly clearAll = vi.fn(() => Promise.resolve());
  /**
   * `receive` is unset until the provider listens, so a test that sends pushes has to be sure that
   * this has happened.
   */
  readonly listen = vi.fn((handler: (push: Push) => void) => {
    this.receive = handler;
    return Promise.resolve();
  });
}

const sheet = { present: () => Promise.resolve() };

let services: LocalServices;
let device: TestDevice;
let phone: Phone;
let profiles: ProfileProvider;
let pushes: PushNotificationsProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});

afterEach(async () => {
  // Comes first, since the calls to the services and the next test need real time, and some tests
  // end with fake timers.
  vi.useRealTimers();
  await services.fail();
  device.stop();
});

afterAll(() => services.leave());

/**
 * The fields given replace the default ones as a whole: with `{ isPhoneShell: false }`, `isIOS` is
 * not set either.
 */
async function open(fields: Partial<PlatformProvider> = { isPhoneShell: true, isIOS: true }) {
  phone = new Phone();
  device = await TestDevice.start(undefined, undefined, [
    { provide: ActionSheetProvider, useValue: { createInfoSheet: () => sheet } },
    { provide: PushMessaging, useValue: phone },
    { provide: PlatformProvider, useValue: { ua: 'phone', getOS: () => ({}), ...fields } },
  ]);
  startPushes();
}

/**
 * The phone stays the same object, so its token, the answers still queued and the counts of its
 * calls carry over. The providers are new, and `startPushes` must put them in the shared
 * variables.
 */
async function restart(): Promise<void> {
  await device.restart();
  startPushes();
}

function startPushes(): void {
  device.get(AppProvider).info.packageNameId = 'org.fernwick.wallet';
  profiles = device.get(ProfileProvider);
  pushes = device.get(PushNotificationsProvider);
  device.get(Outbox).start();
  pushes.init();
}

const hashOf = ({ id }: Wallet) => device.get(TwcProvider).getCryptoHelper().sha256(id);

/** What reaches this phone when the service has something to tell everyone. */
async function pushed() {
  // Remembers how many pushes there were, to cut them off afterwards: with 3 before and 5 after
  // the announcement, `slice(3)` leaves the 2 new ones, of which those to other tokens are
  // dropped.
  const { length } = await services.pushes();
  await services.announce('Hello', 'All is well');
  return (await services.pushes()).slice(length).filter(({ token }) => token === phone.token);
}

/** In the end. */
async function expectPushesOf(...wallets: Wallet[]): Promise<void> {
  const hashes = wallets.map(hashOf).sort();
  // A subscription may reach the service late, so each try makes a new announcement and looks at
  // that one alone. Both lists are sorted as the order of arrival doesn't matter, but a wallet
  // that is told twice fails the comparison. Without wallets, it waits for an announcement that
  // brings nothing.
  await vi.waitFor(async () =>
    expect((await pushed()).map(({ message }) => message['walletId']).sort()).toEqual(hashes),
  );
}

async function switchOff(): Promise<void> {
  device.get(ConfigProvider).set({ pushNotificationsEnabled: false });
  pushes.disable();
  // A restart right after this must find the setting stored as off.
  await device.get(ConfigProvider).whenSaved();
}

it('hears of all wallets, and understands what it hears', async () => {
  await open();
  const [wallet, other] = [
    await device.createWallet({ coin: 'btc' }),
    await device.createWallet({ coin: 'bch' }),
  ];
  await expectPushesOf(wallet, other);
  const sent = await pushed();
  expect(sent[0]).toMatchObject({ platform: 'ios', packageName: 'org.fernwick.wallet' });

  const heard: unknown[] = [];
  wallet.on('notification', ({ type, data }) => heard.push(type, data));
  const config = device.get(ConfigProvider);
  config.set({ lastNotificationsFor: { [wallet.id]: 'earlier' } });
  // Pushes for both wallets come in, yet `heard` ends up with one type and one piece of data: a
  // wallet tells its listeners just what is meant for itself.
  for (const { message } of sent) phone.receive({ ...message, wasTapped: false });
  expect(heard).toEqual(['CustomMessage', { subject: 'Hello', message: 'All is well' }]);
  // What happened since then is still to be told.
  expect(config.get().lastNotificationsFor).toMatchObject({ [wallet.id]: 'earlier' });

  pushes.clearAllNotifications();
  expect(phone.clearAll).toHaveBeenCalledOnce();
  await switchOff();
  pushes.clearAllNotifications();
  // Still once in total: with pushes switched off, the second call doesn't get to the phone.
  expect(phone.clearAll).toHaveBeenCalledOnce();
  await expectPushesOf();
});

/**
 * Ways in which pushes come to an end; the names complete the title of the test below. The
 * functions read `profiles` and `device` when they run, as neither is set yet when this table is
 * made.
 */
const ENDS: Record<string, (wallet: Wallet) => Promise<unknown>> = {
  'were switched off': switchOff,
  'are of a deleted wallet': (wallet) => profiles.deleteWalletGroup(wallet.keyId, [wallet]),
  'are of a hidden wallet': async ({ id }) => {
    await profiles.toggleHideWalletFlag(id);
    device.get(EventsProvider).publish('Local/WalletListChange');
  },
  'are of a wallet at another service': async ({ id }) => {
    const config = device.get(ConfigProvider);
    config.set({ twsFor: { [id]: 'http://wallets.invalid/tws/api' } });
    await config.whenSaved();
  },
};

it.each(Object.entries(ENDS))('gets no more pushes that %s', async (_, end) => {
  await open();
  const wallet = await device.createWallet({ coin: 'btc' });
  await expectPushesOf(wallet);
  // Neither the first try nor the one at the next start gets through.
  await services.fail({ path: 'pushNotificationsUnsubscribe', status: 503 });
  await end(wallet);
  await restart();
  // From here on the service can hear of the end. What is to be unsubscribed must have outlasted
  // two starts by then, even where the wallet itself is gone from the profile.
  await services.fail();
  await restart();
  await expectPushesOf();
});

it('subscribes at the next start what the service has not heard', async () => {
  await open();
  // With `times: 1` just the first request fails, so the one after the restart gets through. The
  // wallet has to be created all the same.
  await services.fail({ path: 'pushNotificationsSubscribe', status: 503, times: 1 });
  const wallet = await device.createWallet({ coin: 'btc' });
  await restart();
  await expectPushesOf(wallet);
  await switchOff();
  await expectPushesOf();
});

/** Switches pushes off and on while the service doesn't know the wallet. */
async function subscribeInVain(): Promise<void> {
  const [wallet] = profiles.getWallets();
  // Watches from before the switch, so that the wait below ends with a call that this round has
  // made.
  const subscribe = vi.spyOn(wallet, 'pushNotificationsSubscribe');
  await switchOff();
  device.get(ConfigProvider).set({ pushNotificationsEnabled: true });
  pushes.init();
  await vi.waitFor(() => expect(subscribe).toHaveBeenCalled());
}

it.each([
  ['', () => Promise.resolve()],
  [', though it subscribed in vain meanwhile', subscribeInVain],
])('hears of a lost wallet that another device has recreated%s', async (_, happen) => {
  await open();
  const wallet = await device.createWallet({ coin: 'btc' });
  await expectPushesOf(wallet);
  const desktop = await TestDevice.start();
  const { mnemonic } = device.get(KeyProvider).get(wallet.keyId);
  // Has to come before the wallets are lost, since an import finds only what the service still
  // has.
  const [copy] = await desktop.get(ProfileProvider).importMnemonic(mnemonic!);
  await services.loseWallets();
  await happen();
  await desktop.get(WalletProvider).recreate(copy);
  desktop.stop();
  wallet.setNotificationsInterval(1);
  await expectPushesOf(wallet);
});

it('is as it was switched last, however slow the service is to hear that it is on', async () => {
  await open();
  // The wallet doesn't exist yet, so the spies sit on the prototype that its client will inherit
  // from.
  const { prototype } = device.get(TwcProvider).Client;
  const subscribe = vi.spyOn(prototype, 'pushNotificationsSubscribe');
  const unsubscribe = vi.spyOn(prototype, 'pushNotificationsUnsubscribe');
  await services.fail({ path: 'pushNotificationsSubscribe', delay: 500, times: 1 });
  const wallet = await device.createWallet({ coin: 'btc' });
  // Switching off must fall into the 500 ms in which the service holds back its answer. Whichever
  // request is done last, the phone must end up without pushes.
  await vi.waitFor(() => expect(subscribe).toHaveBeenCalled());
  await switchOff();
  await vi.waitFor(() => expect(unsubscribe).toHaveBeenCalled());
  await expectPushesOf();
  device.get(ConfigProvider).set({ pushNotificationsEnabled: true });
  pushes.init();
  await expectPushesOf(wallet);
});

it('opens the wallet of a push that was tapped', async () => {
  await open();
  const [wallet, hidden] = [
    await device.createWallet({ coin: 'btc' }),
    await device.createWallet({ coin: 'bch' }),
  ];
  await profiles.toggleHideWalletFlag(hidden.id);
  await vi.waitFor(() => expect(phone.listen).toHaveBeenCalled());
  const opened: unknown[][] = [];
  device.get(EventsProvider).subscribe('OpenWallet', (...payload) => opened.push(payload));

  vi.useFakeTimers();
  const push = { notification_type: 'NewIncomingTx', wasTapped: true };
  // None of these four may open a wallet: one wasn't tapped, one is for a hidden wallet, one names
  // its wallet by the plain id and not the hash, and one names none. The 2000 ms that follow are
  // twice the delay measured below.
  phone.receive({ ...push, walletId: hashOf(wallet), wasTapped: false });
  phone.receive({ ...push, walletId: hashOf(hidden) });
  phone.receive({ ...push, walletId: wallet.id });
  phone.receive(push);
  await vi.advanceTimersByTimeAsync(2000);
  expect(opened).toEqual([]);

  phone.receive({ ...push, walletId: hashOf(wallet) });
  // Pins the delay at one second: nothing at 999 ms, the wallet at 1000.
  await vi.advanceTimersByTimeAsync(999);
  expect(opened).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(opened).toEqual([[wallet]]);

  pushes.disable();
  // The phone still has its handler after `disable`, so it is the provider that must ignore the
  // tap.
  phone.receive({ ...push, walletId: hashOf(wallet) });
  await vi.advanceTimersByTimeAsync(2000);
  expect(opened).toHaveLength(1);
});

it('asks for a token until there is one, or pushes are switched off', async () => {
  await open();
  await switchOff();
  device.get(ConfigProvider).set({ pushNotificationsEnabled: true });
  // Forgets the calls that `open` led to, but keeps the answers, so the counts below start at
  // zero.
  phone.getToken.mockClear();
  phone.listen.mockClear();
  phone.tokens.push(undefined, undefined);
  vi.useFakeTimers();
  pushes.init();
  // Two empty answers are queued, so the third try gets the token. With tries at 0, 5000 and
  // 10,000 ms, there are two by 9999 and the third comes with the next millisecond.
  await vi.advanceTimersByTimeAsync(9999);
  expect(phone.getToken).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1);
  // The phone asks the user the first time only.
  expect(phone.getToken.mock.calls).toEqual([[true], [false], [false]]);
  pushes.disable();

  phone.tokens.push(undefined, 'another');
  pushes.init();
  await vi.advanceTimersByTimeAsync(0);
  // Changes the setting without calling `disable`, so the try that is waiting must look at the
  // setting itself. The count stays at 4, three from before and one from this `init`, and
  // `another` is left in the queue for the fifth.
  device.get(ConfigProvider).set({ pushNotificationsEnabled: false });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(phone.getToken).toHaveBeenCalledTimes(4);
  device.get(ConfigProvider).set({ pushNotificationsEnabled: true });
  pushes.init();
  await vi.advanceTimersByTimeAsync(0);
  expect(phone.getToken).toHaveBeenCalledTimes(5);
  expect(phone.listen.mock.calls.length).toBeLessThanOrEqual(1);
});

it.each([
  ['the app is opened again', () => device.get(Platform).resume.next()],
  ['the network is back', () => dispatchEvent(new Event('online'))],
])('asks anew for a token that the phone failed to get, once %s', async (_, happen) => {
  await open();
  // Meant for the request after the restart. A rejection stands for a phone that failed, unlike an
  // undefined token, which is an answer.
  phone.getToken.mockRejectedValueOnce(new Error('SERVICE_NOT_AVAILABLE'));
  await restart();
  // What was tapped to start the app is not left for later.
  await vi.waitFor(() => expect(phone.listen).toHaveBeenCalledTimes(2));
  const wallet = await device.createWallet({ coin: 'btc' });
  await expectPushesOf();
  happen();
  await expectPushesOf(wallet);
  expect(phone.getToken).toHaveBeenLastCalledWith(false);
  // One for each start of the app: the token that came later must not add another handler, or a
  // push would be handled twice.
  expect(phone.listen).toHaveBeenCalledTimes(2);
});

it.each([
  ['a user who allows none', () => Promise.resolve(undefined)],
  ['a phone that is offline', () => Promise.reject(new Error('SERVICE_NOT_AVAILABLE'))],
])('asks %s once at a time, however often pushes are switched', async (_, answer) => {
  await open();
  await switchOff();
  phone.getToken.mockReset().mockImplementation(answer);
  vi.useFakeTimers();
  // Starts three times within 300 ms and leaves pushes on after the last round. If each start kept
  // a try of its own waiting, the time and the event below would bring up to three requests in
  // place of one.
  for (let i = 0; i < 3; i++) {
    device.get(ConfigProvider).set({ pushNotificationsEnabled: true });
    pushes.init();
    await vi.advanceTimersByTimeAsync(100);
    device.get(ConfigProvider).set({ pushNotificationsEnabled: i === 2 });
  }
  phone.getToken.mockClear();
  await vi.advanceTimersByTimeAsync(5000);
  dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(0);
  expect(phone.getToken).toHaveBeenCalledOnce();
});

it('does nothing in other builds', async () => {
  await open({ isPhoneShell: false });
  // Called directly as well, so that the check doesn't rest on `init` alone.
  pushes.handlePushNotifications();
  await device.createWallet({ coin: 'btc' });
  await expectPushesOf();
  expect(phone.getToken).not.toHaveBeenCalled();
  expect(phone.listen).not.toHaveBeenCalled();
});
