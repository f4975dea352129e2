import type { CoinCode, NetworkName, PayProDetails, SendMaxInfo, Txp } from 'wallet-client';
import type { MultiRecipientItem, RecipientType } from '../payment';

/** What a payment would be like. */
export interface DryRun extends Txp {
  /** The share of the fee in all that is spent: "0.52%". */
  feeRatePerStr: string;
  feeTooHigh: boolean;
  /** The amount and the fee that it was made for. */
  terms: string;
}

/**
 * The payment that is being confirmed. Its fields are read and written like plain ones, and the screen
 * follows.
 */
export interface PaymentRecord {
  coin: CoinCode;
  network: NetworkName;
  /** Bare. Those of Bitcoin Cash are in its own form, whichever they came in. Empty for several. */
  toAddress: string;
  /** Bare, in the form that it came in. */
  origToAddress: string;
  /** Several who are paid at once. */
  recipients: MultiRecipientItem[] | undefined;
  recipientType: RecipientType;
  name: string | undefined;
  email: string | undefined;
  color: string | undefined;
  /** The memo. */
  description: string | undefined;

  /** Base units, in plain digits: amounts of ETH have more than a number holds. */
  amount: string;
  /** All that the wallet has. The amount is known once a wallet was chosen. */
  sendMax: boolean;
  sendMaxInfo: SendMaxInfo | undefined;
  spendUnconfirmed: boolean;

  /** What a merchant asks for. The host is known once there is a dry run. */
  paypro: (PayProDetails & { host?: string }) | undefined;
  payProUrl: string | undefined;
  /** Call data of an ETH payment. */
  data: string | undefined;

  /** `custom` for a rate that was typed. Absent while the merchant prescribes one. */
  feeLevel: string | undefined;
  /** For people. */
  feeLevelName: string | undefined;
  /** Base units for 1000 bytes; the gas price for eth. */
  feeRate: number | undefined;
  /** By the id of the wallet that would pay. Replaced, never changed. */
  txp: Readonly<Record<string, DryRun>>;
}
