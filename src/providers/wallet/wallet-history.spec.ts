/*
 * Tests how a wallet's history is fetched page by page, merged with what the device has stored,
 * and kept through failures, a restart and the loss of the wallet by the service. The local
 * services are started once and shared, while each test gets a new device with one btc wallet.
 * Where exact pages and confirmations matter, serve replaces getTxHistory on that wallet and store
 * fills the device's storage; the last three tests use real payments instead. The helpers read the
 * shared variables when they are called, so a test that restarts the device must assign them
 * again.
 */
import type { HistoryEntry, TxNote } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { KeyProvider } from '../key/key.provider';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TwcProvider } from '../twc/twc.provider';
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
afterEach(async () => {
  // Real timers come back before the first await, as anything that waits on a timer would hang
  // under fake ones.
  vi.useRealTimers();
  // Without arguments this ends the refusals that a test has set up. The services are shared, so
  // they would reach the next test otherwise.
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

/** Entries by name and number of confirmations: `['b 0', 'a 12']`. */
function entriesOf(list: string[]): HistoryEntry[] {
  // 'a 12' becomes txid a with 12 confirmations. The other fields are the same in all entries, so
  // only name, confirmations and order tell them apart.
  return list.map((text) => {
    const [txid, confirmations] = text.split(' ');
    const fields = { txid, confirmations: Number(confirmations), action: 'received' as const };
    return { ...fields, amount: 1, fees: 1, outputs: [], time: 1, size: 1 };
  });
}

/** Lets the service have a history that would take long to make. Gives the pages that are asked for. */
function serve(list: string[]): string[] {
  const pages: string[] = [];
  // Each request is noted before it is answered: skip 5 and limit 100 give '5+100'. A later call
  // of serve replaces the list, and the earlier array of pages then gets no more.
  vi.spyOn(wallet, 'getTxHistory').mockImplementation(({ skip = 0, limit = 0 }, done) => {
    pages.push(`${skip}+${limit}`);
    done(null, entriesOf(list).slice(skip, skip + limit));
  });
  return pages;
}

async function store(entries: object[]): Promise<void> {
  const persistence = device.get(PersistenceProvider);
  await persistence.setTxHistory(wallet.id, JSON.stringify(entries));
  // Without this mark the update would keep none of the stored entries and fetch the whole list.
  await persistence.setInitialTxCacheCleared(wallet.id, true);
}

/**
 * Forced, because a valid history would be given back without a request.
 */
const fetched = async () =>
  (await wallets.fetchTxHistory(wallet, undefined, { force: true }))!.map(({ txid }) => txid);

it('fetches all pages at first, and then only what is new', async () => {
  // 205 is 5 + 100 + 100, so the third page is full and only an empty fourth one shows that the
  // list has ended. Progress is reported once before the first page and once after each, hence 0
  // at the start and 205 twice.
  const list = Array.from({ length: 205 }, (_, index) => `${index} 12`);
  const pages = serve(list);
  const progress: number[] = [];
  await wallets.fetchTxHistory(wallet, (_entries, count) => progress.push(count));
  expect(wallet.completeHistory).toHaveLength(205);
  expect(pages).toEqual(['0+5', '5+100', '105+100', '205+100']);
  expect(progress).toEqual([0, 5, 105, 205, 205]);
  expect(await wallets.fetchTxHistory(wallet)).toBe(wallet.completeHistory);

  // Entry 0 has 12 confirmations and was kept, so the update stops there: one new entry is fewer
  // than the 5 asked for, and no second page follows.
  const news = serve(['new 0', ...list]);
  expect((await fetched()).slice(0, 3)).toEqual(['new', '0', '1']);
  expect(news).toEqual(['0+5']);
});

// Stored entries stay from 12 confirmations on. In the first row b and d are kept, a is fetched
// again, and c is dropped as the service no longer has it. With 11 confirmations nothing is kept
// and the service's order holds. In the last row the repeated n counts once.
it.each([
  [['a 3', 'b 20', 'c 5', 'd 12'], ['new 0', 'a 4', 'b 21'], 'new a b d'],
  [['a 11', 'b 11'], ['b 12', 'a 12'], 'b a'],
  [['a 0', 'b 12'], ['b 13'], 'b'],
  [['a 12'], ['n 1', 'n 1', 'a 13'], 'n a'],
])('brings %j up to date', async (stored, served, result) => {
  await store(entriesOf(stored));
  serve(served);
  expect((await fetched()).join(' ')).toBe(result);
});

it('writes amounts anew that were stored in bits', async () => {
  // With 12 confirmations the entry is kept, so the amount of 250 comes from storage and not from
  // the service, whose entry has 1. 250 / 1e8 gives 0.0000025 BTC.
  await store([{ ...entriesOf(['a 12'])[0], amount: 250, amountStr: '2.5 bits' }]);
  serve(['a 12']);
  await fetched();
  expect(wallet.completeHistory).toMatchObject([
    { amountStr: '0.0000025 BTC', feeStr: '0.00000001 BTC' },
  ]);
});

// The delays of 2000 and 5000 ms put the requests at 0, 2000 and 7000. The third request is the
// last, so its failure reaches the caller and is turned into undefined here.
it.each([
  [2, [0, 2000, 7000]],
  [3, undefined],
])('bears %s failures of a service in trouble', async (failures, times) => {
  const asked: number[] = [];
  vi.useFakeTimers({ now: 0 });
  vi.spyOn(wallet, 'getTxHistory').mockImplementation((_options, done) => {
    asked.push(Date.now());
    const isInTrouble = asked.length <= failures;
    // Only instances of the provider's own error classes are retried, so a plain Error would end
    // the fetch at once.
    const { SERVICE_FAILED } = device.get(TwcProvider).getErrors();
    done(isInTrouble ? new SERVICE_FAILED() : null, []);
  });
  // Both outcomes are handled before the timers run, or the rejection would count as unhandled
  // meanwhile.
  const fetching = wallets.fetchTxHistory(wallet).then(
    () => asked,
    () => undefined,
  );
  await vi.runAllTimersAsync();
  expect(await fetching).toEqual(times);
});

it('gives the whole history although the device can not note that', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  // The mark is written after the history itself is stored, so its failure is logged and not
  // thrown. Without the mark, the next update fetches all entries again.
  const note = vi.spyOn(device.get(PersistenceProvider), 'setInitialTxCacheCleared');
  note.mockRejectedValue(new Error('The disk is full'));
  serve(['a 1']);
  expect(await fetched()).toEqual(['a']);
  expect(wallet.completeHistoryIsValid).toBe(true);
  expect(error.mock.calls.join()).toContain('The disk is full');
});

it('reports to the latest caller, who is refused', async () => {
  serve(['a 1']);
  const [first, second] = [vi.fn(), vi.fn()];
  // Not awaited, so the second call comes before the first report. It replaces the progress
  // function before it is refused.
  const fetching = wallets.fetchTxHistory(wallet, first);
  await expect(wallets.fetchTxHistory(wallet, second)).rejects.toThrow('HISTORY_IN_PROGRESS');
  await fetching;
  expect(first).not.toHaveBeenCalled();
  expect(second).toHaveBeenLastCalledWith([expect.objectContaining({ txid: 'a' })], 1);
});

it('finds one transaction without fetching them all', async () => {
  const pages = serve(Array.from({ length: 205 }, (_, index) => `${index} 12`));
  // Entry 7 is on the second page, after which the search stops and leaves the list of the wallet
  // as it was. For x the search reads to the end and finds nothing, which getTx turns into an
  // error.
  expect(await wallets.getTx(wallet, '7')).toMatchObject({ txid: '7', safeConfirmed: '6+' });
  expect(pages).toEqual(['0+5', '5+100']);
  expect(wallet.completeHistory).toEqual([]);
  await expect(wallets.getTx(wallet, 'x')).rejects.toThrow('Could not get transaction');
});

it('finds a transaction as it is now, not as it was stored', async () => {
  // Six newer entries push a off the first page of 5. A search that looked at all saved entries
  // would end there with the old state of 0 confirmations.
  const newer = Array.from({ length: 6 }, (_, index) => `${index} 0`);
  await store(entriesOf([...newer, 'a 0', 'old 12']));
  serve([...newer, 'a 1', 'old 12']);
  expect(await wallets.getTx(wallet, 'a')).toMatchObject({ confirmations: 1 });
  serve([...newer, 'old 12']);
  await expect(wallets.getTx(wallet, 'a')).rejects.toThrow('Could not get transaction');
});

it('lets all be fetched as soon as one transaction is found', async () => {
  serve(['b 1', 'a 1']);
  // A search is registered as soon as it is called, so the full fetch waits for its end instead of
  // failing with HISTORY_IN_PROGRESS.
  const finding = wallets.getTx(wallet, 'a');
  expect(await fetched()).toEqual(['b', 'a']);
  expect(await finding).toMatchObject({ txid: 'a' });
});

it('asks again if something happened meanwhile', async () => {
  // Late news of its service would count as well.
  wallet.removeAllListeners();
  const pages = serve(['a 12']);
  // One short page per fetch: this is the first request, the disturbed fetch makes the second, and
  // the next call the third, as the history was left invalid. The last call is answered from the
  // cache.
  await fetched();
  const fetching = fetched();
  wallets.invalidateCache(wallet);
  await fetching;
  await wallets.fetchTxHistory(wallet);
  await wallets.fetchTxHistory(wallet);
  expect(pages).toHaveLength(3);
});

it('keeps a note that is written while the history is fetched, and lets the search find it', async () => {
  serve(['new 0', 'old 12']);
  await fetched();
  for (const entry of wallet.completeHistory!) entry.searcheableString = 'without it';
  const note = { txid: 'old', body: 'Rent', editedOn: 2 } as TxNote;
  vi.spyOn(wallet, 'getTxNotes').mockImplementation((_opts, done) => {
    // Both entries get the note while the update waits. For old it must win over the service's
    // earlier text, 2 against 1, and for new over no note at all.
    wallet.completeHistory = wallet.completeHistory!.map((entry) => ({ ...entry, note }));
    done(null, [{ ...note, body: 'Earlier', editedOn: 1 }]);
  });
  await fetched();
  const found = { note, searcheableString: undefined };
  expect(wallet.completeHistory).toMatchObject([found, found]);
});

it('goes by the clock of the service where that of the device is behind', async () => {
  const now = Date.now();
  // Only Date is faked, an hour behind, so that timers still run for the requests. A time taken
  // from the device would miss the bound of one minute.
  vi.useFakeTimers({ toFake: ['Date'], now: now - 3_600_000 });
  await services.fund('btc', await wallets.getAddress(wallet), 5000);
  const [{ time }] = (await wallets.fetchTxHistory(wallet))!;
  expect(time * 1000).toBeGreaterThan(now - 60_000);
  expect(wallet.serviceTime()).toBeGreaterThan(now - 60_000);
});

it('keeps notes and old entries over a restart, until the history is cleared', async () => {
  await services.fund('btc', await wallets.getAddress(wallet), 5000);
  // Twelve blocks bring the payment to the limit from which it is kept and not fetched again.
  for (let i = 0; i < 12; i++) await services.mine('btc');
  const [{ txid }] = (await wallets.fetchTxHistory(wallet))!;
  // The mark is set after the fetch has returned, once the limit is known, so it has to be waited
  // for.
  await vi.waitFor(() => expect(wallet.completeHistory![0].lowAmount).toBe(true), 10_000);
  await wallets.editTxNote(wallet, { txid, body: 'Rent' });
  expect(await wallets.getTxNote(wallet, txid)).toMatchObject({ body: 'Rent' });
  await fetched();

  await device.restart();
  wallets = device.get(WalletProvider);
  [wallet] = device.get(ProfileProvider).getWallets();
  // With the history refused, whatever shows must come from storage. The update puts the saved
  // entries on the wallet before it asks for a page.
  await services.fail({ path: 'getTxHistory', status: 400, body: { code: 'ERROR' } });
  await expect(fetched()).rejects.toThrow();
  expect(wallet.completeHistory).toMatchObject([{ txid, note: { body: 'Rent' } }]);

  await wallets.clearTxHistory(wallet);
  await expect(fetched()).rejects.toThrow();
  expect(wallet.completeHistory).toEqual([]);
  await services.fail();
  expect(await fetched()).toEqual([txid]);
});

it('brings back all payments and memos of a wallet that the service has lost', async () => {
  const ownAddress = await wallets.getAddress(wallet);
  await services.fund('btc', ownAddress, 900_000);
  const other = await device.createWallet({ coin: 'btc' });
  const toAddress = await wallets.getAddress(other);
  const request = { outputs: [{ toAddress, amount: 50_000 }], feeLevel: 'normal', message: 'Rent' };
  await wallets.publishAndSign(wallet, await wallets.createTx(wallet, request));
  for (let i = 0; i < 12; i++) await services.mine('btc');
  await services.fund('btc', ownAddress, 5000);
  await fetched();
  await wallets.editTxNote(wallet, { txid: wallet.completeHistory![0].txid, body: 'Deposit' });
  await fetched();
  const factsOf = ({ completeHistory = [] }: Wallet) =>
    completeHistory.map(({ txid, action, amount, note, message }) => {
      // A note goes before the proposal's message, so the comparison holds whichever of the two
      // carries the memo afterwards.
      return [txid, action, amount, note ? note.body : message];
    });
  const before = factsOf(wallet);
  expect(before.map(([, ...facts]) => facts)).toEqual([
    ['received', 5000, 'Deposit'],
    ['sent', 50_000, 'Rent'],
    ['received', 900_000, undefined],
  ]);

  await services.loseWallets();
  await expect(wallets.fetchStatus(wallet, { force: true })).rejects.toThrow('NOT_REGISTERED');
  // Only the start of the search fails, and only once, so the second call of recreate can get
  // through.
  await services.fail({ path: 'startScan', status: 503, times: 1 });
  await expect(wallets.recreate(wallet)).rejects.toThrow('503');
  // The service knows of no addresses yet.
  await wallets.fetchStatus(wallet, { force: true });
  // While no search has begun, a history marked for renewal stays as saved and no page is asked
  // for, as amounts would be wrong.
  await fetched();
  expect(factsOf(wallet)).toEqual(before);

  const search = async (wallet: Wallet) => {
    // Repeated until the status says success, since a fetch during the search would not renew the
    // history.
    await vi.waitFor(async () => {
      const { wallet: found } = await wallets.fetchStatus(wallet, { force: true });
      expect(found.scanStatus).toBe('success');
    }, 10_000);
    await wallets.fetchTxHistory(wallet, undefined, { force: true });
  };
  await wallets.recreate(wallet);
  await search(wallet);
  expect(factsOf(wallet)).toEqual(before);

  const words = device.get(KeyProvider).get(wallet.keyId).mnemonic!;
  // A new device has nothing stored, so the memos can only come from the service, which must have
  // been told of them again.
  const newDevice = await TestDevice.start();
  wallets = newDevice.get(WalletProvider);
  const [restored] = await newDevice.get(ProfileProvider).importMnemonic(words);
  await search(restored);
  expect(factsOf(restored)).toEqual(before);
  // afterEach stops only the device in the shared variable.
  newDevice.stop();
});
