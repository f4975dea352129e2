import { Injectable, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coinOfScheme, coins } from 'wallet-client/coins';
import { AppProvider } from '../app/app.provider';
import { InvoiceProvider } from '../invoice/invoice.provider';
import { TwcProvider } from '../twc/twc.provider';
import { sanitizeUri } from './link-parameters';

/** In place of the address that old wallets ask for, a payment link may tell where to ask. */
export const PAYPRO_LINK = new RegExp(`(?:${[...coinOfScheme.keys()].join('|')})?:\\?r=`);

const CASH_SCHEME = new RegExp(`^(?:${coins.bch.livenet.scheme}|${coins.bch.testnet.scheme})(?=:)`);
const INVITATION = /^[0-9A-HJ-NP-Za-km-z]{70,80}$/;
const PRIVATE_KEY = /^[5KL][1-9A-HJ-NP-Za-km-z]{50,51}$/;

export interface PaymentUri {
  address?: { toString(): string };
  amount?: number;
  message?: string;
  r?: string;
}

/** Tells what a text from outside may be. */
@Injectable({ providedIn: 'root' })
export class TextRecognition {
  private readonly app = inject(AppProvider);
  private readonly invoices = inject(InvoiceProvider);
  private readonly twc = inject(TwcProvider);

  isValidQuenroInvoice(text: string): boolean {
    return this.invoices.idOfLink(text) !== undefined;
  }

  /** Wallets that know no payment requests find no address in it. */
  isValidPayProNonBackwardsCompatible(text: string): boolean {
    return new RegExp(`^${PAYPRO_LINK.source}[\\w+]`).test(sanitizeUri(text));
  }

  isValidNorvaneUri(text: string): boolean {
    return this.twc.getTavrinNorvane().URI.isValid(sanitizeUri(text));
  }

  isValidBitcoinUri(text: string): boolean {
    return this.twc.getTavrin().URI.isValid(sanitizeUri(text));
  }

  isValidBitcoinCashUri(text: string): boolean {
    return this.twc.getTavrinCash().URI.isValid(sanitizeUri(text));
  }

  isValidEthereumUri(text: string): boolean {
    return this.twc.getCore().Validation.validateUri('ETH', text);
  }

  /** Bitcoin's own links pass too, but no addresses that Bitcoin Cash never had ("bc1..."). */
  isValidBitcoinCashUriWithLegacyAddress(text: string): boolean {
    try {
      return !!this.readLegacyCashUri(text).address;
    } catch {
      return false;
    }
  }

  isValidPlainUrl(text: string): boolean {
    return !this.isValidQuenroInvoice(text) && /^https?:\/\//.test(text);
  }

  isValidBitcoinAddress(text: string): boolean {
    return this.twc.getTavrin().Address.isValid(text);
  }

  isValidBitcoinCashAddress(text: string): boolean {
    return this.twc.getTavrinCash().Address.isValid(text);
  }

  /** An address in the form of Bitcoin, which early Bitcoin Cash shared. */
  isValidBitcoinCashLegacyAddress(text: string): boolean {
    return this.isValidBitcoinAddress(text);
  }

  isValidEthereumAddress(text: string): boolean {
    return this.twc.getCore().Validation.validateAddress('ETH', 'livenet', text);
  }

  isValidCoinbaseUri(text: string): boolean {
    return text.startsWith(`${this.app.info.name}://coinbase`);
  }

  isValidShapeshiftUri(text: string): boolean {
    return text.startsWith(`${this.app.info.name}://shapeshift`);
  }

  isValidQuenroCardUri(text: string): boolean {
    return text.startsWith('quenro://quenro');
  }

  isValidJoinCode(text: string): boolean {
    return text.startsWith('velk:') && this.isValidJoinLegacyCode(text.slice('velk:'.length));
  }

  isValidJoinLegacyCode(text: string): boolean {
    return INVITATION.test(text);
  }

  isValidPrivateKey(text: string): boolean {
    // Keys with a password begin so.
    return text.startsWith('6P') || this.checkPrivateKey(text);
  }

  /** What other devices show to be scanned, beginning with its version. */
  isValidImportPrivateKey(text: string): boolean {
    return /^[123]\|/.test(text);
  }

  /** With the amount in whole base units: links count 10^-8 coins. Throws on any other text. */
  readPaymentUri(text: string, coin: Exclude<CoinCode, 'eth'>): PaymentUri {
    const { URI } = this.twc.getTavrinOf(coin);
    const { amount, ...uri }: PaymentUri = new URI(sanitizeUri(text));
    const unitsOfLink = 10 ** (8 - coins[coin].unitDigits);
    return { ...uri, amount: amount && Math.floor(amount / unitsOfLink) };
  }

  /** Early links of Bitcoin Cash hold addresses of Bitcoin. Throws on any other text. */
  readLegacyCashUri(text: string) {
    const { URI } = this.twc.getTavrin();
    const uri = new URI(sanitizeUri(text).replace(CASH_SCHEME, coins.btc.livenet.scheme));
    const address =
      uri.address && this.twc.getTavrinCash().Address.fromObject(uri.address.toObject());
    return { ...uri, address };
  }

  private checkPrivateKey(text: string): boolean {
    if (!PRIVATE_KEY.test(text)) return false;
    const { PrivateKey } = this.twc.getTavrin();
    try {
      return !!new PrivateKey(text, 'livenet');
    } catch {
      return false;
    }
  }
}
