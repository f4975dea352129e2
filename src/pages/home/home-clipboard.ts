import { Injectable, OnDestroy, inject, signal } from '@angular/core';
import { Platform } from '@ionic/angular';
import type { Subscription } from 'rxjs';
import type { CoinCode } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { type PaymentPreview, isPayment } from '../../components/clipboard-card/clipboard-card';
import { toUnits } from '../../models/amounts';
import { wait } from '../../models/wait';
import { AppProvider } from '../../providers/app/app.provider';
import { ClipboardProvider } from '../../providers/clipboard/clipboard.provider';
import {
  IncomingDataProvider,
  type IncomingDataType,
  type ParsedData,
} from '../../providers/incoming-data/incoming-data.provider';
import { type Invoice, InvoiceProvider } from '../../providers/invoice/invoice.provider';
import { Logger } from '../../providers/logger/logger';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';
import { ExpiryCountdown } from '../payment/expiry-countdown';

/** People copy these for many reasons. */
const IGNORED: readonly IncomingDataType[] = [
  'BitcoinAddress',
  'BitcoinCashAddress',
  'EthereumAddress',
  'PlainUrl',
];

/** Looks whether the clipboard holds something to act on, and what a payment request in it asks for. */
@Injectable()
export class HomeClipboard implements OnDestroy {
  private readonly app = inject(AppProvider);
  private readonly clipboard = inject(ClipboardProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly invoices = inject(InvoiceProvider);
  private readonly logger = inject(Logger);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  private readonly countDown = new ExpiryCountdown();
  /** The text that the details belong to. */
  private detailed = '';
  private leaving?: number;
  private readonly platform = inject(Platform);
  private resume?: Subscription;

  /** What the card shows. Without it there is no card. */
  readonly validDataFromClipboard = signal<ParsedData | undefined>(undefined);
  readonly payProDetailsData = signal<PaymentPreview | undefined>(undefined);
  readonly remainingTimeStr = this.countDown.remaining;
  /** Whether the card has its place yet. */
  readonly slideDown = signal(false);

  ngOnDestroy(): void {
    this.resume?.unsubscribe();
    clearTimeout(this.leaving);
    this.countDown.stop();
  }

  async checkClipboard(): Promise<void> {
    // Not before the first look: the page may be built long before anyone sees it.
    this.resume ??= this.platform.resume.subscribe(() => {
      // Some phones ask whether the app may look. When the lock screen has closed, it looks anyway.
      if (!this.app.isLockModalOpen) void this.checkClipboard();
    });
    clearTimeout(this.leaving);
    let text: string;
    try {
      text = await this.clipboard.getData();
    } catch (error) {
      this.logger.warn('Paste from clipboard: ', error);
      return;
    }
    const found = this.incomingData.parseData(text);
    const isIgnored = !found || IGNORED.includes(found.type);
    this.validDataFromClipboard.set(isIgnored ? undefined : found);
    if (isIgnored) return;

    if (isPayment(found)) void this.preview(found);
    // Drawn once above its place, or it would not slide.
    await wait(50);
    this.slideDown.set(true);
  }

  /** Opens the page that the text leads to. */
  processClipboardData(data: string): void {
    this.countDown.stop();
    this.incomingData.redir(data, { fromHomeCard: true });
  }

  hideClipboardCard(): void {
    this.clipboard.clear();
    this.reset();
  }

  /** The card slides in anew when the page is shown again. */
  resetValuesForAnimationCard(): void {
    this.leaving = window.setTimeout(() => this.reset(), 50);
  }

  private reset(): void {
    this.validDataFromClipboard.set(undefined);
    this.slideDown.set(false);
  }

  private async preview({ data, type }: ParsedData): Promise<void> {
    if (this.detailed !== data) {
      this.detailed = data;
      this.payProDetailsData.set(undefined);
      this.countDown.stop();
    }
    const isInvoice = type === 'InvoiceUri';
    try {
      const answer = await (isInvoice ? this.readInvoice(data) : this.readRequest(data));
      // The clipboard may hold another request by now.
      if (this.detailed !== data) return;
      this.payProDetailsData.set(answer.details);
      this.countDown.paymentTimeControl(answer.expires);
    } catch (error) {
      const failed = isInvoice ? 'Error in Fetching Invoice' : 'Error in Payment Protocol';
      this.logger.warn(failed, error);
      if (this.detailed === data) this.payProDetailsData.set({ error: this.twcError.msg(error) });
    }
  }

  private async readRequest(text: string) {
    const request = await this.incomingData.getPayProDetails(text);
    if (!request) throw new Error(this.translate.instant('No wallets available'));
    const { amount, expires, payProUrl, verified } = request;
    const coin = this.incomingData.getCoinFromUri(text);
    return { details: { amount, coin, host: new URL(payProUrl).host, verified }, expires };
  }

  private async readInvoice(text: string) {
    const invoice = await this.invoices.getQuenroInvoice(this.invoices.idOfLink(text)!);
    const details = { ...this.priceOf(invoice), host: 'Quenro', verified: true };
    return { details, expires: invoice.expirationTime };
  }

  /** In the coin that the payer has chosen, or else as the shop has it. */
  private priceOf({ buyerProvidedInfo, currency, paymentTotals, price }: Invoice) {
    const chosen = buyerProvidedInfo?.selectedTransactionCurrency ?? '';
    const total = paymentTotals[chosen];
    const chosenCoin = this.coinOf(chosen);
    if (chosenCoin && total !== undefined) return { coin: chosenCoin, amount: total };
    const coin = this.coinOf(currency);
    if (coin) return { coin, amount: Number(toUnits(price, coin)) };
    return { coin: currency, amount: price, isFiat: true as const };
  }

  private coinOf(currency: string): CoinCode | undefined {
    const coin = currency.toLowerCase();
    return Object.hasOwn(coins, coin) ? (coin as CoinCode) : undefined;
  }
}
