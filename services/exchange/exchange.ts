/*
 * Puts logins and trades on one database, so that the person whom a token opens is the one whose
 * bitcoin is counted. Trades take place on the bitcoin livenet chain, and closing the exchange
 * closes the database for both.
 */
import type { Chains } from '../chains/chains';
import { Database } from '../database';
import type { Faults } from '../faults';
import { LOGIN_TABLES, Logins } from './logins';
import { TRADE_TABLES, Trades } from './trades';

/** Where people trade bitcoin for dollars. Without file it lives in memory. */
export class Exchange {
  readonly logins: Logins;
  readonly trades: Trades;
  private readonly db: Database;

  constructor({ chains, file, faults }: { chains: Chains; file?: string; faults?: Faults }) {
    this.db = new Database(file ?? ':memory:', [LOGIN_TABLES + TRADE_TABLES], faults);
    this.logins = new Logins(this.db);
    this.trades = new Trades(this.db, chains.of('btc', 'livenet'));
  }

  close(): void {
    this.db.close();
  }
}
