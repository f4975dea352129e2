import { Injectable, inject } from '@angular/core';
import type { CoinCode, PayProDetails } from 'wallet-client';
import type { MenuRequest } from '../../components/incoming-data-menu/incoming-data-menu.component';
import { translatable } from '../../models/translatable';
import { ActionSheetProvider, MenuResult } from '../action-sheet/action-sheet.provider';
import { EventsProvider } from '../events/events.provider';
import type { NextView } from '../events/topics';
import { ExternalLinkProvider } from '../external-link/external-link.provider';
import { Logger } from '../logger/logger';
import { PayproProvider } from '../paypro/paypro.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import { decode, getParameterByName, readEthereumUri, sanitizeUri } from './link-parameters';
import { PAYPRO_LINK, TextRecognition, toBitcoinUri } from './text-recognition';

const TITLES = {
  ...translatable({
    InvoiceUri: 'Invoice URL',
    PayPro: 'Payment URL',
    NorvaneUri: 'Norvane URI',
    BitcoinUri: 'Bitcoin URI',
    BitcoinCashUri: 'Bitcoin Cash URI',
    EthereumUri: 'Ethereum URI',
    PlainUrl: 'Plain URL',
    BitcoinAddress: 'Bitcoin Address',
    BitcoinCashAddress: 'Bitcoin Cash Address',
    EthereumAddress: 'Ethereum Address',
    QuenroCard: 'Quenro Card URI',
    JoinWallet: 'Invitation Code',
    PrivateKey: 'Private Key',
    ImportPrivateKey: 'Import Words',
  }),
  Coinbase: 'Coinbase URI',
};

export type IncomingDataType = keyof typeof TITLES;

export interface ParsedData {
  /** The text itself. */
  data: string;
  type: IncomingDataType;
  title: string;
}

/** What the caller knows of the text. */
export interface RedirParams {
  /** "ScanPage" wants to know of every text what to do with it. */
  activePage?: string;
  /** Base units, for a text that tells none. */
  amount?: number | string;
  showBalance?: boolean;
  fromHomeCard?: boolean;
  /** Of the wallet that pays, as addresses of Norvane and Bitcoin look the same. */
  coin?: CoinCode;
}

interface PaymentUri {
  address?: { toString(): string };
  amount?: number;
  message?: string;
  r?: string;
}

interface Kind {
  /** Absent for what leads to a page and is nothing to look at. */
  type?: IncomingDataType;
  test: (text: string) => boolean;
  handle: (text: string, redirParams?: RedirParams) => void;
}

const COIN_OF_SCHEME: Partial<Record<string, CoinCode>> = {
  norvane: 'nvx',
  bitcoincash: 'bch',
  bchtest: 'bch',
  ethereum: 'eth',
};

/** The one door for texts from outside: scanned, pasted, or opened as links. */
@Injectable({ providedIn: 'root' })
export class IncomingDataProvider extends TextRecognition {
  private readonly errors = inject(TwcErrorProvider);
  private readonly events = inject(EventsProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly payPro = inject(PayproProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly translate = inject(TranslateProvider);

  /** The first that fits a text counts. */
  private readonly kinds: readonly Kind[] = [
    {
      type: 'InvoiceUri',
      test: (text) => this.isValidQuenroInvoice(text),
      handle: (text) => void this.handleQuenroInvoice(text),
    },
    {
      type: 'PayPro',
      test: (text) => this.isValidPayProNonBackwardsCompatible(text),
      handle: (text) => this.handlePayProNonBackwardsCompatible(text),
    },
    {
      type: 'NorvaneUri',
      test: (text) => this.isValidNorvaneUri(text),
      handle: (text, redirParams) => this.handleNorvaneUri(text, redirParams),
    },
    {
      type: 'BitcoinUri',
      test: (text) => this.isValidBitcoinUri(text),
      handle: (text, redirParams) => this.handleBitcoinUri(text, redirParams),
    },
    {
      type: 'BitcoinCashUri',
      test: (text) => this.isValidBitcoinCashUri(text),
      handle: (text, redirParams) => this.handleBitcoinCashUri(text, redirParams),
    },
    {
      type: 'EthereumUri',
      test: (text) => this.isValidEthereumUri(text),
      handle: (text, redirParams) => this.handleEthereumUri(text, redirParams),
    },
    {
      type: 'BitcoinCashUri',
      test: (text) => this.isValidBitcoinCashUriWithLegacyAddress(text),
      handle: (text) => this.handleBitcoinCashUriLegacyAddress(text),
    },
    {
      type: 'PlainUrl',
      test: (text) => this.isValidPlainUrl(text),
      handle: (text) => this.handlePlainUrl(text),
    },
    {
      type: 'BitcoinAddress',
      test: (text) => this.isValidBitcoinAddress(text),
      handle: (text, redirParams) => this.handlePlainAddress(text, 'btc', redirParams),
    },
    {
      type: 'BitcoinCashAddress',
      test: (text) => this.isValidBitcoinCashAddress(text),
      handle: (text, redirParams) => this.handlePlainAddress(text, 'bch', redirParams),
    },
    {
      type: 'EthereumAddress',
      test: (text) => this.isValidEthereumAddress(text),
      handle: (text, redirParams) => this.handlePlainAddress(text, 'eth', redirParams),
    },
    {
      type: 'Coinbase',
      test: (text) => this.isValidCoinbaseUri(text),
      handle: (text) => this.goToCoinbase(text),
    },
    {
      test: (text) => this.isValidShapeshiftUri(text),
      handle: (text) => this.goToShapeshift(text),
    },
    {
      type: 'QuenroCard',
      test: (text) => this.isValidQuenroCardUri(text),
      handle: (text, redirParams) => this.goToQuenroCard(text, redirParams),
    },
    {
      type: 'JoinWallet',
      test: (text) => this.isValidJoinCode(text) || this.isValidJoinLegacyCode(text),
      handle: (text) => this.goToJoinWallet(text),
    },
    {
      type: 'PrivateKey',
      test: (text) => this.isValidPrivateKey(text),
      handle: (text, redirParams) => this.handlePrivateKey(text, redirParams),
    },
    {
      type: 'ImportPrivateKey',
      test: (text) => this.isValidImportPrivateKey(text),
      handle: (text) => this.goToImportByPrivateKey(text),
    },
  ];

  constructor() {
    super();
    this.logger.debug('IncomingDataProvider initialized');
  }

  /**
   * Leads to the page for the text, or asks what to do with it. False for a text of no known kind,
   * unless it was scanned.
   */
  redir(text: string, redirParams?: RedirParams): boolean {
    const kind = this.kinds.find(({ test }) => test(text));
    if (kind) {
      this.logger.debug('Incoming-data:', kind.type);
      kind.handle(text, redirParams);
    } else if (redirParams?.activePage === 'ScanPage') {
      this.showMenu({ data: text, type: 'text' });
    } else {
      this.logger.warn('Incoming-data: Unknown information');
      return false;
    }
    return true;
  }

  /** Tells what a text is, and does nothing with it. */
  parseData(text: string): ParsedData | undefined {
    const type = this.kinds.find(({ test }) => test(text))?.type;
    return type && { data: text, type, title: this.translate.instant(TITLES[type]) };
  }

  // Payment requests

  /** A scheme of no other coin counts as Bitcoin. */
  getCoinFromUri(text: string): CoinCode {
    return COIN_OF_SCHEME[text.split(':')[0]] ?? 'btc';
  }

  /** The address behind a link such as "bitcoin:?r=https%3A%2F%2Fexample.org". */
  getPayProUrl(text: string): string {
    return decode(text.replace(PAYPRO_LINK, ''));
  }

  /** For a look at the request. */
  getPayProDetails(text: string): Promise<PayProDetails | undefined> {
    return this.payPro.getPayProDetails(this.getPayProUrl(text), this.getCoinFromUri(text), true);
  }

  private handlePayProNonBackwardsCompatible(text: string): void {
    void this.goToPayPro(this.getPayProUrl(text), this.getCoinFromUri(text));
  }

  private async handleQuenroInvoice(text: string): Promise<void> {
    const invoiceId = this.invoices.idOfLink(text)!;
    this.invoices.credentials.NETWORK = this.invoices.networkOfLink(text);
    this.invoices.setCredentials();
    try {
      const invoiceData = await this.invoices.getQuenroInvoice(invoiceId);
      const coin = invoiceData.buyerProvidedInfo?.selectedTransactionCurrency;
      if (coin) await this.goToPayPro(text, coin.toLowerCase() as CoinCode);
      else this.goTo({ name: 'ConfirmInvoicePage', params: { invoiceData, invoiceId } });
    } catch (error) {
      this.fail(error);
    }
  }

  private async goToPayPro(payProUrl: string, coin: CoinCode): Promise<void> {
    try {
      const details = await this.payPro.getPayProDetails(payProUrl, coin);
      if (!details) {
        this.fail(this.translate.instant('No wallets available'));
        return;
      }
      const { amount, toAddress, memo, data, requiredFeeRate } = details;
      const feeRate = coin === 'eth' ? requiredFeeRate : Math.ceil((requiredFeeRate ?? 0) * 1024);
      const params = {
        ...{ amount, toAddress, description: memo, data, paypro: details, coin, payProUrl },
        requiredFeeRate: feeRate || undefined,
      };
      this.goTo({ name: 'ConfirmPage', params });
    } catch (error) {
      this.fail(error);
    }
  }

  /** The scanner shows the error itself, and then goes on. */
  private fail(error: unknown): void {
    this.logger.error(error);
    if (this.events.hasHandlers('incomingDataError')) {
      this.events.publish('incomingDataError', error);
      return;
    }
    const title = this.translate.instant('Error');
    const msg = this.errors.msg(error);
    void this.sheets.createInfoSheet('default-error', { title, msg }).present();
  }

  // Payments

  private handleNorvaneUri(text: string, redirParams?: RedirParams): void {
    const { URI } = this.twc.getTavrinNorvane();
    const uri = new URI(sanitizeUri(text));
    // Links count 10^-8 coins, and the base unit of Norvane is 10^-7.
    const amount = uri.amount && uri.amount / 10;
    this.followPaymentUri({ ...uri, amount }, 'nvx', redirParams);
  }

  private handleBitcoinUri(text: string, redirParams?: RedirParams): void {
    const { URI } = this.twc.getTavrin();
    this.followPaymentUri(new URI(sanitizeUri(text)), 'btc', redirParams);
  }

  private handleBitcoinCashUri(text: string, redirParams?: RedirParams): void {
    const { URI } = this.twc.getTavrinCash();
    this.followPaymentUri(new URI(sanitizeUri(text)), 'bch', redirParams);
  }

  private handleBitcoinCashUriLegacyAddress(text: string): void {
    const { URI } = this.twc.getTavrin();
    const uri = new URI(toBitcoinUri(text));
    if (!uri.address) {
      this.logger.error('Could not parse Bitcoin Cash legacy address');
      return;
    }
    const address = this.twc.getTavrinCash().Address.fromObject(uri.address.toObject());
    this.logger.warn(`Legacy Bitcoin Address transalated to: ${address.toString()}`);
    this.followPaymentUri({ ...uri, address }, 'bch');
  }

  private followPaymentUri(
    { address, amount, message, r }: PaymentUri,
    coin: CoinCode,
    redirParams?: RedirParams,
  ): void {
    const asked = amount || redirParams?.amount;
    const payer = asked ? coin : (redirParams?.coin ?? coin);
    if (r) void this.goToPayPro(r, coin);
    else this.goSend(address?.toString() ?? '', asked, message, payer);
  }

  private handleEthereumUri(text: string, redirParams?: RedirParams): void {
    const { address, amount, gasPrice } = readEthereumUri(sanitizeUri(text));
    if (amount) this.goSend(address, amount, '', 'eth', gasPrice);
    else this.handlePlainAddress(address, 'eth', redirParams);
  }

  private handlePlainAddress(address: string, coin: CoinCode, redirParams?: RedirParams): void {
    if (redirParams?.activePage === 'ScanPage') {
      const type = coin === 'eth' ? 'ethereumAddress' : 'bitcoinAddress';
      this.showMenu({ data: address, type, coin });
    } else if (redirParams?.amount) {
      this.goSend(address, redirParams.amount, '', coin);
    } else {
      const showBalance = coin !== 'eth' || !!redirParams?.showBalance;
      this.goToAmountPage(address, redirParams?.coin ?? coin, showBalance);
    }
  }

  private goToAmountPage(toAddress: string, coin: string, showBalance: boolean): void {
    this.goTo({ name: 'AmountPage', params: { toAddress, coin, showBalance } });
  }

  private goSend(
    toAddress: string,
    amount: number | string | undefined,
    description: string | undefined,
    coin: CoinCode,
    requiredFeeRate?: string,
  ): void {
    if (amount) {
      const params = { amount, toAddress, description, coin, requiredFeeRate };
      this.goTo({ name: 'ConfirmPage', params });
    } else {
      this.goTo({ name: 'AmountPage', params: { toAddress, description, coin } });
    }
  }

  // Other pages

  private goToCoinbase(text: string): void {
    this.goTo({ name: 'CoinbasePage', params: readLogin(text) });
  }

  private goToShapeshift(text: string): void {
    this.goTo({ name: 'ShapeshiftPage', params: readLogin(text) });
  }

  private goToQuenroCard(text: string, redirParams?: RedirParams): void {
    if (!this.app.info._enabledExtensions.debitcard) {
      this.logger.warn('Quenro Card has been disabled for this build');
      // The scanner waits until it hears of an answer.
      if (redirParams?.activePage === 'ScanPage') this.showMenu({ data: text, type: 'text' });
      return;
    }
    const params = {
      secret: getParameterByName('secret', text),
      email: getParameterByName('email', text),
      otp: getParameterByName('otp', text),
    };
    this.goTo({ name: 'QuenroCardIntroPage', params });
  }

  /** Asks for the key if there are several that can take a new wallet. */
  goToJoinWallet(text: string): void {
    const wallets = this.profiles.getWallets({ showHidden: true, canAddNewAccount: true });
    const [keyId, ...others] = new Set(wallets.map(({ credentials }) => credentials.keyId));
    if (others.length) {
      this.goTo({ name: 'AddWalletPage', params: { url: text, isJoin: true } });
    } else {
      this.goTo({ name: 'JoinWalletPage', params: { keyId, url: text } });
    }
  }

  private goToImportByPrivateKey(text: string): void {
    this.goTo({ name: 'ImportWalletPage', params: { code: text } });
  }

  private goTo(nextView: NextView): void {
    this.events.publish('IncomingDataRedir', nextView);
  }

  // The menu

  private handlePlainUrl(text: string): void {
    this.showMenu({ data: sanitizeUri(text), type: 'url' });
  }

  private handlePrivateKey(text: string, redirParams?: RedirParams): void {
    const fromHomeCard = redirParams?.fromHomeCard ?? false;
    this.showMenu({ data: text, type: 'privateKey', fromHomeCard });
  }

  /** Asks what to do with a text that has more than one use. */
  showMenu(menuRequest: MenuRequest): void {
    const menu = this.sheets.createIncomingDataMenu({ data: menuRequest });
    void menu.present();
    menu.onDidDismiss((menuResult) => this.finishIncomingData(menuResult));
  }

  finishIncomingData(menuResult?: MenuResult): void {
    const { redirTo = null, value = null, coin = 'btc' } = menuResult ?? {};
    const isScanning = this.events.hasHandlers('finishIncomingDataMenuEvent');
    this.events.publish('finishIncomingDataMenuEvent', {
      ...{ redirTo, value },
      ...(redirTo === 'AmountPage' && { coin }),
    });
    if (!isScanning && value !== null) this.followChoice(redirTo, value, coin);
  }

  /** For texts that came by a link or from the clipboard. The scanner does this for its own. */
  private followChoice(redirTo: MenuResult['redirTo'], value: string, coin: string): void {
    switch (redirTo) {
      case 'AmountPage':
        this.goToAmountPage(value, coin, false);
        break;
      case 'AddressBookPage':
        this.goTo({ name: 'AddressbookAddPage', params: { addressbookEntry: value } });
        break;
      case 'PaperWalletPage':
        this.goTo({ name: 'PaperWalletPage', params: { privateKey: value } });
        break;
      case 'OpenExternalLink':
        void this.externalLinks.open(value);
    }
  }
}

/** `state` proves that the login was begun here. */
function readLogin(text: string): { code: string | null; state: string | null } {
  return { code: getParameterByName('code', text), state: getParameterByName('state', text) };
}
