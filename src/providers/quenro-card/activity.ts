import {
  isListOf,
  isNumber,
  isRecordOf,
  isText,
  maybe,
  validRecords,
} from '../../platform/http/valid-records';
import type { Invoice } from '../invoice/invoice.provider';
import { type MerchantIcon, iconMap } from './merchant-icons';

interface Merchant {
  name?: string;
  city?: string;
  state?: string;
}

/** As the payment service has it. Amounts are decimals of the card's currency. */
export interface CardTransaction {
  /** Below 0 for what was spent. */
  amount: number | string;
  fee?: number | string | null;
  /** A date and time. Older ones have `date` and `time` instead: "12/31/2026" and "235959". */
  timestamp?: string;
  date?: string;
  time?: string;
  merchant?: Merchant | null;
  /** The category of the merchant. */
  mcc?: number | string;
  description?: string | string[] | null;
  /** Begins with a code: "602 = ATM Fee". */
  type?: string | null;
}

export interface TopUpInvoice extends Pick<Invoice, 'id' | 'invoiceTime' | 'price'> {
  status: string;
  exceptionStatus?: string | false;
  transactions?: { txid: string }[];
}

export interface CardHistory {
  /** What there was at the end of the period. */
  endingBalance?: number | string;
  currentCardBalance?: number | string;
  transactionList?: CardTransaction[] | null;
}

/** A line of what has happened to a card. */
export interface ActivityEntry {
  date: string | Date;
  category?: number | string;
  merchant: Merchant & { location: string };
  /** Below 0 for what was spent. */
  price: number;
  type: string;
  /** Before it. Null while it is pending. */
  runningBalance: number | null;
  /** A top-up that the card doesn't have yet. */
  pending?: true;
  /** Of the payment for a pending top-up. */
  transactionId?: string;
  icon: MerchantIcon;
  desc: string;
}

type Described = Pick<ActivityEntry, 'category'> & { merchant: Merchant; description: string };

const QUENRO: Merchant = { name: 'Quenro', city: 'Atlanta', state: 'GA' };
const TOP_UP = { merchant: QUENRO, category: 'xq001', description: 'Top-Up' };
const fee = (name: string) => ({ merchant: { name }, category: 'xq002', description: '' });

/** What the service's own transactions show, by the beginning of their type. */
const xqTranCodes: Record<string, Partial<Described>> = {
  '00611': TOP_UP,
  '602': fee('ATM Withdrawal Fee'),
  '604': fee('Foreign Transaction Fee'),
  '606': fee('International ATM Fee'),
  '00240': fee('ACH Debit Fee'),
  '5032': fee('ACH Debit'),
  '37': fee('ACH / Payroll Deposit'),
  '10036': fee('Inactivity Fee (90 days)'),
  load: TOP_UP,
  'unload | pos': { description: 'Purchase' },
  'unload | epos': { description: 'Online Purchase' },
  transactionfee: fee('Transaction Fee'),
};

const PAID = ['paid', 'confirmed', 'complete'];

const isWord = maybe(isText);
/** The service writes some as texts. */
const isAmount = (value: unknown) =>
  isNumber(value) || (isText(value) && value !== '' && isNumber(Number(value)));
const isTransaction = {
  amount: isAmount,
  fee: maybe(isAmount),
  timestamp: isWord,
  date: isWord,
  time: isWord,
  merchant: maybe(isRecordOf<Merchant>({ name: isWord, city: isWord, state: isWord })),
  description: (value: unknown) => isWord(value) || isListOf(isText)(value),
  type: isWord,
};
const isInvoice = {
  id: isText,
  invoiceTime: isNumber,
  price: isNumber,
  transactions: maybe(isListOf(isRecordOf({ txid: isText }))),
};

/** The transactions of a period as the service lists them, after the top-ups that are on their way. */
export function _processTransactions(
  invoices: readonly TopUpInvoice[],
  { endingBalance, currentCardBalance, transactionList }: CardHistory,
): ActivityEntry[] {
  const transactions = validRecords<CardTransaction>(transactionList ?? [], isTransaction);
  let balance = Number(Number(endingBalance) ? endingBalance : currentCardBalance);
  const entries = transactions.map((transaction) => {
    balance -= Number(transaction.amount);
    return _fromTransaction(transaction, balance);
  });
  if (!entries.length) return [];
  const pending = validRecords<TopUpInvoice>(invoices, isInvoice).filter((invoice) =>
    isOnItsWay(invoice, transactions),
  );
  return [...pending.map(fromInvoice).reverse(), ...entries];
}

function _fromTransaction(transaction: CardTransaction, runningBalance: number): ActivityEntry {
  const { amount, fee, mcc, merchant, description } = transaction;
  const type = transaction.type ?? '';
  const [text = ''] = [description ?? ''].flat();
  const { name, city, state } = merchant ?? {};
  return {
    ..._getMerchantInfo(type, {
      category: mcc,
      merchant: { name: name?.toLowerCase(), city: city?.toLowerCase(), state },
      description: text,
    }),
    date: transaction.timestamp || _buildDate(transaction),
    price: Number(amount) + Number(fee ?? 0),
    type,
    runningBalance,
  };
}

function fromInvoice({ invoiceTime, price, transactions }: TopUpInvoice): ActivityEntry {
  const type = '00611 = Client Funded Deposit';
  return {
    ..._getMerchantInfo(type, { merchant: {}, description: '' }),
    date: new Date(invoiceTime),
    price,
    type,
    runningBalance: null,
    pending: true,
    transactionId: transactions?.[0]?.txid ?? '',
  };
}

function _getMerchantInfo(type: string, known: Described) {
  const code = Object.keys(xqTranCodes).find((code) => type.startsWith(code));
  const { category, merchant, description } = { ...known, ...(code && xqTranCodes[code]) };
  const location = [merchant.city, merchant.state].filter(Boolean).join(', ');
  return {
    category,
    merchant: { ...merchant, location },
    icon: iconMap.get(String(category)) ?? 'default',
    desc: description,
  };
}

/** Whether the payer has paid within a day, and the card doesn't have it yet. */
function isOnItsWay(invoice: TopUpInvoice, transactions: readonly CardTransaction[]): boolean {
  const { id, invoiceTime, status, exceptionStatus } = invoice;
  const isBooked = transactions.some(({ description }) =>
    [description ?? []].flat().some((text) => text.includes(id)),
  );
  const nextDay = new Date(invoiceTime);
  nextDay.setDate(nextDay.getDate() + 1);
  const isShown =
    PAID.includes(status) || status === 'invalid' || exceptionStatus === 'paidPartial';
  return !isBooked && Date.now() < nextDay.getTime() && isShown;
}

/** Not a valid date if there is none. */
function _buildDate({ date = '', time = '' }: CardTransaction): Date {
  const [, month, day, year] = /(\d\d)\/(\d\d)\/(\d{4})/.exec(date) ?? [];
  const [, hours, minutes, seconds] = /(\d\d)(\d\d)(\d\d)/.exec(time) ?? [0, 0, 0, 0];
  return new Date(+year, +month - 1, +day, +hours, +minutes, +seconds);
}
