/*
 * Shows what an invoice costs, in coin and in the invoice's currency, and makes the payment once
 * the user approves it. Entering the page lists the wallets that can pay and picks one, unless a
 * choice from before still stands. onWalletSelect then fills in the memo and an estimated network
 * fee, and the computed amounts follow from the wallet, the invoice and that fee. buyConfirm runs
 * pay within the approval: the payment request is fetched, a transaction is created, and its real
 * fee is held against the shown one. The outcome leads to the finish or to a message.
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
import { IonButton, IonItem, IonLabel, IonList } from '@ionic/angular';
import type { CoinCode, NetworkName, PayProDetails, Txp } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { MemoField } from '../../../../components/memo-field/memo-field.component';
import { decimalText } from '../../../../models/decimals';
import { translatable } from '../../../../models/translatable';
import type { Wallet } from '../../../../models/wallet';
import { SatToFiatPipe } from '../../../../pipes/satToFiat.pipe';
import { SatToUnitPipe } from '../../../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { ClipboardProvider } from '../../../../providers/clipboard/clipboard.provider';
import type { Invoice } from '../../../../providers/invoice/invoice';
import { InvoiceProvider } from '../../../../providers/invoice/invoice.provider';
import { Logger } from '../../../../providers/logger/logger';
import { NavigationProvider } from '../../../../providers/navigation/navigation.provider';
import { OnGoingProcessProvider } from '../../../../providers/on-going-process/on-going-process.provider';
import { type PaymentEnd, Payments } from '../../../../providers/payments/payments.provider';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { RateProvider } from '../../../../providers/rate/rate.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { TxFormatProvider } from '../../../../providers/tx-format/tx-format.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { ExpiryCountdown } from '../../../payment/expiry-countdown';
import {
  InvoicePayment,
  StepFailure,
  memoFor,
  step,
  toFeePerKb,
} from '../../../payment/invoice-payment';
import { isHighFee } from '../../../payment/miner-fee';
import { PayerChoice } from '../../../payment/payer-choice';
import { PayerLine } from '../../../payment/payer-line.component';
import { PaymentFinish } from '../../../payment/payment-finish';
import { PaymentScreen } from '../../../payment/payment-screen';
import { WorthNotice } from '../../../payment/worth-notice.component';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';
import { WalletTabsChild } from '../../../wallet-tabs/wallet-tabs-child';

/** What invoices are paid in. The first wallet that can pay is chosen. */
const COINS: readonly CoinCode[] = ['btc', 'bch', 'eth'];

/** A payment may cost so many times what is shown, as its inputs are counted only when it is made. */
const TOLERANCE = { total: 1.05, fee: 2 };

/**
 * Kept untranslated here and translated where it is thrown or returned, in requireOpen and
 * refusalOf.
 */
const EXPIRED = translatable('This invoice payment request has expired.');

/** Pays a shop from the wallet that the user chooses, in its coin. */
@Component({
  selector: 'confirm-invoice-page',
  imports: [
    ApprovalFooter,
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    MemoField,
    PAGE_FRAME,
    PayerLine,
    SatToFiatPipe,
    SatToUnitPipe,
    TranslatePipe,
    WorthNotice,
  ],
  templateUrl: './confirm-invoice.page.html',
})
export class ConfirmInvoicePage extends WalletTabsChild implements OnInit, OnDestroy {
  readonly invoiceData = input.required<Invoice>();
  /** As the link has it, maybe with a query. */
  readonly invoiceId = input.required<string>();

  /**
   * The memo that goes into the transaction. Each choice of a wallet the invoice can be paid from
   * writes it anew, so text typed before is replaced, and resetValues empties it.
   */
  readonly message = signal('');

  /** What the chosen wallet pays, in base units. Nothing if the shop doesn't take its coin. */
  readonly coinAmountSat = computed(() => {
    const { wallet } = this;
    const invoice = this.invoiceData();
    if (!wallet || !this.payment.isCryptoCurrencySupported(wallet, invoice)) return undefined;
    return invoice.paymentTotals[wallet.coin.toUpperCase()];
  });
  readonly totalAmountStr = computed(
    () => this.wallet && this.txFormat.formatAmountStr(this.wallet.coin, this.coinAmountSat()),
  );
  /** The part of the amount that covers the costs of the payment service. */
  readonly invoiceFeeSat = computed(() => this.minerFees()?.totalFee ?? 0);
  /** What the network takes on top of the amount. Estimated until a payment was made. */
  readonly networkFeeSat = signal(0);

  /** In the currency of the invoice, if that is money of a state. 0 while there are no rates. */
  readonly invoiceFee = computed(() => this.toFiat(this.invoiceFeeSat()) ?? 0);
  /**
   * The fee of the payment service isn't added, as it is already part of the amount. Only the
   * network fee comes on top: 100,000 with a network fee of 1,500 gives the worth of 101,500.
   */
  readonly totalAmount = computed(
    () => this.toFiat((this.coinAmountSat() ?? 0) + this.networkFeeSat()) ?? 0,
  );
  protected readonly price = computed(() => {
    const { price: value, currency } = this.invoiceData();
    return { value, currency };
  });

  /**
   * The order of these fields counts, as they are set from top to bottom: the two overrides read
   * payer, the screen takes the footer, and the fields after it read from screen and countDown.
   */
  protected readonly payer = new PayerChoice((wallet) => this.onWalletSelect(wallet));
  // Who pays is chosen on the page, also within a wallet.
  protected override readonly ownWallet = this.payer.wallet;
  protected override readonly allWallets = this.payer.wallets;
  private readonly footer = viewChild(ApprovalFooter);
  private readonly screen = new PaymentScreen(this.footer);
  protected readonly hideSlideButton = this.screen.hideSlideButton;
  /**
   * Takes a function, so that the wallet is looked up when it is needed. While the fields are set,
   * none has been chosen yet.
   */
  private readonly countDown = new ExpiryCountdown(() => this.wallet);
  protected readonly paymentExpired = this.countDown.expired;
  protected readonly remainingTimeStr = this.countDown.remaining;
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;

  /**
   * "abc?v=1" becomes "abc". The memo, the web links and the search for an earlier payment use
   * this form, so all of them name the invoice alike.
   */
  private readonly id = computed(() => this.invoiceId().split('?')[0]);
  private readonly clipboard = inject(ClipboardProvider);
  private readonly finish = inject(PaymentFinish);
  private readonly invoices = inject(InvoiceProvider);
  private readonly logger = inject(Logger);
  private readonly navigation = inject(NavigationProvider);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly page = inject(DestroyRef);
  private readonly payment = inject(InvoicePayment);
  private readonly payments = inject(Payments);
  private readonly rate = inject(RateProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly txFormat = inject(TxFormatProvider);

  // Read once: the next link may lead to the other network.
  private readonly network: NetworkName = this.invoices.getNetwork();
  private readonly serviceUrl = this.invoices.credentials.QUENRO_API_URL;

  override ngOnInit(): void {
    // Started here and not in the constructor, since a required input throws if it is read before
    // Angular has set it.
    this.countDown.paymentTimeControl(this.invoiceData().expirationTime);
    this.logger.info('Loaded: ConfirmInvoicePage');
  }

  ngOnDestroy(): void {
    // Stopped when the page is destroyed, not when it is left: the time of the invoice runs on
    // while another tab is shown.
    this.countDown.stop();
  }

  ionViewWillLeave(): void {
    this.screen.leave();
  }

  ionViewWillEnter(): void {
    this.screen.enter();
    const { paymentTotals, buyerProvidedInfo } = this.invoiceData();
    const chosenCoin = buyerProvidedInfo?.selectedTransactionCurrency?.toLowerCase();
    // The wallets come in the order of COINS, each with at least the invoice's total in its coin
    // asked for. If the buyer has settled on "BTC" before, just btc wallets are listed. A settled
    // coin that COINS doesn't have leaves the list empty, which leads to chooseEarlierPayer.
    this.wallets = COINS.filter((coin) => !chosenCoin || coin === chosenCoin).flatMap((coin) =>
      this.profileProvider.getWallets({
        onlyComplete: true,
        network: this.network,
        coin,
        minAmount: paymentTotals[coin.toUpperCase()],
      }),
    );
    // Only another tab was looked at. What was typed and chosen stays.
    if (this.wallet) return;
    if (this.wallets.length) this.onWalletSelect(this.wallets[0]);
    else void this.chooseEarlierPayer();
  }

  /** An earlier try may hold all the funds of the only wallet that could pay. */
  private async chooseEarlierPayer(): Promise<void> {
    // Matches on the same id that pay hands over as invoiceId. If the two differed, a wallet whose
    // funds are held by an earlier try would not be found.
    const payer = await this.payments.payerOf(({ invoiceId }) => invoiceId === this.id());
    if (this.page.destroyed) return;
    if (payer) {
      this.wallets = [payer];
      this.onWalletSelect(payer);
    } else {
      this.openInBrowser('error');
    }
  }

  /** Leads to the web page of the invoice, where other wallets can pay. */
  openInBrowser(invoiceType?: 'error'): void {
    // Encoded, as the id becomes part of a path and of a query: a "/" or "&" in it would otherwise
    // change where the links lead.
    const id = encodeURIComponent(this.id());
    const invoiceUrl = `${this.serviceUrl}/i/${id}`;
    const browserUrl = `${this.serviceUrl}/invoice?id=${id}`;
    try {
      // An error thrown while copying is just logged, since the sheet below still tells the user
      // where to pay.
      this.clipboard.copy(invoiceUrl);
    } catch (error) {
      this.logger.debug('Could not copy the invoice:', error);
    }
    const sheet = this.sheets.createInfoSheet('copied-invoice-url', {
      invoiceUrl: browserUrl,
      error: invoiceType === 'error' ? 'No Wallets Available' : null,
      cardConfig: {
        redeemInstructions: 'Open this invoice URL in a browser to pay in another wallet.',
      },
    });
    void sheet.present();
  }

  /**
   * Within the wallet tabs this page is closed. Elsewhere the whole stack is replaced by the tabs
   * page, with the second tab selected.
   */
  protected async cancel(): Promise<void> {
    if (this.isWithinWalletTabs()) await this.close();
    else await this.navigation.root.setRoot('TabsPage', { selectedTabIndex: 1 });
  }

  // What is paid

  protected showWallets(): void {
    this.payer.open(this.translate.instant('Send from'));
  }

  /**
   * The wallet has to be set first, as coinAmountSat, minerFees and the checks below read it from
   * the page. If the invoice can't be paid in its coin, the user is told so and then led back, and
   * neither memo nor fee is touched.
   */
  onWalletSelect(wallet: Wallet): void {
    this.wallet = wallet;
    if (this.coinAmountSat() === undefined) {
      const text = this.translate.instant('Purchases with this cryptocurrency are not enabled');
      void this.screen.tell(text).then(() => this.screen.goBack(this));
      return;
    }
    this.message.set(memoFor(wallet, `Payment request for Quenro invoice ${this.id()}`));
    this.networkFeeSat.set(estimateFee(wallet, this.minerFees()?.satoshisPerByte ?? 0));
    this.checkFeeHigh();
  }

  /**
   * Weighs all costs against what the shop itself gets. With a total of 100,000, a service fee of
   * 2,000 and a network fee of 1,500, isHighFee is asked about 98,000 and 3,500. The sheet just
   * informs; the payment can go on. onWalletSelect calls this after the network fee is set, as it
   * would count an old one otherwise.
   */
  private checkFeeHigh(): void {
    const invoiceFee = this.invoiceFeeSat();
    const amount = this.coinAmountSat()! - invoiceFee;
    if (isHighFee(amount, invoiceFee + this.networkFeeSat())) {
      void this.sheets.createInfoSheet('miner-fee').present();
    }
  }

  /** Whether the invoice is priced in a coin. */
  protected checkIfCoin(): boolean {
    return Object.hasOwn(coins, this.invoiceData().currency.toLowerCase());
  }

  /** In the currency of the invoice: "1,234.50 USD". */
  protected formatPrice(value: number): string {
    const { currency } = this.invoiceData();
    // The least and most decimals: 2 to 8 for a coin, none for JPY, and exactly 2 for any other
    // currency.
    const [least, most] = this.checkIfCoin() ? [2, 8] : currency === 'JPY' ? [0, 0] : [2, 2];
    return `${decimalText(value, least, most)} ${currency}`;
  }

  private minerFees() {
    // The invoice keys its fees by the coin in capitals, so "btc" looks up "BTC". Without a wallet
    // or an entry the result is undefined, and the callers count with 0.
    return this.wallet && this.invoiceData().minerFees?.[this.wallet.coin.toUpperCase()];
  }

  /** Nothing without a rate. */
  private toFiat(amount: number): number | undefined {
    const { currency } = this.invoiceData();
    const value = this.wallet && this.rate.toFiat(amount, currency, this.wallet.coin);
    // Turns NaN and infinity into undefined as well, so that the fallback to 0 in the callers
    // works for them too.
    return Number.isFinite(value) ? value! : undefined;
  }

  // The payment

  /** Pays the invoice from the chosen wallet. */
  async buyConfirm(): Promise<void> {
    // Held for the whole payment, so that request, transaction and finish use the same wallet even
    // if the field changes meanwhile.
    const { wallet } = this;
    if (!wallet || !this.totalAmountStr()) return;
    // The answer tells the screen whether the payment was made. It is given after the finish was
    // opened or the failure was told.
    await this.screen.approve(async () => {
      const payment = await this.pay(wallet);
      if (payment.end === 'made') await this.finish.open(this, this.screen, wallet, payment);
      else await this.tellFailure(payment.reason);
      return payment.end === 'made';
    });
  }

  private pay(wallet: Wallet): Promise<PaymentEnd> {
    // Read before anything is created, because create overwrites networkFeeSat with the real fee.
    // Read later, that fee would be compared with itself and could never be refused.
    const shownFee = this.networkFeeSat();
    const shownAmount = this.coinAmountSat();
    const id = this.id();
    this.onGoingProcess.set('creatingTx');
    return this.payments.make({
      wallet,
      purpose: this.payment.getPayProUrl(wallet, this.invoiceData()) || id,
      invoiceId: id,
      price: this.price(),
      // The steps must keep this order: the request says what to pay and where, the transaction is
      // built from it, and its fee is known only then. Whatever is thrown in one of the two steps
      // gets that step's title.
      create: async () => {
        const payProDetails = await step(
          this.translate.instant('Error in Payment Protocol'),
          this.requestPayment(wallet),
        );
        this.onGoingProcess.set('creatingTx');
        const txp = await step(
          this.translate.instant('Could not create transaction'),
          this.payment.createTx(wallet, payProDetails, {
            message: this.message(),
            bchPrefix: true,
          }),
        );
        // Set before the check, so that the page shows the real fee even if the payment is
        // refused. If the user tries again with the same wallet, this is the fee the next one is
        // measured against.
        this.networkFeeSat.set(txp.fee);
        const refusal = this.refusalOf(txp, shownFee);
        if (refusal) throw new Error(refusal);
        this.hideSlideButton.set(true);
        return txp;
      },
      requireOpen: () => {
        if (this.countDown.hasExpired()) throw new Error(this.translate.instant(EXPIRED));
      },
      // A payment from an earlier try has to have exactly the amount that is shown now, and to
      // pass the same checks on expiry and fee as a new one.
      fits: (earlier) => earlier.amount === shownAmount && !this.refusalOf(earlier, shownFee),
    });
  }

  /**
   * After a failed step the wallet and the memo are cleared, and the cause is told under the title
   * of the step. For other reasons, such as a risen fee, both stay, so the user can approve again.
   */
  private async tellFailure(reason: unknown): Promise<void> {
    if (!(reason instanceof StepFailure)) {
      await this.screen.tell(reason);
      return;
    }
    this.resetValues();
    await this.screen.tell(reason.cause, reason.title);
  }

  /**
   * Turns a missing answer into an error, so that it fails the step in pay like a failed request
   * does.
   */
  private async requestPayment(wallet: Wallet): Promise<PayProDetails> {
    const payProDetails = await this.payment.fetchRequest(wallet, this.invoiceData());
    if (payProDetails) return payProDetails;
    throw new Error(this.translate.instant('Purchases with this cryptocurrency are not enabled'));
  }

  /** Why a payment that was created isn't made. */
  private refusalOf({ amount, fee }: Txp, shownFee: number): string | undefined {
    if (this.countDown.hasExpired()) return this.translate.instant(EXPIRED);
    // Both limits must hold. For an amount of 100,000 and a shown fee of 1,000, the total may
    // reach 106,050, so the doubled fee of 2,000 is what binds. For an amount of 10,000 the total
    // may reach 11,550, so a fee above 1,550 is refused although it is less than double.
    const isAsShown =
      amount + fee <= (amount + shownFee) * TOLERANCE.total && fee <= shownFee * TOLERANCE.fee;
    if (isAsShown) return undefined;
    return this.translate.instant(
      'The miner fee has risen. Please check the payment and try again.',
    );
  }

  /** Lets the next try begin with the choice of a wallet. */
  private resetValues(): void {
    this.wallet = undefined;
    this.message.set('');
  }
}

/**
 * Gives the fee to show before a transaction exists. For eth the price of gas is multiplied by
 * 21,000, the gas of a plain transfer. For other coins the size counts: a 1-of-1 wallet gives 119
 * + 73 + 34 = 226 bytes, a 2-of-3 wallet 119 + 146 + 102 = 367. At 10,000 per 1,000 bytes these
 * cost 2,260 and 3,670. Fractions are rounded up.
 */
function estimateFee({ coin, credentials: { m, n } }: Wallet, rate: number): number {
  const feePerKb = toFeePerKb(coin, rate);
  if (coin === 'eth') return feePerKb * 21_000;
  // The bytes of a payment with one input, which takes the signatures of m and the keys of n.
  const size = 119 + 73 * m + 34 * n;
  return Math.ceil((feePerKb * size) / 1000);
}
