import type { NetworkName } from 'wallet-client';
import { env } from '../../environments/environment';
import { requestRecord } from '../../platform/http/http';
import { type Check, isNumber, isRecordOf, isText, maybe } from '../../platform/http/valid-records';

/** By coin, in capitals. */
type ByCoin<Value> = Partial<Record<string, Value>>;

/** What a shop wants to be paid, as the payment service has it. */
export interface Invoice {
  id: string;
  url: string;
  status: 'new' | 'paid' | 'confirmed' | 'complete' | 'expired' | 'invalid';
  /** In ms, like `expirationTime`. */
  invoiceTime: number;
  expirationTime: number;
  /** In `currency`, which is a coin or money of the state. */
  price: number;
  currency: string;
  itemDesc?: string;
  /** Base units. */
  paymentTotals: ByCoin<number>;
  /** What the payment service adds for its own costs, in base units, and the fee that it asks for. */
  minerFees?: ByCoin<{ totalFee?: number; satoshisPerByte?: number }>;
  /** Links to the payment requests: `EIP681` for eth, `BIP73` for the other coins. */
  paymentCodes?: ByCoin<{ BIP73?: string; EIP681?: string }>;
  supportedTransactionCurrencies?: ByCoin<{ enabled: boolean }>;
  /** The coin is there once the payer has chosen it on the invoice's page. */
  buyerProvidedInfo?: { selectedTransactionCurrency?: string };
}

/** Whether it can be shown, and paid. Only its status may be wanted. */
export const isWhole = isRecordOf<Invoice>({
  expirationTime: isNumber,
  price: isNumber,
  currency: isText,
  buyerProvidedInfo: maybe(isRecordOf({ selectedTransactionCurrency: maybe(isText) })),
});
const isFee = isRecordOf({ totalFee: maybe(isNumber), satoshisPerByte: maybe(isNumber) });
const isCode = isRecordOf({ BIP73: maybe(isText), EIP681: maybe(isText) });

/** Leaves out the coins of which the service tells something odd. The others can still pay. */
function validCoins<Value>(coins: ByCoin<Value> | undefined, check: Check): ByCoin<Value> {
  return Object.fromEntries(Object.entries(Object(coins) as object).filter(([, it]) => check(it)));
}

export function addressOfPaymentService(network: NetworkName): string {
  const [scheme, host] = env.paymentService.split('//');
  return `${scheme}//${network === 'testnet' ? 'test.' : ''}${host}`;
}

/** @param id may be followed by a query, as links to invoices are. */
export async function fetchInvoice(network: NetworkName, id: string): Promise<Invoice> {
  const [, name, query] = /^([^?]*)(.*)$/s.exec(id)!;
  // Ids come from links of anyone, and must not lead to another part of the service.
  const url = `${addressOfPaymentService(network)}/invoices/${encodeURIComponent(name)}${query}`;
  const { data } = (await requestRecord({ method: 'GET', url })) as { data?: Invoice };
  if (!data) throw new Error('The answer holds no invoice');
  return {
    ...data,
    paymentTotals: validCoins(data.paymentTotals, isNumber),
    minerFees: validCoins(data.minerFees, isFee),
    paymentCodes: validCoins(data.paymentCodes, isCode),
    supportedTransactionCurrencies: validCoins(data.supportedTransactionCurrencies, isRecordOf({})),
  };
}

/** Whether the money has arrived, in time or not. */
export function isPaid({ status }: Invoice): boolean {
  return ['paid', 'confirmed', 'complete'].includes(status);
}
