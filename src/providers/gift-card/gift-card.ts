/** What a brand charges on top of an amount, in its currency. */
export interface ActivationFee {
  /** Only "fixed" ones count. */
  type: string;
  /** Both ends belong to it. */
  amountRange: { min: number; max: number };
  fee: number;
}

export interface Discount {
  /** Goes with a purchase. */
  code: string;
  /** Only those by "percentage" are shown. */
  type: string;
  amount: number;
  hidden?: boolean;
}

/** What is the same in the catalogue and in the app. */
interface BrandFields {
  currency: string;
  displayName?: string;
  brand?: string;
  /** Addresses of pictures. */
  logo?: string;
  icon?: string;
  cardImage?: string;
  /** A colour, or a gradient. */
  logoBackgroundColor?: string;
  hidden?: boolean;
  featured?: boolean;
  discounts?: Discount[];
  defaultClaimCodeType?: ClaimCodeType;
  /** These three are markdown. */
  description?: string;
  terms?: string;
  redeemInstructions?: string;
  /** The claim code is appended to it. */
  redeemUrl?: string;
  redeemButtonText?: string;
  printRequired?: boolean;
  emailRequired?: boolean;
  hidePin?: boolean;
  website?: string;
}

export type ClaimCodeType = 'barcode' | 'code' | 'link';

/** One of the ways in which the payment service sells a brand. */
export interface ApiCardConfig extends BrandFields {
  type?: string;
  /** The one amount that is sold. */
  amount?: number;
  /** The limits of an amount that the buyer may choose. */
  minAmount?: number | null;
  maxAmount?: number | null;
  activationFees?: ActivationFee[];
}

/** By the names of the brands. */
export type AvailableCardMap = Record<string, ApiCardConfig[] | undefined>;

/** A brand as the catalogue makes it, with gaps that keep it from being shown. */
export interface StoredCardConfig extends BrandFields {
  /** The service's name for the brand, by which all else finds it. */
  name: string;
  /** Only if the buyer may choose the amount. */
  minAmount?: number;
  maxAmount?: number;
  /** Ascending, and only if there is no such choice. */
  supportedAmounts?: number[];
  activationFees: ActivationFee[];
}

/** A brand that can be shown. */
export interface CardConfig extends StoredCardConfig {
  displayName: string;
  logo: string;
  icon: string;
  cardImage: string;
}

/** "invalid" stands in old records only. */
export type GiftCardStatus =
  'UNREDEEMED' | 'PENDING' | 'SUCCESS' | 'FAILURE' | 'expired' | 'invalid';

/** A card that was bought, or is being bought. */
export interface GiftCard {
  /** Of the invoice that paid for it. No two cards share one. */
  invoiceId: string;
  /** The `name` of its brand. */
  name: string;
  displayName: string;
  /** In `currency`. */
  amount: number;
  currency: string;
  /** When it was bought, in ms but without their fraction of a second. */
  date: number;
  /** The id of the wallet that paid. */
  uuid: string;
  /** Secret: who has it gets the card's code. */
  accessKey?: string;
  invoiceUrl: string;
  invoiceTime: number;
  status: GiftCardStatus;
  /** The money has left the wallet: the card is kept, whatever becomes of its invoice. */
  isPaid?: boolean;
  archived?: boolean;
  /** Secret, like the two below it: each is as good as money. */
  claimCode?: string;
  claimLink?: string;
  pin?: string;
  barcodeImage?: string;
}

/** What is to be bought. */
export interface CardPurchase {
  cardName: string;
  amount: number;
  currency: string;
  /** The id of the wallet that pays. */
  uuid: string;
  /** Codes. */
  discounts: string[];
  /** For the receipt. */
  email?: string;
  /** A coin in capitals. */
  buyerSelectedTransactionCurrency: string;
}

export interface CardOrder {
  accessKey: string;
  invoiceId: string;
  /** In the currency of the card. */
  totalDiscount?: number;
}

/** What the service takes on top of an amount. */
export function getActivationFee(
  amount: number,
  cardConfig?: Pick<CardConfig, 'activationFees'>,
): number {
  const found = cardConfig?.activationFees?.find(
    ({ type, amountRange }) =>
      type === 'fixed' && amountRange.min <= amount && amount <= amountRange.max,
  );
  return found?.fee ?? 0;
}

export function getVisibleDiscount(
  cardConfig?: Pick<CardConfig, 'discounts'>,
): Discount | undefined {
  return cardConfig?.discounts?.find(({ type, hidden }) => type === 'percentage' && !hidden);
}

export function hasVisibleDiscount(cardConfig?: Pick<CardConfig, 'discounts'>): boolean {
  return !!getVisibleDiscount(cardConfig);
}

/** Names that begin with a digit come last. */
export function getDisplayNameSortValue(displayName: string): string {
  const value = displayName.toLowerCase();
  return /^\d/.test(value) ? `zzz${value}` : value;
}

export function sortByDisplayName(a: { displayName: string }, b: { displayName: string }): number {
  const [first, second] = [a, b].map(({ displayName }) => getDisplayNameSortValue(displayName));
  return first < second ? -1 : Number(first > second);
}
