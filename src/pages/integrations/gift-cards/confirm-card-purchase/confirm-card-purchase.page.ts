/*
 * Lets the user buy a gift card of one brand with a chosen wallet. Entering the page offers the
 * wallets; a choice first settles any earlier payment for the brand, then orders the card, reads
 * its invoice and prepares a payment, and together these become the `purchase` signal.
 * `buyConfirm` stores the card, pays, redeems the card and opens its page. Whatever is thrown
 * during the preparation ends in one handler, which tells it and, for a refusal, closes the page.
 * The brand's purpose string ties all tries together, so that a repeated try finds the payment of
 * the one before.
 */
import { Component, OnInit, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import type { Txp } from 'wallet-client';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { isCancelled } from '../../../../models/cancelled';
import { decimalText } from '../../../../models/decimals';
import { DOUBTS, UnsettledPayment } from '../../../../models/unsettled-payment';
import type { Wallet } from '../../../../models/wallet';
import { FormatCurrencyPipe } from '../../../../pipes/format-currency.pipe';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { HttpError } from '../../../../platform/http/http';
import { EmailNotificationsProvider } from '../../../../providers/email-notifications/email-notifications.provider';
import {
  type CardConfig,
  type CardOrder,
  type CardPurchase,
  type GiftCard,
  type GiftCardStatus,
  getActivationFee,
  getVisibleDiscount,
} from '../../../../providers/gift-card/gift-card';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import type { Invoice } from '../../../../providers/invoice/invoice';
import { Logger } from '../../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../../providers/on-going-process/on-going-process.provider';
import { type PaymentEnd, Payments } from '../../../../providers/payments/payments.provider';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import { ReplaceParametersProvider } from '../../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { TxFormatProvider } from '../../../../providers/tx-format/tx-format.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { InvoicePayment, StepFailure, memoFor } from '../../../payment/invoice-payment';
import { isHighFee } from '../../../payment/miner-fee';
import { PayerChoice } from '../../../payment/payer-choice';
import { PayerLine } from '../../../payment/payer-line.component';
import { PaymentFinish } from '../../../payment/payment-finish';
import { PaymentScreen } from '../../../payment/payment-screen';
import { Preparation } from '../../../payment/preparation';
import { WorthNotice } from '../../../payment/worth-notice.component';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';
import { BrandIcon } from '../brand-icon';
import { CardTermsComponent } from '../card-details/card-terms/card-terms';

/** Why no card can be bought. The page closes once it is read. */
class PurchaseRefusal extends StepFailure {}

/** What the user is asked to approve. */
interface Purchase {
  /**
   * Prepared but not yet sent. Its id later tells whether an earlier payment was this very one.
   */
  txp: Txp;
  /** As it is stored before it is paid. */
  giftData: GiftCard;
  /** In the currency of the card. */
  totalDiscount: number;
  /** What the service adds for its own costs, in base units. */
  invoiceFee: number;
}

/** Buys a gift card, from the wallet that the user chooses. */
@Component({
  selector: 'confirm-card-purchase-page',
  imports: [
    ApprovalFooter,
    BrandIcon,
    CardTermsComponent,
    FormatCurrencyPipe,
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    PAGE_FRAME,
    PayerLine,
    TranslatePipe,
    WorthNotice,
  ],
  templateUrl: './confirm-card-purchase.page.html',
})
export class ConfirmCardPurchasePage implements OnInit {
  readonly cardName = input.required<string>();
  readonly amount = input.required<number>();
  /** Of the amount. */
  readonly currency = input.required<string>();

  /**
   * Undefined until it is loaded; the activation fee is worked out again when it arrives. The
   * preparation fetches its own copy and does not wait for this one.
   */
  readonly cardConfig = signal<CardConfig | undefined>(undefined);
  protected readonly activationFee = computed(() =>
    getActivationFee(this.amount(), this.cardConfig()),
  );
  /**
   * Undefined while nothing can be approved. It is set as a whole at the end of the preparation,
   * so the payment, the card and the discount belong to the same order.
   */
  protected readonly purchase = signal<Purchase | undefined>(undefined);
  /** In the currency of the card. */
  readonly details = computed(() => {
    const purchase = this.purchase();
    if (!purchase) return undefined;
    const { txp, totalDiscount, invoiceFee } = purchase;
    return { totalDiscount, ...this.payment.costsOf(txp, invoiceFee, this.currency()) };
  });
  /** What the card costs, without the costs of the payment. */
  protected readonly price = computed(() => ({
    value: this.amount() - (this.purchase()?.totalDiscount ?? 0) + this.activationFee(),
    currency: this.currency(),
  }));

  /**
   * A wallet picked in the selector takes the same path as a direct call of `onWalletSelect`.
   */
  protected readonly payer = new PayerChoice((wallet) => this.onWalletSelect(wallet));
  private readonly footer = viewChild(ApprovalFooter);
  private readonly screen = new PaymentScreen(this.footer);
  protected readonly hideSlideButton = this.screen.hideSlideButton;
  /**
   * Runs the steps for the chosen wallet and lets them ask, through `isLatest`, whether they are
   * still wanted.
   */
  private readonly preparation = new Preparation();
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;

  private readonly emailNotifications = inject(EmailNotificationsProvider);
  private readonly giftCards = inject(GiftCardProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly payment = inject(InvoicePayment);
  private readonly paymentFinish = inject(PaymentFinish);
  private readonly payments = inject(Payments);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly txFormat = inject(TxFormatProvider);

  /** Who pays. */
  get wallet(): Wallet | undefined {
    return this.payer.wallet();
  }

  ngOnInit(): void {
    void this.giftCards.getCardConfig(this.cardName()).then((card) => this.cardConfig.set(card));
    this.logger.info('Loaded: ConfirmCardPurchasePage');
  }

  ionViewWillEnter(): void {
    // Each visit starts without a wallet or a payment, so coming back to the page means choosing
    // and ordering again.
    this.screen.enter();
    this.resetValues();
    // Wallets that could not pay are left out: incomplete ones, those without funds and those on
    // another network than the invoices.
    const wallets = this.profile.getWallets({
      onlyComplete: true,
      network: this.giftCards.invoices.getNetwork(),
      hasFunds: true,
    });
    this.payer.wallets.set(wallets);
    void this.choosePayer();
  }

  private async choosePayer(): Promise<void> {
    // An earlier payment may matter even if no funded wallet is left, for instance when it took
    // the last of the funds. It is asked for just in that case, because `||` stops at the first
    // condition when there are wallets.
    const canPay =
      this.payer.wallets().length > 0 ||
      (await this.payer.offerEarlier(purposeOf(this.cardName())));
    if (canPay) this.showWallets();
    else await this.giveUp(new Error(this.translate.instant('No wallets available')));
  }

  ionViewWillLeave(): void {
    this.screen.leave();
    // Orders that are still being prepared are given up along with the page.
    this.preparation.stop();
  }

  protected showWallets(): void {
    this.payer.open(this.translate.instant('Buy from'));
  }

  protected cancel(): void {
    void this.stack.popToRoot();
  }

  private async giveUp(error: unknown, title?: string): Promise<void> {
    // Awaited, so that the message is read before the page goes away.
    await this.screen.tell(error, title);
    await this.screen.close();
  }

  /** In the currency of the card. */
  protected format(value?: number): string {
    // Undefined means not known yet and is shown as dots, while 0 is shown as a real amount. JPY
    // gets no decimals, the other currencies two.
    if (value === undefined) return '...';
    const decimals = this.currency() === 'JPY' ? 0 : 2;
    return `${decimalText(value, decimals, decimals)} ${this.currency()}`;
  }

  // What is bought

  onWalletSelect(wallet: Wallet): void {
    this.payer.wallet.set(wallet);
    // Cleared before anything is awaited. Otherwise the payment of the previous wallet could still
    // be approved while the new one is being prepared.
    this.purchase.set(undefined);
    void this.preparation.run(
      (isLatest) => this.initialize(wallet, isLatest),
      async (error) => {
        // Reset first, so that nothing can be confirmed while the message is open. The kinds of
        // failure are told apart from the narrowest on: a `PurchaseRefusal` is also a
        // `StepFailure`, so testing for the latter first would leave the page open after a
        // refusal.
        this.resetValues();
        if (error instanceof PurchaseRefusal) await this.giveUp(error.cause, error.title);
        else if (error instanceof StepFailure) await this.screen.tell(error.cause, error.title);
        else await this.screen.tell(error);
      },
    );
  }

  /** Orders the card, and creates the payment that can then be approved. */
  private async initialize(wallet: Wallet, isLatest: () => boolean): Promise<void> {
    // Comes before anything is ordered. If the earlier payment can not be settled, the error
    // passes through here and stops the preparation, so no second card is ordered meanwhile.
    if (await this.wasBought()) return;
    const cardConfig = await this.giftCards.getCardConfig(this.cardName());
    if (!cardConfig) throw this.refusal(this.unavailable());
    const { amountSat, amountUnitStr } = this.parseAmount(wallet);
    const email = await this.promptEmail(cardConfig);
    // The steps before may have waited long for the user. If another wallet was chosen since, this
    // run ends before it orders a card or shows that the page is busy.
    if (!isLatest()) return;

    this.onGoingProcess.set('loadingTxInfo');
    const discount = getVisibleDiscount(cardConfig);
    // `uuid` is the id of the wallet and is carried over to the stored card. A brand without a
    // visible discount sends an empty list.
    const request: CardPurchase = {
      cardName: cardConfig.name,
      amount: this.amount(),
      currency: this.currency(),
      discounts: discount ? [discount.code] : [],
      uuid: wallet.id,
      email,
      buyerSelectedTransactionCurrency: wallet.coin.toUpperCase(),
    };
    const { order, invoice } = await this.createInvoice(request, cardConfig);
    if (!isLatest()) return;
    // Known only now, since it is the invoice that tells which currencies it accepts. The order is
    // then left unpaid and the page closes.
    if (!this.payment.isCryptoCurrencySupported(wallet, invoice)) throw this.notEnabled();

    const txp = await this.createPayment(wallet, invoice, amountUnitStr);
    // Checked once more, so that a slow run does not put its payment in the place of the one for
    // the newer choice.
    if (!isLatest()) return;
    const invoiceFee = this.payment.invoiceFee(wallet, invoice);
    const giftData = toGiftCard(cardConfig, request, order, invoice);
    this.purchase.set({ txp, giftData, totalDiscount: order.totalDiscount ?? 0, invoiceFee });
    // Both fees are in base units, as is `amountSat`, so they can be compared. The sheet is not
    // awaited: it warns, and the purchase can be approved all the same.
    if (isHighFee(amountSat, invoiceFee + txp.fee)) {
      void this.sheets.createInfoSheet('miner-fee').present();
    }
  }

  /** Settles an earlier purchase of this brand, before another card is ordered. */
  private async wasBought(): Promise<boolean> {
    const card = await this.findBought();
    // Goes through `approve` like a confirmed payment, but nothing is paid here: the card is
    // redeemed with what was paid before.
    if (card) await this.screen.approve(() => this.redeemGiftCard(card));
    // True as soon as there was such a card, however redeeming it went, so that `initialize` ends
    // without a new order.
    return !!card;
  }

  /**
   * The card that an earlier try has paid for, if the user has yet to hear of it.
   * @param evenDelivered for who has just approved a payment, and learns that it was made before.
   */
  private async findBought(evenDelivered = false): Promise<GiftCard | undefined> {
    const purpose = purposeOf(this.cardName());
    // May reject while the fate of the earlier payment is open. This is not caught here, so that
    // nobody goes on as if nothing had been paid.
    const paid = await this.payments.settle(purpose);
    if (!paid) return undefined;
    const cards = await this.giftCards.getPurchasedCards(this.cardName());
    // The invoice links the payment to its card. A brand can have several stored cards, so the
    // name alone would not do.
    const card = cards.find(({ invoiceId }) => invoiceId === paid.invoiceId);
    if (card && (evenDelivered || card.status !== 'SUCCESS'))
      return { ...card, isPaid: paid.isSent };
    // It was delivered since, and this is to be another one.
    await this.payments.noteTold(purpose);
    return undefined;
  }

  /** Always what the user has chosen: what is shown may have been rounded. */
  private parseAmount({ coin }: Wallet) {
    // Takes the amount from the page's input and tells the formatter whether the currency is JPY,
    // the one that is also shown without decimals.
    const currency = this.currency();
    return this.txFormat.parseAmount(coin, this.amount(), currency, currency === 'JPY');
  }

  /** Where the receipt goes. Asks for an address only if the brand needs one. */
  private async promptEmail({ emailRequired }: CardConfig): Promise<string | undefined> {
    // Without the need for an address, the one for notifications is used if there is any, and
    // nobody is asked.
    if (!emailRequired) return this.emailNotifications.getEmailIfEnabled();
    const known = await this.giftCards.invoices.getUserEmail();
    if (known) return known;
    const email = await this.popup.showPrompt(
      this.translate.instant('Enter email address'),
      this.translate.instant('Where do you want to receive your purchase receipt?'),
      { type: 'email' },
    );
    // A closed prompt, an empty text and an invalid address all end the purchase, as the brand
    // would not go without one.
    if (!email || !this.giftCards.invoices.emailIsValid(email)) {
      throw this.refusal(this.translate.instant('An email address is required for this purchase.'));
    }
    // Stored after the check, so that just a valid address is found as `known` by the next
    // purchase.
    this.giftCards.invoices.storeEmail(email);
    return email;
  }

  private async createInvoice(
    request: CardPurchase,
    cardConfig: CardConfig,
  ): Promise<{ order: CardOrder; invoice: Invoice }> {
    // The handler always throws, so from here on there is an order.
    const order = await this.giftCards
      .createQuenroInvoice(request)
      .catch((error) => this.handleCreateInvoiceError(error, cardConfig));
    if (!order.accessKey) throw this.refusal(this.translate.instant('No access key defined'));
    // A missing discount counts as 0. For a card of 50, both 0 and 50 pass, while -950 and 51 are
    // refused. The condition is written as a negated range so that NaN, which fails every
    // comparison, is refused as well.
    const { totalDiscount = 0 } = order;
    // What is asked for is held against the price that it leaves.
    if (!(totalDiscount >= 0 && totalDiscount <= request.amount)) {
      throw this.refusal(this.unavailable());
    }
    // No payment exists yet at this point, so the purchase can simply be refused.
    const invoice = await this.giftCards.invoices.getQuenroInvoice(order.invoiceId).catch(() => {
      throw this.refusal(this.translate.instant('Could not get the invoice'));
    });
    return { order, invoice };
  }

  private createPayment(wallet: Wallet, invoice: Invoice, amountUnitStr: string): Promise<Txp> {
    // Translated with its placeholder still in it and filled in afterwards, so that one
    // translation serves all amounts.
    const text = this.translate.instant('{{amountUnitStr}} Gift Card');
    // The refusal is made beforehand and handed over, for `prepare` to use if the invoice can not
    // be paid with this wallet.
    return this.payment.prepare(wallet, invoice, this.notEnabled(), {
      message: memoFor(wallet, this.replaceParameters.replace(text, { amountUnitStr })),
      customData: { giftCardName: this.cardName(), service: 'giftcards' },
      bchPrefix: false,
    });
  }

  // The payment

  /** Pays for the card that is shown, and gets it. */
  async buyConfirm(): Promise<void> {
    // Both are read once, before the approval. The payment therefore sticks to what was shown,
    // even if the signals change while it runs.
    const { wallet } = this;
    const purchase = this.purchase();
    if (!wallet || !purchase) {
      const text = this.translate.instant('Transaction has not been created');
      await this.screen.tell(new Error(text));
      return;
    }
    // The action gives true once a card is paid for, and false where the user is told why there is
    // none.
    await this.screen.approve(async () => {
      const payment = await this.pay(wallet, purchase);
      if (payment.end === 'made') {
        // A payment that still waits for signatures of others has the status 'pending', so its
        // card is redeemed as not yet paid. Without a `txp` it counts as paid.
        const isPaid = payment.txp?.status !== 'pending';
        // Another page may have paid for a card of its own.
        const earlier = payment.isEarlier && (await this.findBought(true).catch(() => undefined));
        // The payment is an earlier one, it is not the one shown here, and no card for it was
        // found. Redeeming the shown card would then claim one that nobody has paid for. A failed
        // lookup gives undefined and ends here too.
        if (payment.isEarlier && !earlier && payment.txp?.id !== purchase.txp.id) {
          await this.screen.tell(new UnsettledPayment(this.translate.instant(DOUBTS.earlier)));
          return false;
        }
        // The card of the earlier payment goes first. Otherwise it is the one shown on this page,
        // which was stored just before it was paid.
        return this.redeemGiftCard(earlier || { ...purchase.giftData, isPaid });
      }
      await this.tellFailure(purchase, payment);
      return false;
    });
  }

  private pay(wallet: Wallet, { txp, giftData }: Purchase): Promise<PaymentEnd> {
    // Set before anything is awaited, so that the page is busy and the button hidden from the
    // moment of the confirmation.
    this.onGoingProcess.set('sendingTx');
    this.hideSlideButton.set(true);
    return this.payments.make({
      wallet,
      purpose: purposeOf(this.cardName()),
      invoiceId: giftData.invoiceId,
      price: this.price(),
      needsKey: true,
      // The payment exists since the preparation, so it is handed over as it is. The user pays
      // exactly what was shown.
      create: () => Promise.resolve(txp),
      // Before any money moves: without its key, a card that was paid is lost.
      keep: () => this.giftCards.saveGiftCard(giftData),
      // An earlier try fits if it was this very payment.
      fits: ({ id }) => id === txp.id,
    });
  }

  private async tellFailure(
    { giftData }: Purchase,
    { end, reason }: Exclude<PaymentEnd, { end: 'made' }>,
  ): Promise<void> {
    if (end === 'unknown') {
      // The card may be paid yet. What is shown stays, and leads to the same payment.
      await this.screen.tell(reason);
      return;
    }
    // This payment is known not to have been made, so the card stored for it is worthless and is
    // removed before the user is told.
    await this.forget(giftData);
    // `Object` also copes with a reason that is null or undefined, which then has an empty
    // message.
    const { message = '' } = Object(reason) as Partial<Error>;
    // Nothing was published, so that the same payment can be confirmed again.
    const isRefused = isCancelled(reason) || ['NO_PASSWORD', 'WRONG_PASSWORD'].includes(message);
    // After a cancelled prompt or a wrong password the wallet and the payment stay, for another
    // try. After other failures a wallet has to be chosen again, which orders a new card.
    if (!isRefused) this.resetValues();
    await this.screen.tell(reason, this.translate.instant('Could not send transaction'));
  }

  private async forget(card: GiftCard): Promise<void> {
    // A failed removal is logged and goes no further, so that the user still hears why the payment
    // failed.
    await this.giftCards
      .saveCard(card, { remove: true })
      .catch((error) => this.logger.error('Could not remove the gift card:', error));
  }

  // The card

  /** Gives true: whatever comes of it, the card is paid. */
  private async redeemGiftCard(pending: GiftCard): Promise<true> {
    this.onGoingProcess.set('buyingGiftCard');
    // An error becomes a card with the status FAILURE instead of a rejection. The key and the
    // invoice are kept, as all other fields come from the pending card.
    const card = await this.giftCards
      .createGiftCard(pending)
      .catch((): GiftCard => ({ ...pending, status: 'FAILURE' }));
    try {
      await this.giftCards.saveGiftCard(card);
      this.logger.debug(`Saved new gift card with status: ${card.status}`);
    } catch (error) {
      // What was stored before the payment still leads to its code.
      this.logger.error('Could not store the gift card:', error);
    }
    // Ended before the result is told, so that the busy sign does not cover it.
    this.onGoingProcess.clear();
    this.logDiscountedPurchase();
    await this.finish(card);
    return true;
  }

  private logDiscountedPurchase(): void {
    const cardConfig = this.cardConfig();
    // Just purchases with a visible discount are logged, and none while the configuration has not
    // been loaded.
    if (!cardConfig || !getVisibleDiscount(cardConfig)) return;
    const params = this.giftCards.getDiscountEventParams(cardConfig);
    this.giftCards.logEvent('purchasedGiftCard', { ...params, discounted: true });
  }

  /** Tells what has become of the purchase, and opens the page of the card. */
  private async finish(card: GiftCard): Promise<void> {
    const params = { finishText: '', ...this.resultOf(card.status) };
    // Given the purpose as well, so that the result is tied to the payment it belongs to.
    await this.paymentFinish.tell(purposeOf(this.cardName()), params);
    // If the page was left without the user seeing it through, no other page is opened on top of
    // what the user does now.
    if (await this.screen.leaveUnseen()) return;
    // Clears the stack first, so that going back from the card does not lead to a purchase that is
    // over.
    await this.stack.popToRoot({ animated: false });
    const { name: cardName } = card;
    // If the cards can not be read, the list is left out and the card itself still opens.
    const cards = await this.giftCards.getPurchasedCards(cardName).catch(() => []);
    // The new card counts too if it is stored: with one card its page opens alone, with two the
    // list of the brand is put beneath it.
    if (cards.filter(({ archived }) => !archived).length > 1) {
      await this.stack.push('PurchasedCardsPage', { cardName }, { animated: false });
    }
    await this.stack.push('CardDetailsPage', { card }, { animated: false });
  }

  private resultOf(status: GiftCardStatus): { finishComment?: string; cssClass?: string } {
    switch (status) {
      case 'SUCCESS':
        return {
          finishComment: this.translate.instant('Gift card generated and ready to use.'),
        };
      case 'PENDING':
        return {
          finishComment: this.translate.instant('Your purchase is pending.'),
          cssClass: 'warning',
        };
      // Covers FAILURE and also UNREDEEMED, which is what a card has before it was redeemed.
      default:
        return {
          finishComment: this.translate.instant('Your purchase could not be completed.'),
          cssClass: 'danger',
        };
    }
  }

  // Failures

  /** Lets the next try begin with the choice of a wallet. */
  private resetValues(): void {
    // Both go together, since a payment belongs to the wallet it was prepared for.
    this.payer.wallet.set(undefined);
    this.purchase.set(undefined);
  }

  /**
   * Wrapped as a refusal, so the handler in `onWalletSelect` shows the title with the text and
   * then closes the page.
   */
  private refusal(text: string, title = this.translate.instant('Error')): PurchaseRefusal {
    return new PurchaseRefusal(title, new Error(text));
  }

  private notEnabled(): PurchaseRefusal {
    return this.refusal(
      this.translate.instant('Purchases with this cryptocurrency are not enabled'),
    );
  }

  private unavailable(): string {
    return this.translate.instant(
      'Unable to complete your purchase at this time. Please try again later.',
    );
  }

  private handleCreateInvoiceError(error: unknown, { displayName }: CardConfig): never {
    // Errors of other kinds give false here, and `Object(false)` has no message, so they end with
    // the general text.
    const answer = error instanceof HttpError && error.error;
    const { message } = Object(answer) as { message?: string };
    // The word is matched in any case, so 'Sales are SUSPENDED' gives the text about the brand.
    // 'Sold out' does not match and is shown as the service sent it.
    if (message && /suspended/i.test(message)) {
      const text = this.translate.instant(
        'gift card purchases are not available at this time. Please try again later.',
      );
      throw this.refusal(`${displayName} ${text}`, this.translate.instant('Service not available'));
    }
    const title = this.translate.instant('Error creating the invoice');
    throw this.refusal(message || this.unavailable(), title);
  }
}

/** One card of a brand at a time: nobody means to pay for two by trying again. */
function purposeOf(cardName: string): string {
  // Neither the wallet nor the amount is part of it, so 25 and 50 of the same brand share one
  // purpose, while two brands do not block each other. Paying, settling and telling have to use
  // the same string, or an earlier payment would not be found.
  return `gift card ${cardName}`;
}

function toGiftCard(
  { name, displayName }: CardConfig,
  { amount, currency, uuid }: CardPurchase,
  { accessKey, invoiceId }: CardOrder,
  { url: invoiceUrl, invoiceTime }: Invoice,
): GiftCard {
  // The date is cut down to whole seconds in milliseconds: 1700000000999 becomes 1700000000000.
  // The status stays UNREDEEMED until the card has been redeemed, which marks one whose payment
  // may not have been made.
  return {
    name,
    displayName,
    amount,
    currency,
    uuid,
    accessKey,
    invoiceId,
    invoiceUrl,
    invoiceTime,
    date: Math.floor(Date.now() / 1000) * 1000,
    status: 'UNREDEEMED',
  };
}
