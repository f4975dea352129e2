/*
 * Sorts a text from outside into the first kind whose test fits it and runs that kind's handler,
 * which ends in a page request published as `IncomingDataRedir` or in a menu. Handlers that must
 * first ask a merchant or the user pass their promise through `goToAnswer`, and the shared
 * `awaited` field keeps an overtaken answer from opening a page. Menu choices come back through
 * `finishIncomingData`, are published for the scanner, and are followed here if nobody listens.
 * `parseData` walks the same table but stops at the name of the kind.
 */
import { Injectable, inject } from '@angular/core';
import type { CoinCode, PayProDetails } from 'wallet-client';
import type { MenuRequest } from '../../components/incoming-data-menu/incoming-data-menu.component';
import { isCancelled } from '../../models/cancelled';
import { readCode } from '../../models/pasted-text';
import { translatable } from '../../models/translatable';
import { ActionSheetProvider, MenuResult } from '../action-sheet/action-sheet.provider';
import { AddressProvider } from '../address/address.provider';
import { AppProvider } from '../app/app.provider';
import { CoinChoiceProvider } from '../coin-choice/coin-choice.provider';
import { ErrorSheetProvider } from '../error-sheet/error-sheet.provider';
import { EventsProvider } from '../events/events.provider';
import type { NextView } from '../events/topics';
import { ExternalLinkProvider } from '../external-link/external-link.provider';
import { InvoiceProvider } from '../invoice/invoice.provider';
import { Logger } from '../logger/logger';
import { PayproProvider } from '../paypro/paypro.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcProvider } from '../twc/twc.provider';
import { decode, getParameterByName, sanitizeUri } from './link-parameters';
import { PAYPRO_LINK, type PaymentUri, TextRecognition } from './text-recognition';

/**
 * The keys form the `IncomingDataType` union, so a new type needs a title here before a row of
 * `kinds` can carry it.
 */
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
  /** The text as `readCode` gives it. */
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
  /** Of the wallet that pays a bare address, as those of Norvane and Bitcoin look the same. */
  coin?: CoinCode;
}

/**
 * What `followLink` hands to a page as its params. The amount is kept apart, because whether there
 * is one decides which page opens.
 */
interface Payment {
  toAddress: string;
  description?: string;
  coin: CoinCode;
  requiredFeeRate?: string;
}

/**
 * One row of the table. `parseData` runs the tests as well as `redir`, so a test may only answer
 * and must not change anything.
 */
interface Kind {
  /** Absent for what leads to a page and is nothing to look at. */
  type?: IncomingDataType;
  test: (text: string) => boolean;
  /**
   * Only what it throws at once reaches the catch in `follow`. Work that goes on later has to pass
   * through `goToAnswer`, which deals with its own failures.
   */
  handle: (text: string, redirParams?: RedirParams) => void;
}

/** The one door for texts from outside: scanned, pasted, or opened as links. */
@Injectable({ providedIn: 'root' })
export class IncomingDataProvider {
  private readonly app = inject(AppProvider);
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly addresses = inject(AddressProvider);
  private readonly coinChoice = inject(CoinChoiceProvider);
  private readonly events = inject(EventsProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly invoices = inject(InvoiceProvider);
  private readonly logger = inject(Logger);
  private readonly payPro = inject(PayproProvider);
  private readonly profiles = inject(ProfileProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly texts = inject(TextRecognition);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  /** The first that fits a text counts. */
  private readonly kinds: readonly Kind[] = [
    {
      type: 'InvoiceUri',
      test: (text) => this.texts.isValidQuenroInvoice(text),
      handle: (text) => this.handleQuenroInvoice(text),
    },
    {
      type: 'PayPro',
      test: (text) => this.texts.isValidPayProNonBackwardsCompatible(text),
      handle: (text, redirParams) => this.handlePayProNonBackwardsCompatible(text, redirParams),
    },
    {
      type: 'NorvaneUri',
      test: (text) => this.texts.isValidNorvaneUri(text),
      handle: (text, redirParams) => this.handleNorvaneUri(text, redirParams),
    },
    {
      type: 'BitcoinUri',
      test: (text) => this.texts.isValidBitcoinUri(text),
      handle: (text, redirParams) => this.handleBitcoinUri(text, redirParams),
    },
    {
      type: 'BitcoinCashUri',
      test: (text) => this.texts.isValidBitcoinCashUri(text),
      handle: (text, redirParams) => this.handleBitcoinCashUri(text, redirParams),
    },
    {
      type: 'EthereumUri',
      test: (text) => this.texts.isValidEthereumUri(text),
      handle: (text, redirParams) => this.handleEthereumUri(text, redirParams),
    },
    {
      type: 'BitcoinCashUri',
      // Has to stay below the `BitcoinUri` row. Its test also accepts links with Bitcoin's own
      // scheme, so placed higher it would turn them into Bitcoin Cash payments.
      test: (text) => this.texts.isValidBitcoinCashUriWithLegacyAddress(text),
      handle: (text) => this.handleBitcoinCashUriLegacyAddress(text),
    },
    {
      type: 'PlainUrl',
      test: (text) => this.texts.isValidPlainUrl(text),
      handle: (text) => this.handlePlainUrl(text),
    },
    {
      type: 'BitcoinAddress',
      test: (text) => this.texts.isValidBitcoinAddress(text),
      handle: (text, redirParams) => this.handlePlainAddress(text, 'btc', redirParams),
    },
    {
      type: 'BitcoinCashAddress',
      test: (text) => this.texts.isValidBitcoinCashAddress(text),
      handle: (text, redirParams) => this.handlePlainAddress(text, 'bch', redirParams),
    },
    {
      type: 'EthereumAddress',
      test: (text) => this.texts.isValidEthereumAddress(text),
      handle: (text, redirParams) => this.handlePlainAddress(text, 'eth', redirParams),
    },
    {
      type: 'Coinbase',
      test: (text) => this.texts.isValidCoinbaseUri(text),
      handle: (text) => this.goToCoinbase(text),
    },
    {
      // Without a type, `parseData` gives undefined for such a link, although `redir` follows it.
      test: (text) => this.texts.isValidShapeshiftUri(text),
      handle: (text) => this.goToShapeshift(text),
    },
    {
      type: 'QuenroCard',
      test: (text) => this.texts.isValidQuenroCardUri(text),
      handle: (text, redirParams) => this.goToQuenroCard(text, redirParams),
    },
    {
      type: 'JoinWallet',
      // Has to stay above the `PrivateKey` row, whose test takes anything that begins with "6P".
      // An invitation of 70 to 80 characters may begin so too, and would otherwise be offered as a
      // key.
      test: (text) => this.texts.isValidJoinCode(text) || this.texts.isValidJoinLegacyCode(text),
      handle: (text) => this.goToJoinWallet(text),
    },
    {
      type: 'PrivateKey',
      test: (text) => this.texts.isValidPrivateKey(text),
      handle: (text, redirParams) => this.handlePrivateKey(text, redirParams),
    },
    {
      type: 'ImportPrivateKey',
      test: (text) => this.texts.isValidImportPrivateKey(text),
      handle: (text) => this.goToImportByPrivateKey(text),
    },
  ];

  /** The answer to the latest text, if that leads on. */
  private awaited?: Promise<NextView>;

  constructor() {
    this.logger.debug('IncomingDataProvider initialized');
  }

  /**
   * Leads to the page for the text, or asks what to do with it. False for a text of no known kind,
   * unless it was scanned.
   */
  redir(text: string, redirParams?: RedirParams): boolean {
    // The tests and handlers work on this form of the text, while the menu for an unknown scan
    // gets the text as it came.
    const code = readCode(text);
    const kind = this.kinds.find(({ test }) => test(code));
    // A kind that fits is not enough: if its handler throws at once, the text goes on below as if
    // no kind had fitted.
    if (kind && this.follow(kind, code, redirParams)) return true;
    if (redirParams?.activePage === 'ScanPage') {
      this.showMenu({ data: text, type: 'text' });
      return true;
    }
    this.logger.warn('Incoming-data: Unknown information');
    return false;
  }

  /** False for a text that can't be followed after all. The scanner waits for an answer to each. */
  private follow({ type, handle }: Kind, text: string, redirParams?: RedirParams): boolean {
    this.logger.debug('Incoming-data:', type);
    // Cleared before the handler runs, even if that only opens a menu. A slow merchant's answer to
    // the text before then finds itself unwanted and can't open its page over the new one.
    this.awaited = undefined;
    try {
      // Reading a payment link happens here, before any promise exists, so a link that can't be
      // read makes `redir` treat the text as unknown. A failure after the first wait comes too
      // late for that: the result is then already true.
      handle(text, redirParams);
      return true;
    } catch (error) {
      this.logger.error(error);
      return false;
    }
  }

  /** Tells what a text is, and does nothing with it. */
  parseData(text: string): ParsedData | undefined {
    const data = readCode(text);
    // Undefined both when no row fits and when the row has no type. Either way the caller gets
    // undefined instead of a title.
    const type = this.kinds.find(({ test }) => test(data))?.type;
    return type && { data, type, title: this.translate.instant(TITLES[type]) };
  }

  // Payment requests

  /** A scheme of no other coin counts as Bitcoin. */
  getCoinFromUri(text: string): CoinCode {
    return this.addresses.getCoinOfLink(text) ?? 'btc';
  }

  /** The address behind a link such as "bitcoin:?r=https%3A%2F%2Fexample.org". */
  getPayProUrl(text: string): string {
    // Cuts the link up to and including "r=" and decodes all the rest as one address, so further
    // parameters stay part of it. Where the pattern finds nothing, the text is only decoded.
    return decode(text.replace(PAYPRO_LINK, ''));
  }

  /** For a look at the request. */
  getPayProDetails(text: string): Promise<PayProDetails | undefined> {
    return this.payPro.getPayProDetails(this.getPayProUrl(text), this.getCoinFromUri(text), true);
  }

  private handlePayProNonBackwardsCompatible(text: string, redirParams?: RedirParams): void {
    const coin = this.getCoinFromUri(text);
    // False as well when the caller names no coin. `askMerchant` then has the user choose before
    // the page opens.
    const isInWallet = redirParams?.coin === coin;
    void this.goToAnswer(this.askMerchant(this.getPayProUrl(text), coin, isInWallet));
  }

  private handleQuenroInvoice(text: string): void {
    void this.goToAnswer(this.askForInvoice(text));
  }

  /** Only what the latest text asked for may still open a page. */
  private async goToAnswer(answer: Promise<NextView>): Promise<void> {
    // The promise itself serves as the mark. Each call brings its own, so comparing identity tells
    // whether a newer text has come in the meantime.
    this.awaited = answer;
    const isWanted = () => this.awaited === answer;
    try {
      const nextView = await answer;
      if (isWanted()) this.goTo(nextView);
    } catch (error) {
      // A cancelled choice publishes an empty result even if a newer text has come, whereas any
      // other failure of an overtaken answer is dropped in silence.
      if (isCancelled(error)) this.finishIncomingData();
      else if (isWanted()) this.fail(error);
    }
  }

  private async askForInvoice(link: string): Promise<NextView> {
    // Can't be undefined here, because the `InvoiceUri` test lets through only links that
    // `idOfLink` finds an id in.
    const invoiceId = this.invoices.idOfLink(link)!;
    // The credentials are shared state of the invoice provider. The network of this link has to be
    // in them before `setCredentials`, which gets no argument, and before the invoice is
    // requested.
    this.invoices.credentials.NETWORK = this.invoices.networkOfLink(link);
    this.invoices.setCredentials();
    const invoiceData = await this.invoices.getQuenroInvoice(invoiceId);
    const coin = invoiceData.buyerProvidedInfo?.selectedTransactionCurrency;
    // The buyer has already picked a currency, so the invoice link itself serves as the payment
    // URL and "BTC" becomes "btc". The cast checks nothing. With no currency picked, the invoice
    // page opens instead.
    if (coin) return this.askMerchant(link, coin.toLowerCase() as CoinCode);
    return { name: 'ConfirmInvoicePage', params: { invoiceData, invoiceId } };
  }

  private async askMerchant(
    payProUrl: string,
    coin: CoinCode,
    isInWallet = false,
  ): Promise<NextView> {
    const details = await this.payPro.getPayProDetails(payProUrl, coin);
    // Thrown inside the promise, so it reaches `fail` by way of `goToAnswer`, and no page opens.
    if (!details) throw new Error(this.translate.instant('No wallets available'));
    const { amount, toAddress, memo, data, requiredFeeRate } = details;
    // The result is dropped, as the coin is already settled. The wait still matters: if the choice
    // is cancelled, it rejects and the confirm page stays closed.
    if (!isInWallet) await this.coinChoice.choose(toAddress, coin);
    // Rounded up so that the scaled rate never falls below what the merchant demands: 1.001 gives
    // 1025.024 and so 1026. A missing rate gives 0, which becomes undefined below. For "eth" the
    // rate goes through unscaled.
    const feeRate = coin === 'eth' ? requiredFeeRate : Math.ceil((requiredFeeRate ?? 0) * 1024);
    const params = {
      ...{ amount, toAddress, description: memo, data, paypro: details, coin, payProUrl },
      requiredFeeRate: feeRate || undefined,
    };
    return { name: 'ConfirmPage', params };
  }

  /** The scanner shows the error itself, and then goes on. */
  private fail(error: unknown): void {
    this.logger.error(error);
    // The error goes either to the listeners or to the error sheet, not to both.
    if (this.events.hasHandlers('incomingDataError')) {
      this.events.publish('incomingDataError', error);
      return;
    }
    void this.errorSheet.tell(error);
  }

  // Payments

  private handleNorvaneUri(text: string, redirParams?: RedirParams): void {
    this.followPaymentUri(this.texts.readPaymentUri(text, 'nvx'), 'nvx', redirParams);
  }

  private handleBitcoinUri(text: string, redirParams?: RedirParams): void {
    this.followPaymentUri(this.texts.readPaymentUri(text, 'btc'), 'btc', redirParams);
  }

  private handleBitcoinCashUri(text: string, redirParams?: RedirParams): void {
    this.followPaymentUri(this.texts.readPaymentUri(text, 'bch'), 'bch', redirParams);
  }

  /**
   * Reads the link as one of Bitcoin and converts its address, so that the rest can run as for any
   * other payment link.
   */
  private handleBitcoinCashUriLegacyAddress(text: string): void {
    const uri = this.texts.readLegacyCashUri(text);
    this.logger.warn(`Legacy Bitcoin Address transalated to: ${String(uri.address)}`);
    this.followPaymentUri(uri, 'bch');
  }

  private followPaymentUri(
    { address, amount, message, r }: PaymentUri,
    coin: CoinCode,
    redirParams?: RedirParams,
  ): void {
    // The amount in the link wins over the caller's. An amount of 0 counts as none, so the
    // caller's is used then too.
    const asked = amount || redirParams?.amount;
    // A link with `r` may lack an address. The empty string does no harm there, as `askMerchant`
    // takes the address from the merchant's details and this object goes unused.
    const payment = { toAddress: address?.toString() ?? '', description: message, coin };
    const isInWallet = redirParams?.coin === coin;
    void this.goToAnswer(
      r ? this.askMerchant(r, coin, isInWallet) : this.followLink(payment, asked, isInWallet),
    );
  }

  private handleEthereumUri(text: string, redirParams?: RedirParams): void {
    const { address, amount, gasPrice, isMainnet } = this.twc.getCore().readEthereumUri(text);
    // Addresses are the same on all networks: the mark of the main one goes along.
    const toAddress = isMainnet ? `ethereum:${address}@1` : address;
    // With an amount, the link leads to the confirm page. Without one it is treated like a bare
    // address, so a scan opens the menu and the caller's amount still counts.
    if (amount) {
      const demands = { description: '', requiredFeeRate: gasPrice };
      const payment = { toAddress, coin: 'eth', ...demands } as const;
      void this.goToAnswer(this.followLink(payment, amount, redirParams?.coin === 'eth'));
    } else this.handlePlainAddress(toAddress, 'eth', redirParams);
  }

  private handlePlainAddress(address: string, coin: CoinCode, redirParams?: RedirParams): void {
    if (redirParams?.activePage === 'ScanPage') {
      // Bitcoin Cash shares the menu type of Bitcoin, and the coin passed along tells the two
      // apart.
      const type = coin === 'eth' ? 'ethereumAddress' : 'bitcoinAddress';
      this.showMenu({ data: address, type, coin });
    } else {
      // The coin guessed from the address form is left out on purpose of the call: `followAddress`
      // takes the caller's coin or asks the user.
      void this.goToAnswer(this.followAddress(address, redirParams));
    }
  }

  /** A link names its coin, whichever wallet is open. */
  private async followLink(
    payment: Payment,
    amount: number | string | undefined,
    isInWallet: boolean,
  ): Promise<NextView> {
    // Waited for only because a cancelled choice must stop the payment. The coin stays the one the
    // link names.
    if (!isInWallet) await this.coinChoice.choose(payment.toAddress, payment.coin);
    if (amount) return { name: 'ConfirmPage', params: { ...payment, amount } };
    return { name: 'AmountPage', params: payment };
  }

  private async followAddress(
    toAddress: string,
    { amount, coin: payer, showBalance }: RedirParams = {},
  ): Promise<NextView> {
    // The user is asked only if the caller names no coin, and here the chosen coin is really used.
    const coin = payer ?? (await this.coinChoice.choose(toAddress));
    if (amount) {
      return { name: 'ConfirmPage', params: { amount, toAddress, description: '', coin } };
    }
    // True for every coin but "eth", whatever the caller says. For "eth" the caller has to ask for
    // it, and an absent flag becomes false.
    const params = { toAddress, coin, showBalance: coin !== 'eth' || !!showBalance };
    return { name: 'AmountPage', params };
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
      // Returns without throwing, so `redir` still reports the text as handled.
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
    // The set leaves each key once, however many wallets share it. Wallets with keys a, a, b give
    // `keyId` a and `others` [b], so the user has to pick. With no wallets, `keyId` is undefined
    // and the join page opens without one.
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

  /**
   * Pages are not opened here but requested by this event, so a listener has to do the navigation.
   */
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
    // Closing the menu without a choice has to be reported too, as the scanner waits for an
    // answer.
    menu.onDidDismiss((menuResult) => this.finishIncomingData(menuResult));
  }

  finishIncomingData(menuResult?: MenuResult): void {
    // No result turns into two nulls, which listeners get as "nothing chosen".
    const { redirTo = null, value = null } = menuResult ?? {};
    // An amount page needs a coin, and the menu's result is not asked for one, so the user chooses
    // it before anything is published.
    if (redirTo === 'AmountPage' && value !== null) void this.chooseCoin(value);
    else this.publishChoice(redirTo, value);
  }

  private async chooseCoin(address: string): Promise<void> {
    try {
      // The choice is awaited before the call, so nothing is published if it rejects and the catch
      // can publish the one answer.
      this.publishChoice('AmountPage', address, await this.coinChoice.choose(address));
    } catch (error) {
      if (isCancelled(error)) this.publishChoice(null, null);
      else this.fail(error);
    }
  }

  private publishChoice(
    redirTo: MenuResult['redirTo'],
    value: string | null,
    coin?: CoinCode,
  ): void {
    // Read before publishing, since a listener may remove itself while it handles the event.
    // Asking afterwards could then make this provider follow the same choice a second time.
    const isScanning = this.events.hasHandlers('finishIncomingDataMenuEvent');
    this.events.publish('finishIncomingDataMenuEvent', { redirTo, value, ...(coin && { coin }) });
    // A null value means that nothing was chosen, so there is nothing to follow.
    if (!isScanning && value !== null) this.followChoice(redirTo, value, coin);
  }

  /** For texts that came by a link or from the clipboard. The scanner does this for its own. */
  private followChoice(redirTo: MenuResult['redirTo'], value: string, coin?: CoinCode): void {
    // A target without a case here, null included, leads nowhere.
    switch (redirTo) {
      case 'AmountPage':
        // The coin is set by now, since a choice of this page with a value comes through
        // `chooseCoin`.
        this.goTo({ name: 'AmountPage', params: { toAddress: value, coin, showBalance: false } });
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
  // Serves both the Coinbase and the Shapeshift links, whose pages get the same two params.
  return { code: getParameterByName('code', text), state: getParameterByName('state', text) };
}
