/*
 * Leads from the choice of a wallet to funds on a card. Entering the page loads the card and
 * offers wallets; a chosen wallet first has an earlier payment for the card settled, and otherwise
 * gets an invoice and a transaction, which `payment` holds for approval. `topUpConfirm` asks the
 * user, has `Payments` make exactly that transaction and opens the page of the card. The chosen
 * wallet and `payment` are emptied together, and approval does nothing unless both are there.
 * Checks of `isLatest` between the steps keep an outdated preparation from overwriting a newer
 * one.
 */
import {
  Component,
  DestroyRef,
  OnDestroy,
  OnInit,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import type { CoinCode, Txp } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { env } from '../../../../environments/environment';
import { isCancelled } from '../../../../models/cancelled';
import { decimalText } from '../../../../models/decimals';
import type { Wallet } from '../../../../models/wallet';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { StatusBar } from '../../../../platform/status-bar/status-bar';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import type { Invoice } from '../../../../providers/invoice/invoice';
import { Logger } from '../../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../../providers/on-going-process/on-going-process.provider';
import { type PaymentEnd, Payments } from '../../../../providers/payments/payments.provider';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import { QuenroProvider } from '../../../../providers/quenro/quenro.provider';
import {
  type PaymentCard,
  QuenroCardProvider,
  type TopUpOptions,
} from '../../../../providers/quenro-card/quenro-card.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../../providers/twc-error/twc-error.provider';
import { TxFormatProvider } from '../../../../providers/tx-format/tx-format.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { ExpiryCountdown } from '../../../payment/expiry-countdown';
import { InvoicePayment, StepFailure, memoFor } from '../../../payment/invoice-payment';
import { isHighFee } from '../../../payment/miner-fee';
import { PayerChoice } from '../../../payment/payer-choice';
import { PayerLine } from '../../../payment/payer-line.component';
import { type MadePayment, PaymentFinish } from '../../../payment/payment-finish';
import { PaymentScreen } from '../../../payment/payment-screen';
import { Preparation } from '../../../payment/preparation';
import { SendMax } from '../../../payment/send-max';
import { WorthNotice } from '../../../payment/worth-notice.component';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';

/** What the user is asked to approve, in base units. */
interface Payment {
  /**
   * Already created when the user is asked. Approval sends this one and does not build another.
   */
  txp: Txp;
  invoiceId: string;
  /**
   * Without the miner fee and `invoiceFee`, whose sum is compared with it to warn of high costs.
   */
  amount: number;
  /** What the service adds for its own costs. */
  invoiceFee: number;
}

/** Pays funds onto a payment card, from the wallet that the user chooses. */
@Component({
  selector: 'page-quenro-card-top-up',
  imports: [
    ApprovalFooter,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    PAGE_FRAME,
    PayerLine,
    TranslatePipe,
    WorthNotice,
  ],
  templateUrl: './quenro-card-top-up.page.html',
})
export class QuenroCardTopUpPage implements OnInit, OnDestroy {
  /**
   * Besides finding the card, it forms the purpose under which earlier payments are found again.
   */
  readonly id = input.required<string>();
  /** Null when all is to be sent. */
  readonly amount = input.required<number | null>();
  /** Of the amount: a coin in capitals, or money of a state. */
  readonly currency = input.required<string>();
  /**
   * When true, a typed amount is ignored. A null amount leads to the same calculation even if this
   * is false.
   */
  readonly useSendMax = input.required<boolean>();

  /**
   * Set once the page has loaded it. Code that reads `card()!` must run only after that.
   */
  protected readonly card = signal<PaymentCard | undefined>(undefined);
  /** What one coin is worth, for the eye only. */
  private readonly rate = signal<{ coin: CoinCode; value: number } | undefined>(undefined);
  /** What is paid onto the card, with its unit. */
  readonly amountUnitStr = signal('');
  /**
   * Set as the last step of the preparation, so a value here means that the payment is ready to be
   * approved.
   */
  protected readonly payment = signal<Payment | undefined>(undefined);
  /** In the currency of the card. Nothing while there are no rates. */
  readonly details = computed(() => {
    // A payment is prepared only after the card was loaded, which is why `card()!` holds below
    // this check.
    const payment = this.payment();
    if (!payment) return undefined;
    const { txp, amount, invoiceFee } = payment;
    const { currency } = this.card()!;
    return {
      amount: this.invoices.satToFiat(txp.coin, amount, currency),
      ...this.invoices.costsOf(txp, invoiceFee, currency),
    };
  });
  /** What is to reach the card. */
  protected readonly price = computed(() => ({
    value: this.details()?.amount ?? 0,
    currency: this.card()!.currency,
  }));

  protected readonly payer = new PayerChoice((wallet) => this.onWalletSelect(wallet));
  private readonly footer = viewChild(ApprovalFooter);
  private readonly screen = new PaymentScreen(this.footer);
  protected readonly hideSlideButton = this.screen.hideSlideButton;
  private readonly preparation = new Preparation();
  /**
   * Gets a function and not a wallet, so it sees the wallet chosen at the time it asks.
   */
  private readonly countDown = new ExpiryCountdown(() => this.wallet);
  protected readonly paymentExpired = this.countDown.expired;
  protected readonly remainingTimeStr = this.countDown.remaining;
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;

  private readonly cards = inject(QuenroCardProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly finish = inject(PaymentFinish);
  private readonly invoices = inject(InvoicePayment);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly payments = inject(Payments);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly quenro = inject(QuenroProvider);
  private readonly sendMax = inject(SendMax);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly txFormat = inject(TxFormatProvider);

  /** Who pays. */
  get wallet(): Wallet | undefined {
    return this.payer.wallet();
  }

  ngOnInit(): void {
    this.logger.info('Loaded: QuenroCardTopUpPage');
  }

  ngOnDestroy(): void {
    // Leaving the page stops only the preparation. The countdown goes on until the page is
    // destroyed.
    this.countDown.stop();
  }

  ionViewWillEnter(): void {
    this.screen.enter();
    // Ionic can enter the same page object again, and an old wallet or payment must not be open to
    // approval then.
    this._resetValues();
    // The default of an empty list lets a failed answer without cards end in the same message as
    // an unknown card.
    this.cards.get({ cardId: this.id(), noRefresh: true }, (_error, [card] = []) => {
      if (!card) {
        void this.showErrorAndBack(this.translate.instant('Card not found'));
        return;
      }
      this.card.set(card);
      const unit = this.currency().toLowerCase() as CoinCode;
      // An amount in a coin can be paid only from wallets of that coin: 'BTC' becomes 'btc', a key
      // of `coins`, and filters. 'USD' becomes 'usd', which is no key, so wallets of every coin
      // are asked for.
      const wallets = this.profile.getWallets({
        onlyComplete: true,
        network: this.quenro.getEnvironment().network,
        hasFunds: true,
        coin: Object.hasOwn(coins, unit) ? unit : undefined,
      });
      // Must come before `choosePayer`, which decides by the length of this list.
      this.payer.wallets.set(wallets);
      void this.choosePayer();
    });
  }

  private async choosePayer(): Promise<void> {
    // An earlier payment is asked about only if no wallet has funds. If there is none either, the
    // page tells so and closes.
    const canPay =
      this.payer.wallets().length > 0 || (await this.payer.offerEarlier(this.purpose()));
    if (canPay) this.showWallets();
    else await this.showErrorAndBack(this.translate.instant('No wallets available'));
  }

  ionViewWillLeave(): void {
    this.screen.leave();
    this.preparation.stop();
  }

  protected showWallets(): void {
    this.payer.open(this.translate.instant('From'));
  }

  // What is paid

  onWalletSelect(wallet: Wallet): void {
    // The reset also empties the wallet, so it has to come before the new one is set.
    this._resetValues();
    this.payer.wallet.set(wallet);
    this.updateRates(wallet.coin);
    // Not awaited, because the preparation tells its own failures.
    void this.prepareTopUp(wallet);
  }

  protected rateText({ coin }: Wallet): string {
    // The coin is stored beside the rate, so a late answer for an earlier choice is not shown as
    // the rate of this wallet.
    const rate = this.rate();
    // The rate of another coin may still stand there.
    if (rate?.coin !== coin) return '...';
    return `@ ${this.format(rate.value)} per ${coin.toUpperCase()}`;
  }

  /** In the currency of the card. */
  protected format(value?: number): string {
    // Only a missing value gives dots. Zero is a real amount and is written as one.
    if (value === undefined) return '...';
    return `${decimalText(value, 2, 2)} ${this.card()!.currency}`;
  }

  private updateRates(coin: CoinCode): void {
    const { currency } = this.card()!;
    this.cards.getRatesFromCoin(coin.toUpperCase(), currency, (error, answer) => {
      // A missing rate is only logged. It does not stop the payment, as no amount is calculated
      // from it.
      if (answer) this.rate.set({ coin, value: answer.rate });
      else this.logger.error('Could not get the rate:', error);
    });
  }

  /** Creates the payment that can then be approved. Failures are told. */
  private async prepareTopUp(wallet: Wallet): Promise<void> {
    // What follows a failure, once the user has read it, depends on how far the preparation got.
    // Until the amount is known, the wallets are offered again; while the invoice is created, the
    // page closes; after that, the page stays as it is.
    let goOn = () => this.showWallets();
    await this.preparation.run(
      async (isLatest) => {
        this.onGoingProcess.set('retrievingInputs');
        // Comes before any new invoice, so that a top-up which did get through is reported and not
        // paid again. It asks by card alone, so a try from another wallet or with another amount
        // counts too.
        const earlier = await this.payments.settle(this.purpose());
        if (earlier) {
          await this.openFinishModal(wallet, { isEarlier: true, txp: earlier.txp });
          return;
        }
        const { amount, currency } = await this.calculateAmount(wallet);
        // The user may have chosen another wallet or left during the wait. Going on would put
        // values of the old choice on the page.
        if (!isLatest()) return;
        const parsed = this.txFormat.parseAmount(wallet.coin, amount, currency);
        // Has to be set before `createTopUp`, which writes this text into the memo.
        this.amountUnitStr.set(parsed.amountUnitStr);

        goOn = () => void this.screen.close();
        this.onGoingProcess.set('loadingTxInfo');
        const invoice = await this.createInvoice(wallet, parsed);
        if (!isLatest()) return;
        // `pay` later asks this countdown whether the invoice can still be paid.
        this.countDown.paymentTimeControl(invoice.expirationTime);

        goOn = () => undefined;
        const txp = await this.createTopUp(wallet, invoice);
        if (!isLatest()) return;
        const invoiceFee = this.invoices.invoiceFee(wallet, invoice);
        // Setting this fills `details` and makes approval possible, so everything it needs is
        // complete by now.
        this.payment.set({ txp, invoiceId: invoice.id, amount: parsed.amountSat, invoiceFee });
        // Both fees count together against the amount. The sheet only informs: it is not awaited,
        // and the payment can be approved all the same.
        if (isHighFee(parsed.amountSat, invoiceFee + txp.fee)) {
          void this.sheets.createInfoSheet('miner-fee').present();
        }
      },
      async (error) => {
        // Wallet and payment go before the alert is shown, so a failed preparation leaves nothing
        // to approve. `goOn` waits until the alert is closed.
        this._resetValues();
        await this.showError(error);
        goOn();
      },
    );
  }

  /** What was typed, or all that the wallet can send. */
  private async calculateAmount(
    wallet: Wallet,
  ): Promise<{ amount: number | string; currency: string }> {
    const typed = this.amount();
    // A typed amount keeps its own currency, which `parseAmount` converts later.
    if (!this.useSendMax() && typed !== null) return { amount: typed, currency: this.currency() };

    const { coin } = wallet;
    const currency = coin.toUpperCase();
    // Without an invoice it finds the most at the default fee. With one it uses the fee rate of
    // that invoice and, for ETH, also the receiver and data, on which the gas depends.
    const findMost = async (invoice?: Invoice) => {
      const feePerKb = invoice && this.invoices.feePerKb(wallet, invoice);
      const payee = invoice && coin === 'eth' ? await this.payeeOf(wallet, invoice) : undefined;
      const { amount } = await this.sendMax.getInfo(wallet, feePerKb, payee);
      // Six decimals are kept and the rest is cut, so the result is never above what can be sent:
      // 0.02123456 becomes 0.021234.
      return toFixedTrunc(String(this.txFormat.parseAmount(coin, amount, 'sat').amount), 6);
    };
    // If nothing is left after the miner fee, the amount is '0.000000'. Its number is 0, so no
    // invoice is requested and the check below fails the top-up.
    const amount = await findMost();
    // This invoice is never paid. It tells what the service adds, and what the miner fee depends on.
    const invoice = Number(amount) && (await this.createInvoice(wallet, { amount, currency }));
    // The most is found again under the terms of the invoice, and the fee of the service is taken
    // off. With 0.021 BTC that is 2,100,000 sat, and a fee of 1,500 leaves 2,098,500. Both sides
    // must be BigInt, so the fee has to be a whole number.
    const rest =
      invoice &&
      this.txFormat.unitToSat(await findMost(invoice), coin)! -
        BigInt(this.invoices.invoiceFee(wallet, invoice));
    if (!rest || rest <= 0) throw new Error(this.translate.instant('Insufficient funds for fee'));
    // Passed on as text, because base units of ETH soon exceed what a number holds exactly: 1.2
    // ETH has 19 digits.
    return { amount: String(rest), currency: 'sat' };
  }

  /** The next invoice has other data of the same length. None takes more gas than data without zeros. */
  private async payeeOf(wallet: Wallet, invoice: Invoice) {
    const request = await this.invoices.requireRequest(wallet, invoice, this.notEnabled());
    const { toAddress, data } = request;
    // Data '0xa9b0' becomes '0xffff': the length stays and no byte is zero. Missing data stays
    // missing.
    return { toAddress, data: data && '0x'.padEnd(data.length, 'f') };
  }

  private async createInvoice(
    wallet: Wallet,
    { amount, currency }: Pick<TopUpOptions, 'amount' | 'currency'>,
  ): Promise<Invoice> {
    // The coin of the wallet is fixed when the invoice is created, so another wallet needs another
    // invoice.
    const buyerSelectedTransactionCurrency = wallet.coin.toUpperCase();
    const options = { amount, currency, buyerSelectedTransactionCurrency };
    // The service answers with an id only. The invoice itself has to be fetched with it
    // afterwards.
    const id = await answerTo<string>('Could not create the invoice', (done) =>
      this.cards.topUp(this.id(), options, done),
    );
    const invoice = await answerTo<Invoice>('Could not get the invoice', (done) =>
      this.cards.getInvoice(id, done),
    );
    // Checked before anything is built on the invoice, which may not accept the coin of this
    // wallet.
    if (this.invoices.isCryptoCurrencySupported(wallet, invoice)) return invoice;
    throw this.notEnabled();
  }

  private createTopUp(wallet: Wallet, invoice: Invoice): Promise<Txp> {
    // The memo reads like '25.00 USD to 1234', from the text set in `prepareTopUp` and the last
    // digits of the card.
    return this.invoices.prepare(wallet, invoice, this.notEnabled(), {
      message: memoFor(wallet, `${this.amountUnitStr()} to ${this.card()!.lastFourDigits}`),
      customData: { service: 'debitcard' },
      bchPrefix: false,
      feeRateText: 'Using merchant fee rate (for debit card):',
    });
  }

  // The payment

  /** Makes the payment that is shown, if the user confirms it. */
  async topUpConfirm(): Promise<void> {
    // Both are read before the question is asked, so what is paid is what the user saw, even if
    // the page changes meanwhile.
    const { wallet } = this;
    const payment = this.payment();
    if (!wallet || !payment) return;
    // The result tells the screen whether the payment was made. After false the user can approve
    // again; after true a further call does nothing.
    await this.screen.approve(async () => {
      const title = this.translate.instant('Confirm');
      const message = `Load ${this.amountUnitStr()}`;
      const cancel = this.translate.instant('Cancel');
      if (!(await this.popup.showConfirm(title, message, 'OK', cancel, this.page))) {
        // A refusal keeps wallet and payment, so the same payment can still be approved.
        this.screen.end();
        return false;
      }
      const made = await this.pay(wallet, payment);
      if (made.end !== 'made') {
        await this.tellFailure(made);
        return false;
      }
      // Comes before the finish modal, which holds this method up until it is done.
      this.finish.awaitConfirmation(wallet, made);
      await this.openFinishModal(wallet, made);
      return true;
    });
  }

  private pay(wallet: Wallet, { txp, invoiceId }: Payment): Promise<PaymentEnd> {
    // Stays hidden after a success. `tellFailure` and `showError` bring the button back.
    this.hideSlideButton.set(true);
    this.onGoingProcess.set('topup');
    return this.payments.make({
      wallet,
      purpose: this.purpose(),
      invoiceId,
      price: this.price(),
      needsKey: true,
      // Hands over the transaction that was already prepared. The time is checked at this moment,
      // because the invoice can expire while the question is open.
      create: () =>
        this.countDown.hasExpired()
          ? Promise.reject(
              new Error(this.translate.instant('This invoice payment request has expired.')),
            )
          : Promise.resolve(txp),
      // An earlier try fits if it was this very payment.
      fits: ({ id }) => id === txp.id,
    });
  }

  /** One payment onto a card at a time: nobody means to pay twice by trying again. */
  private purpose(): string {
    // Every step that looks for or makes a payment must use this same text. It holds no amount and
    // no wallet, so a new top-up of 50 USD finds an unfinished one of 25 USD on the same card.
    return `top-up of ${this.id()}`;
  }

  /** Tells how the payment ended, and opens the page of the card. */
  private async openFinishModal(
    { credentials }: Wallet,
    payment: Pick<MadePayment, 'isEarlier' | 'txp'>,
  ): Promise<void> {
    // Also reached from the preparation when an earlier payment is found, so the progress message
    // may be either of two.
    this.onGoingProcess.clear();
    const finishComment =
      credentials.m === 1
        ? this.translate.instant('Funds were added to debit card')
        : this.translate.instant('Transaction initiated');
    const texts = { finishText: '', finishComment };
    const isGone = await this.finish.tellEnd(this.screen, this.purpose(), payment, texts);
    // If the page is gone by then, it must not move the user away from where they are now.
    if (isGone) return;
    // Going to the root first takes this page off the stack, so the way back from the card does
    // not lead to a finished payment.
    await this.stack.popToRoot({ animated: false });
    void this.statusBar.styleDefault();
    await this.stack.push('QuenroCardPage', { id: this.id() }, { animated: false });
  }

  protected openExternalLink(urlKey: 'networkCost' | 'minerFee'): void {
    // A further key has to be added both to the type of the parameter and to this table.
    const [url, title] = {
      networkCost: [env.networkCostHelp, this.translate.instant('Network Cost')],
      minerFee: [env.minerFeeHelp, this.translate.instant('Miner Fee')],
    }[urlKey];
    const message = this.translate.instant('This information is available at the website.');
    void this.externalLinks.openAfterAsking(url, message, title);
  }

  // Failures

  /** Lets the next try begin with the choice of a wallet. */
  private _resetValues(): void {
    // Rate, amount text and countdown stay. They are replaced during the next preparation, and
    // `rateText` checks the coin until then.
    this.payer.wallet.set(undefined);
    this.payment.set(undefined);
  }

  /** Tells why a payment failed that was approved. */
  private async tellFailure({ end, reason }: Exclude<PaymentEnd, { end: 'made' }>): Promise<void> {
    // A payment that may have been made stays on the page, and the next try leads to the same one.
    if (end === 'not made') this._resetValues();
    // The user has stopped it on their own and needs no alert, only the button for another try.
    if (isCancelled(reason)) {
      this.screen.end();
      this.hideSlideButton.set(false);
    } else if (end === 'unknown') {
      // Told without the title 'Could not send transaction', since the payment may have been sent.
      await this.showError(reason);
    } else {
      const title = this.translate.instant('Could not send transaction');
      await this.showError(new StepFailure(title, reason));
    }
  }

  /** Ends when the user has read it. */
  private async showError(error: unknown): Promise<void> {
    this.screen.end();
    this.hideSlideButton.set(false);
    const isStep = error instanceof StepFailure;
    // A step failure brings its own title and wraps the real reason. Only that reason is logged
    // and put into words, while other errors get the title 'Error'.
    const reason = isStep ? error.cause : error;
    this.logger.error('Could not top up the card:', reason);
    // `Object` turns a missing reason into an empty object, so reading `errors` does not throw.
    // `answerTo` passes such a reason when a call gives neither error nor answer.
    const { errors } = Object(reason) as { errors?: { message: string }[] };
    await this.popup.showAlert(
      isStep ? error.title : this.translate.instant('Error'),
      this.twcError.msg(errors?.[0] ?? reason),
    );
  }

  private async showErrorAndBack(text: string): Promise<void> {
    // The page closes only after the alert was read.
    await this.showError(new Error(text));
    await this.screen.close();
  }

  private notEnabled(): Error {
    // Returned and not thrown, so that it can also be handed to `prepare` and `requireRequest`
    // beforehand.
    return new Error(this.translate.instant('Top-up with this cryptocurrency is not enabled'));
  }
}

/** Cuts a decimal, and never rounds it up. */
function toFixedTrunc(value: string, decimals: number): string {
  // Works on the text, so no binary rounding comes in: with 6 decimals '1.23456789' gives
  // '1.234567', and '2' gives '2.000000'.
  const [whole, fraction = ''] = value.split('.');
  return `${whole}.${fraction.slice(0, decimals).padEnd(decimals, '0')}`;
}

/** @param title of the failure, if the service gives no answer. */
function answerTo<T>(
  title: string,
  ask: (done: (error?: unknown, answer?: T) => void) => void,
): Promise<T> {
  // Turns a callback into a promise. An empty answer counts as a failure even without an error, so
  // this does not suit calls for which 0, false or empty text is a valid answer.
  return new Promise((resolve, reject) =>
    ask((error, answer) =>
      error || !answer ? reject(new StepFailure(title, error)) : resolve(answer),
    ),
  );
}
