/*
 * Keeps accounts, cards, invitations and app tokens in one database, which it shares with
 * CardActivity. An invitation creates the account if needed and stores a secret; createToken
 * trades that secret for an account token bound to the app's public key. With it, cardsOf hands
 * out a token for each card, and cardOf resolves such a token to its card. Calls that present a
 * token pass through open first, which checks signature and key and yields the Access that the
 * other methods take.
 */
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { randomBytes, randomInt } from 'node:crypto';
import { Database } from '../database';
import type { Faults } from '../faults';
import { AccountError } from './account-error';
import { ACTIVITY_TABLES, CardActivity } from './card-activity';
import type { Invoices } from './invoices';

const TABLES = `
  CREATE TABLE accounts (
    email TEXT PRIMARY KEY,
    given_name TEXT NOT NULL,
    family_name TEXT NOT NULL
  ) STRICT;

  CREATE TABLE cards (
    id TEXT PRIMARY KEY,
    -- Another id, as services have come to need two.
    eid TEXT NOT NULL UNIQUE,
    email TEXT NOT NULL REFERENCES accounts,
    last_four_digits TEXT NOT NULL,
    currency TEXT NOT NULL,
    country TEXT NOT NULL
  ) STRICT;

  -- What an app is invited by. Each serves once.
  CREATE TABLE invitations (
    secret TEXT PRIMARY KEY,
    email TEXT NOT NULL REFERENCES accounts,
    -- Typed by people whose account asks for a second factor.
    code TEXT
  ) STRICT;

  -- Each opens an account or a card to the app whose public key stands here.
  CREATE TABLE tokens (
    token TEXT PRIMARY KEY,
    pubkey TEXT NOT NULL,
    email TEXT NOT NULL REFERENCES accounts,
    card TEXT REFERENCES cards
  ) STRICT;
`;

/**
 * The keys are also the currencies offered for cards. The country column is NOT NULL, so a new
 * currency needs its country here.
 */
const COUNTRIES: Record<string, string> = { USD: 'USA', EUR: 'DEU', GBP: 'GBR' };
export const CARD_CURRENCIES = Object.keys(COUNTRIES);

export interface Person {
  email: string;
  givenName: string;
  familyName: string;
}

/**
 * A row of tokens without the token itself. Here card is null when the token stands for the whole
 * account.
 */
interface Access {
  pubkey: string;
  email: string;
  card: string | null;
}

/** Accounts of people who have a payment card, and the apps that may use them. */
export class Accounts {
  readonly activity: CardActivity;
  private readonly db: Database;

  /** Without file they live in memory. */
  constructor({ file, faults, invoices }: { file?: string; faults?: Faults; invoices: Invoices }) {
    this.db = new Database(file ?? ':memory:', [TABLES, ACTIVITY_TABLES], faults);
    this.activity = new CardActivity(this.db, invoices);
  }

  close(): void {
    this.db.close();
  }

  /**
   * Lets an app join an account, which is opened with a card if it is new. The link leads to the
   * app; the code is there for an account with a second factor.
   */
  invite(
    { email, givenName, familyName }: Person,
    options: { currency?: string; twoFactor?: boolean } = {},
  ): { link: string; code?: string } {
    const secret = randomBytes(16).toString('hex');
    // The number runs from 0 to 999999 and is padded to six digits, so 42 becomes 000042. It stays
    // text, as a number would lose the zeros.
    const code = options.twoFactor ? String(randomInt(1e6)).padStart(6, '0') : undefined;
    this.db.write(() => {
      const { changes } = this.db
        .sql('INSERT OR IGNORE INTO accounts VALUES (?, ?, ?)')
        .run(email, givenName, familyName);
      // For a known email the insert is ignored and changes is 0. The account then keeps its name
      // and gets no second card, whatever currency is asked for, but still receives the new
      // invitation.
      if (changes) this.addCard(email, options.currency ?? 'USD');
      this.db.sql('INSERT INTO invitations VALUES (?, ?, ?)').run(secret, email, code ?? null);
    });
    // The link says whether a code is needed, but does not hold the code, which is returned beside
    // it.
    const query = new URLSearchParams({ secret, email, otp: code ? 'true' : '', r: 'addCard' });
    return { link: `quenro://quenro?${query}`, code };
  }

  private addCard(email: string, currency: string): void {
    const [id, eid] = [randomBytes(11).toString('hex'), randomBytes(11).toString('hex')];
    // The upper bound of randomInt is exclusive and the lower one is 1000, so there are four
    // digits without padding.
    this.db
      .sql('INSERT INTO cards VALUES (?, ?, ?, ?, ?, ?)')
      .run(id, eid, email, String(randomInt(1000, 9999)), currency, COUNTRIES[currency]);
    // This comes after the insert, because the first transactions refer to the card's row.
    this.activity.begin(id);
  }

  /** Gives an app that was invited the token of the account. `params` is what it has signed. */
  createToken(params: Record<string, unknown>): string {
    // The signature covers the remaining parameters in the order they were sent, without the
    // signature and the public key themselves.
    const { signature, pubkey, ...signed } = params;
    requireSignature(JSON.stringify(signed), signature, pubkey);
    // A code left out becomes null, which equals the NULL stored for an invitation without a
    // second factor. The comparison below is strict, so a code sent as a number does not match its
    // text.
    const { secret, code = null } = signed;
    return this.db.write(() => {
      const invitation = this.db
        .sql('SELECT email, code FROM invitations WHERE secret = ?')
        .get(String(secret));
      if (!invitation) throw new AccountError('This invitation was used already');
      if (invitation['code'] !== code) throw new AccountError('The two-factor code is wrong');
      // Deleting the row is what makes an invitation serve once. It happens in the same write as
      // the issue of the token.
      this.db.sql('DELETE FROM invitations WHERE secret = ?').run(String(secret));
      return this.issue({ pubkey: String(pubkey), email: String(invitation['email']), card: null });
    });
  }

  /** Whom a token stands for, if this app may use it. `text` is what the app has signed. */
  open(token: string, text: string, signature: unknown, pubkey: unknown): Access {
    requireSignature(text, signature, pubkey);
    // The key is compared as text with the one given to createToken, so an app must keep writing
    // its hex in the same case.
    const access = this.db
      .sql('SELECT pubkey, email, card FROM tokens WHERE token = ? AND pubkey = ?')
      .get(token, String(pubkey));
    if (!access) throw new AccountError('This app has no access');
    return access as unknown as Access;
  }

  nameOf({ email }: Access): Pick<Person, 'givenName' | 'familyName'> {
    const account = this.db.sql('SELECT * FROM accounts WHERE email = ?').get(email)!;
    return {
      givenName: String(account['given_name']),
      familyName: String(account['family_name']),
    };
  }

  /** The cards of an account, each with a token of its own. */
  cardsOf({ email, pubkey }: Access): object[] {
    // Reading the cards can also insert tokens, through tokenOf, and therefore runs as a write.
    // The order by rowid puts the oldest card first.
    return this.db.write(() =>
      this.db
        .sql('SELECT * FROM cards WHERE email = ? ORDER BY rowid')
        .all(email)
        .map(({ id, eid, last_four_digits: lastFourDigits, currency, country }) => {
          const token = this.tokenOf({ email, pubkey, card: String(id) });
          return { eid, id, lastFourDigits, token, currency, country };
        }),
    );
  }

  /** The card that a token stands for. */
  cardOf({ card }: Access): { id: string; currency: string } {
    // For the token of an account, card is null, so no query runs and the refusal below follows.
    const row = card && this.db.sql('SELECT id, currency FROM cards WHERE id = ?').get(card);
    if (!row) throw new AccountError('This is not the token of a card');
    return row as unknown as { id: string; currency: string };
  }

  private tokenOf(access: Access): string {
    // An app that asks for its cards again gets the same tokens, since a new one is issued only if
    // this key has none for the card.
    const row = this.db
      .sql('SELECT token FROM tokens WHERE pubkey = ? AND card = ?')
      .get(access.pubkey, access.card);
    return row ? String(row['token']) : this.issue(access);
  }

  private issue({ pubkey, email, card }: Access): string {
    const token = randomBytes(24).toString('hex');
    this.db.sql('INSERT INTO tokens VALUES (?, ?, ?, ?)').run(token, pubkey, email, card);
    return token;
  }
}

/** By the Sigwell scheme. */
function requireSignature(text: string, signature: unknown, pubkey: unknown): void {
  let isSigned = false;
  try {
    // A missing header arrives as the text undefined, which is not hex. The exception from
    // hexToBytes then counts as a wrong signature rather than a server failure.
    const [sealed, key] = [hexToBytes(String(signature)), hexToBytes(String(pubkey))];
    isSigned = secp256k1.verify(sealed, utf8ToBytes(text), key, { format: 'der' });
  } catch {
    // Not even a signature.
  }
  if (!isSigned) throw new AccountError('The signature is wrong');
}
