import { toNumber } from '../../models/decimals';
import { type Check, isDate, isRecordOf, isText, maybe } from '../../platform/http/valid-records';

/** Gets the error first: what the exchange answered, or a text. */
export type Callback<Result = void> = (error?: unknown, result?: Result) => void;

/** The exchange wraps whatever it answers. */
export interface Answer<Data> {
  data: Data;
}

/** As the exchange writes it: a decimal text, and USD or BTC. */
export interface Money {
  amount: string;
  currency: string;
}

export interface ExchangeAccount {
  id: string;
  name?: string;
  primary: boolean;
  type: string;
  currency: { code: string };
  balance?: Money;
}

export interface ExchangeUser {
  id: string;
  email?: string;
}

export interface PaymentMethod {
  id: string;
  name: string;
  type: string;
  currency: string;
  allow_buy: boolean;
  allow_sell: boolean;
  primary_buy: boolean;
  primary_sell: boolean;
}

/** What is asked for, either to know the price (`quote`) or to be done (`commit`). */
export interface TradeRequest {
  amount: string | number;
  currency: string;
  payment_method?: string | null;
  commit?: boolean;
  quote?: boolean;
}

/** A buy or a sale. */
export interface Trade {
  id?: string;
  amount: Money;
  subtotal: Money;
  fee?: Money;
  fees?: { type: string; amount: Money }[];
  total: Money;
  /** Absent until the exchange has made it. */
  transaction?: { id: string } | null;
}

export interface SendRequest {
  to: string;
  amount: string;
  currency: string;
  description: string;
}

/** How far the price may move until a sale is made. */
export interface PriceSensitivity {
  /** Percent. */
  value: number;
  name: string;
}

/** A transaction of the exchange, with what the app adds to those that it stores. */
export interface CoinbaseTx {
  id: string;
  /** "buy", "sell" or "send". */
  type: string;
  /** "pending", "completed", or others of the exchange. "error" if the app could not finish it. */
  status: string;
  amount: Money;
  native_amount?: Money;
  created_at?: string;
  description?: string | null;
  details?: { title?: string; subtitle?: string };
  /** Of a send that leaves the exchange. */
  to?: { address?: string } | null;
  /** Of a send that has arrived there. */
  from?: object | null;
  buy?: object | null;
  error?: unknown;
  /** The coins may have been sent or sold, though the app has not heard of it. */
  isAttempted?: true;
  /** The transaction by which they were, once the app has heard of it. */
  successorId?: string;
  /**
   * The exchange has yet to make its transaction: that of a buy, whose id it has from the answer of the
   * exchange on, or that of coins which a wallet sends to be sold.
   */
  isOrder?: true;
  /**
   * Of an order that is known by its size alone: the transactions that it isn't, as the exchange had
   * them before, or as they belong to other orders.
   */
  earlierIds?: readonly string[];
  /** Where the bought coins go. */
  toAddr?: string;
  /** Where the money of a sale goes. */
  payment_method?: string | null;
  price_sensitivity?: PriceSensitivity;
  /** When the coins were sent. */
  sell_price_amount?: string;
  sell_price_currency?: string;
}

const isDecimal: Check = (value) => isText(value) && Number.isFinite(toNumber(value as string));
export const isMoney = isRecordOf<Money>({ amount: isDecimal, currency: isText });
/** Whether all that screens show of it can be read. */
export const isTransaction = isRecordOf<CoinbaseTx>({
  id: isText,
  type: isText,
  status: isText,
  amount: isMoney,
  native_amount: maybe(isMoney),
  created_at: maybe(isDate),
  description: maybe(isText),
  details: maybe(isRecordOf({ title: maybe(isText), subtitle: maybe(isText) })),
});

/** For callers that wait. Fails with the error as it came, which need not be one of JavaScript's. */
export function ask<Result>(operation: (callback: Callback<Result>) => void): Promise<Result> {
  return new Promise((resolve, reject) =>
    // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors
    operation((error, result) => (error ? reject(error) : resolve(result!))),
  );
}
