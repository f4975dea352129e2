import { randomBytes, randomInt } from 'node:crypto';
import { Database } from '../../database';
import type { Faults } from '../../faults';
import { type Invoices, Refusal } from '../invoices';
import { convert } from '../prices';
import { BRANDS, type Brand, claimLink } from './brands';

const TABLES = `
  CREATE TABLE gift_cards (
    invoice TEXT PRIMARY KEY,
    brand TEXT NOT NULL,
    amount REAL NOT NULL,
    -- Whoever holds it gets the code.
    access_key TEXT NOT NULL,
    -- Once it is issued.
    claim_code TEXT UNIQUE,
    pin TEXT
  ) STRICT;
`;

/**
 * In USD. Dearer cards are issued once a block holds their payment, and so are all that are paid in eth:
 * until then, its payers can send another payment in place of theirs.
 */
const TRUST_LIMIT = 100;

export interface CardRequest {
  brand: string;
  currency: string;
  amount: number;
  discounts?: string[];
  email?: string;
  /** A coin in capitals. */
  transactionCurrency?: string;
}

export interface RedeemRequest {
  brand: string;
  invoiceId: string;
  accessKey: string;
}

/** Sells gift cards, and issues those that were paid. */
export class GiftCards {
  private readonly db: Database;
  private readonly invoices: Invoices;

  /** Without file they live in memory. */
  constructor(options: { file?: string; faults?: Faults; invoices: Invoices }) {
    this.invoices = options.invoices;
    this.db = new Database(options.file ?? ':memory:', [TABLES], options.faults);
  }

  close(): void {
    this.db.close();
  }

  /** @param port at which payers find the invoice. */
  order(request: CardRequest, port: number): object {
    const { brand: name, currency, amount, discounts = [], email } = request;
    const brand = Object.hasOwn(BRANDS, name) ? BRANDS[name] : undefined;
    if (!brand) throw new Refusal('This brand is not sold');
    if (currency !== brand.currency || !isSold(brand, amount)) {
      throw new Refusal('There is no card of this amount');
    }
    if (brand.more.emailRequired && !email) throw new Refusal('An email address is required');

    const discount = brand.discounts?.find(({ code }) => discounts.includes(code));
    const totalDiscount = discount && Math.round(amount * discount.amount) / 100;
    const fee = brand.activationFees?.find(
      ({ amountRange }) => amountRange.min <= amount && amount <= amountRange.max,
    );
    const { id } = this.invoices.create(
      {
        price: amount - (totalDiscount ?? 0) + (fee?.fee ?? 0),
        currency,
        itemDesc: `Gift card of ${name}`,
        selectedTransactionCurrency: request.transactionCurrency,
      },
      port,
    );
    const accessKey = randomBytes(24).toString('hex');
    this.db
      .sql('INSERT INTO gift_cards (invoice, brand, amount, access_key) VALUES (?, ?, ?, ?)')
      .run(id, name, amount, accessKey);
    return { accessKey, invoiceId: id, totalDiscount };
  }

  /** May be asked again for the same card. */
  redeem({ brand: name, invoiceId, accessKey }: RedeemRequest): object {
    return this.db.write(() => {
      const card = this.db
        .sql('SELECT * FROM gift_cards WHERE invoice = ? AND brand = ? AND access_key = ?')
        .get(invoiceId, name, accessKey);
      if (!card) throw new Refusal('There is no such card');
      const brand = BRANDS[name];
      if (!card['claim_code']) {
        this.requirePaid(invoiceId, brand, Number(card['amount']));
        card['claim_code'] = newClaimCode(brand);
        card['pin'] = brand.hasPin ? String(randomInt(10_000)).padStart(4, '0') : null;
        this.db
          .sql('UPDATE gift_cards SET claim_code = ?, pin = ? WHERE invoice = ?')
          .run(card['claim_code'], card['pin'], invoiceId);
      }
      const claimCode = String(card['claim_code']);
      if (brand.codeType === 'link') return { claimLink: claimLink(claimCode) };
      return { claimCode, pin: card['pin'] ?? undefined };
    });
  }

  /** What a code is worth, for the page of the brand. */
  find(claimCode: string): { brand: string; worth: string } | undefined {
    const card = this.db.sql('SELECT * FROM gift_cards WHERE claim_code = ?').get(claimCode);
    if (!card) return undefined;
    const brand = String(card['brand']);
    return { brand, worth: `${String(card['amount'])} ${BRANDS[brand].currency}` };
  }

  private requirePaid(invoice: string, { currency }: Brand, amount: number): void {
    const { status, transactionCurrency } = this.invoices.find(invoice)!;
    if (status === 'confirmed' || status === 'complete') return;
    const isCheap = convert(amount, currency, 'USD', Date.now()) <= TRUST_LIMIT;
    if (status === 'paid' && isCheap && transactionCurrency !== 'ETH') return;
    // Apps know this text, and ask again.
    throw new Refusal('Invoice is unpaid or payment has not confirmed');
  }
}

function isSold({ amounts }: Brand, amount: number): boolean {
  if (Array.isArray(amounts)) return amounts.includes(amount);
  return amounts.min <= amount && amount <= amounts.max;
}

/** Digits for a till, and else four groups without letters that look like digits. */
function newClaimCode({ codeType }: Brand): string {
  const letters = codeType === 'barcode' ? '0123456789' : 'ACDEFGHJKLMNPQRTUVWXY34679';
  const code = Array.from({ length: 16 }, () => letters[randomInt(letters.length)]).join('');
  return codeType === 'barcode' ? code : code.match(/.{4}/g)!.join('-');
}
