import { DatabaseSync, type StatementSync } from 'node:sqlite';
import type { Faults } from './faults';

/**
 * A service's own SQLite file, or `:memory:`. A change made by `write` is there as a whole or not
 * at all, whenever the process dies.
 */
export class Database {
  private readonly db: DatabaseSync;
  private readonly statements = new Map<string, StatementSync>();

  /** `steps` build the tables: a released step stays as it is, a later version adds its own. */
  constructor(
    file: string,
    steps: readonly string[],
    private readonly faults?: Faults,
  ) {
    this.db = new DatabaseSync(file, { timeout: 5000 });
    this.db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL');
    this.write(() => {
      const done = Number(this.sql('PRAGMA user_version').get()?.['user_version']);
      // On a full disk it opens all the same, as long as nothing is written.
      if (done >= steps.length) return;
      for (const step of steps.slice(done)) this.db.exec(step);
      this.db.exec(`PRAGMA user_version = ${steps.length}`);
    });
  }

  /** The prepared statement of a fixed text. Values go in as parameters. */
  sql(text: string): StatementSync {
    let statement = this.statements.get(text);
    if (!statement) {
      statement = this.db.prepare(text);
      this.statements.set(text, statement);
    }
    return statement;
  }

  /** Runs `change` as one step; called inside another `write`, as part of that one. */
  write<T>(change: () => T): T {
    if (this.db.isTransaction) return change();
    this.db.exec('BEGIN IMMEDIATE');
    try {
      const result = change();
      this.faults?.beforeCommit();
      this.db.exec('COMMIT');
      return result;
    } catch (error) {
      // SQLite itself has rolled back after some failures, a full disk among them.
      if (this.db.isTransaction) this.db.exec('ROLLBACK');
      throw error;
    }
  }

  close(): void {
    this.db.close();
  }
}
