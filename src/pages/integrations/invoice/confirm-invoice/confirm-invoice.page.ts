import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonTextarea,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { CoinCode, NetworkName, PayProDetails, Txp } from 'wallet-client';
import { WalletCoin } from '../../../../directives/wallet-coin/wallet-coin';
import { decimalText } from '../../../../models/decimals';
import { MEMO_LIMIT } from '../../../../models/text-limits';
import type { Wallet } from '../../../../models/wallet';
import { SatToFiatPipe } from '../../../../pipes/satToFiat.pipe';
import { SatToUnitPipe } from '../../../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { type Invoice, InvoiceProvider } from '../../../../providers/invoice/invoice.provider';
import { RateProvider } from '../../../../providers/rate/rate.provider';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';
import { InvoicePaymentPage, toFeePerKb } from '../invoice-payment-page';

/** What invoices are paid in. The first wallet that can pay is chosen. */
const COINS: readonly CoinCode[] = ['btc', 'bch', 'eth'];

/** The bytes of a payment with one input, or the gas of one. */
const USUAL_SIZE: Record<CoinCode, number> = { btc: 226, bch: 226, nvx: 226, eth: 21_000 };

/** A payment may cost so many times what is shown, as its inputs are counted only when it is made. */
const TOLERANCE = { total: 1.05, fee: 2 };

/** Pays a shop from the wallet that the user chooses, in its coin. */
@Component({
  selector: 'confirm-invoice-page',
  imports: [
    ApprovalFooter,
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonTextarea,
    IonTitle,
    IonToolbar,
    SatToFiatPipe,
    SatToUnitPipe,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './confirm-invoice.page.html',
})
export class ConfirmInvoicePage extends InvoicePaymentPage implements OnInit {
  readonly invoiceData = input.required<Invoice>();
  /** As the link has it, maybe with a query. */
  readonly invoiceId = input.required<string>();

  readonly message = signal('');

  /** What the chosen wallet pays, in base units. Nothing if the shop doesn't take its coin. */
  readonly coinAmountSat = computed(() => {
    const { wallet } = this;
    const invoice = this.invoiceData();
    if (!wallet || !this.isCryptoCurrencySupported(wallet, invoice)) return undefined;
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
  readonly totalAmount = computed(() => {
    const fees = this.toFiat(this.invoiceFeeSat() + this.networkFeeSat());
    return fees === undefined ? 0 : this.invoiceData().price + fees;
  });

  protected readonly icons = { chevronDown, chevronUp };
  protected readonly memoLimit = MEMO_LIMIT;

  private readonly id = computed(() => this.invoiceId().split('?')[0]);
  private readonly invoices = inject(InvoiceProvider);
  private readonly rate = inject(RateProvider);

  // Read once: the next link may lead to the other network.
  private readonly network: NetworkName = this.invoices.getNetwork();
  private readonly serviceUrl = this.invoices.credentials.QUENRO_API_URL;

  override ngOnInit(): void {
    super.ngOnInit();
    this.countDown.paymentTimeControl(this.invoiceData().expirationTime);
    this.logger.info('Loaded: ConfirmInvoicePage');
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    const { paymentTotals, buyerProvidedInfo } = this.invoiceData();
    const chosenCoin = buyerProvidedInfo?.selectedTransactionCurrency?.toLowerCase();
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
    else this.openInBrowser('error');
  }

  /** Leads to the web page of the invoice, where other wallets can pay. */
  openInBrowser(invoiceType?: 'error'): void {
    const id = encodeURIComponent(this.id());
    const invoiceUrl = `${this.serviceUrl}/i/${id}`;
    const browserUrl = `${this.serviceUrl}/invoice?id=${id}`;
    try {
      this.clipboard.copy(invoiceUrl);
    } catch (error) {
      this.logger.debug('Could not copy the invoice:', error);
    }
    const sheet = this.sheets.createInfoSheet('copied-invoice-url', {
      invoiceUrl: browserUrl,
      error: invoiceType === 'error' ? 'No Wallets Available' : null,
      cardConfig: {
        redeemInstructions: 'Open this invoice url in a browser to pay in another wallet.',
      },
    });
    void sheet.present();
  }

  protected async cancel(): Promise<void> {
    if (this.isWithinWalletTabs()) await this.close();
    else await this.navigation.root.setRoot('TabsPage', { selectedTabIndex: 1 });
  }

  // What is paid

  override onWalletSelect(wallet: Wallet): void {
    this.wallet = wallet;
    if (this.coinAmountSat() === undefined) {
      const text = this.translate.instant('Purchases with this cryptocurrency are not enabled');
      this.showErrorInfoSheet(text, undefined, true);
      return;
    }
    this.message.set(this.memoFor(wallet, `Payment request for Quenro invoice ${this.id()}`));
    this.networkFeeSat.set(estimateFee(wallet.coin, this.minerFees()?.satoshisPerByte ?? 0));
    this.checkFeeHigh();
  }

  private checkFeeHigh(): void {
    const invoiceFee = this.invoiceFeeSat();
    const amount = this.coinAmountSat()! - invoiceFee;
    if (this.isHighFee(amount, invoiceFee + this.networkFeeSat())) this.showHighFeeSheet();
  }

  /** Whether the invoice is priced in a coin. */
  protected checkIfCoin(): boolean {
    return ['BTC', 'BCH', 'ETH', 'NVX'].includes(this.invoiceData().currency);
  }

  /** In the currency of the invoice: "1,234.50 USD". */
  protected formatPrice(value: number): string {
    const { currency } = this.invoiceData();
    const [least, most] = this.checkIfCoin() ? [2, 8] : currency === 'JPY' ? [0, 0] : [2, 2];
    return `${decimalText(value, least, most)} ${currency}`;
  }

  private minerFees() {
    return this.wallet && this.invoiceData().minerFees?.[this.wallet.coin.toUpperCase()];
  }

  /** Nothing without a rate. */
  private toFiat(amount: number): number | undefined {
    const { currency } = this.invoiceData();
    const value = this.wallet && this.rate.toFiat(amount, currency, this.wallet.coin);
    return Number.isFinite(value) ? value! : undefined;
  }

  // The payment

  /** Pays the invoice from the chosen wallet. */
  async buyConfirm(): Promise<void> {
    const { wallet } = this;
    if (wallet && this.totalAmountStr()) await this.payOnce(() => this.pay(wallet));
  }

  /** Gives true if the payment was made. Failures are told. */
  private async pay(wallet: Wallet): Promise<boolean> {
    const amount = this.coinAmountSat()!;
    const shownFee = this.networkFeeSat();
    let title: string | undefined;
    let txp: Txp;
    try {
      this.onGoingProcess.set('creatingTx');
      if (await this.wasPaid()) return true;
      title = this.translate.instant('Error in Payment Protocol');
      const payProDetails = await this.requestPayment(wallet, amount);
      title = this.translate.instant('Could not create transaction');
      this.onGoingProcess.set('creatingTx');
      txp = await this.createTx(wallet, payProDetails, {
        message: this.message(),
        bchPrefix: true,
      });
    } catch (error) {
      this.resetValues();
      this.showErrorInfoSheet(error, title);
      return false;
    }
    this.networkFeeSat.set(txp.fee);
    const refusal = this.refusalOf(txp, shownFee);
    if (refusal) {
      this.showErrorInfoSheet(refusal);
      return false;
    }
    this.hideSlideButton.set(true);
    return this.publishAndSign(txp, wallet);
  }

  /** What to pay now, if that isn't more than is shown. */
  private async requestPayment(wallet: Wallet, most: number): Promise<PayProDetails> {
    const payProDetails = await this.fetchRequest(wallet, this.invoiceData());
    if (!payProDetails) {
      throw new Error(this.translate.instant('Purchases with this cryptocurrency are not enabled'));
    }
    if (payProDetails.amount > most) {
      throw new Error(
        this.translate.instant('The amount has changed. Please open the invoice again.'),
      );
    }
    return payProDetails;
  }

  /** Why a payment that was created isn't made. */
  private refusalOf({ amount, fee }: Txp, shownFee: number): string | undefined {
    // Its timer may have stood still while the phone slept.
    this.countDown.setExpirationTime();
    if (this.paymentExpired()) {
      return this.translate.instant('This invoice payment request has expired.');
    }
    const isAsShown =
      amount + fee <= (amount + shownFee) * TOLERANCE.total && fee <= shownFee * TOLERANCE.fee;
    if (isAsShown) return undefined;
    return this.translate.instant(
      'The miner fee has risen. Please check the payment and try again.',
    );
  }

  /** What comes next begins with the choice of a wallet. */
  private resetValues(): void {
    this.wallet = undefined;
    this.message.set('');
  }
}

function estimateFee(coin: CoinCode, rate: number): number {
  const fee = toFeePerKb(coin, rate) * USUAL_SIZE[coin];
  return coin === 'eth' ? fee : Math.ceil(fee / 1000);
}
