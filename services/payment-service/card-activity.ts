/*
 * Records what goes onto a card and off it, and derives balances by summing those rows instead of
 * storing them. A top-up starts as an invoice plus a row in top_ups, and becomes a transaction
 * only when history finds the invoice confirmed or complete. No timer does this: a paid top-up
 * stays unbooked until somebody asks for the history of that card.
 */
import type { Database } from '../database';
import type { Invoice, Invoices } from './invoices';
import { AccountError } from './account-error';
import { convert, PRICE_CURRENCIES } from './prices';

export const ACTIVITY_TABLES = `
  CREATE TABLE transactions (
    card TEXT NOT NULL REFERENCES cards,
    time INTEGER NOT NULL,
    -- In the card's currency. Below 0 for what was spent.
    amount REAL NOT NULL,
    -- The rest in JSON, as apps read it.
    record TEXT NOT NULL
  ) STRICT;

  CREATE TABLE top_ups (
    invoice TEXT PRIMARY KEY,
    card TEXT NOT NULL REFERENCES cards,
    amount REAL NOT NULL,
    is_booked INTEGER NOT NULL DEFAULT 0
  ) STRICT;
`;

const DAY = 86_400_000;
const TOP_UP = '00611 = Client Funded Deposit';

/** What has happened to a card before its holder uses it here. */
const FIRST_TRANSACTIONS = [
  { daysAgo: 24, amount: 300, type: TOP_UP, description: ['Top-Up'], merchant: {} },
  {
    daysAgo: 17,
    amount: -46.2,
    mcc: '5411',
    merchant: { name: 'CORNER GROCERY', city: 'ATLANTA', state: 'GA' },
  },
  {
    daysAgo: 9,
    amount: -18.5,
    mcc: '5812',
    merchant: { name: 'NOODLE HOUSE', city: 'ATLANTA', state: 'GA' },
  },
  { daysAgo: 4, amount: -2, type: '602 = ATM Fee', merchant: {} },
  { daysAgo: 2, amount: -12.75, mcc: '5942', merchant: { name: 'PAGE & SONS', city: 'PARIS' } },
];

export interface Period {
  /** Any date and time. */
  startDate?: string | null;
  /**
   * Without it the period ends now. The balance at the end of the period is taken at this time
   * too.
   */
  endDate?: string | null;
}

export interface TopUpRequest {
  amount: number | string;
  /** A coin, or money of a state. */
  currency: string;
  /**
   * Handed on to the invoice as its selectedTransactionCurrency; it plays no part in the amount
   * booked on the card.
   */
  buyerSelectedTransactionCurrency?: string;
}

/** What is paid onto cards and spent with them. */
export class CardActivity {
  constructor(
    private readonly db: Database,
    private readonly invoices: Invoices,
  ) {}

  /** Gives a new card its first transactions. */
  begin(card: string): void {
    for (const { daysAgo, amount, ...record } of FIRST_TRANSACTIONS) {
      // The record is spread last, so its own type or description replaces the default. The
      // grocery entry has neither and becomes a purchase, while the ATM fee keeps its own type.
      this.add(card, Date.now() - daysAgo * DAY, amount, {
        type: 'unload | pos',
        description: ['Purchase'],
        ...record,
      });
    }
  }

  history(card: string, { startDate, endDate }: Period): object {
    // Booking comes first, and the end is read from the clock after it. A top-up booked by this
    // very call is therefore within the period and in both balances.
    this.bookTopUps(card);
    const end = endDate ? Date.parse(endDate) : Date.now();
    const transactionList = this.db
      .sql('SELECT * FROM transactions WHERE card = ? AND time BETWEEN ? AND ? ORDER BY time DESC')
      .all(card, startDate ? Date.parse(startDate) : 0, end)
      .map(({ time, amount, record }) => ({
        ...(JSON.parse(String(record)) as object),
        timestamp: new Date(Number(time)).toISOString(),
        amount: Number(amount).toFixed(2),
        fee: '0.00',
      }));
    // The two balances differ if the period ended earlier. For a new card and an end ten days ago,
    // the first is 300 - 46.20 = 253.80, while the current one is 220.55 after all five first
    // transactions.
    return {
      transactionList,
      endingBalance: this.balanceAt(card, end),
      currentCardBalance: this.balanceAt(card, Date.now()),
    };
  }

  /** Makes the invoice of a top-up, and gives its id. */
  topUp(card: string, cardCurrency: string, request: TopUpRequest, port: number): string {
    const { currency, buyerSelectedTransactionCurrency: selectedTransactionCurrency } = request;
    const price = Number(request.amount);
    // Written as a negation so that NaN, which Number gives for text like abc, is refused along
    // with 0 and negative amounts.
    if (!(price > 0) || !PRICE_CURRENCIES.includes(currency)) {
      throw new AccountError('The card can not be topped up by this amount');
    }
    const itemDesc = 'Top-up of your card';
    const { id } = this.invoices.create(
      { price, currency, itemDesc, selectedTransactionCurrency },
      port,
    );
    // The amount is converted once, at the rate of this moment, and stored. Later changes of the
    // rate don't alter what is booked when the payment confirms.
    const amount = convert(price, currency, cardCurrency, Date.now());
    this.db
      .sql('INSERT INTO top_ups (invoice, card, amount) VALUES (?, ?, ?)')
      .run(id, card, amount);
    return id;
  }

  /** The latest first. */
  topUpsOf(card: string): Invoice[] {
    return this.db
      .sql('SELECT invoice FROM top_ups WHERE card = ? ORDER BY rowid DESC')
      .all(card)
      .map(({ invoice }) => this.invoices.find(String(invoice))!);
  }

  /** Books top-ups whose payment the network has confirmed. */
  private bookTopUps(card: string): void {
    // Only open rows are read, so an invoice that is still unpaid or unconfirmed is looked at
    // again on the next call.
    const rows = this.db.sql('SELECT * FROM top_ups WHERE card = ? AND is_booked = 0').all(card);
    for (const { invoice, amount } of rows) {
      const { status } = this.invoices.find(String(invoice))!;
      if (status !== 'confirmed' && status !== 'complete') continue;
      // The transaction and the mark belong in one write: a transaction without its mark would be
      // booked again by the next call.
      this.db.write(() => {
        const description = [`Top-up by invoice ${String(invoice)}`];
        this.add(card, Date.now(), Number(amount), { type: TOP_UP, description, merchant: {} });
        this.db.sql('UPDATE top_ups SET is_booked = 1 WHERE invoice = ?').run(invoice);
      });
    }
  }

  private add(card: string, time: number, amount: number, record: object): void {
    this.db
      .sql('INSERT INTO transactions VALUES (?, ?, ?, ?)')
      .run(card, time, amount, JSON.stringify(record));
  }

  private balanceAt(card: string, time: number): string {
    // In SQLite total gives 0.0 where sum would give NULL, so a card without rows up to that time
    // has a balance of 0.00.
    const row = this.db
      .sql('SELECT total(amount) AS balance FROM transactions WHERE card = ? AND time <= ?')
      .get(card, time)!;
    return Number(row['balance']).toFixed(2);
  }
}
