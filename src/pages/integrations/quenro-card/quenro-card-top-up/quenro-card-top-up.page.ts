import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { CoinCode, SendMaxInfo, Txp } from 'wallet-client';
import { WalletCoin } from '../../../../directives/wallet-coin/wallet-coin';
import { env } from '../../../../environments/environment';
import { isCancelled } from '../../../../models/cancelled';
import { decimalText } from '../../../../models/decimals';
import type { Wallet } from '../../../../models/wallet';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import type { Invoice } from '../../../../providers/invoice/invoice.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { QuenroProvider } from '../../../../providers/quenro/quenro.provider';
import {
  type PaymentCard,
  QuenroCardProvider,
  type TopUpOptions,
} from '../../../../providers/quenro-card/quenro-card.provider';
import { FINISH_MODAL } from '../../../finish/finish-modal';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';
import { InvoicePaymentPage, StepFailure } from '../../invoice/invoice-payment-page';

/** What the user is asked to approve, in base units. */
interface Payment {
  txp: Txp;
  amount: number;
  /** What the service adds for its own costs. */
  invoiceFee: number;
}

/** Pays funds onto a payment card, from the wallet that the user chooses. */
@Component({
  selector: 'page-quenro-card-top-up',
  imports: [
    ApprovalFooter,
    IonBackButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './quenro-card-top-up.page.html',
})
export class QuenroCardTopUpPage extends InvoicePaymentPage implements OnInit {
  readonly id = input.required<string>();
  /** Null when all is to be sent. */
  readonly amount = input.required<number | null>();
  /** Of the amount: a coin in capitals, or money of a state. */
  readonly currency = input.required<string>();
  readonly useSendMax = input.required<boolean>();

  protected readonly card = signal<PaymentCard | undefined>(undefined);
  /** What one coin is worth, for the eye only. */
  private readonly rate = signal<{ coin: CoinCode; value: number } | undefined>(undefined);
  /** What is paid onto the card, with its unit. */
  readonly amountUnitStr = signal('');
  private readonly payment = signal<Payment | undefined>(undefined);
  /** In the currency of the card. 0 while there are no rates. */
  readonly details = computed(() => {
    const payment = this.payment();
    if (!payment) return undefined;
    const { txp } = payment;
    const [amount, invoiceFee, networkFee] = [payment.amount, payment.invoiceFee, txp.fee].map(
      (units) => this.satToFiat(txp.coin, units, this.card()!.currency),
    );
    const totalAmount = amount + invoiceFee + networkFee;
    const totalAmountStr = this.txFormat.formatAmountStr(txp.coin, txp.amount);
    return { amount, invoiceFee, networkFee, totalAmount, totalAmountStr };
  });

  protected readonly icons = { chevronDown, chevronUp };
  protected override readonly feeRateText = 'Using merchant fee rate (for debit card):';

  private readonly cards = inject(QuenroCardProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly popup = inject(PopupProvider);
  private readonly quenro = inject(QuenroProvider);

  override ngOnInit(): void {
    super.ngOnInit();
    this.logger.info('Loaded: QuenroCardTopUpPage');
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this._resetValues();
    this.cards.get({ cardId: this.id(), noRefresh: true }, (_error, [card] = []) => {
      if (!card) {
        void this.showErrorAndBack(this.translate.instant('Card not found'));
        return;
      }
      this.card.set(card);
      const unit = this.currency().toLowerCase() as CoinCode;
      this.wallets = this.profileProvider.getWallets({
        onlyComplete: true,
        network: this.quenro.getEnvironment().network,
        hasFunds: true,
        coin: Object.hasOwn(this.config.getCoinOpts(), unit) ? unit : undefined,
      });
      if (this.wallets.length) this.showWallets();
      else void this.showErrorAndBack(this.translate.instant('No wallets available'));
    });
  }

  override showWallets(): void {
    super.showWallets(this.translate.instant('From'));
  }

  // What is paid

  override onWalletSelect(wallet: Wallet): void {
    this._resetValues();
    this.wallet = wallet;
    this.updateRates(wallet.coin);
    void this.prepareTopUp(wallet);
  }

  protected rateText({ coin }: Wallet): string {
    const rate = this.rate();
    // That of another coin may still stand there.
    if (rate?.coin !== coin) return '...';
    return `@ ${this.format(rate.value)} per ${coin.toUpperCase()}`;
  }

  /** In the currency of the card. */
  protected format(value: number): string {
    return `${decimalText(value, 2, 2)} ${this.card()!.currency}`;
  }

  private updateRates(coin: CoinCode): void {
    const { currency } = this.card()!;
    this.cards.getRatesFromCoin(coin.toUpperCase(), currency, (error, answer) => {
      if (answer) this.rate.set({ coin, value: answer.rate });
      else this.logger.error('Could not get the rate:', error);
    });
  }

  /** Creates the payment that can then be approved. Failures are told. */
  private async prepareTopUp(wallet: Wallet): Promise<void> {
    let goOn = () => this.showWallets();
    await this.prepare(
      async (isLatest) => {
        this.onGoingProcess.set('retrievingInputs');
        if (await this.wasPaid()) return;
        const { amount, currency } = await this.calculateAmount(wallet);
        if (!isLatest()) return;
        const parsed = this.txFormat.parseAmount(wallet.coin, amount, currency);
        this.amountUnitStr.set(parsed.amountUnitStr);

        goOn = () => void this.stack.pop();
        this.onGoingProcess.set('loadingTxInfo');
        const invoice = await this.createInvoice(wallet, parsed);
        if (!isLatest()) return;
        this.countDown.paymentTimeControl(invoice.expirationTime);

        goOn = () => undefined;
        const txp = await this.createTopUp(wallet, invoice);
        if (!isLatest()) return;
        const invoiceFee = Number(this.invoiceFee(wallet, invoice));
        this.payment.set({ txp, amount: parsed.amountSat, invoiceFee });
        if (this.isHighFee(parsed.amountSat, invoiceFee + txp.fee)) this.showHighFeeSheet();
      },
      async (error) => {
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
    if (!this.useSendMax() && typed !== null) return { amount: typed, currency: this.currency() };

    const { coin } = wallet;
    const { amount: most } = await this.getSendMaxInfo(wallet);
    const currency = coin.toUpperCase();
    const amount = toFixedTrunc(String(this.txFormat.parseAmount(coin, most, 'sat').amount), 6);
    // It is never paid, but tells what the service adds.
    const invoice = most && (await this.createInvoice(wallet, { amount, currency }));
    const rest =
      invoice && this.txFormat.unitToSat(amount, coin)! - this.invoiceFee(wallet, invoice);
    if (!rest || rest <= 0) throw new Error(this.translate.instant('Insufficient funds for fee'));
    return { amount: String(rest), currency: 'sat' };
  }

  private async getSendMaxInfo(wallet: Wallet): Promise<SendMaxInfo> {
    const { coin, network } = wallet.credentials;
    const feeLevel = this.feeProvider.getCurrentFeeLevel();
    return this.walletProvider.getSendMaxInfo(wallet, {
      feePerKb: await this.feeProvider.getFeeRate(coin, network, feeLevel),
      excludeUnconfirmedUtxos: !this.config.get().wallet.spendUnconfirmed,
      returnInputs: true,
    });
  }

  private async createInvoice(
    wallet: Wallet,
    { amount, currency }: Pick<TopUpOptions, 'amount' | 'currency'>,
  ): Promise<Invoice> {
    const buyerSelectedTransactionCurrency = wallet.coin.toUpperCase();
    const options = { amount, currency, buyerSelectedTransactionCurrency };
    const id = await answerTo<string>('Could not create the invoice', (done) =>
      this.cards.topUp(this.id(), options, done),
    );
    const invoice = await answerTo<Invoice>('Could not get the invoice', (done) =>
      this.cards.getInvoice(id, done),
    );
    if (this.isCryptoCurrencySupported(wallet, invoice)) return invoice;
    throw this.notEnabled();
  }

  /** What the service adds for its own costs, in base units. */
  private invoiceFee({ coin }: Wallet, { minerFees }: Invoice): bigint {
    return BigInt(minerFees?.[coin.toUpperCase()]?.totalFee ?? 0);
  }

  private async createTopUp(wallet: Wallet, invoice: Invoice): Promise<Txp> {
    const payProDetails = await this.step(
      this.translate.instant('Error in Payment Protocol'),
      this.fetchRequest(wallet, invoice),
    );
    if (!payProDetails) throw this.notEnabled();
    this.onGoingProcess.set('loadingTxInfo');
    return this.step(
      this.translate.instant('Could not create transaction'),
      this.createTx(wallet, payProDetails, {
        message: this.memoFor(wallet, `${this.amountUnitStr()} to ${this.card()!.lastFourDigits}`),
        customData: { service: 'debitcard' },
        bchPrefix: false,
      }),
    );
  }

  // The payment

  /** Makes the payment that is shown, if the user confirms it. */
  async topUpConfirm(): Promise<void> {
    const { wallet } = this;
    const payment = this.payment();
    if (wallet && payment) await this.payOnce(() => this.pay(wallet, payment.txp));
  }

  /** Gives true if the payment was made. Failures are told. */
  private async pay(wallet: Wallet, txp: Txp): Promise<boolean> {
    const title = this.translate.instant('Confirm');
    const message = `Load ${this.amountUnitStr()}`;
    if (!(await this.popup.showConfirm(title, message, 'OK', this.translate.instant('Cancel')))) {
      this.endAttempt();
      return false;
    }
    // Its timer may have stood still while the phone slept.
    this.countDown.setExpirationTime();
    if (this.paymentExpired()) {
      const text = this.translate.instant('This invoice payment request has expired.');
      this.showErrorInfoSheet(new Error(text));
      return false;
    }
    if (!wallet.canSign) {
      this.showErrorInfoSheet(new Error('No signing proposal: No private key'));
      return false;
    }
    this.hideSlideButton.set(true);
    this.onGoingProcess.set('topup');
    return this.publishAndSign(txp, wallet);
  }

  /** Goes on with the card. */
  protected override async openFinishModal({ credentials }: Wallet): Promise<void> {
    this.onGoingProcess.clear();
    const finishComment =
      credentials.m === 1
        ? this.translate.instant('Funds were added to debit card')
        : this.translate.instant('Transaction initiated');
    await this.overlays.openModal(
      'FinishModalPage',
      { finishText: '', finishComment },
      FINISH_MODAL,
    ).closed;
    await this.stack.popToRoot({ animated: false });
    void this.statusBar.styleDefault();
    await this.stack.push('QuenroCardPage', { id: this.id() }, { animated: false });
  }

  protected openExternalLink(urlKey: 'networkCost' | 'minerFee'): void {
    const [url, title] = {
      networkCost: [env.networkCostHelp, this.translate.instant('Network Cost')],
      minerFee: [env.minerFeeHelp, this.translate.instant('Miner Fee')],
    }[urlKey];
    const message = this.translate.instant('This information is available at the website.');
    const [open, goBack] = [this.translate.instant('Open'), this.translate.instant('Go Back')];
    void this.externalLinks.open(url, true, title, message, open, goBack);
  }

  // Failures

  /** What comes next begins with the choice of a wallet. */
  private _resetValues(): void {
    this.wallet = undefined;
    this.payment.set(undefined);
  }

  /** Tells why a payment failed that was approved. */
  override showErrorInfoSheet(error: unknown): void {
    this._resetValues();
    if (!isCancelled(error)) {
      void this.showError(new StepFailure(this.failureTitle(error), error));
      return;
    }
    this.endAttempt();
    this.hideSlideButton.set(false);
  }

  /** Ends when the user has read it. */
  private async showError(error: unknown): Promise<void> {
    this.endAttempt();
    this.hideSlideButton.set(false);
    const isStep = error instanceof StepFailure;
    const reason = isStep ? error.cause : error;
    this.logger.error('Could not top up the card:', reason);
    const { errors } = Object(reason) as { errors?: { message: string }[] };
    await this.popup.showAlert(
      isStep ? error.title : this.translate.instant('Error'),
      this.twcError.msg(errors?.[0] ?? reason),
    );
  }

  private async showErrorAndBack(text: string): Promise<void> {
    await this.showError(new Error(text));
    await this.stack.pop();
  }

  private notEnabled(): Error {
    return new Error(this.translate.instant('Top-up with this cryptocurrency is not enabled'));
  }
}

/** Cuts a decimal, and never rounds it up. */
function toFixedTrunc(value: string, decimals: number): string {
  const [whole, fraction = ''] = value.split('.');
  return `${whole}.${fraction.slice(0, decimals).padEnd(decimals, '0')}`;
}

/** @param title of the failure, if the service gives no answer. */
function answerTo<T>(
  title: string,
  ask: (done: (error?: unknown, answer?: T) => void) => void,
): Promise<T> {
  return new Promise((resolve, reject) =>
    ask((error, answer) =>
      error || !answer ? reject(new StepFailure(title, error)) : resolve(answer),
    ),
  );
}
