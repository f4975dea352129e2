import { randomBytes } from 'node:crypto';
import type { Database } from '../database';
import { ExchangeError } from './exchange-error';

export const LOGIN_TABLES = `
  CREATE TABLE people (
    number INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    email TEXT NOT NULL UNIQUE
  ) STRICT;

  -- What an app gets tokens for. Each serves once.
  CREATE TABLE codes (
    code TEXT PRIMARY KEY,
    person INTEGER NOT NULL REFERENCES people,
    redirect_uri TEXT NOT NULL
  ) STRICT;

  CREATE TABLE tokens (
    access TEXT PRIMARY KEY,
    refresh TEXT NOT NULL UNIQUE,
    person INTEGER NOT NULL REFERENCES people,
    -- Milliseconds since 1970.
    expires INTEGER NOT NULL
  ) STRICT;
`;

/** The apps that may ask people to let them in. */
const CLIENTS = [
  {
    client_id: 'fernwick',
    client_secret: 'known-to-the-local-exchange',
    redirect_uris: ['fernwick://coinbase', 'http://127.0.0.1:3235/oauth/code'],
  },
];

const TWO_HOURS = 7_200_000;

export interface Person {
  number: number;
  id: string;
  email: string;
}

export interface TokenRequest {
  grant_type: string;
  client_id: string;
  client_secret: string;
  redirect_uri: string;
  code?: string;
  refresh_token?: string;
}

/** Who uses the exchange, and the apps that act for them, by OAuth 2. */
export class Logins {
  constructor(private readonly db: Database) {}

  /** Whether people may be sent there with a code. */
  knows(clientId: string, redirectUri: string): boolean {
    return CLIENTS.some(
      ({ client_id, redirect_uris }) =>
        client_id === clientId && redirect_uris.includes(redirectUri),
    );
  }

  /** Lets an app in. An address that is new gets an account. */
  authorize(email: string, redirectUri: string): string {
    const code = newToken();
    this.db.write(() => {
      this.db.sql('INSERT OR IGNORE INTO people (id, email) VALUES (?, ?)').run(newToken(), email);
      this.db
        .sql('INSERT INTO codes SELECT ?, number, ? FROM people WHERE email = ?')
        .run(code, redirectUri, email);
    });
    return code;
  }

  /** Gives undefined if the app may not have any. */
  issue(request: TokenRequest): { access_token: string; refresh_token: string } | undefined {
    const { grant_type, client_id, client_secret, redirect_uri } = request;
    const client = CLIENTS.find((known) => known.client_id === client_id);
    if (!client || client.client_secret !== client_secret) return undefined;
    return this.db.write(() => {
      const used =
        grant_type === 'refresh_token'
          ? this.db
              .sql('DELETE FROM tokens WHERE refresh = ? RETURNING person')
              .get(request.refresh_token ?? '')
          : this.db
              .sql('DELETE FROM codes WHERE code = ? AND redirect_uri = ? RETURNING person')
              .get(request.code ?? '', redirect_uri);
      if (!used) return undefined;
      const [access_token, refresh_token] = [newToken(), newToken()];
      this.db
        .sql('INSERT INTO tokens VALUES (?, ?, ?, ?)')
        .run(access_token, refresh_token, used['person'], Date.now() + TWO_HOURS);
      return { access_token, refresh_token };
    });
  }

  /** The person for whom an app acts. */
  open(authorization = ''): Person {
    const row = this.db
      .sql('SELECT people.*, expires FROM tokens JOIN people ON person = number WHERE access = ?')
      .get(authorization.replace('Bearer ', ''));
    if (!row) throw new ExchangeError('invalid_token', 'The access token is invalid', 401);
    if (Number(row['expires']) < Date.now()) {
      throw new ExchangeError('expired_token', 'The access token expired', 401);
    }
    return row as unknown as Person;
  }
}

/** A random text that nobody can guess, also for ids. */
export function newToken(): string {
  return randomBytes(12).toString('hex');
}
