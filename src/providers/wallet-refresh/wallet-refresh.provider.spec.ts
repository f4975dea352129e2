/*
 * Drives WalletRefresh on a fake clock, with fakes for the platform, the profile and the wallet
 * engine. A test hands its wallets to start(), publishes events or calls the refresh, lets seconds
 * go by with pass() and compares two logs: `asked`, which the fake engine fills, and `told`, which
 * the subscriptions fill. `failures`, `messages` and `answering` steer the engine and may be
 * changed between requests. As start() lets the first fetch happen and then clears both logs, what
 * that fetch should meet has to be set before it.
 */
import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular';
import { Subject } from 'rxjs';
import type { Balance, Notification } from 'wallet-client';
import type { TxHistoryItem, Wallet } from '../../models/wallet';
import { AppProvider } from '../app/app.provider';
import { EventsProvider } from '../events/events.provider';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { WalletProvider } from '../wallet/wallet.provider';
import { WalletRefresh } from './wallet-refresh.provider';

type WalletFake = Pick<Wallet, 'id' | 'keyId' | 'velkerId' | 'hidden'> & Partial<Wallet>;

/** What was asked of the wallets, each with the second in which that was: "a status@4". */
let asked: string[];
/** Each publication of the updates that screens wait for. */
let told: string[];
/** By wallet id. */
let failures: Record<string, Error>;
/**
 * By wallet id, as a status brings them.
 */
let messages: Record<string, object[]>;
/** The wallet service takes as long as this. */
let answering: Promise<void>;
let wallets: WalletFake[];

let pause: Subject<void>;
let resume: Subject<void>;
let refresh: WalletRefresh;
let events: EventsProvider;

/**
 * The `velkerId` is built from the id, so a test can pass `me in a` as the creator of news to make
 * it the wallet's own doing. Given fields come last and win over the defaults.
 */
function walletOf(id: string, fields: Partial<WalletFake> = {}): WalletFake {
  return { id, keyId: 'key', velkerId: `me in ${id}`, hidden: false, cachedStatus: {}, ...fields };
}

function note(id: string, what: string): void {
  asked.push(`${id} ${what}@${Math.round(Date.now() / 1000)}`);
}

function notify(walletId: string, type: string, creatorId?: string): void {
  events.publish('twsEvent', walletId, type, { creatorId } as Notification);
}

/**
 * Also runs the promise callbacks that are due, so pass(0) completes what needs no waiting time.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

/** Starts with all statuses fetched, and forgets that. */
async function start(...list: WalletFake[]): Promise<void> {
  // Comes before the refresh is injected and started, as the fake profile reads this list whenever
  // it is asked.
  wallets = list;
  refresh = TestBed.inject(WalletRefresh);
  refresh.start();
  await pass(0);
  asked = [];
  told = [];
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  // The clock starts at 0, so the seconds in `asked` count from the start of the test.
  vi.useFakeTimers({ now: 0 });
  asked = [];
  told = [];
  failures = {};
  messages = {};
  answering = Promise.resolve();
  pause = new Subject();
  resume = new Subject();
  const engine = {
    fetchStatus: async ({ id }: Wallet, opts: { until?: object }) => {
      note(id, opts.until ? 'status until' : 'status');
      // The failure is picked as the call begins. A request under way keeps its outcome even if
      // the test sets other failures before it ends.
      const failure = failures[id];
      // INPROGRESS is refused at once, while other failures take as long as a proper answer.
      if (failure?.message !== 'INPROGRESS') await answering;
      if (failure) throw failure;
      return { totalBalanceStr: `1.00 ${id}`, serverMessages: messages[id] ?? [] };
    },
    fetchTxHistory: ({ id }: Wallet) => {
      note(id, 'history');
      // A history fails under a key of its own, so a test can let it fail while the status of the
      // same wallet arrives.
      const failure = failures[`history of ${id}`];
      return failure ? Promise.reject(failure) : Promise.resolve([]);
    },
    renewTxHistory: ({ id }: Wallet) => Promise.resolve(note(id, 'doubted')),
    invalidateCache: ({ id }: Wallet) => note(id, 'stale'),
    expireAddress: (id: string) => Promise.resolve(note(id, 'expired')),
  };
  const profile = {
    get wallet() {
      return new Map(wallets.map((wallet) => [wallet.id, wallet]));
    },
    // Finds hidden wallets too, unlike getWallets.
    getWallet: (id: string) => wallets.find((wallet) => wallet.id === id),
    getWallets: () => wallets.filter(({ hidden }) => !hidden),
    setLastKnownBalance: () => undefined,
  };
  // Has to come before the first inject, after which TestBed takes no more providers.
  TestBed.configureTestingModule({
    providers: [
      { provide: Platform, useValue: { pause, resume } },
      { provide: ProfileProvider, useValue: profile },
      { provide: WalletProvider, useValue: engine },
    ],
  });
  events = TestBed.inject(EventsProvider);
  for (const topic of ['Local/WalletUpdate', 'Local/WalletHistoryUpdate'] as const)
    events.subscribe(topic, ({ walletId, ...update }) =>
      told.push(
        `${walletId} ${topic.includes('History') ? 'history' : 'status'} ${JSON.stringify(update)}`,
      ),
    );
});

afterEach(() => vi.useRealTimers());

// Groups stand in the order in which their keys first appear. The hidden wallet is the only one of
// key `c`, so that key gets no group at all.
it('lists the visible wallets by key, and those without one apart', async () => {
  await start(
    walletOf('a1', { keyId: 'a' }),
    walletOf('hidden', { keyId: 'c', hidden: true }),
    walletOf('watched', { keyId: 'read-only' }),
    walletOf('b1', { keyId: 'b' }),
    walletOf('a2', { keyId: 'a' }),
  );
  const idsOf = (list: readonly Wallet[]) => list.map(({ id }) => id);
  expect(refresh.walletsGroups().map(idsOf)).toEqual([['a1', 'a2'], ['b1']]);
  expect(idsOf(refresh.readOnlyWalletsGroup())).toEqual(['watched']);
});

describe('news of the wallet service', () => {
  // Each piece of news starts the wait of 3 seconds again: b's comes at 1, so the fetch is at 4
  // and is for b, which had news last. The wallet left over follows 3 seconds later, at 7, and its
  // history with it, because its news was a payment. The slice drops b's status, which was checked
  // before.
  it('end in one fetch, and no payment is forgotten over later news of others', async () => {
    await start(walletOf('a'), walletOf('b'));
    notify('a', 'NewIncomingTx');
    await pass(1);
    notify('b', 'TxProposalAcceptedBy');
    await pass(3);
    expect(asked).toEqual(['a stale@0', 'b stale@1', 'b status@4']);
    await pass(60);
    expect(asked.filter((entry) => !entry.includes('stale')).slice(1)).toEqual([
      'a status@7',
      'a history@7',
    ]);
  });

  // A proposal alone renews no history, so the payment has to be remembered when the later news
  // replaces it as the latest.
  it('bring a payment into the history, whatever follows it', async () => {
    await start(walletOf('a'));
    notify('a', 'NewIncomingTx');
    notify('a', 'NewTxProposal');
    await pass(5);
    expect(asked.at(-1)).toBe('a history@3');
  });

  // The wallet with the latest news is fetched even for a mere block. The other one is fetched
  // only if it was waiting for something.
  it('leave a wallet alone that has no more than a new block', async () => {
    await start(walletOf('a'), walletOf('b'));
    notify('a', 'NewBlock');
    notify('b', 'NewBlock');
    await pass(60);
    expect(asked.filter((entry) => entry.includes('status'))).toEqual(['b status@3']);
  });

  // The blocks come at second 1, so the last wallet is fetched at 4 and the others follow 3
  // seconds apart. An unconfirmed balance counts as waiting for a block, and so does a sent entry
  // without confirmations. An invalid entry doesn't, so `refused` is left out.
  it('of a block are fetched for each wallet that waited for one', async () => {
    const balance = { totalAmount: 5, totalConfirmedAmount: 0 } as Balance;
    const entryOf = (action: string) => [{ action, confirmations: 0 }] as TxHistoryItem[];
    await start(
      walletOf('paid', { cachedStatus: { balance } }),
      walletOf('emptied', { completeHistory: entryOf('sent') }),
      walletOf('refused', { completeHistory: entryOf('invalid') }),
      walletOf('last'),
    );
    await pass(1);
    asked = [];
    for (const { id } of wallets) notify(id, 'NewBlock');
    await pass(60);
    expect(asked.filter((entry) => !entry.includes('stale'))).toEqual([
      ...['last status@4', 'last history@4', 'paid status@7', 'paid history@7'],
      ...['emptied status@10', 'emptied history@10'],
    ]);
  });

  it.each(['UpdateTx', 'TxConfirmation'])('renew the history by %s', async (type) => {
    await start(walletOf('a'));
    notify('a', type);
    await pass(60);
    expect(asked).toEqual(['a stale@0', 'a status@3', 'a history@3']);
  });

  // The stored history is put in doubt before anything is fetched, so that the fetch 3 seconds
  // later doesn't simply build on it.
  it('renew the history once the service has looked for all addresses', async () => {
    await start(walletOf('a'));
    notify('a', 'ScanFinished');
    await pass(60);
    expect(asked).toEqual(['a doubted@0', 'a stale@0', 'a status@3', 'a history@3']);
  });

  // Two new addresses expire the current one only once, as the first was made by this wallet's own
  // `velkerId`. News of a wallet that the profile doesn't know is dropped.
  it('of new addresses fetch nothing', async () => {
    await start(walletOf('a'));
    notify('a', 'NewAddress', 'me in a');
    notify('a', 'NewAddress');
    notify('unknown', 'NewIncomingTx');
    await pass(60);
    expect(asked).toEqual(['a expired@0']);
  });

  it('by this velker are fetched too, as another device may have made them', async () => {
    await start(walletOf('a'));
    notify('a', 'NewTxProposal', 'me in a');
    await pass(60);
    expect(asked).toEqual(['a stale@0', 'a status@3']);
  });
});

// The first request is met at once, at 0. The second one, at 3, has to wait until 5 seconds have
// passed without another, so it is met at 8.
it('refreshes all wallets once for many requests, but no hidden ones', async () => {
  await start(walletOf('a'), walletOf('b'), walletOf('c', { hidden: true }));
  refresh.debounceSetWallets();
  await pass(3);
  refresh.debounceSetWallets();
  await pass(60);
  expect(asked).toEqual(['a status@0', 'b status@0', 'a status@8', 'b status@8']);
});

it('answers screens that show a wallet, with its history', async () => {
  await start(walletOf('a'));
  events.publish('Local/TxAction', { walletId: 'a', until: { totalAmount: 1 } });
  events.publish('Local/WalletFocus', { walletId: 'a' });
  await pass(5);
  expect(asked).toEqual(['a status until@0', 'a status@0', 'a history@0', 'a history@0']);
  expect(told.filter((entry) => entry.includes('true'))).toEqual([
    'a status {"finished":true}',
    'a status {"finished":true}',
    'a history {"finished":true}',
    'a history {"finished":true}',
  ]);
  // The balance is stored along with the time of the fetch, which is 0 on the fake clock.
  const known = await TestBed.inject(PersistenceProvider).getLastKnownBalance('a');
  expect(known).toEqual({ updatedOn: 0, balance: '1.00 a' });
});

it('stores no balance that comes after the wallet was deleted', async () => {
  const wallet = walletOf('a');
  let answer!: () => void;
  // Set before start(), so that not even the first status is answered before the wallet is marked
  // as deleted.
  answering = new Promise((resolve) => (answer = resolve));
  await start(wallet);
  events.publish('Local/WalletFocus', { walletId: 'a' });
  await pass(5);
  wallet.started = false;
  answer();
  await pass(5);
  // Shows that a request was really under way. Without it, the missing balance below would prove
  // nothing.
  expect(asked).toContain('a status@0');
  expect(await TestBed.inject(PersistenceProvider).getLastKnownBalance('a')).toBeUndefined();
});

it.each([
  [new Error('403'), 'Access denied', true],
  [new Error('WALLET_NOT_REGISTERED'), 'Wallet not registered', false],
  [Object.assign(new Error(), { name: 'twc.ErrorCONNECTION_ERROR' }), 'Network error', false],
])('tells why a status could not be fetched: %s', async (error, text, isDenied) => {
  await start(walletOf('a'));
  failures = { a: error };
  await refresh.fetchWalletStatus({ walletId: 'a' });
  expect(wallets[0]).toMatchObject({ cachedStatus: {}, error: text, errorObj: error });
  // Only the unregistered wallet is marked as not authorized. A 403 is kept for the app as a whole
  // instead, in accessDenied().
  expect(!!wallets[0].notAuthorized).toBe(error.message === 'WALLET_NOT_REGISTERED');
  expect(told.at(-1)).toBe(`a status {"finished":true,"error":"${text}"}`);
  // A later success clears the errors of the wallet, but accessDenied() stays true once there was
  // a 403.
  failures = {};
  void refresh.fetchAllWalletsStatus();
  await pass(0);
  const healthy = { error: undefined, errorObj: undefined, notAuthorized: false };
  expect(wallets[0]).toMatchObject(healthy);
  expect(refresh.accessDenied()).toBe(isDenied);
});

it('stays silent when a fetch is under way already', async () => {
  await start(walletOf('a'));
  failures = { a: new Error('INPROGRESS') };
  await refresh.fetchWalletStatus({ walletId: 'a', alsoUpdateHistory: true });
  // No end is told, no error and no history: whoever started the other fetch will tell the
  // outcome.
  expect(told).toEqual(['a status {"finished":false}']);
  expect(wallets[0].cachedStatus).toBeDefined();
});

it.each([
  ['arrives', undefined, '{"finished":true}'],
  ['fails', new Error('No answer'), '{"finished":true,"error":"No answer"}'],
])('answers a screen that asked meanwhile when a refresh of all %s', async (_, failure, update) => {
  await start(walletOf('a'), walletOf('b'));
  if (failure) failures = { a: failure, b: failure };
  let end!: () => void;
  answering = new Promise((resolve) => (end = resolve));
  void refresh.fetchAllWalletsStatus();
  await pass(0);
  // The refresh of all began with the old failures and keeps its outcome. Only the screen's
  // request meets INPROGRESS. They are put back before the end, so that the history which follows
  // isn't affected.
  const later = failures;
  failures = { a: new Error('INPROGRESS') };
  events.publish('Local/WalletFocus', { walletId: 'a' });
  await pass(1);
  expect(told).toEqual(['a status {"finished":false}']);

  failures = later;
  end();
  await pass(5);
  // The outcome of the refresh of all reaches the screen as the end of its own request, and the
  // history it wanted follows even after a failure. Nobody asked for b meanwhile, so b isn't
  // fetched again.
  expect(told.filter((entry) => entry.startsWith('a')).slice(-3)).toEqual([
    `a status ${update}`,
    'a history {"finished":false}',
    'a history {"finished":true}',
  ]);
  expect(asked.filter((entry) => entry.startsWith('b'))).toEqual(['b status@0']);
});

// The refused history is remembered. The next status doesn't ask for a history itself, yet it is
// followed by a second status and the history, all within second 1.
it('looks again for payments that came while the history was fetched', async () => {
  await start(walletOf('a'));
  failures = { 'history of a': new Error('HISTORY_IN_PROGRESS') };
  void refresh.fetchTxHistory({ walletId: 'a' });
  await pass(1);
  failures = {};
  asked = [];
  await refresh.fetchWalletStatus({ walletId: 'a' });
  expect(asked).toEqual(['a status@1', 'a status@1', 'a history@1']);
});

it('answers a screen that asked while another one got the whole history', async () => {
  await start(walletOf('a'));
  let end!: () => void;
  const fetching = new Promise<[]>((resolve) => (end = () => resolve([])));
  // Holds only the call of getTxHistory. The screen's later request goes to the fake engine and is
  // refused there.
  vi.spyOn(TestBed.inject(WalletProvider), 'fetchTxHistory').mockReturnValueOnce(fetching);
  const history = refresh.getTxHistory(wallets[0] as Wallet);
  failures = { 'history of a': new Error('HISTORY_IN_PROGRESS') };
  events.publish('Local/WalletFocus', { walletId: 'a' });
  await pass(60);
  // A minute later the screen still hasn't been told of an end, as the long fetch is what it waits
  // for.
  expect(told.at(-1)).toBe('a history {"finished":false}');

  failures = {};
  end();
  expect(await history).toEqual([]);
  await pass(0);
  expect(told.at(-1)).toBe('a history {"finished":true}');
});

// The proposal is due at 3 and would renew only the status. The history refused at 1 is added to
// that fetch.
it('looks again for them also when news of something else end in a fetch', async () => {
  await start(walletOf('a'));
  notify('a', 'NewTxProposal');
  await pass(1);
  failures = { 'history of a': new Error('HISTORY_IN_PROGRESS') };
  await refresh.fetchTxHistory({ walletId: 'a' });
  failures = {};
  await pass(5);
  expect(asked.at(-1)).toBe('a history@3');
});

it('leaves wallets alone whose long histories are under way', async () => {
  await start(walletOf('a'), walletOf('b'));
  const underWay = new Error('HISTORY_IN_PROGRESS');
  failures = { 'history of a': underWay, 'history of b': underWay };
  notify('a', 'NewIncomingTx');
  notify('b', 'NewIncomingTx');
  await pass(60);
  // Each wallet is tried once, b at 3 and a at 6. A refusal starts no round of retries in the
  // minute that passes.
  expect(asked.filter((entry) => entry.includes('history'))).toEqual([
    'b history@3',
    'a history@6',
  ]);
});

it('takes the messages of the first wallet that has some', async () => {
  messages = {
    b: [
      { id: 'later', priority: 2 },
      { id: 'first', priority: 1 },
    ],
    c: [{ id: 'c' }],
  };
  await start(walletOf('a'), walletOf('b'), walletOf('c'));
  // They are sorted with the lowest priority number first. Those of c are ignored, as b comes
  // before it and has some.
  expect(refresh.serverMessages().map(({ id }) => id)).toEqual(['first', 'later']);
});

it('fetches nothing beneath the lock screen or in the background, and makes up for it', async () => {
  await start(walletOf('a'));
  const app = TestBed.inject(AppProvider);
  // The change of the list is published while the lock is shown, and 5 seconds bring no request.
  // The reload at second 5 then fetches at once.
  app.isLockModalOpen = true;
  events.publish('Local/WalletListChange');
  await pass(5);
  expect(asked).toEqual([]);
  app.isLockModalOpen = false;
  events.publish('Home/reloadStatus');
  await pass(0);
  expect(asked).toEqual(['a status@5']);

  pause.next();
  events.publish('Local/TxAction', { walletId: 'a' });
  await pass(5);
  // In the background the wallet is only marked as outdated, still at 5. The status and the
  // history wait for the return at second 10.
  expect(asked.slice(1)).toEqual(['a stale@5']);
  resume.next();
  await pass(5);
  expect(asked.slice(2)).toEqual(['a status@10', 'a status@10', 'a history@10']);
});
