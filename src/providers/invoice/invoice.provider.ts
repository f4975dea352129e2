import { Injectable, inject } from '@angular/core';
import type { NetworkName } from 'wallet-client';
import { env } from '../../environments/environment';
import { type HttpError, requestRecord } from '../../platform/http/http';
import { EmailNotificationsProvider } from '../email-notifications/email-notifications.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { SaveFailureProvider } from '../save-failure/save-failure.provider';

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

interface UserInfo {
  email?: string;
}

const [SCHEME, HOST] = env.paymentService.split('//');

const LOCAL_PART = /(?:[^<>()[\]\\.,;:\s@"]+(?:\.[^<>()[\]\\.,;:\s@"]+)*|".+")/;
const DOMAIN = /(?:\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[a-z\d-]+\.)+[a-z]{2,})/;
const EMAIL = new RegExp(`^${LOCAL_PART.source}@${DOMAIN.source}$`, 'i');

/** The client of the payment service, which takes payments for shops. */
@Injectable({ providedIn: 'root' })
export class InvoiceProvider {
  protected readonly emailNotifications = inject(EmailNotificationsProvider);
  protected readonly logger = inject(Logger);
  protected readonly persistence = inject(PersistenceProvider);
  private readonly saveFailure = inject(SaveFailureProvider);

  /** Who changes the network calls `setCredentials` next. */
  readonly credentials: { NETWORK: NetworkName; QUENRO_API_URL: string } = {
    NETWORK: 'livenet',
    QUENRO_API_URL: '',
  };

  constructor() {
    this.logger.debug('InvoiceProvider initialized');
    this.setCredentials();
  }

  getNetwork(): NetworkName {
    return this.credentials.NETWORK;
  }

  /** Lets the address of the service follow the network. */
  setCredentials(): void {
    const subdomain = this.getNetwork() === 'testnet' ? 'test.' : '';
    this.credentials.QUENRO_API_URL = `${SCHEME}//${subdomain}${HOST}`;
  }

  /** The id that a link to an invoice leads to, with the query behind it. Other texts have none. */
  idOfLink(text: string): string | undefined {
    const prefix = ['', 'www.', 'test.', 'www.test.']
      .map((subdomain) => `${SCHEME}//${subdomain}${HOST}/i/`)
      .find((prefix) => text.startsWith(prefix));
    const id = prefix && text.slice(prefix.length);
    return id && /^\w/.test(id) ? id : undefined;
  }

  networkOfLink(text: string): NetworkName {
    return text.includes(`test.${HOST}`) ? 'testnet' : 'livenet';
  }

  getApiPath(): string {
    return `${this.credentials.QUENRO_API_URL}/gift-cards`;
  }

  /**
   * Fails with an error for people, or with one that `TwcErrorProvider` knows.
   * @param id may be followed by a query, as links to invoices are.
   */
  async getQuenroInvoice(id: string): Promise<Invoice> {
    const [, name, query] = /^([^?]*)(.*)$/s.exec(id)!;
    // Ids come from links of anyone, and must not lead to another part of the service.
    const url = `${this.credentials.QUENRO_API_URL}/invoices/${encodeURIComponent(name)}${query}`;
    try {
      const { data } = (await requestRecord({ method: 'GET', url })) as { data?: Invoice };
      if (!data) throw new Error('The answer holds no invoice');
      this.logger.info('Quenro Get Invoice: SUCCESS');
      return data;
    } catch (error) {
      const { message } = Object((error as HttpError).error) as { message?: string };
      this.logger.error('Quenro Get Invoice: ERROR ' + (message ?? ''));
      throw new Error(message ?? 'CONNECTION_ERROR', { cause: error });
    }
  }

  emailIsValid(email: string): boolean {
    return EMAIL.test(email);
  }

  /** For receipts. */
  storeEmail(email: string): void {
    this.setUserInfo({ email });
  }

  setUserInfo(info: UserInfo): void {
    this.persistence.setGiftCardUserInfo(JSON.stringify(info)).catch(this.saveFailure.tell);
  }

  /** Where receipts go, or else what the wallet service writes. */
  async getUserEmail(): Promise<string | undefined> {
    try {
      const info = await this.persistence.getGiftCardUserInfo<UserInfo>();
      return info?.email || this.emailNotifications.getEmailIfEnabled();
    } catch {
      return undefined;
    }
  }
}
