/*
 * Keeps each person's bitcoin as a list of transactions and works out the balance from it on
 * request, so there is no stored total to keep in step. Trades and payments are rows in the
 * database, while deposits are read from the chain each time. A trade is quoted first, and becomes
 * a row only if the request commits to it. Amounts travel as decimal text and are added up in
 * whole satoshis.
 */
import { type Chain, ChainError } from '../chains/chain';
import type { Database } from '../database';
import { DepositAddresses, SEED_TABLE } from '../deposit-addresses';
import { rateAt } from '../rates/rates';
import { ExchangeError } from './exchange-error';
import { type Person, newToken } from './logins';

/**
 * The persons here are rows of the login tables, so both sets must be in the same database.
 */
export const TRADE_TABLES = `
  -- What came in at them belongs to the person.
  CREATE TABLE addresses (
    number INTEGER PRIMARY KEY,
    person INTEGER NOT NULL REFERENCES people,
    address TEXT
  ) STRICT;
  ${SEED_TABLE}

  -- All but what came in.
  CREATE TABLE transactions (
    id TEXT PRIMARY KEY,
    person INTEGER NOT NULL REFERENCES people,
    -- Satoshis, negative for what went away.
    amount INTEGER NOT NULL,
    -- Of the chain when it was made. A trade is settled by the next block.
    height INTEGER NOT NULL,
    -- Of what was sent.
    txid TEXT,
    -- The rest, in JSON.
    record TEXT NOT NULL
  ) STRICT;

  CREATE TABLE buys (
    id TEXT PRIMARY KEY,
    person INTEGER NOT NULL REFERENCES people,
    record TEXT NOT NULL
  ) STRICT;
`;

/**
 * Shared defaults. An entry that differs, as in its type, must name the field after the spread, or
 * the default would win.
 */
const bank = { currency: 'USD', type: 'ach_bank_account', allow_buy: true, allow_sell: true };
export const PAYMENT_METHODS = [
  {
    id: 'wallet',
    name: 'USD Wallet',
    ...bank,
    type: 'fiat_account',
    primary_buy: false,
    primary_sell: false,
  },
  { id: 'bank', name: 'Checking account ****4321', ...bank, primary_buy: true, primary_sell: true },
  {
    id: 'card',
    name: 'Debit card ****1234',
    ...bank,
    type: 'debit_card',
    allow_sell: false,
    primary_buy: false,
    primary_sell: false,
  },
];

/** What people pay above the price of the time, or get below it, and the fee on top. */
const SPREAD = 0.005;
const FEE = 0.0149;

/**
 * The amount is in the given currency and without the fee: a buy for 100 USD costs 100 plus the
 * fee.
 */
export interface TradeRequest {
  amount: string;
  currency: 'BTC' | 'USD';
  payment_method?: string | null;
  commit?: boolean;
  quote?: boolean;
}

export interface SendRequest {
  type: 'send';
  to: string;
  amount: string;
  currency: 'BTC';
  description?: string;
}

type Kind = 'buy' | 'sell';

interface TransactionRecord {
  id: string;
  status: 'pending' | 'completed';
  amount: Money;
}

/**
 * Decimal text, with two places for dollars and eight for bitcoin.
 */
interface Money {
  amount: string;
  currency: string;
}

/** The bitcoin that people hold at the exchange: what they buy and sell, send away and receive. */
export class Trades {
  private readonly addresses: DepositAddresses;

  constructor(
    private readonly db: Database,
    private readonly chain: Chain,
  ) {
    this.addresses = new DepositAddresses(db);
  }

  price(kind: Kind): Money {
    // At a rate of 10000, people buy at 10050.00 and sell at 9950.00.
    const price = rateAt('btc', 'USD', Date.now())! * (kind === 'buy' ? 1 + SPREAD : 1 - SPREAD);
    return dollars(price);
  }

  balance(person: Person): Money {
    // What goes away counts at once, what comes in only when it is completed. With 0.5 completed,
    // 0.2 still coming in and 0.1 just sent, the balance is 0.4, so nobody can spend the same
    // bitcoin twice while a payment is pending.
    const settled = this.list(person).filter(
      ({ status, amount }) => status === 'completed' || amount.amount.startsWith('-'),
    );
    return bitcoin(settled.reduce((sum, { amount }) => sum + toSatoshis(amount.amount), 0));
  }

  /** Newest first. */
  list(person: Person): TransactionRecord[] {
    const { height } = this.chain;
    const own = this.db
      .sql('SELECT * FROM transactions WHERE person = ? ORDER BY rowid DESC')
      .all(person.number)
      .map((row) => {
        // A payment is settled when its transaction is in a block. A trade has no txid and waits
        // for the chain to grow: made at height 100, it is completed from 101 on.
        const isSettled = row['txid']
          ? this.chain.transaction(String(row['txid']))?.height !== undefined
          : height > Number(row['height']);
        // The columns come after the stored facts, so the status is worked out at each reading and
        // is not part of the record.
        return {
          ...(JSON.parse(String(row['record'])) as { created_at: string }),
          id: String(row['id']),
          status: isSettled ? 'completed' : 'pending',
          amount: bitcoin(Number(row['amount'])),
        } as const;
      });
    // ISO times in UTC sort as text in the order of time. Rows with the same time keep their order
    // from the query, the later one first.
    return [...own, ...this.deposits(person)].sort((a, b) =>
      b.created_at.localeCompare(a.created_at),
    );
  }

  find(person: Person, id: string): TransactionRecord {
    // Searches the person's own list, so the id of somebody else's transaction is answered as not
    // found.
    const found = this.list(person).find((transaction) => transaction.id === id);
    if (!found) throw notFound();
    return found;
  }

  createAddress({ number: person }: Person): string {
    return this.db.write(() => {
      // The row goes in without an address, because the number it gets decides which address is
      // derived. The address is filled in afterwards.
      const { lastInsertRowid: number } = this.db
        .sql('INSERT INTO addresses (person) VALUES (?)')
        .run(person);
      const address = this.addresses.at(number, 'btc', 'livenet');
      this.db.sql('UPDATE addresses SET address = ? WHERE number = ?').run(address, number);
      return address;
    });
  }

  /** Pays out on the chain. */
  send(person: Person, { to, amount, description }: SendRequest): TransactionRecord {
    const satoshis = toSatoshis(amount);
    this.requireFunds(person, satoshis);
    let txid: string;
    try {
      // The row below needs the txid, so the chain pays first. If it refuses, nothing is recorded
      // and the balance stays as it was.
      txid = this.chain.fund(to, BigInt(satoshis));
    } catch (error) {
      if (!(error instanceof ChainError)) throw error;
      throw new ExchangeError('validation_error', `The payment is refused: ${error.message}`);
    }
    const id = this.add(person, -satoshis, txid, {
      type: 'send',
      description,
      to: { resource: 'bitcoin_address', address: to },
      details: { title: 'Sent Bitcoin', subtitle: 'To Bitcoin address' },
    });
    return this.find(person, id);
  }

  /** The transaction of a buy is only told by `findBuy`. */
  buy(person: Person, request: TradeRequest): object {
    const trade = { id: newToken(), ...this.quote('buy', request) };
    // Without commit this is only a quote: nothing is stored, and its id can't be looked up later.
    if (!request.commit) return trade;
    this.db.write(() => {
      const transaction = { id: this.trade(person, 'buy', trade) };
      this.db
        .sql('INSERT INTO buys VALUES (?, ?, ?)')
        .run(trade.id, person.number, JSON.stringify({ ...trade, transaction }));
    });
    return { ...trade, transaction: null };
  }

  findBuy({ number }: Person, id: string): object {
    const row = this.db.sql('SELECT record FROM buys WHERE person = ? AND id = ?').get(number, id);
    if (!row) throw notFound();
    return JSON.parse(String(row['record'])) as object;
  }

  sell(person: Person, request: TradeRequest): object {
    const trade = { id: newToken(), ...this.quote('sell', request) };
    if (!request.commit) return trade;
    // Checked only when the sale is made, so people can get a quote for more than they hold. A buy
    // needs no such check, as no dollar balance is kept.
    this.requireFunds(person, toSatoshis(trade.amount.amount));
    return { ...trade, transaction: { id: this.trade(person, 'sell', trade) } };
  }

  private quote(kind: Kind, { amount, currency, payment_method }: TradeRequest) {
    // A missing method and null both mean the bank account.
    const method = PAYMENT_METHODS.find(({ id }) => id === (payment_method ?? 'bank'));
    if (!method) throw new ExchangeError('validation_error', 'There is no such payment method');
    const price = Number(this.price(kind).amount);
    // Dollars are turned into bitcoin at the price with the spread. At 10050.00, 100.50 USD gives
    // 1000000 satoshis, a fee of 1.50 and a total of 102.00 for a buy.
    const satoshis = Math.round(Number(amount) * 1e8 * (currency === 'USD' ? 1 / price : 1));
    // Written this way round so that NaN is refused too, as well as an amount that rounds to
    // nothing.
    if (!(satoshis > 0)) throw new ExchangeError('validation_error', 'The amount is too low');
    const subtotal = (satoshis / 1e8) * price;
    const fee = subtotal * FEE;
    return {
      amount: bitcoin(satoshis),
      subtotal: dollars(subtotal),
      fees: [
        { type: 'service', amount: dollars(fee) },
        { type: 'bank', amount: dollars(0) },
      ],
      total: dollars(kind === 'buy' ? subtotal + fee : subtotal - fee),
      payment_method: method,
    };
  }

  private trade(
    person: Person,
    kind: Kind,
    { id, amount, payment_method }: { id: string; amount: Money; payment_method: { name: string } },
  ): string {
    const satoshis = toSatoshis(amount.amount);
    const [title, sign] = kind === 'buy' ? ['Bought Bitcoin', 1] : ['Sold Bitcoin', -1];
    // No txid, which is how the list knows that the next block settles it.
    return this.add(person, sign * satoshis, null, {
      type: kind,
      [kind]: { id },
      details: { title, subtitle: `Using ${payment_method.name}` },
    });
  }

  /**
   * The value in dollars is fixed at the moment of writing, so later rates don't change old
   * entries. The height is stored for trades to be settled by.
   */
  private add(person: Person, satoshis: number, txid: string | null, facts: object): string {
    const id = newToken();
    const now = Date.now();
    const record = {
      ...facts,
      native_amount: worth(satoshis, now),
      created_at: new Date(now).toISOString(),
    };
    this.db
      .sql('INSERT INTO transactions VALUES (?, ?, ?, ?, ?, ?)')
      .run(id, person.number, satoshis, this.chain.height, txid, JSON.stringify(record));
    return id;
  }

  /** Read from the chain, where the exchange leaves them. */
  private deposits({ number }: Person) {
    const addresses = this.db
      .sql('SELECT address FROM addresses WHERE person = ?')
      .all(number)
      .map(({ address }) => String(address));
    // Counts what is still unspent at the person's addresses. Spending it from there would lower
    // the balance, so payments away are rows of their own.
    return this.chain.unspent(addresses).map(({ txid, vout, amount, height }) => {
      // The chain gives seconds, while dates and rates here take milliseconds.
      const time = this.chain.transaction(txid)!.time * 1000;
      return {
        id: `${txid}-${vout}`,
        type: 'send',
        status: height === undefined ? 'pending' : 'completed',
        amount: bitcoin(Number(amount)),
        native_amount: worth(Number(amount), time),
        created_at: new Date(time).toISOString(),
        from: { resource: 'bitcoin_network' },
        details: { title: 'Received Bitcoin', subtitle: 'From Bitcoin address' },
      } as const;
    });
  }

  private requireFunds(person: Person, satoshis: number): void {
    if (!(satoshis > 0)) throw new ExchangeError('validation_error', 'The amount is too low');
    // The whole balance may be used, down to zero.
    if (satoshis <= toSatoshis(this.balance(person).amount)) return;
    throw new ExchangeError('validation_error', "You don't have that much bitcoin");
  }
}

function notFound(): ExchangeError {
  return new ExchangeError('not_found', 'Not found', 404);
}

/**
 * At the plain rate of that time, without the spread. What went away has a negative value.
 */
function worth(satoshis: number, time: number): Money {
  return dollars((satoshis / 1e8) * rateAt('btc', 'USD', time)!);
}

function dollars(amount: number): Money {
  return { amount: amount.toFixed(2), currency: 'USD' };
}

function bitcoin(satoshis: number): Money {
  // Fixed places keep small amounts out of exponent form: one satoshi is "0.00000001". The leading
  // minus is what the balance looks for.
  return { amount: (satoshis / 1e8).toFixed(8), currency: 'BTC' };
}

function toSatoshis(amount: string): number {
  // Rounding is needed because 0.29 * 1e8 falls just short of 29000000 in floats, and a fraction
  // can't become a BigInt when it is sent.
  return Math.round(Number(amount) * 1e8);
}
