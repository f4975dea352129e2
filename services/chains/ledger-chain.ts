/*
 * Keeps the transactions, blocks and events of one coin in SQLite and leaves the movement of funds
 * to subclasses. A raw transaction goes through read, check, store and apply, and store ends by
 * telling an event; mining gives the waiting rows a height and tells a block event. Replacing goes
 * the other way: the row is marked, revert undoes its funds, and an event follows. Listeners get
 * no data, just the sign that something is new, and can fetch it with events from the last id they
 * know. The protected and private methods that change rows expect to run inside a db.write.
 */
import type { CoinCode, NetworkName } from '../../wallet-client/wire';
import type { Database } from '../database';
import type { Chain, ChainBalance, ChainEvent, ChainTransaction, ChainUnspent } from './chain';

/** A transaction that fits the state of its chain. */
export type CheckedTransaction = Omit<ChainTransaction, 'time' | 'height' | 'replaced' | 'failed'>;

/**
 * Height and replaced together give the state: no height and 0 is waiting, a height and 0 is in a
 * block, and 1 is replaced, with a height too once a block has settled it. The table touched links
 * a transaction to the addresses of its inputs and outputs, so history needs no search through the
 * JSON.
 */
export const LEDGER_TABLES = `
  -- Numbered as they arrived. Those without height wait in the mempool, if not replaced.
  CREATE TABLE transactions (
    seq INTEGER PRIMARY KEY,
    txid TEXT NOT NULL UNIQUE,
    height INTEGER,
    replaced INTEGER NOT NULL DEFAULT 0,
    time INTEGER NOT NULL,
    size INTEGER NOT NULL,
    fee TEXT NOT NULL,
    inputs TEXT NOT NULL,
    outputs TEXT NOT NULL,
    raw BLOB NOT NULL
  ) STRICT;
  CREATE INDEX transactionsByHeight ON transactions (height);

  CREATE TABLE touched (
    address TEXT NOT NULL,
    seq INTEGER NOT NULL,
    PRIMARY KEY (address, seq)
  ) STRICT, WITHOUT ROWID;

  -- Each tells of one transaction or one block.
  CREATE TABLE events (
    id INTEGER PRIMARY KEY,
    txid TEXT,
    height INTEGER
  ) STRICT;
  CREATE INDEX blocks ON events (height) WHERE height NOT NULL;
`;

/** What the coins share: transactions in their order, blocks and events. `T` is one that was read. */
export abstract class LedgerChain<T extends { txid: string }> implements Chain {
  private readonly listeners = new Set<() => void>();
  /**
   * True while a round of listeners is queued, so that many events in one go cause a single round.
   */
  private telling = false;

  constructor(
    readonly coin: CoinCode,
    readonly network: NetworkName,
    protected readonly db: Database,
  ) {}

  abstract unspent(addresses: readonly string[]): ChainUnspent[];
  abstract balances(addresses: readonly string[]): ChainBalance[];
  abstract account(address: string): { balance: bigint; confirmedBalance: bigint; nonce: number };
  abstract fund(address: string, amount: bigint): string;

  /** Refuses what is wrong whatever the state of the chain. */
  protected abstract read(raw: string): T;
  /**
   * Judges by the present state, so the result holds until the next change; accept stores it in
   * the same write.
   */
  protected abstract check(transaction: T): CheckedTransaction;
  /** Ids of the transactions in the mempool that spend the same funds. */
  protected abstract rivals(transaction: T): string[];
  /** Moves the funds of a new transaction. */
  protected abstract apply(transaction: CheckedTransaction, seq: number): void;
  /** Moves them back, and replaces the transactions that built on it. */
  protected abstract revert(transaction: ChainTransaction): void;

  get height(): number {
    // An aggregate gives one row even for an empty table, with null in it, and Number(null) is 0.
    // So an empty chain has height 0 and its first block is number 1.
    const last = this.db.sql('SELECT max(height) AS height FROM events WHERE height NOT NULL');
    return Number(last.get()!['height']);
  }

  get lastEvent(): number {
    return Number(this.db.sql('SELECT max(id) AS id FROM events').get()!['id']);
  }

  /**
   * Reading needs no state and stays outside the write; the check runs inside it, on the state
   * that is then changed. Sending a known transaction again is no error: its id comes back and no
   * event is told, unless it had been replaced.
   */
  broadcast(raw: string): string {
    const transaction = this.read(raw);
    this.db.write(() => this.accept(transaction));
    return transaction.txid;
  }

  transaction(txid: string): ChainTransaction | undefined {
    const row = this.db.sql('SELECT * FROM transactions WHERE txid = ?').get(txid);
    return row && fromRow(row);
  }

  history(
    addresses: readonly string[],
    { skip, limit } = { skip: 0, limit: Infinity },
  ): ChainTransaction[] {
    // The page is cut from the bare numbers, so the full rows with their raw bytes are read for
    // that page alone.
    return this.numbered(this.historyNumbers(addresses).slice(skip, skip + limit));
  }

  /**
   * Gives the seq of each transaction: the mempool first, then from the newest block down, and the
   * later arrival first within a block. IN lists a transaction once even if it touches several of
   * the addresses.
   */
  historyNumbers(addresses: readonly string[]): number[] {
    // A single text, as a row for each number would take three times as long.
    const row = this.db
      .sql(
        `SELECT json_group_array(seq) AS numbers FROM (
           SELECT seq FROM transactions
           WHERE seq IN (
             SELECT seq FROM touched WHERE address IN (SELECT value FROM json_each(?))
           )
           ORDER BY height DESC NULLS FIRST, seq DESC
         )`,
      )
      .get(JSON.stringify(addresses));
    return JSON.parse(String(row!['numbers'])) as number[];
  }

  /**
   * The order is the query's, not that of the numbers given. A number without a row is left out,
   * and a repeated one gives one row.
   */
  numbered(numbers: readonly number[]): ChainTransaction[] {
    return this.db
      .sql(
        `SELECT * FROM transactions WHERE seq IN (SELECT value FROM json_each(?))
         ORDER BY height DESC NULLS FIRST, seq DESC`,
      )
      .all(JSON.stringify(numbers))
      .map(fromRow);
  }

  /** Makes blocks by a timer. Gives the way to stop it. */
  mineEvery(seconds: number): () => void {
    // An error thrown in a timer would end the process, so it is logged and the next tick tries
    // again.
    const timer = setInterval(() => this.attempt(() => this.mine()), seconds * 1000);
    return () => clearInterval(timer);
  }

  /**
   * The transactions in others win over the mempool. Their rivals have to go before accept, or
   * check would find the funds spent. One that waits in the mempool already is among its own
   * rivals, hence the comparison of ids.
   */
  mine(others: readonly string[] = []): void {
    this.db.write(() => {
      for (const raw of others) {
        const transaction = this.read(raw);
        for (const txid of this.rivals(transaction)) {
          if (txid !== transaction.txid) this.replace(txid);
        }
        this.accept(transaction);
      }
      // Has to be read before tell adds the event of this block, as height is the largest one in
      // events.
      const height = this.height + 1;
      this.fillBlock(height);
      // Nodes forget what was replaced, so that is settled too.
      this.db
        .sql('UPDATE transactions SET height = ? WHERE height IS NULL AND replaced')
        .run(height);
      this.tell({ height });
    });
  }

  /** Takes the mempool into a new block. */
  protected fillBlock(height: number): void {
    this.db
      .sql('UPDATE transactions SET height = ?, time = ? WHERE height IS NULL AND NOT replaced')
      .run(height, secondsNow());
  }

  events(after: number, limit = 1000): ChainEvent[] {
    // Replaced rows share the height of the block that settled them, so they must be filtered out
    // here.
    const txids = this.db.sql(
      'SELECT txid FROM transactions WHERE height = ? AND NOT replaced ORDER BY seq',
    );
    return this.db
      .sql('SELECT id, txid, height FROM events WHERE id > ? ORDER BY id LIMIT ?')
      .all(after, limit)
      .map(({ id, txid, height }) =>
        txid === null
          ? {
              id: Number(id),
              type: 'block',
              height: Number(height),
              txids: txids.all(height).map((row) => String(row['txid'])),
            }
          : { id: Number(id), type: 'transaction', txid: String(txid) },
      );
  }

  /**
   * The first call comes at once, so that a listener catches up on what was told before it was
   * added. If that call throws, the listener is added all the same.
   */
  onEvents(listener: () => void): () => void {
    this.attempt(listener);
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Those of the mempool that pay an address or come from it, the newest first. */
  protected waiting(address: string): ChainTransaction[] {
    return this.db
      .sql(
        `SELECT * FROM transactions WHERE height IS NULL AND NOT replaced
         AND EXISTS (SELECT 1 FROM touched WHERE address = ? AND touched.seq = transactions.seq)
         ORDER BY seq DESC`,
      )
      .all(address)
      .map(fromRow);
  }

  /** The whole mempool. */
  protected allWaiting(): ChainTransaction[] {
    return this.db
      .sql('SELECT * FROM transactions WHERE height IS NULL AND NOT replaced ORDER BY seq')
      .all()
      .map(fromRow);
  }

  /**
   * The early return keeps a second call from reverting twice, which could free funds that another
   * transaction has taken since. Revert comes back here for transactions that built on this one,
   * so their events precede its own.
   */
  protected replace(txid: string): void {
    const transaction = this.transaction(txid)!;
    if (transaction.replaced) return;
    this.db.sql('UPDATE transactions SET replaced = 1 WHERE txid = ?').run(txid);
    this.revert(transaction);
    this.tell({ txid });
  }

  /** Stores a transaction with its effects. */
  protected store(transaction: CheckedTransaction): void {
    const { txid, size, fee, inputs, outputs, raw } = transaction;
    // The row starts without height, so it waits in the mempool. Its time is that of arrival until
    // fillBlock writes the block's time over it.
    const { lastInsertRowid } = this.db
      .sql(
        `INSERT INTO transactions (txid, time, size, fee, inputs, outputs, raw)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        txid,
        secondsNow(),
        size,
        String(fee),
        toJson(inputs),
        toJson(outputs),
        Buffer.from(raw, 'hex'),
      );
    const seq = Number(lastInsertRowid);
    // One address can stand among both inputs and outputs, as when change returns to the payer, so
    // the second insert is ignored.
    const touch = this.db.sql('INSERT OR IGNORE INTO touched (address, seq) VALUES (?, ?)');
    for (const { address } of [...inputs, ...outputs]) if (address) touch.run(address, seq);
    this.apply(transaction, seq);
    this.tell({ txid });
  }

  /**
   * A replaced transaction may come back. The check goes first, so that a refusal leaves the old
   * row in place; then that row must go, as txid is unique, before it is stored as a new arrival.
   */
  private accept(transaction: T): void {
    const known = this.transaction(transaction.txid);
    if (known && !known.replaced) return;
    const checked = this.check(transaction);
    if (known) this.forget(known.txid);
    this.store(checked);
  }

  /**
   * SQLite may give out the highest number again once its row is deleted. Rows left in touched
   * would then tie the next transaction to these addresses.
   */
  private forget(txid: string): void {
    const { seq } = this.db.sql('DELETE FROM transactions WHERE txid = ? RETURNING seq').get(txid)!;
    this.db.sql('DELETE FROM touched WHERE seq = ?').run(seq);
  }

  private tell({ txid, height }: { txid?: string; height?: number }): void {
    this.db
      .sql('INSERT INTO events (txid, height) VALUES (?, ?)')
      .run(txid ?? null, height ?? null);
    if (this.telling) return;
    this.telling = true;
    // A microtask runs after the current synchronous code, so listeners see the state that all of
    // it leaves. The flag falls first, so that events told by a listener start another round.
    queueMicrotask(() => {
      this.telling = false;
      this.listeners.forEach((listener) => this.attempt(listener));
    });
  }

  /** For work that nobody waits for. What fails, on a full disk for example, is due again later. */
  private attempt(work: () => void): void {
    try {
      work();
    } catch (error) {
      console.error(`${this.coin} ${this.network}:`, error);
    }
  }
}

export function secondsNow(): number {
  return Math.floor(Date.now() / 1000);
}

function toJson(parts: CheckedTransaction['inputs'] | CheckedTransaction['outputs']): string {
  // JSON.stringify throws on a bigint, so 60000n is written as text, and fromRow makes a bigint of
  // it again.
  return JSON.stringify(parts, (_key, value: unknown) =>
    typeof value === 'bigint' ? String(value) : value,
  );
}

function fromRow(row: Record<string, unknown>): ChainTransaction {
  const parts = <P extends { amount: bigint }>(text: unknown) =>
    (JSON.parse(String(text)) as P[]).map((part) => ({ ...part, amount: BigInt(part.amount) }));
  // A null height becomes undefined, which rivals compares with. A row without a column named
  // failed reads as not failed, since Boolean(undefined) is false.
  return {
    txid: String(row['txid']),
    raw: Buffer.from(row['raw'] as Uint8Array).toString('hex'),
    size: Number(row['size']),
    fee: BigInt(String(row['fee'])),
    time: Number(row['time']),
    height: row['height'] === null ? undefined : Number(row['height']),
    inputs: parts(row['inputs']),
    outputs: parts(row['outputs']),
    replaced: Boolean(row['replaced']),
    failed: Boolean(row['failed']),
  };
}
