import { Directive, inject } from '@angular/core';
import type { CoinCode, PayProDetails, Txp } from 'wallet-client';
import { UnsettledPayment } from '../../../models/unsettled-payment';
import type { Wallet } from '../../../models/wallet';
import { FeeProvider } from '../../../providers/fee/fee.provider';
import { IncomingDataProvider } from '../../../providers/incoming-data/incoming-data.provider';
import type { Invoice } from '../../../providers/invoice/invoice.provider';
import { PayproProvider } from '../../../providers/paypro/paypro.provider';
import { RateProvider } from '../../../providers/rate/rate.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { PaymentPage } from '../../send/confirm/payment-page';

/** A step that failed, with the title that it is told under. */
export class StepFailure extends Error {
  constructor(
    readonly title: string,
    cause: unknown,
  ) {
    super(title, { cause });
  }
}

/** What the pages share that pay an invoice of the payment service. */
@Directive()
export abstract class InvoicePaymentPage extends PaymentPage {
  protected readonly feeProvider = inject(FeeProvider);
  protected readonly txFormat = inject(TxFormatProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly payPro = inject(PayproProvider);
  private readonly rates = inject(RateProvider);

  /** Stands for the choice of a wallet: only what is prepared for the last one may be paid. */
  private preparation?: symbol;
  private isPaying = false;

  /** Begins the line that the log has on the fee rate that a merchant asks for. */
  protected readonly feeRateText: string = 'Using merchant fee rate: ';

  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    if (this.preparation) this.onGoingProcess.clear();
    this.preparation = undefined;
  }

  /**
   * Creates a payment for the chosen wallet, which can then be approved.
   * @param steps end once `isLatest` is false: another wallet was chosen, or the page is left.
   * @param fail tells why they failed.
   */
  protected async prepare(
    steps: (isLatest: () => boolean) => Promise<void>,
    fail: (error: unknown) => void | Promise<void>,
  ): Promise<void> {
    const preparation = (this.preparation = Symbol());
    const isLatest = () => preparation === this.preparation;
    try {
      await steps(isLatest);
    } catch (error) {
      if (isLatest()) await fail(error);
    } finally {
      if (isLatest()) {
        this.preparation = undefined;
        this.onGoingProcess.clear();
      }
    }
  }

  /**
   * Keeps a second tap from paying twice.
   * @param pay gives true if the payment was made.
   */
  protected async payOnce(pay: () => Promise<boolean>): Promise<void> {
    if (this.isPaying) return;
    this.isPaying = true;
    // It stays true once the payment is made: the page is on its way out then.
    this.isPaying = await pay();
  }

  protected isCryptoCurrencySupported({ coin }: Wallet, invoice: Invoice): boolean {
    return !!invoice.supportedTransactionCurrencies?.[coin.toUpperCase()]?.enabled;
  }

  /** Tells the service the coin, and gets to know what to pay. Nothing if it doesn't take the coin. */
  protected fetchRequest(
    { coin }: Wallet,
    { paymentCodes }: Invoice,
  ): Promise<PayProDetails | undefined> {
    const codes = paymentCodes?.[coin.toUpperCase()];
    const code = coin === 'eth' ? codes?.EIP681 : codes?.BIP73;
    const payProUrl = this.incomingData.getPayProUrl(code ?? '');
    if (!payProUrl) return Promise.reject(new Error(this.translate.instant('Invalid URL')));
    return this.payPro.getPayProDetails(payProUrl, coin);
  }

  /** @param bchPrefix whether addresses of Bitcoin Cash are written with their scheme. */
  protected async createTx(
    wallet: Wallet,
    { amount, data, payProUrl, requiredFeeRate, ...payProDetails }: PayProDetails,
    {
      message,
      customData,
      bchPrefix,
    }: { message: string; customData?: object; bchPrefix: boolean },
  ): Promise<Txp> {
    const { coin } = wallet;
    const toAddress =
      coin === 'bch'
        ? this.txFormat.toCashAddress(payProDetails.toAddress, bchPrefix)
        : payProDetails.toAddress;
    const fee = requiredFeeRate
      ? { feePerKb: toFeePerKb(coin, requiredFeeRate) }
      : { feeLevel: this.feeProvider.getCurrentFeeLevel() };
    if (requiredFeeRate) this.logger.debug(`${this.feeRateText}${fee.feePerKb}`);
    const txpRequest = {
      outputs: [{ toAddress, amount, message }],
      message,
      customData,
      payProUrl,
      excludeUnconfirmedUtxos: !this.config.get().wallet.spendUnconfirmed,
      data,
      ...fee,
      // Fails for a wallet that must not be used yet.
      from: await this.walletProvider.getAddress(wallet),
    };
    return this.walletProvider.createTx(wallet, txpRequest);
  }

  /** For the eye only. 0 while there are no rates. */
  protected satToFiat(coin: CoinCode, sat: number, currency: string): number {
    return Number(this.rates.toFiat(sat, currency, coin)?.toFixed(2)) || 0;
  }

  /** What the user is told under why an approved payment failed. */
  protected failureTitle(error: unknown): string {
    return error instanceof UnsettledPayment
      ? this.translate.instant('Error')
      : this.translate.instant('Could not send transaction');
  }

  protected async step<T>(title: string, answer: Promise<T>): Promise<T> {
    try {
      return await answer;
    } catch (cause) {
      throw new StepFailure(title, cause);
    }
  }
}

/** From the rate for one byte. That of eth is the gas price. */
export function toFeePerKb(coin: CoinCode, rate: number): number {
  return coin === 'eth' ? rate : Math.ceil(rate * 1024);
}
