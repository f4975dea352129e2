import { Injectable, inject } from '@angular/core';
import type { CoinCode, PayProDetails, Txp } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { ConfigProvider } from '../../providers/config/config.provider';
import { FeeProvider } from '../../providers/fee/fee.provider';
import { IncomingDataProvider } from '../../providers/incoming-data/incoming-data.provider';
import type { Invoice } from '../../providers/invoice/invoice';
import { Logger } from '../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { PayproProvider } from '../../providers/paypro/paypro.provider';
import { RateProvider } from '../../providers/rate/rate.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TxFormatProvider } from '../../providers/tx-format/tx-format.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';

/** A step that failed, with the title that it is told under. */
export class StepFailure extends Error {
  constructor(
    readonly title: string,
    cause: unknown,
  ) {
    super(title, { cause });
  }
}

/** How many times the rate of urgent payments a merchant may ask for. */
const HIGHEST_RATE = 10;

/** What a payment costs, for the eye only. Nothing in a currency while there are no rates. */
export interface PaymentCosts {
  invoiceFee?: number;
  networkFee?: number;
  totalAmount?: number;
  /** The same in coins. */
  totalAmountStr?: string;
}

/** What a payment says of itself. */
interface PaymentNotes {
  message: string;
  customData?: object;
  /** Whether addresses of Bitcoin Cash are written with their scheme. */
  bchPrefix: boolean;
  /** Begins the line that the log has on the fee rate that a merchant asks for. */
  feeRateText?: string;
}

/** Makes payments out of invoices of the payment service. */
@Injectable({ providedIn: 'root' })
export class InvoicePayment {
  private readonly config = inject(ConfigProvider);
  private readonly feeProvider = inject(FeeProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly payPro = inject(PayproProvider);
  private readonly rates = inject(RateProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);

  isCryptoCurrencySupported({ coin }: Wallet, invoice: Invoice): boolean {
    return !!invoice.supportedTransactionCurrencies?.[coin.toUpperCase()]?.enabled;
  }

  /** The address of the payment request. Empty if the invoice has none for this coin. */
  getPayProUrl({ coin }: Wallet, { paymentCodes }: Invoice): string {
    const codes = paymentCodes?.[coin.toUpperCase()];
    return this.incomingData.getPayProUrl((coin === 'eth' ? codes?.EIP681 : codes?.BIP73) ?? '');
  }

  /**
   * Tells the service the coin, and gets to know what to pay. Nothing if it doesn't take the coin. Fails
   * if that isn't what the invoice says.
   */
  async fetchRequest(wallet: Wallet, invoice: Invoice): Promise<PayProDetails | undefined> {
    const payProUrl = this.getPayProUrl(wallet, invoice);
    if (!payProUrl) throw new Error(this.translate.instant('Invalid URL'));
    const request = await this.payPro.getPayProDetails(payProUrl, wallet.coin);
    if (!request) return undefined;
    const total = invoice.paymentTotals[wallet.coin.toUpperCase()];
    if (request.amount !== total || request.network !== wallet.network) {
      throw new Error(
        this.translate.instant('The amount has changed. Please open the invoice again.'),
      );
    }
    return request;
  }

  /**
   * Creates the payment of an invoice, for the user to approve.
   * @param notEnabled is thrown if the service doesn't take the coin.
   */
  async prepare(
    wallet: Wallet,
    invoice: Invoice,
    notEnabled: Error,
    notes: PaymentNotes,
  ): Promise<Txp> {
    const payProDetails = await this.requireRequest(wallet, invoice, notEnabled);
    this.onGoingProcess.set('loadingTxInfo');
    return step(
      this.translate.instant('Could not create transaction'),
      this.createTx(wallet, payProDetails, notes),
    );
  }

  /** Like `fetchRequest`, but it fails with what people are to be told. */
  async requireRequest(
    wallet: Wallet,
    invoice: Invoice,
    notEnabled: Error,
  ): Promise<PayProDetails> {
    const payProDetails = await step(
      this.translate.instant('Error in Payment Protocol'),
      this.fetchRequest(wallet, invoice),
    );
    if (!payProDetails) throw notEnabled;
    return payProDetails;
  }

  async createTx(
    wallet: Wallet,
    { amount, data, payProUrl, requiredFeeRate, ...payProDetails }: PayProDetails,
    { message, customData, bchPrefix, feeRateText = 'Using merchant fee rate: ' }: PaymentNotes,
  ): Promise<Txp> {
    const { coin } = wallet;
    const toAddress =
      coin === 'bch'
        ? this.txFormat.toCashAddress(payProDetails.toAddress, bchPrefix)
        : payProDetails.toAddress;
    const fee = requiredFeeRate
      ? { feePerKb: toFeePerKb(coin, requiredFeeRate) }
      : { feeLevel: this.feeProvider.getCurrentFeeLevel() };
    if (fee.feePerKb) {
      this.logger.debug(`${feeRateText}${fee.feePerKb}`);
      await this.refuseHighRate(wallet, fee.feePerKb);
    }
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

  /** Refuses a fee far above that of urgent payments: it would buy nothing. */
  private async refuseHighRate({ coin, network }: Wallet, feePerKb: number): Promise<void> {
    const urgent = await this.feeProvider.getFeeRate(coin, network, 'urgent');
    if (network === 'testnet' || feePerKb <= HIGHEST_RATE * urgent!) return;
    throw new Error(
      this.translate.instant('The merchant asks for a miner fee far above what is usual.'),
    );
  }

  /** What the payment service adds for its own costs, in base units. */
  invoiceFee({ coin }: Wallet, { minerFees }: Invoice): number {
    return minerFees?.[coin.toUpperCase()]?.totalFee ?? 0;
  }

  /** The miner fee that payments of the invoice have to offer. */
  feePerKb({ coin }: Wallet, { minerFees }: Invoice): number {
    return toFeePerKb(coin, minerFees?.[coin.toUpperCase()]?.satoshisPerByte ?? 0);
  }

  costsOf({ coin, amount, fee }: Txp, invoiceFee: number, currency: string): PaymentCosts {
    const toFiat = (units: number) => this.satToFiat(coin, units, currency);
    return {
      invoiceFee: toFiat(invoiceFee),
      networkFee: toFiat(fee),
      totalAmount: toFiat(amount + fee),
      totalAmountStr: this.txFormat.formatAmountStr(coin, amount + fee),
    };
  }

  /** For the eye only. Nothing while there are no rates, unless the amount is 0. */
  satToFiat(coin: CoinCode, sat: number, currency: string): number | undefined {
    const value = sat && this.rates.toFiat(sat, currency, coin);
    return Number.isFinite(value) ? Number(value!.toFixed(2)) : undefined;
  }
}

export async function step<T>(title: string, answer: Promise<T>): Promise<T> {
  try {
    return await answer;
  } catch (cause) {
    throw new StepFailure(title, cause);
  }
}

/** From the rate for one byte. That of eth is the gas price. */
export function toFeePerKb(coin: CoinCode, rate: number): number {
  return coin === 'eth' ? rate : Math.ceil(rate * 1024);
}

/** What the app notes by itself. A wallet that was imported without the key for memos has none. */
export function memoFor({ credentials }: Wallet, text: string): string {
  return credentials.sharedEncryptingKey ? text : '';
}
