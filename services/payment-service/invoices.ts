/*
 * Keeps invoices in a database and takes their payments. An invoice gets its totals in all coins
 * when it is made; requestPayment then tells a payer the amount and address for one coin, and pay
 * checks a raw transaction, broadcasts it and notes its coin and txid in the row. The status is
 * never written back: the stored record stays new, and statusOf works it out from the chain and
 * the clock at each read. What a payer did wrong is thrown as a Refusal.
 */
import { randomBytes } from 'node:crypto';
import { coinCodes, coins } from '../../wallet-client/coins';
import type { CoinCode, NetworkName } from '../../wallet-client/wire';
import { ChainError, type ChainTransaction } from '../chains/chain';
import type { Chains } from '../chains/chains';
import { Database } from '../database';
import { DepositAddresses, SEED_TABLE } from '../deposit-addresses';
import type { Faults } from '../faults';
import { amountPaid } from './amount-paid';
import { feeOf, FEE_RATES, priceIn } from './prices';

const TABLES = `
  CREATE TABLE invoices (
    -- Also that of its addresses.
    number INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    network TEXT NOT NULL,
    -- An Invoice in JSON.
    record TEXT NOT NULL,
    -- Of the payment.
    coin TEXT,
    txid TEXT
  ) STRICT;

  ${SEED_TABLE}
`;

/**
 * The keys are coins in capitals, such as BTC. The type accepts any string, so a currency from
 * outside has to pass readCoin before it is looked up.
 */
type ByCoin<Value> = Record<string, Value>;

/** Coins are written in capitals. Amounts are in base units, times in ms. */
export interface Invoice {
  id: string;
  url: string;
  /**
   * Paid is in no block yet, confirmed in a recent one, complete in one with at least five after
   * it. A payment that gets replaced takes the invoice back to new or expired.
   */
  status: 'new' | 'paid' | 'confirmed' | 'complete' | 'expired';
  invoiceTime: number;
  expirationTime: number;
  price: number;
  /** A coin, or money of the state. */
  currency: string;
  itemDesc: string;
  /**
   * What the payer sends in each coin, with the fee in minerFees already included.
   */
  paymentTotals: ByCoin<number>;
  /**
   * For eth, satoshisPerByte holds the gas price in wei.
   */
  minerFees: ByCoin<{ totalFee: number; satoshisPerByte: number }>;
  paymentCodes: ByCoin<{ BIP73?: string; EIP681?: string }>;
  supportedTransactionCurrencies: ByCoin<{ enabled: boolean }>;
  buyerProvidedInfo: { selectedTransactionCurrency?: string };
  /** Those that have paid it. */
  transactions?: { txid: string }[];
  /** The coin that has paid it. */
  transactionCurrency?: string;
}

export interface InvoiceOptions extends Pick<Invoice, 'price' | 'currency'> {
  itemDesc?: string;
  network?: NetworkName;
  /** The coin, if the payer has chosen it already. */
  selectedTransactionCurrency?: string;
  /** Seconds. */
  lifetime?: number;
}

/**
 * A row of the table with its record parsed. The coin and txid are null until pay sets both at
 * once.
 */
interface Row {
  number: number;
  invoice: Invoice;
  network: NetworkName;
  coin: CoinCode | null;
  txid: string | null;
}

/** Its message is for the payer. */
export class Refusal extends Error {
  override readonly name = 'Refusal';

  constructor(
    message: string,
    readonly code?: 'INVOICE_EXPIRED',
  ) {
    super(message);
  }
}

/** Takes payments for shops, in any coin. */
export class Invoices {
  private readonly chains: Chains;
  private readonly db: Database;
  private readonly addresses: DepositAddresses;

  /** Without file they live in memory. */
  constructor({ chains, file, faults }: { chains: Chains; file?: string; faults?: Faults }) {
    this.chains = chains;
    this.db = new Database(file ?? ':memory:', [TABLES], faults);
    // Uses the same database, whose tables include SEED_TABLE, so it has to be opened first.
    this.addresses = new DepositAddresses(this.db);
  }

  close(): void {
    this.db.close();
  }

  /** @param port at which payers find it. */
  create(options: InvoiceOptions, port: number): Invoice {
    // Unless told otherwise, an invoice can be paid for 900 seconds, a quarter of an hour.
    const { price, currency, itemDesc = '', network = 'livenet', lifetime = 900 } = options;
    // 22 hex digits, hence whole bytes: requestPayment also gives it out as the data of an eth
    // transaction.
    const id = randomBytes(11).toString('hex');
    const url = `http://${network === 'testnet' ? 'test.' : ''}localhost:${port}/i/${id}`;
    const now = Date.now();
    const invoice: Invoice = {
      id,
      url,
      status: 'new',
      invoiceTime: now,
      expirationTime: now + lifetime * 1000,
      price,
      currency,
      itemDesc,
      paymentTotals: byCoin((coin) => priceIn(coin, price, currency, now) + feeOf(coin)),
      minerFees: byCoin((coin) => ({ totalFee: feeOf(coin), satoshisPerByte: FEE_RATES[coin] })),
      paymentCodes: byCoin((coin) => {
        // Such a link has neither address nor amount, only where to ask for them. The url is
        // encoded so that it stays a single parameter.
        const code = `${coins[coin][network].scheme}:?r=${encodeURIComponent(url)}`;
        return coin === 'eth' ? { EIP681: code } : { BIP73: code };
      }),
      supportedTransactionCurrencies: byCoin(() => ({ enabled: true })),
      buyerProvidedInfo: { selectedTransactionCurrency: options.selectedTransactionCurrency },
    };
    // SQLite assigns the number that is left out here, and the addresses of the invoice follow
    // from it.
    this.db
      .sql('INSERT INTO invoices (id, network, record) VALUES (?, ?, ?)')
      .run(id, network, JSON.stringify(invoice));
    return invoice;
  }

  find(id: string): Invoice | undefined {
    const row = this.read(id);
    if (!row) return undefined;
    const transactions = row.txid ? [{ txid: row.txid }] : [];
    const transactionCurrency = row.coin?.toUpperCase();
    return { ...row.invoice, status: this.statusOf(row), transactions, transactionCurrency };
  }

  /** What a payer has to know who has chosen a coin. Null for one that isn't taken. */
  requestPayment(id: string, currency: string): object | null {
    const row = this.require(id);
    this.requireUnpaid(row);
    const coin = readCoin(currency);
    if (!coin) return null;
    const { itemDesc, expirationTime, paymentTotals } = row.invoice;
    return {
      amount: paymentTotals[currency],
      toAddress: this.addressOf(row, coin),
      network: row.network,
      memo: itemDesc || `Invoice ${id}`,
      expires: new Date(expirationTime).toISOString(),
      requiredFeeRate: FEE_RATES[coin],
      // Tells what the payment is for.
      ...(coin === 'eth' && { data: `0x${id}` }),
    };
  }

  /** Sends a transaction that pays the invoice. May be asked again for the same one. */
  pay(id: string, currency: string, rawTx: string): void {
    const row = this.require(id);
    const coin = readCoin(currency);
    if (!coin) throw new Refusal('This coin is not accepted');
    // The same transaction may come with or without 0x and in either case. Without this, a repeat
    // would not match.
    const raw = rawTx.replace(/^0x/, '').toLowerCase();
    // Has to come before requireUnpaid, which would refuse a repeat of the accepted payment as
    // paid already.
    if (this.paymentOf(row)?.raw === raw) return;
    this.requireUnpaid(row);
    // Counts just what goes to the address of this invoice in this coin.
    const paid = amountPaid(coin, row.network, this.addressOf(row, coin), raw);
    // As numbers: payers read a total in its shortest digits, which of ether aren't all.
    if (Number(paid) < row.invoice.paymentTotals[currency]) {
      throw new Refusal('The payment is too low');
    }
    // The row is written only after the network took the transaction, so a refusal leaves the
    // invoice open for another try.
    const txid = broadcast(this.chains, coin, row.network, raw);
    this.db.sql('UPDATE invoices SET coin = ?, txid = ? WHERE id = ?').run(coin, txid, id);
  }

  private read(id: string): Row | undefined {
    const row = this.db.sql('SELECT * FROM invoices WHERE id = ?').get(id);
    return row && ({ ...row, invoice: JSON.parse(String(row['record'])) as Invoice } as Row);
  }

  private require(id: string): Row {
    const row = this.read(id);
    if (!row) throw new Refusal('There is no such invoice');
    return row;
  }

  private requireUnpaid(row: Row): void {
    const status = this.statusOf(row);
    if (status === 'expired') {
      throw new Refusal('This invoice is no longer accepting payments', 'INVOICE_EXPIRED');
    }
    if (status !== 'new') throw new Refusal('This invoice was paid already');
  }

  private statusOf(row: Row): Invoice['status'] {
    const payment = this.paymentOf(row);
    // The deadline matters only without a payment: one that was sent in time still counts after
    // it.
    if (!payment) return Date.now() > row.invoice.expirationTime ? 'expired' : 'new';
    if (payment.height === undefined) return 'paid';
    const { height } = this.chains.of(row.coin!, row.network);
    // A payment in block 100 is confirmed at heights 100 to 104, and complete from 105.
    return height - payment.height < 5 ? 'confirmed' : 'complete';
  }

  private paymentOf({ coin, network, txid }: Row): ChainTransaction | undefined {
    const payment = coin && txid ? this.chains.of(coin, network).transaction(txid) : undefined;
    // One that was replaced will not arrive, so it counts as none and the invoice can be paid
    // anew.
    return payment?.replaced ? undefined : payment;
  }

  private addressOf({ number, network }: Row, coin: CoinCode): string {
    return this.addresses.at(number, coin, network);
  }
}

function byCoin<Value>(read: (coin: CoinCode) => Value): ByCoin<Value> {
  return Object.fromEntries(coinCodes.map((coin) => [coin.toUpperCase(), read(coin)]));
}

function readCoin(currency: string): CoinCode | undefined {
  // Only capitals match: BTC is found, btc is not.
  return coinCodes.find((coin) => coin.toUpperCase() === currency);
}

function broadcast(chains: Chains, coin: CoinCode, network: NetworkName, raw: string): string {
  try {
    // The plain broadcast also takes transactions that can't be mined yet, with a nonce too high
    // or too little balance. Those must not count as payments.
    if (coin === 'eth') return chains.ethereum(network).broadcastDue(raw);
    return chains.of(coin, network).broadcast(raw);
  } catch (error) {
    // Only what the chain objects to is told to the payer. Other errors go on unchanged.
    if (!(error instanceof ChainError)) throw error;
    throw new Refusal(`The network refused the payment: ${error.message}`);
  }
}
