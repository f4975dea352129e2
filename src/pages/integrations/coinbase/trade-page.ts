/*
 * Holds what the buy and sell pages share: loading payment methods and a quote, asking for
 * approval, running the trade and going on to the account's activity. Subclasses supply the kind,
 * the texts, the order and the steps of confirm(). Entering the page picks a wallet,
 * processPaymentInfo() fills the signals the view is drawn from, and approve() wraps the trade,
 * inside which requirePrice() compares prices and finish() reports success. The flags isShown,
 * isTrading and isDone let a trade outlast a look at another tab without a second one starting.
 * Errors end in showError(), which lets the user try again, or in showErrorAndBack(), which leaves
 * the page.
 */
import { DestroyRef, Directive, computed, inject, input, signal, viewChild } from '@angular/core';
import {
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSelect,
  IonSelectOption,
} from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { env } from '../../../environments/environment';
import { isCancelled } from '../../../models/cancelled';
import type { Wallet } from '../../../models/wallet';
import { FormatCurrencyPipe } from '../../../pipes/format-currency.pipe';
import { type CoinbaseLink, CoinbaseProvider } from '../../../providers/coinbase/coinbase.provider';
import {
  type Answer,
  type Callback,
  type CoinbaseTx,
  type Money,
  type PaymentMethod,
  type PriceSensitivity,
  type Trade,
  type TradeRequest,
  ask,
} from '../../../providers/coinbase/records';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import {
  OnGoingProcessProvider,
  type ProcessName,
} from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TwcErrorProvider } from '../../../providers/twc-error/twc-error.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { FINISH_MODAL } from '../../finish/finish-modal';
import { PAGE_FRAME } from '../../page-frame';
import { PayerChoice } from '../../payment/payer-choice';
import { PayerLine } from '../../payment/payer-line.component';
import { PaymentFinish } from '../../payment/payment-finish';
import { PaymentScreen } from '../../payment/payment-screen';
import { ApprovalFooter } from '../../slide-to-accept/approval-footer.component';
import { exchangeErrorText } from './exchange-errors';

/** What `trade.page.html` takes, which buys and sales are drawn by. */
export const TRADE_IMPORTS = [
  ApprovalFooter,
  FormatCurrencyPipe,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSelect,
  IonSelectOption,
  LabelTip,
  PAGE_FRAME,
  PayerLine,
];

/**
 * The wording in which buys and sales differ. Of these, total becomes the label of the last row in
 * rows.
 */
interface Texts {
  action: string;
  wallet: string;
  method: string;
  total: string;
  confirm: string;
}

/**
 * What a page has loaded, such as the ids of the payment methods, came with the account that was
 * linked then and can not be used with another.
 */
export const ACCOUNT_CHANGED = 'Your Coinbase account has changed. Please open this page again.';

/** How many times what is shown a trade may cost: prices move while people think. */
const TOLERANCE = 1.01;

/** The last look at a buy or a sale, whose amount was typed in dollars. */
@Directive()
export abstract class TradePage {
  /**
   * Required inputs throw if they are read before Angular has set them, so no field initializer or
   * constructor may read these three.
   */
  readonly amount = input.required<number>();
  readonly currency = input.required<string>();
  readonly coin = input.required<CoinCode>();

  /**
   * A choice in the wallet list ends up in onWalletSelect(), the same method that entering the
   * page calls.
   */
  protected readonly payer = new PayerChoice((wallet) => this.onWalletSelect(wallet));
  private readonly footer = viewChild(ApprovalFooter);
  /**
   * Gets the signal and not its value, since the footer does not exist yet when the page is
   * constructed. The initializers run from top to bottom, so footer has to stay above this line
   * and hideSlideButton below it.
   */
  private readonly screen = new PaymentScreen(this.footer);
  protected readonly hideSlideButton = this.screen.hideSlideButton;

  /**
   * Has to stay above priceSensitivity, whose initializer reads it.
   */
  protected readonly coinbase = inject(CoinbaseProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  protected readonly logger = inject(Logger);
  protected readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  protected readonly paymentFinish = inject(PaymentFinish);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  protected readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly twcError = inject(TwcErrorProvider);
  protected readonly txFormat = inject(TxFormatProvider);

  /**
   * Also part of field names of the exchange: 'buy' leads to allow_buy and primary_buy in
   * processPaymentInfo(), and it picks the request in trade().
   */
  abstract readonly kind: 'buy' | 'sell';
  protected abstract readonly texts: Texts;
  /** What the money comes from, and then where it goes. */
  protected abstract readonly choices: readonly ('method' | 'wallet')[];

  readonly amountUnitStr = signal('');
  /** The price of one bitcoin. */
  readonly price = signal<Money | undefined>(undefined);
  /**
   * Holds just the methods that this kind of trade can use, as filtered in processPaymentInfo().
   */
  readonly paymentMethods = signal<readonly PaymentMethod[]>([]);
  readonly selectedPaymentMethodId = signal<string | undefined>(undefined);
  /**
   * Undefined until the first answer. It keeps the old value while a new quote is on its way, so
   * ask isQuoted whether it may be acted on.
   */
  readonly quote = signal<Trade | undefined>(undefined);
  /**
   * The method that quote was made for. After a change from A to B this is still A until the
   * answer for B arrives, and isQuoted is false for that time.
   */
  private readonly quotedMethodId = signal<string | undefined>(undefined);
  /** The fees that are shown are those of the chosen payment method. */
  readonly isQuoted = computed(
    () => !!this.quote() && this.quotedMethodId() === this.selectedPaymentMethodId(),
  );
  /** How far the price may move until a sale is made. Buys have nothing like it. */
  readonly priceSensitivity = this.coinbase.priceSensitivity;
  readonly selectedPriceSensitivity = signal<PriceSensitivity | undefined>(undefined);

  /**
   * Tells the parts that end after a wait, finish() and goBack(), whether they may still navigate.
   * If they did so for a hidden page, they would move the user away from somewhere else.
   */
  private isShown = false;
  /**
   * Whether a trade is under way, from the question on: there is one at a time. The page may be
   * left meanwhile, and shown again.
   */
  private isTrading = false;
  /**
   * Set once the finish modal is closed, and never taken back, so a page makes at most one
   * successful trade.
   */
  private isDone = false;

  /** What the amount comes to. */
  protected readonly summary = computed(() => {
    const quote = this.quote();
    const price = this.price();
    const rate = price ? ` @ $${price.amount} per BTC` : '';
    // A buy shows nothing until its price is there, while a sale is shown without the rate in the
    // meantime.
    if (!quote || (this.kind === 'buy' && !price)) return '';
    // With an amount of 50.00 USD and a price of 60000, a buy reads "50.00 USD @ $60000 per BTC".
    return textOf(this.kind === 'buy' ? quote.amount : quote.subtotal) + rate;
  });

  /** What else the user has to know of it. */
  protected readonly extraRows = signal<{ label: string; amount: string }[]>([]);
  protected readonly rows = computed(() => {
    // May be read only when there is a quote, as taking fields from undefined throws. The exchange
    // may give one fee, a list of fees or neither, and each that is there gets a row between the
    // amount and the total.
    const { subtotal, fee, fees = [], total } = this.quote()!;
    return [
      ...this.extraRows(),
      { label: 'Amount', amount: textOf(subtotal) },
      ...(fee ? [{ label: 'Fee', amount: textOf(fee) }] : []),
      ...fees.map(({ type, amount }) => this.feeRow(type, amount)),
      { label: this.texts.total, amount: textOf(total) },
    ];
  });

  /** The wallet that the coins come from or go to. */
  get wallet(): Wallet | undefined {
    return this.payer.wallet();
  }

  ionViewWillEnter(): void {
    this.screen.enter();
    this.isShown = true;
    // A trade that runs on from before must not have its wallet or quote replaced. If it ended
    // while the page was hidden, the step that finish() left out is made up for here.
    if (this.isTrading) {
      if (this.isDone) void this.showActivity();
      return;
    }
    const wallets = this.findWallets();
    this.payer.wallets.set(wallets);
    // After a look at another tab, the choice still holds.
    const chosen = wallets.find(({ id }) => id === this.wallet?.id) ?? wallets.at(0);
    // Called even if the wallet is the same as before, so a subclass gets to refresh what it shows
    // each time the page is entered.
    if (chosen) this.onWalletSelect(chosen);
    else void this.showErrorAndBack(this.noWallet);
  }

  ionViewWillLeave(): void {
    this.screen.leave();
    this.isShown = false;
  }

  /**
   * Passed on as a plain string and not as an Error, so explain() hands it to exchangeErrorText().
   */
  protected abstract readonly noWallet: string;
  protected abstract findWallets(): Wallet[];
  protected abstract feeRow(type: string, fee: Money): { label: string; amount: string };
  /** What the exchange is asked for. */
  protected abstract order(): Pick<TradeRequest, 'amount' | 'currency'>;
  /** What the user gives. */
  protected abstract costOf(quote: Trade): Money;
  /**
   * Returns nothing to wait for. A request that fails later does not reach the catch in
   * processPaymentInfo(), so implementations have to deal with that themselves.
   */
  protected abstract loadPrice(accessToken: string): void;
  /** Fails for one that nobody should accept. */
  protected checkQuote?(quote: Trade, link: CoinbaseLink): Promise<void>;
  abstract confirm(): Promise<void>;
  abstract onWalletSelect(wallet: Wallet): void;

  showWallets(): void {
    this.payer.open(this.kind === 'buy' ? 'Receive in' : 'Sell from');
  }

  // The quote

  async processPaymentInfo(): Promise<void> {
    this.onGoingProcess.set('connectingCoinbase');
    try {
      const { accessToken } = await this.link();
      this.loadPrice(accessToken);
      this.paymentMethods.set([]);
      // With no method chosen, isQuoted is false while the list loads, even if a quote from an
      // earlier visit is still there.
      this.selectedPaymentMethodId.set(undefined);
      const { data } = await ask<Answer<PaymentMethod[]>>((cb) =>
        this.coinbase.api.getPaymentMethods(accessToken, cb),
      );
      // The flag to look at depends on the kind: a sale reads allow_sell. A method also has to be
      // in dollars and a bank account of one of the two types, so a card or a euro account is left
      // out.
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
      // The last method marked as primary wins. If none is, the first usable one is taken, which
      // exists because an empty list has returned above.
      this.selectedPaymentMethodId.set((usable.findLast(isPrimary) ?? usable[0]).id);
      // Awaited inside the try, so a failed quote leads back from the page just like a failed list
      // of methods.
      await this.requestQuote();
      this.onGoingProcess.clear();
    } catch (error) {
      await this.showErrorAndBack(error);
    }
  }

  async choosePaymentMethod(id: string): Promise<void> {
    // Choosing the same method again keeps the quote and spares a request.
    if (id === this.selectedPaymentMethodId()) return;
    // Set before the request, so isQuoted turns false at once and the old fees can not be approved
    // for the new method.
    this.selectedPaymentMethodId.set(id);
    await this.requestQuote().catch((error) => this.showErrorAndBack(error));
  }

  private async requestQuote(): Promise<void> {
    // Remembered before the waits. If B is chosen while the quote for A is under way, the answer
    // for A is dropped below and the request made for B sets the quote.
    const id = this.selectedPaymentMethodId();
    const link = await this.link();
    const { data } = await this.trade(link, { quote: true });
    // Comes before the quote is shown, so one that the subclass refuses never gets into the
    // signal.
    await this.checkQuote?.(data, link);
    // Another one may have been chosen meanwhile.
    if (id !== this.selectedPaymentMethodId()) return;
    this.quote.set(data);
    this.quotedMethodId.set(id);
  }

  /** Fails if the trade has become dearer since the user saw it, and shows what it costs now. */
  protected async requirePrice(link: CoinbaseLink): Promise<void> {
    // Taken from what the user sees, before the new price is known.
    const shown = Number(this.costOf(this.quote()!).amount);
    const { data } = await this.trade(link, { quote: true });
    // If 50 was shown, up to 50.5 passes and 50.6 does not. Any cheaper price passes as well. The
    // shown quote is left alone in these cases, so small rises can not add up unseen over several
    // tries.
    if (Number(this.costOf(data).amount) <= shown * TOLERANCE) return;
    await this.checkQuote?.(data, link);
    // The next try compares with this price, so confirming again works unless it rises once more.
    this.quote.set(data);
    throw new Error('The price has changed. Please check it and try again.');
  }

  private async explainPaymentMethods(): Promise<void> {
    // The waiting sign has to go before the question is asked, since the answer may take any time.
    this.onGoingProcess.clear();
    const text = 'No payment method available to buy';
    const wantsMore = await this.popup.showConfirm(null, text, 'More info', 'Go Back');
    if (wantsMore) void this.externalLinks.open(env.exchangePaymentMethods);
    // Both answers lead back, because without a payment method there is nothing to do on this
    // page.
    await this.goBack();
  }

  // The exchange

  protected async link(): Promise<CoinbaseLink> {
    const link = await ask<CoinbaseLink | undefined>((cb) => this.coinbase.init(cb));
    // The provider may answer without a link and without an error. Turning that into a failure
    // here spares the callers a check.
    if (!link) throw new Error('Connect your Coinbase account first.');
    return link;
  }

  /** What the exchange has before a trade, by which the transaction of that one is found. */
  protected async listIds({ accessToken, accountId }: CoinbaseLink): Promise<string[]> {
    const { data } = await ask<Answer<CoinbaseTx[]>>((cb) =>
      this.coinbase.api.getTransactions(accessToken, accountId, cb),
    );
    return data.map(({ id }) => id);
  }

  /**
   * Serves both for asking a price, with quote, and for placing the trade, with commit. The amount
   * and the method are read when it is called, so both requests follow what is chosen at that
   * moment.
   */
  protected trade(
    { accessToken, accountId }: CoinbaseLink,
    purpose: Pick<TradeRequest, 'quote' | 'commit'>,
  ): Promise<Answer<Trade>> {
    const request = {
      ...this.order(),
      payment_method: this.selectedPaymentMethodId(),
      ...purpose,
    };
    // The methods are called on the api object and not passed on by themselves, which would lose
    // their this.
    const send = (cb: Callback<Answer<Trade>>) =>
      this.kind === 'buy'
        ? this.coinbase.api.buyRequest(accessToken, accountId, request, cb)
        : this.coinbase.api.sellRequest(accessToken, accountId, request, cb);
    return ask(send);
  }

  // The trade

  /** Asks the user, once for all taps, and then does it. */
  protected async approve(
    question: string,
    process: ProcessName,
    action: () => Promise<void>,
  ): Promise<void> {
    // The flag is set before the first wait, so a second tap returns here even while the question
    // is still open.
    if (this.isTrading) return;
    this.isTrading = true;
    if (await this.popup.showConfirm(null, question, 'Confirm', 'Cancel', this.page)) {
      this.hideSlideButton.set(true);
      this.onGoingProcess.set(process);
      // Failures end here and are told to the user. The line that resets the flag is thus reached,
      // and the callers of approve() do not see them.
      await action().catch((error) => this.showError(error));
    } else {
      this.screen.end();
    }
    // After a failure isDone is false and the user may try again. After a success it is true, so
    // the page stays locked against a second trade.
    this.isTrading = this.isDone;
  }

  /**
   * Goes on with the activity of the account, once the user looks at the page.
   * @param purpose of a payment that was made.
   */
  protected async finish(
    finishText: string,
    finishComment: string,
    purpose?: string,
  ): Promise<void> {
    this.onGoingProcess.clear();
    const params = { finishText, finishComment };
    // A payment with a purpose is told through PaymentFinish, which is given that purpose. Other
    // trades just open the modal.
    const modal = purpose
      ? await this.paymentFinish.tell(purpose, params)
      : this.overlays.openModal('FinishModalPage', params, FINISH_MODAL);
    await modal.closed;
    // Set before isShown is looked at. If the page is hidden now, the next ionViewWillEnter()
    // finds the flag and shows the activity instead.
    this.isDone = true;
    if (this.isShown) await this.showActivity();
  }

  private async showActivity(): Promise<void> {
    // The stack is emptied down to its root first, so that going back from the activity does not
    // lead to the finished trade.
    await this.stack.popToRoot({ animated: false });
    await this.stack.push('CoinbasePage', {}, { animated: false });
  }

  // Failures

  async showError(error: unknown): Promise<void> {
    this.screen.end();
    const text = this.explain(error);
    this.logger.error('Could not trade at the exchange:', text);
    await this.popup.showAlert('Error', text);
    // The button comes back only after the alert is closed, so nothing can be approved again
    // beneath it.
    this.hideSlideButton.set(false);
  }

  private explain(error: unknown): string {
    // Giving up, for example at the password, is no fault and gets a plain sentence.
    if (isCancelled(error)) return 'Nothing was sent.';
    // Errors thrown in the app go to the general texts. Anything else, such as a body the exchange
    // answered with, is read by exchangeErrorText().
    return error instanceof Error ? this.twcError.msg(error) : exchangeErrorText(error);
  }

  async showErrorAndBack(error: unknown): Promise<void> {
    await this.showError(error);
    await this.goBack();
  }

  private async goBack(): Promise<void> {
    // A hidden page stays where it is. As no trade is under way then, entering it again selects a
    // wallet afresh.
    if (this.isShown) await this.screen.close();
  }
}

/**
 * The amount is a string from the exchange and is shown as it came, without rounding: 50.00 and
 * USD give "50.00 USD".
 */
export function textOf({ amount, currency }: Money): string {
  return `${amount} ${currency}`;
}
