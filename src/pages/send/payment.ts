import type { CoinCode } from 'wallet-client';

/** How the user chose whom to pay: `multi` stands for several at once. */
export type RecipientType = '' | 'address' | 'contact' | 'multi' | 'wallet';

/** A payment whose amount was typed. */
export interface TypedPayment {
  recipientType?: RecipientType;
  toAddress?: string;
  name?: string;
  email?: string;
  color?: string;
  description?: string;
  /** Base units, in plain digits. */
  amount: string;
  coin: CoinCode;
  /** All that the wallet has. `amount` then doesn't count. */
  useSendMax: boolean;
  /** What was typed, if it was money. The page that confirms a payment doesn't get it. */
  fiatAmount?: number;
  fiatCode?: string;
}

/** One of several who are paid at once. */
export interface MultiRecipientItem {
  /** Base units. */
  amount?: number;
  /** Absent until the amount is known. */
  amountToShow?: string;
  altAmountStr?: string;
  toAddress: string;
  recipientType: RecipientType;
  /** A chosen wallet or contact. */
  recipient?: TypedPayment;
  /** Written by the page that confirms the payment. */
  addressToShow?: string;
}

/** Pages that want an amount first, which the amount page asks for. */
export type NextPage =
  | 'BuyCoinbasePage'
  | 'ConfirmCardPurchasePage'
  | 'CustomAmountPage'
  | 'QuenroCardTopUpPage'
  | 'SellCoinbasePage'
  | 'ShapeshiftConfirmPage';
