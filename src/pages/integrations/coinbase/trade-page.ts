import { Directive, computed, inject, input, signal } from '@angular/core';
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
  IonSelect,
  IonSelectOption,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { CoinCode } from 'wallet-client';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { env } from '../../../environments/environment';
import { isCancelled } from '../../../models/cancelled';
import type { Wallet } from '../../../models/wallet';
import { FormatCurrencyPipe } from '../../../pipes/format-currency.pipe';
import { type CoinbaseLink, CoinbaseProvider } from '../../../providers/coinbase/coinbase.provider';
import {
  type Answer,
  type Callback,
  type Money,
  type PaymentMethod,
  type PriceSensitivity,
  type Trade,
  type TradeRequest,
  ask,
} from '../../../providers/coinbase/records';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import type { ProcessName } from '../../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { FINISH_MODAL } from '../../finish/finish-modal';
import { PaymentPage } from '../../send/confirm/payment-page';
import { ApprovalFooter } from '../../slide-to-accept/approval-footer.component';
import { exchangeErrorText } from './exchange-errors';

/** What `trade.page.html` takes, which buys and sales are drawn by. */
export const TRADE_IMPORTS = [
  ApprovalFooter,
  FormatCurrencyPipe,
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSelect,
  IonSelectOption,
  IonTitle,
  IonToolbar,
  LabelTip,
];

interface Texts {
  action: string;
  wallet: string;
  method: string;
  total: string;
  confirm: string;
}

/** The last look at a buy or a sale, whose amount was typed in dollars. */
@Directive()
export abstract class TradePage extends PaymentPage {
  readonly amount = input.required<number>();
  readonly currency = input.required<string>();
  readonly coin = input.required<CoinCode>();

  protected readonly coinbase = inject(CoinbaseProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly popup = inject(PopupProvider);
  protected readonly txFormat = inject(TxFormatProvider);
  protected readonly icons = { chevronDown, chevronUp };

  abstract readonly kind: 'buy' | 'sell';
  protected abstract readonly texts: Texts;
  /** What the money comes from, and then where it goes. */
  protected abstract readonly choices: readonly ('method' | 'wallet')[];

  readonly amountUnitStr = signal('');
  /** Of one bitcoin. */
  readonly price = signal<Money | undefined>(undefined);
  readonly paymentMethods = signal<readonly PaymentMethod[]>([]);
  readonly selectedPaymentMethodId = signal<string | undefined>(undefined);
  readonly quote = signal<Trade | undefined>(undefined);
  private readonly quotedMethodId = signal<string | undefined>(undefined);
  /** The fees that are shown are those of the chosen payment method. */
  readonly isQuoted = computed(
    () => !!this.quote() && this.quotedMethodId() === this.selectedPaymentMethodId(),
  );
  /** Only sales have it. */
  readonly priceSensitivity = this.coinbase.priceSensitivity;
  readonly selectedPriceSensitivity = signal<PriceSensitivity | undefined>(undefined);

  private isShown = false;
  /** From the question on, one at a time. The page may be left meanwhile, and shown again. */
  private isTrading = false;
  private isDone = false;

  /** What the amount comes to. */
  protected readonly summary = computed(() => {
    const quote = this.quote();
    const price = this.price();
    const rate = price ? ` @ $${price.amount} per BTC` : '';
    if (!quote || (this.kind === 'buy' && !price)) return '';
    return textOf(this.kind === 'buy' ? quote.amount : quote.subtotal) + rate;
  });

  protected readonly rows = computed(() => {
    const { subtotal, fee, fees = [], total } = this.quote()!;
    return [
      { label: 'Amount', amount: textOf(subtotal) },
      ...(fee ? [{ label: 'Fee', amount: textOf(fee) }] : []),
      ...fees.map(({ type, amount }) => this.feeRow(type, amount)),
      { label: this.texts.total, amount: textOf(total) },
    ];
  });

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.isShown = true;
    if (this.isTrading) {
      if (this.isDone) void this.showActivity();
      return;
    }
    this.wallets = this.findWallets();
    // After a look at another tab, the choice still holds.
    const chosen = this.wallets.find(({ id }) => id === this.wallet?.id) ?? this.wallets.at(0);
    if (chosen) this.onWalletSelect(chosen);
    else void this.showErrorAndBack(this.noWallet);
  }

  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    this.isShown = false;
  }

  protected abstract readonly noWallet: string;
  protected abstract findWallets(): Wallet[];
  protected abstract feeRow(type: string, fee: Money): { label: string; amount: string };
  /** What the exchange is asked for. */
  protected abstract order(): Pick<TradeRequest, 'amount' | 'currency'>;
  protected abstract loadPrice(accessToken: string): void;
  abstract confirm(): Promise<void>;

  override showWallets(): void {
    super.showWallets(this.kind === 'buy' ? 'Receive in' : 'Sell from');
  }

  // The quote

  async processPaymentInfo(): Promise<void> {
    this.onGoingProcess.set('connectingCoinbase');
    try {
      const { accessToken } = await this.link();
      this.loadPrice(accessToken);
      this.paymentMethods.set([]);
      this.selectedPaymentMethodId.set(undefined);
      const { data } = await ask<Answer<PaymentMethod[]>>((cb) =>
        this.coinbase.getPaymentMethods(accessToken, cb),
      );
      const usable = data.filter(
        ({ currency, type, [`allow_${this.kind}` as const]: isAllowed }) =>
          isAllowed && currency === 'USD' && ['fiat_account', 'ach_bank_account'].includes(type),
      );
      if (!usable.length) {
        await this.explainPaymentMethods();
        return;
      }
      const isPrimary = (method: PaymentMethod) => method[`primary_${this.kind}`];
      this.paymentMethods.set(usable);
      this.selectedPaymentMethodId.set((usable.findLast(isPrimary) ?? usable[0]).id);
      await this.requestQuote();
      this.onGoingProcess.clear();
    } catch (error) {
      await this.showErrorAndBack(error);
    }
  }

  async choosePaymentMethod(id: string): Promise<void> {
    if (id === this.selectedPaymentMethodId()) return;
    this.selectedPaymentMethodId.set(id);
    await this.requestQuote().catch((error) => this.showErrorAndBack(error));
  }

  private async requestQuote(): Promise<void> {
    const id = this.selectedPaymentMethodId();
    const { data } = await this.trade(await this.link(), { quote: true });
    // Another one may have been chosen meanwhile.
    if (id !== this.selectedPaymentMethodId()) return;
    this.quote.set(data);
    this.quotedMethodId.set(id);
  }

  private async explainPaymentMethods(): Promise<void> {
    this.onGoingProcess.clear();
    const text = 'No payment method available to buy';
    const wantsMore = await this.popup.showConfirm(null, text, 'More info', 'Go Back');
    if (wantsMore) void this.externalLinks.open(env.exchangePaymentMethods);
    await this.goBack();
  }

  // The exchange

  protected async link(): Promise<CoinbaseLink> {
    const link = await ask<CoinbaseLink | undefined>((cb) => this.coinbase.init(cb));
    if (!link) throw new Error('Connect your Coinbase account first.');
    return link;
  }

  protected trade(
    { accessToken, accountId }: CoinbaseLink,
    purpose: Pick<TradeRequest, 'quote' | 'commit'>,
  ): Promise<Answer<Trade>> {
    const request = {
      ...this.order(),
      payment_method: this.selectedPaymentMethodId(),
      ...purpose,
    };
    const send = (cb: Callback<Answer<Trade>>) =>
      this.kind === 'buy'
        ? this.coinbase.buyRequest(accessToken, accountId, request, cb)
        : this.coinbase.sellRequest(accessToken, accountId, request, cb);
    return ask(send);
  }

  // The trade

  /** Asks the user, once for all taps, and then does it. */
  protected async approve(
    question: string,
    process: ProcessName,
    action: () => Promise<void>,
  ): Promise<void> {
    if (this.isTrading) return;
    this.isTrading = true;
    if (await this.popup.showConfirm(null, question, 'Confirm', 'Cancel')) {
      this.hideSlideButton.set(true);
      this.onGoingProcess.set(process);
      await action().catch((error) => this.showError(error));
    } else {
      this.endAttempt();
    }
    this.isTrading = this.isDone;
  }

  /** Goes on with the activity of the account, once the user looks at the page. */
  protected async finish(finishText: string, finishComment: string): Promise<void> {
    this.onGoingProcess.clear();
    const params = { finishText, finishComment };
    await this.overlays.openModal('FinishModalPage', params, FINISH_MODAL).closed;
    this.isDone = true;
    if (this.isShown) await this.showActivity();
  }

  private async showActivity(): Promise<void> {
    await this.stack.popToRoot({ animated: false });
    await this.stack.push('CoinbasePage', {}, { animated: false });
  }

  // Failures

  async showError(error: unknown): Promise<void> {
    this.endAttempt();
    const text = this.explain(error);
    this.logger.error('Could not trade at the exchange:', text);
    await this.popup.showAlert('Error', text);
    this.hideSlideButton.set(false);
  }

  private explain(error: unknown): string {
    if (isCancelled(error)) return 'Nothing was sent.';
    return error instanceof Error ? this.twcError.msg(error) : exchangeErrorText(error);
  }

  async showErrorAndBack(error: unknown): Promise<void> {
    await this.showError(error);
    await this.goBack();
  }

  private async goBack(): Promise<void> {
    if (this.isShown) await this.stack.pop();
  }
}

export function textOf({ amount, currency }: Money): string {
  return `${amount} ${currency}`;
}
