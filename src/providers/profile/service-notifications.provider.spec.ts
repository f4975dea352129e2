/*
 * Drives `ServiceNotifications` by emitting `notification` events on wallet clients and checks two
 * outputs: what reaches `twsEvent` subscribers and what is shown to the user. `open` must come
 * first, because it builds the injector, loads the configuration and subscribes; `listen` then
 * makes a wallet and attaches the service to it, and `notify` emits on that wallet. Results
 * collect in shared arrays that are emptied before each test. The last test skips these helpers
 * and runs whole profiles against local services, with real requests and real time.
 */
import { TestBed } from '@angular/core/testing';
import type { Notification } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { LocalServices } from '../../testing/local-services';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { ProfileProvider } from './profile.provider';
import { ServiceNotifications } from './service-notifications.provider';

const livenet = { network: 'livenet', coin: 'btc' };
const testnet = { network: 'testnet', coin: 'btc' };

/** What `twsEvent` told, and the notices shown. */
let events: string[];
let notices: string[];
const dismiss = vi.fn();

beforeEach(() => {
  events = [];
  notices = [];
  dismiss.mockReset();
});

// A fake clock or a stubbed `fetch` left behind would reach the next test, and the last one needs
// both to be real.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function open(build: Partial<PlatformProvider>, OSName = ''): Promise<void> {
  // The text is noted when the sheet is created, not when it is presented, so a test can check
  // `notices` right after `notify`. All sheets share one `dismiss`, so its call count covers all
  // notices of a test.
  const showNotice = (type: string, { title, body }: { title: string; body: string }) => {
    notices.push(`${title}: ${body}`);
    return { present: () => Promise.resolve(), dismiss };
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: PlatformProvider, useValue: { ...build, getOS: () => ({ OSName }) } },
      { provide: ActionSheetProvider, useValue: { createInfoSheet: showNotice } },
    ],
  });
  // No request gets out. The wallets still hear what is emitted, since `listenTo` attaches its
  // handlers before it asks the service, and `askForNews` catches a failure to initialize.
  vi.stubGlobal('fetch', () => Promise.reject(new Error('There is no connection')));
  vi.spyOn(console, 'error').mockReturnValue();
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(TwcProvider).load();
  TestBed.inject(EventsProvider).subscribe('twsEvent', (walletId, type, { id }) => {
    events.push(`${walletId} ${type} ${id}`);
  });
}

/** A wallet that the service knows, with this device's velker "me". */
async function listen(id = 'w1', fields: object = {}): Promise<Wallet> {
  const client = TestBed.inject(TwcProvider).getClient();
  // The fields go onto a real client, so `on` and `emit` are its own. Those passed in come last
  // and win: `testnet` replaces the `livenet` default, and `{ m: 1 }` the two signatures.
  const wallet = Object.assign(client, {
    ...{ id, name: 'A < B', velkerId: 'me', m: 2, ...livenet },
    ...fields,
  }) as unknown as Wallet;
  await TestBed.inject(ServiceNotifications).listenTo(wallet);
  return wallet;
}

/**
 * `createdOn` is in seconds and defaults to now, by the fake clock if one is set. That counts as
 * fresh, so a notice is shown at once instead of being gathered with missed news.
 */
function notify(
  wallet: Wallet,
  type: string,
  data: object = livenet,
  id = '1',
  createdOn = Date.now() / 1000,
): void {
  wallet.emit('notification', { id, type, data, createdOn } as Notification);
}

it('lets one block of the test network pass in ten seconds', async () => {
  await open({});
  vi.useFakeTimers();
  const [first, second] = [await listen('w1', testnet), await listen('w2', testnet)];
  // The first block passes at once and starts a period of ten seconds, which all wallets share.
  notify(first, 'NewBlock', testnet, 'a');
  vi.advanceTimersByTime(3000);
  // A valid status makes the invalidation visible: block b is held back from subscribers, yet its
  // wallet's cache must be marked stale immediately.
  second.cachedStatus = { isValid: true };
  notify(second, 'NewBlock', testnet, 'b');
  expect(second.cachedStatus.isValid, 'may have been confirmed').toBe(false);
  vi.advanceTimersByTime(3000);
  // At six seconds, c takes the place of the waiting b, although b belongs to another wallet. At
  // ten seconds c is passed on, and b is never told.
  notify(first, 'NewBlock', testnet, 'c');
  expect(events).toEqual(['w1 NewBlock a']);
  vi.advanceTimersByTime(4000);
  expect(events).toEqual(['w1 NewBlock a', 'w1 NewBlock c']);
  // The late passing of c began a new period, so d waits until second 20. By second 30 nothing is
  // waiting any more, and e passes without delay.
  notify(first, 'NewBlock', testnet, 'd');
  vi.advanceTimersByTime(10_000);
  expect(events).toHaveLength(3);
  vi.advanceTimersByTime(10_000);
  notify(second, 'NewBlock', testnet, 'e');
  expect(events).toHaveLength(4);

  // Blocks of the live network bypass the throttle, so two in a row add two events to the four
  // before.
  const wallet = await listen('w3');
  notify(wallet, 'NewBlock');
  notify(wallet, 'NewBlock');
  expect(events).toHaveLength(6);
});

it('asks often for a wallet that was opened before its turn to be listened to came', async () => {
  await open({});
  const wallet = TestBed.inject(TwcProvider).getClient() as Wallet;
  const setInterval = vi.spyOn(wallet, 'setNotificationsInterval');
  const notifications = TestBed.inject(ServiceNotifications);
  // The fast period is set before the wallet is initialized. `listenTo` must not put the slow one
  // back afterwards, or an open screen would be refreshed every 15 seconds instead of 5.
  notifications.setFastRefresh(wallet);
  await notifications.listenTo(wallet);
  expect(setInterval).toHaveBeenLastCalledWith(5);
});

it('drops what is not of the wallet, but remembers and shows it', async () => {
  await open({ isDesktopShell: true });
  // The data names the test network while the wallet is on the live one. `receive` saves the id
  // and shows the notice before it compares networks, so just the event is dropped.
  notify(await listen(), 'WalletComplete', testnet, '7');
  expect(events).toEqual([]);
  expect(notices).toEqual(['Wallet complete: Your wallet A &#60; B is complete.']);
  expect(TestBed.inject(ConfigProvider).get().lastNotificationsFor).toEqual({ w1: '7' });
});

it('shows messages to everyone once, until they are closed', async () => {
  await open({ isPhoneShell: true });
  vi.useFakeTimers();
  const message = { ...livenet, subject: 'Hello', message: 'One\r\ntwo\n<b>three</b>' };
  // Outside the desktop shell a message becomes a notice instead of an event. Its id 7 is
  // remembered across wallets, so the copy for w2 is not shown, and message 8 is skipped for
  // having no text.
  notify(await listen('w1'), 'CustomMessage', message, '7');
  notify(await listen('w2'), 'CustomMessage', message, '7');
  notify(await listen('w2'), 'CustomMessage', { subject: 'Empty' }, '8');
  notify(await listen('w2'), 'NewIncomingTx');
  // Ten seconds exceed the seven after which other notices close, which shows that a message stays
  // open.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(notices).toEqual(['Hello: One<br>two<br><b>three</b>']);
  expect(dismiss).not.toHaveBeenCalled();
  expect(events).toEqual(['w2 NewIncomingTx 1']);
});

// 150,000 units are formatted as 0.0015 BTC. With m = 1 a proposal waits for nobody else, so it
// gets no notice. `toString` exists on every plain object by inheritance, and must not be taken
// for a known notice type.
it.each([
  ['NewIncomingTx', { amount: 150_000 }, 2, /A payment of 0.0015 BTC has been received into/],
  ['NewVelker', { creatorId: 'other' }, 2, /^New velker/],
  ['NewVelker', { creatorId: 'me' }, 2, undefined],
  ['NewTxProposal', { creatorId: 'other' }, 2, /^New payment proposal/],
  ['NewTxProposal', { creatorId: 'me' }, 2, undefined],
  ['NewTxProposal', { creatorId: 'other' }, 1, undefined],
  ['NewAddress', {}, 2, undefined],
  ['toString', {}, 2, undefined],
])('tells on the desktop of %s with %j in a wallet of %i', async (type, data, m, notice) => {
  await open({ isDesktopShell: true });
  vi.useFakeTimers();
  notify(await listen('w1', { m }), type, { ...livenet, ...data });
  // Seven seconds is exactly when a notice closes by itself, so there must be as many dismissals
  // as notices.
  await vi.advanceTimersByTimeAsync(7000);
  expect(notices).toEqual(notice ? [expect.stringMatching(notice)] : []);
  expect(dismiss).toHaveBeenCalledTimes(notices.length);
  // Having no notice does not hold back the event: subscribers hear of own actions and unknown
  // types too.
  expect(events).toEqual([`w1 ${type} 1`]);
});

it('tells on the desktop neither of hidden wallets nor of hidden amounts', async () => {
  await open({ isDesktopShell: true });
  const payment = { ...livenet, amount: 150_000 };
  // A hidden wallet gets no notice at all, while a hidden balance merely switches to the text
  // without an amount. Both events are still published.
  notify(await listen('w1', { hidden: true }), 'NewIncomingTx', payment);
  notify(await listen('w2', { balanceHidden: true }), 'NewIncomingTx', payment);
  expect(notices).toEqual([
    'New payment received: A payment has been received into your wallet A &#60; B.',
  ]);
  expect(events).toEqual(['w1 NewIncomingTx 1', 'w2 NewIncomingTx 1']);
});

it('sums up on the desktop what happened before', async () => {
  await open({ isDesktopShell: true });
  vi.useFakeTimers();
  const [first, second] = [await listen(), await listen('w2', { name: 'Rent' })];
  const yesterday = Date.now() / 1000 - 86_400;
  const payment = { ...livenet, amount: 150_000 };
  // All 300 share one id and still count separately, since ids are compared for messages alone.
  // Being a day old, they pass the limit of 60 seconds and are gathered.
  for (let i = 0; i < 300; i++) notify(first, 'NewIncomingTx', payment, '1', yesterday);
  vi.advanceTimersByTime(1000);
  // This comes one second into the pause of two and starts it anew, so both wallets land in one
  // summary at second three. The fresh `WalletComplete` does not wait for it.
  notify(second, 'NewTxProposal', livenet, '1', yesterday);
  notify(second, 'WalletComplete');
  expect(notices.splice(0)).toEqual(['Wallet complete: Your wallet Rent is complete.']);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(notices.splice(0)).toEqual([
    'While you were away: ' +
      'A &#60; B: New payment received (300)<br>Rent: New payment proposal (1)',
  ]);
  // The single dismissal is that of `WalletComplete`, at second eight. The summary would have
  // closed at second ten, and the clock stands at eleven, so it stays until someone closes it.
  expect(dismiss).toHaveBeenCalledOnce();

  // One missed item alone is shown with its own text rather than as a summary with a count.
  notify(second, 'NewIncomingTx', payment, '1', yesterday);
  await vi.advanceTimersByTimeAsync(2000);
  expect(notices).toEqual([expect.stringMatching(/^New payment received: A payment of 0.0015/)]);
});

it('leaves notices to the system on a Mac, and shows none if the user wants none', async () => {
  await open({ isDesktopShell: true }, 'MacOS');
  const showNotice = vi.fn();
  vi.stubGlobal('desktop', { showNotice });
  const wallet = await listen();
  notify(wallet, 'CustomMessage', { subject: 'Hello', message: 'One\ntwo' });
  // The system's notice gets the plain text: neither line breaks nor signs are turned into markup
  // on this path.
  expect(showNotice).toHaveBeenCalledWith({ title: 'Hello', body: 'One\ntwo' });
  expect(notices).toEqual([]);

  TestBed.inject(ConfigProvider).set({ desktopNotificationsEnabled: false });
  notify(wallet, 'WalletComplete');
  expect(showNotice).toHaveBeenCalledOnce();
});

it('hears of a payment from the service, and goes on after a restart where it was', async () => {
  const services = await LocalServices.start();
  onTestFinished(() => services.leave());
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(KeyProvider).load();
  const heard: Notification[] = [];
  const hear = () =>
    TestBed.inject(EventsProvider).subscribe('twsEvent', (...[, , event]) => heard.push(event));
  hear();

  const profiles = TestBed.inject(ProfileProvider);
  profiles.createProfile();
  const wallet = await profiles.createDefaultWallet(true, { coin: 'btc' });
  const { address } = await answerOf<{ address: string }>((done) => wallet.createAddress({}, done));
  await services.fund('btc', address, 50_000);
  // The slow period of 15 seconds could outlast the wait of ten below.
  profiles.setFastRefresh(wallet);
  const payment = expect.objectContaining({ type: 'NewIncomingTx' }) as Notification;
  await vi.waitFor(() => expect(heard).toContainEqual(payment), 10_000);
  const last = heard.at(-1)!.id;
  expect(TestBed.inject(ConfigProvider).get().lastNotificationsFor).toEqual({ [wallet.id]: last });
  // The profile is loaded again in the same run, so the old wallet object lives on. With its
  // listeners it could add to `heard` beside its successor.
  wallet.removeAllListeners();

  heard.length = 0;
  await services.mine('btc');
  await profiles.loadAndBindProfile();
  await vi.waitFor(() => expect(heard).not.toEqual([]), 10_000);
  // The stored id is handed to `initialize` as the starting point, so nothing up to `last` may be
  // told again.
  expect(heard.every(({ id }) => id > last)).toBe(true);

  // Loading made new wallet objects, so the current one is fetched here instead of using `wallet`,
  // whose id is still valid.
  const [shown] = profiles.getWallets();
  await profiles.toggleHideWalletFlag(wallet.id);
  const ask = vi.spyOn(window, 'fetch');
  profiles.setFastRefresh(shown);
  // Hiding has paused the wallet's questions, and a screen that sets the fast period must not
  // start them again.
  expect(ask).not.toHaveBeenCalled();
  heard.length = 0;
  // This block arrives while the wallet is hidden. Showing it again resumes from the last saved
  // id, so the block is told late rather than lost.
  await services.mine('btc');
  await profiles.toggleHideWalletFlag(wallet.id);
  await vi.waitFor(() => expect(heard).not.toEqual([]), 10_000);
});
