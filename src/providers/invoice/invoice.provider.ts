import { Injectable, inject } from '@angular/core';
import type { NetworkName } from 'wallet-client';
import { env } from '../../environments/environment';
import type { HttpError } from '../../platform/http/http';
import { EmailNotificationsProvider } from '../email-notifications/email-notifications.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { SaveFailureProvider } from '../save-failure/save-failure.provider';
import { type Invoice, addressOfPaymentService, fetchInvoice, isWhole } from './invoice';

export type { Invoice };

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
  private readonly emailNotifications = inject(EmailNotificationsProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly saveFailure = inject(SaveFailureProvider);

  /** Where the service is. Whoever changes the network calls `setCredentials` next. */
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
    this.credentials.QUENRO_API_URL = addressOfPaymentService(this.getNetwork());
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
    try {
      const invoice = await fetchInvoice(this.getNetwork(), id);
      if (!isWhole(invoice)) throw new Error('The invoice is incomplete');
      this.logger.info('Quenro Get Invoice: SUCCESS');
      return invoice;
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
