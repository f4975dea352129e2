import type { Chains } from '../chains/chains';
import type { Database } from '../database';
import type { AddressFunds } from './funds';
import type { Kept } from './kept';
import type { Wallet } from './wallets';

/** What the operations work with. */
export interface Service {
  readonly db: Database;
  readonly chains: Chains;
  /** Milliseconds since 1970. */
  now(): number;
  /** Set before the database is closed: work that goes on by itself ends then. */
  stopped: boolean;
  /** The broadcasts that are under way, by proposal. They give what the merchant says. */
  readonly sending: Map<string, Promise<string | undefined>>;
  /** When a merchant's time began, in seconds, if they got the payment before the clock was set back. */
  readonly heldSince: Map<string, number>;
  /** The wallets whose addresses are being looked for. */
  readonly scanning: Set<string>;
  /** Numbers of the transactions of each wallet, the newest first. */
  readonly histories: Kept<number>;
  readonly balances: Kept<AddressFunds>;
}

/** Who asks: a member whose signature was checked, and its wallet. */
export interface Member {
  readonly id: string;
  readonly wallet: Wallet;
}

export function secondsNow(service: Service): number {
  return Math.floor(service.now() / 1000);
}
