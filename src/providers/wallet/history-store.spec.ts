/*
 * Checks how `HistoryStore` splits, writes and reads back histories, by looking at the texts in a
 * memory storage. Each test calls `start` before it writes through the store, because writes for a
 * wallet that was not read are dropped. The store remembers parts by wallet object, so another
 * `start` with the same id reads from storage again, as a new run of the app would.
 */
import { TestBed } from '@angular/core/testing';
import type { TxHistoryItem, Wallet } from '../../models/wallet';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import type { MemoryPersistence } from '../persistence/testing';
import { HistoryStore, uniqueByTxid } from './history-store';

let store: HistoryStore;
let storage: MemoryPersistence['storage'];

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  store = TestBed.inject(HistoryStore);
  storage = (TestBed.inject(PersistenceProvider) as MemoryPersistence).storage;
});

/** Each run of the app has a wallet object of its own, and begins with what is stored. */
async function start(): Promise<{ wallet: Wallet; found: TxHistoryItem[] }> {
  const wallet = { id: 'w' } as Wallet;
  return { wallet, found: await store.read(wallet) };
}

/** Newest first. */
const history = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ txid: `${count - index}` }) as TxHistoryItem);

const sizes = () =>
  [...storage.texts]
    .filter(([key]) => key.startsWith('txsHistory'))
    .map(([key, text]) => `${key} ${(JSON.parse(text) as unknown[]).length}`)
    .sort();

it('stores a short history as one list, and a long one in parts', async () => {
  const { wallet } = await start();
  await store.write(wallet, history(3));
  expect(sizes()).toEqual(['txsHistory-w 3']);
  await store.write(wallet, history(1200));
  expect(sizes()).toEqual(['txsHistory-w 200', 'txsHistory-w.1 500', 'txsHistory-w.2 500']);
  expect((await start()).found).toEqual(history(1200));
  // Without its opening bracket, the text is no longer a list. The other two parts are whole, yet
  // `read` gives nothing rather than a history with a gap.
  const damaged = storage.texts.get('txsHistory-w.1')!.slice(1);
  await storage.set(Keys.TX_HISTORY('w', 1), damaged);
  expect((await start()).found).toEqual([]);

  await store.clear(wallet);
  // `clear` made the store forget what was read, so this write is dropped.
  await store.write(wallet, history(3));
  expect(sizes()).toEqual([]);
  expect(await store.read(wallet)).toEqual([]);
});

it('writes nothing of a wallet that was deleted', async () => {
  const { wallet } = await start();
  wallet.started = false;
  await store.write(wallet, history(3));
  expect(sizes()).toEqual([]);
});

it('writes only the parts that changed', async () => {
  const { wallet } = await start();
  // These make parts of 499, 500 and 500. One more entry fills the newest part, which moves to
  // index 3 and leaves part 0 empty; parts 1 and 2 keep the same objects and are skipped.
  const known = history(1499);
  await store.write(wallet, known);
  const set = vi.spyOn(storage, 'set');
  const entries = [{ txid: 'new' } as TxHistoryItem, ...known];
  await store.write(wallet, entries);
  expect(set.mock.calls.map(([{ text }]) => text)).toEqual(['txsHistory-w.3', 'txsHistory-w']);
  expect((await start()).found).toEqual(entries);

  set.mockClear();
  // Part 2 holds the entries 500 to 999 of these 1500, so only it has a replaced object.
  await store.write(wallet, entries.with(700, { ...entries[700], fees: 1 }));
  expect(set.mock.calls.map(([{ text }]) => text)).toEqual(['txsHistory-w.2']);
});

it.each([0, 1, 2, 3])('loses nothing if the app is killed after write %s', async (writes) => {
  // As earlier versions stored it.
  await storage.set(Keys.TX_HISTORY('w'), history(1400));
  const { wallet, found } = await start();
  const set = storage.set.bind(storage);
  // 1700 entries take four writes, to the parts 3, 2, 1 and 0. At most three succeed here, so part
  // 0 keeps the old 1400, and after three of them some entries are stored twice.
  vi.spyOn(storage, 'set').mockImplementation((key, value) =>
    writes-- > 0 ? set(key, value) : Promise.reject(new Error('killed')),
  );
  const news = history(1700).slice(0, 300);
  await store.write(wallet, [...news, ...found]);

  // What is newer than the newest settled entry is fetched again.
  const known = [...news, ...(await start()).found];
  expect(uniqueByTxid(known)).toEqual(history(1700));
});
