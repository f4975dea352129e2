import { randomBytes, randomUUID } from 'node:crypto';
import { Database } from '../database';
import type { Faults } from '../faults';

const TABLES = `
  CREATE TABLE users (
    id TEXT PRIMARY KEY,
    username TEXT NOT NULL,
    email TEXT NOT NULL UNIQUE,
    verified INTEGER NOT NULL
  ) STRICT;

  -- What an app gets a token for. Each serves once.
  CREATE TABLE codes (code TEXT PRIMARY KEY, user TEXT NOT NULL REFERENCES users) STRICT;
  CREATE TABLE tokens (token TEXT PRIMARY KEY, user TEXT NOT NULL REFERENCES users) STRICT;

  -- By which the service knows the app.
  CREATE TABLE secrets (secret TEXT NOT NULL) STRICT;
`;

/** As people type it. */
export interface Account {
  email: string;
  username?: string;
  verified?: boolean;
}

export interface User {
  id: string;
  username: string;
  email: string;
  verified: number;
}

/** The app that people log in with. Its secret differs from installation to installation. */
export interface SwapApp {
  redirect_uri: string;
  client_id: string;
  client_secret: string;
}

/** The people who swap coins, and what they let the app do for them. */
export class Logins {
  readonly app: SwapApp;
  private readonly db: Database;

  /** Without file they live in memory. */
  constructor({ file, faults }: { file?: string; faults?: Faults }) {
    this.db = new Database(file ?? ':memory:', [TABLES], faults);
    this.app = {
      redirect_uri: 'fernwick://shapeshift',
      client_id: 'fernwick',
      client_secret: this.db.write(() => this.openSecret()),
    };
  }

  close(): void {
    this.db.close();
  }

  /** Who is new gets an account. Who was verified once stays so. */
  save({ email, username = '', verified = false }: Account): void {
    this.db
      .sql(
        `INSERT INTO users VALUES (?, ?, ?, ?)
         ON CONFLICT (email) DO UPDATE SET verified = max(verified, excluded.verified)`,
      )
      .run(randomUUID(), username, email, Number(verified));
  }

  /** Gives a code for the app. */
  logIn(account: Account): string {
    const code = randomBytes(8).toString('hex');
    this.db.write(() => {
      this.save(account);
      this.db
        .sql('INSERT INTO codes SELECT ?, id FROM users WHERE email = ?')
        .run(code, account.email);
    });
    return code;
  }

  /** Nothing for a code that was never given or has served. */
  exchange(code: string): string | undefined {
    const token = randomBytes(24).toString('hex');
    return this.db.write(() => {
      const { changes } = this.db
        .sql('INSERT INTO tokens SELECT ?, user FROM codes WHERE code = ?')
        .run(token, code);
      this.db.sql('DELETE FROM codes WHERE code = ?').run(code);
      return changes ? token : undefined;
    });
  }

  userOf(token: string): User | undefined {
    const user = this.db
      .sql('SELECT users.* FROM users JOIN tokens ON tokens.user = users.id WHERE token = ?')
      .get(token);
    return user as unknown as User | undefined;
  }

  revoke(token: string): void {
    this.db.sql('DELETE FROM tokens WHERE token = ?').run(token);
  }

  private openSecret(): string {
    const row = this.db.sql('SELECT secret FROM secrets').get();
    if (row) return String(row['secret']);
    const secret = randomBytes(16).toString('hex');
    this.db.sql('INSERT INTO secrets VALUES (?)').run(secret);
    return secret;
  }
}
