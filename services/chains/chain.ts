import type { CoinCode, NetworkName } from '../../wallet-client/wire';

/** One simulated network: the real transactions of a coin, a mempool and blocks. */
export interface Chain {
  readonly coin: CoinCode;
  readonly network: NetworkName;
  readonly height: number;
  /** The number of the last event. While it stays the same, so does all that is told of addresses. */
  readonly lastEvent: number;

  /**
   * Checks a transaction as a node would and takes it into the mempool.
   * Gives its id, also for one that it has already; throws a `ChainError` for a refused one.
   */
  broadcast(raw: string): string;
  transaction(txid: string): ChainTransaction | undefined;

  /** Outputs that no transaction spends, the mempool included. Empty for eth. */
  unspent(addresses: readonly string[]): ChainUnspent[];
  /** The same, summed up for each address that has some. */
  balances(addresses: readonly string[]): ChainBalance[];
  /**
   * The funds of any address. The balance counts the mempool, without what can't be made yet;
   * `confirmedBalance` leaves out what is only received there. `nonce` is the lowest number that no
   * transaction of an eth address has.
   */
  account(address: string): { balance: bigint; confirmedBalance: bigint; nonce: number };
  /** Newest first: the mempool by time, then block by block. */
  history(addresses: readonly string[], page?: { skip: number; limit: number }): ChainTransaction[];
  /** The same as numbers, of which a long history takes little memory. */
  historyNumbers(addresses: readonly string[]): number[];
  /** The transactions with these numbers, in the order of `history`. */
  numbered(numbers: readonly number[]): ChainTransaction[];

  /** Pays from the faucet, and gives the transaction's id. */
  fund(address: string, amount: bigint): string;
  /**
   * Makes the next block, now. It takes the mempool, but for eth only what pays the price, after
   * `others`: transactions that nobody saw before. What spends the same funds as they do is replaced
   * by them.
   */
  mine(others?: readonly string[]): void;

  /** What happened after the event numbered `after`, in order. Kept, so a reader can catch up. */
  events(after: number, limit?: number): ChainEvent[];
  /**
   * Calls `listener` now, as there may be events from before, and soon after new ones were stored. What
   * it couldn't do is due again with the next. Gives the way to stop it.
   */
  onEvents(listener: () => void): () => void;
}

export interface ChainUnspent {
  txid: string;
  vout: number;
  amount: bigint;
  address: string;
  /** Undefined while in the mempool. */
  height: number | undefined;
}

export interface ChainBalance {
  address: string;
  total: bigint;
  /** What isn't only in the mempool. */
  confirmed: bigint;
  /** How many outputs hold the total. */
  outputs: number;
}

export interface ChainTransaction {
  txid: string;
  raw: string;
  size: number;
  fee: bigint;
  /** Seconds: when it was first seen, later the time of its block. */
  time: number;
  height: number | undefined;
  /** For eth a single one, the sender with amount and fee; `txid` is empty there. */
  inputs: { txid: string; vout: number; address: string; amount: bigint }[];
  /** `address` is undefined for a script that pays none. */
  outputs: { address: string | undefined; amount: bigint }[];
  /** True once another transaction spent the same funds. */
  replaced: boolean;
  /** Only for eth: the block holds it, but its recipient took no payment. The fee is gone. */
  failed: boolean;
}

/** A transaction that came or was replaced, or a new block. */
export type ChainEvent = { readonly id: number } & (
  | { readonly type: 'transaction'; readonly txid: string }
  | { readonly type: 'block'; readonly height: number; readonly txids: readonly string[] }
);

/** Why a transaction was refused. */
export class ChainError extends Error {
  override readonly name = 'ChainError';
}
