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
  IonListHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { Txp } from 'wallet-client';
import { WalletCoin } from '../../../../directives/wallet-coin/wallet-coin';
import { isCancelled } from '../../../../models/cancelled';
import { decimalText } from '../../../../models/decimals';
import { UnsettledPayment } from '../../../../models/unsettled-payment';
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
import { GiftCardProvider } from '../../../../providers/gift-card/gift-card.provider';
import type { Invoice } from '../../../../providers/invoice/invoice.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { ReplaceParametersProvider } from '../../../../providers/replace-parameters/replace-parameters.provider';
import { FINISH_MODAL } from '../../../finish/finish-modal';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';
import { BrandIcon } from '../brand-icon';
import { CardTermsComponent } from '../card-details/card-terms/card-terms';
import { InvoicePaymentPage, StepFailure } from '../../invoice/invoice-payment-page';

/** Why no card can be bought. The page closes once it is read. */
class PurchaseRefusal extends StepFailure {}

/** What the user is asked to approve. */
interface Purchase {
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
    IonBackButton,
    IonButton,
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
  templateUrl: './confirm-card-purchase.page.html',
})
export class ConfirmCardPurchasePage extends InvoicePaymentPage implements OnInit {
  readonly cardName = input.required<string>();
  readonly amount = input.required<number>();
  /** Of the amount. */
  readonly currency = input.required<string>();

  readonly cardConfig = signal<CardConfig | undefined>(undefined);
  protected readonly activationFee = computed(() =>
    getActivationFee(this.amount(), this.cardConfig()),
  );
  private readonly purchase = signal<Purchase | undefined>(undefined);
  /** In the currency of the card. */
  readonly details = computed(() => {
    const purchase = this.purchase();
    if (!purchase) return undefined;
    const { txp, totalDiscount } = purchase;
    const [invoiceFee, networkFee] = [purchase.invoiceFee, txp.fee].map((units) =>
      this.satToFiat(txp.coin, units, this.currency()),
    );
    const totalAmount =
      this.amount() - totalDiscount + this.activationFee() + invoiceFee + networkFee;
    const totalAmountStr = this.txFormat.formatAmountStr(txp.coin, txp.amount);
    return { totalDiscount, invoiceFee, networkFee, totalAmount, totalAmountStr };
  });

  protected readonly icons = { chevronDown, chevronUp };

  private readonly emailNotifications = inject(EmailNotificationsProvider);
  private readonly giftCards = inject(GiftCardProvider);
  private readonly popup = inject(PopupProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);

  /** An earlier purchase of which it isn't known yet whether it is paid. */
  private unsettled?: { wallet: Wallet; purchase: Purchase };

  override ngOnInit(): void {
    super.ngOnInit();
    void this.giftCards.getCardConfig(this.cardName()).then((card) => this.cardConfig.set(card));
    this.logger.info('Loaded: ConfirmCardPurchasePage');
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.resetValues();
    this.wallets = this.profileProvider.getWallets({
      onlyComplete: true,
      network: this.giftCards.getNetwork(),
      hasFunds: true,
    });
    if (this.wallets.length) this.showWallets();
    else {
      const text = this.translate.instant('No wallets available');
      this.showErrorInfoSheet(new Error(text), undefined, true);
    }
  }

  override showWallets(): void {
    super.showWallets(this.translate.instant('Buy from'));
  }

  protected cancel(): void {
    void this.stack.popToRoot();
  }

  protected override async leave(): Promise<void> {
    await this.stack.pop();
  }

  /** In the currency of the card. */
  protected format(value: number): string {
    const decimals = this.currency() === 'JPY' ? 0 : 2;
    return `${decimalText(value, decimals, decimals)} ${this.currency()}`;
  }

  // What is bought

  override onWalletSelect(wallet: Wallet): void {
    this.wallet = wallet;
    this.purchase.set(undefined);
    void this.prepare(
      (isLatest) => this.initialize(wallet, isLatest),
      (error) => {
        this.resetValues();
        const { title, cause } = error instanceof StepFailure ? error : { cause: error };
        this.showErrorInfoSheet(cause, title, error instanceof PurchaseRefusal);
      },
    );
  }

  /** Orders the card, and creates the payment that can then be approved. */
  private async initialize(wallet: Wallet, isLatest: () => boolean): Promise<void> {
    if (await this.wasBought()) return;
    const cardConfig = await this.giftCards.getCardConfig(this.cardName());
    if (!cardConfig) throw this.refusal(this.unavailable());
    const { amountSat, amountUnitStr } = this.parseAmount(wallet);
    const email = await this.promptEmail(cardConfig);
    if (!isLatest()) return;

    this.onGoingProcess.set('loadingTxInfo');
    const discount = getVisibleDiscount(cardConfig);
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
    if (!this.isCryptoCurrencySupported(wallet, invoice)) throw this.notEnabled();

    const txp = await this.createPayment(wallet, invoice, amountUnitStr);
    if (!isLatest()) return;
    const invoiceFee = invoice.minerFees?.[wallet.coin.toUpperCase()]?.totalFee ?? 0;
    const giftData = toGiftCard(cardConfig, request, order, invoice);
    this.purchase.set({ txp, giftData, totalDiscount: order.totalDiscount ?? 0, invoiceFee });
    if (this.isHighFee(amountSat, invoiceFee + txp.fee)) this.showHighFeeSheet();
  }

  /** Always what the user has chosen: what is shown may have been rounded. */
  private parseAmount({ coin }: Wallet) {
    const currency = this.currency();
    return this.txFormat.parseAmount(coin, this.amount(), currency, currency === 'JPY');
  }

  /** Where the receipt goes. Asks for an address only if the brand needs one. */
  private async promptEmail({ emailRequired }: CardConfig): Promise<string | undefined> {
    if (!emailRequired) return this.emailNotifications.getEmailIfEnabled();
    const known = await this.giftCards.getUserEmail();
    if (known) return known;
    const email = await this.popup.showPrompt(
      this.translate.instant('Enter email address'),
      this.translate.instant('Where do you want to receive your purchase receipt?'),
      { type: 'email' },
    );
    if (!email || !this.giftCards.emailIsValid(email)) {
      throw this.refusal(this.translate.instant('An email address is required for this purchase.'));
    }
    this.giftCards.storeEmail(email);
    return email;
  }

  private async createInvoice(
    request: CardPurchase,
    cardConfig: CardConfig,
  ): Promise<{ order: CardOrder; invoice: Invoice }> {
    const order = await this.giftCards
      .createQuenroInvoice(request)
      .catch((error) => this.handleCreateInvoiceError(error, cardConfig));
    if (!order.accessKey) throw this.refusal(this.translate.instant('No access key defined'));
    const invoice = await this.giftCards.getQuenroInvoice(order.invoiceId).catch(() => {
      throw this.refusal(this.translate.instant('Could not get the invoice'));
    });
    return { order, invoice };
  }

  private async createPayment(
    wallet: Wallet,
    invoice: Invoice,
    amountUnitStr: string,
  ): Promise<Txp> {
    const payProDetails = await this.step(
      this.translate.instant('Error in Payment Protocol'),
      this.fetchRequest(wallet, invoice),
    );
    if (!payProDetails) throw this.notEnabled();
    this.onGoingProcess.set('loadingTxInfo');
    const text = this.translate.instant('{{amountUnitStr}} Gift Card');
    return this.step(
      this.translate.instant('Could not create transaction'),
      this.createTx(wallet, payProDetails, {
        message: this.memoFor(wallet, this.replaceParameters.replace(text, { amountUnitStr })),
        customData: { giftCardName: this.cardName(), service: 'giftcards' },
        bchPrefix: false,
      }),
    );
  }

  // The payment

  /** Pays for the card that is shown, and gets it. */
  async buyConfirm(): Promise<void> {
    const { wallet } = this;
    const purchase = this.purchase();
    if (!wallet || !purchase) {
      const text = this.translate.instant('Transaction has not been created');
      this.showErrorInfoSheet(new Error(text));
      return;
    }
    await this.payOnce(
      async () => (await this.pay(wallet, purchase)) && this.redeemGiftCard(purchase.giftData),
    );
  }

  /** Gives true if the card is paid. Failures are told. */
  private async pay(wallet: Wallet, purchase: Purchase): Promise<boolean> {
    try {
      if (!wallet.canSign) {
        throw new Error(this.translate.instant('No signing proposal: No private key'));
      }
      this.onGoingProcess.set('sendingTx');
      // Before any money moves: without its key, a card that was paid is lost.
      await this.giftCards.saveGiftCard(purchase.giftData);
      this.hideSlideButton.set(wallet.isPrivKeyEncrypted);
      await this.walletProvider.publishAndSign(wallet, purchase.txp);
      return true;
    } catch (error) {
      return this.handlePurchaseError(error, wallet, purchase);
    }
  }

  /** Settles an earlier purchase, so that no second card is paid beside it. */
  private async wasBought(): Promise<boolean> {
    if (!this.unsettled) return false;
    const { wallet, purchase } = this.unsettled;
    const { txp, giftData } = purchase;
    const state = await this.cancelPayment(wallet, txp, giftData);
    if (!state) throw new Error(this.translate.instant('Could not get the invoice'));
    this.unsettled = undefined;
    if (state === 'unpaid') {
      await this.forget(giftData);
      return false;
    }
    await this.payOnce(() => this.redeemGiftCard(giftData));
    return true;
  }

  /** Undoes a purchase whose payment failed. Gives true if it turns out to be paid. */
  private async handlePurchaseError(
    error: unknown,
    wallet: Wallet,
    purchase: Purchase,
  ): Promise<boolean> {
    const { txp, giftData } = purchase;
    const { message = '' } = Object(error) as Partial<Error>;
    // Nothing was published yet, so that the same payment can be confirmed again.
    const isRefused = isCancelled(error) || ['NO_PASSWORD', 'WRONG_PASSWORD'].includes(message);
    const state = isRefused ? 'unpaid' : await this.cancelPayment(wallet, txp, giftData);
    if (state === 'paid') return true;
    if (state === 'unpaid') await this.forget(giftData);
    else this.unsettled = { wallet, purchase };
    if (!isRefused) this.resetValues();
    this.hideSlideButton.set(false);
    // Whether the payment was sent may be known by now.
    const reason = state && error instanceof UnsettledPayment ? error.cause : error;
    this.showErrorInfoSheet(reason, this.failureTitle(reason));
    return false;
  }

  /** A payment may have got further than its answers. */
  private async cancelPayment(
    wallet: Wallet,
    txp: Txp,
    { invoiceId }: GiftCard,
  ): Promise<'paid' | 'unpaid' | undefined> {
    this.onGoingProcess.set('loadingTxInfo');
    const refusal = await this.walletProvider.removeTx(wallet, txp);
    const { TX_ALREADY_BROADCASTED, TX_NOT_FOUND } = this.twc.getErrors();
    if (refusal instanceof TX_ALREADY_BROADCASTED) return 'paid';
    const invoice = await this.giftCards.getQuenroInvoice(invoiceId).catch(() => undefined);
    if (!invoice) return undefined;
    if (['paid', 'confirmed', 'complete'].includes(invoice.status)) return 'paid';
    return !refusal || refusal instanceof TX_NOT_FOUND ? 'unpaid' : undefined;
  }

  private async forget(card: GiftCard): Promise<void> {
    await this.giftCards
      .saveCard(card, { remove: true })
      .catch((error) => this.logger.error('Could not remove the gift card:', error));
  }

  // The card

  /** Gives true: whatever comes of it, the card is paid. */
  private async redeemGiftCard(pending: GiftCard): Promise<true> {
    this.onGoingProcess.set('buyingGiftCard');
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
    this.onGoingProcess.clear();
    this.logDiscountedPurchase();
    await this.finish(card);
    return true;
  }

  private logDiscountedPurchase(): void {
    const cardConfig = this.cardConfig();
    if (!cardConfig || !getVisibleDiscount(cardConfig)) return;
    const params = this.giftCards.getDiscountEventParams(cardConfig);
    this.giftCards.logEvent('purchasedGiftCard', { ...params, discounted: true });
  }

  /** Goes on with the card. */
  private async finish(card: GiftCard): Promise<void> {
    const params = { finishText: '', ...this.resultOf(card.status) };
    await this.overlays.openModal('FinishModalPage', params, FINISH_MODAL).opened;
    await this.stack.popToRoot({ animated: false });
    const { name: cardName } = card;
    const cards = await this.giftCards.getPurchasedCards(cardName).catch(() => []);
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
      default:
        return {
          finishComment: this.translate.instant('Your purchase could not be completed.'),
          cssClass: 'danger',
        };
    }
  }

  // Failures

  /** What comes next begins with the choice of a wallet. */
  private resetValues(): void {
    this.wallet = undefined;
    this.purchase.set(undefined);
  }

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
    const answer = error instanceof HttpError && error.error;
    const { message } = Object(answer) as { message?: string };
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

function toGiftCard(
  { name, displayName }: CardConfig,
  { amount, currency, uuid }: CardPurchase,
  { accessKey, invoiceId }: CardOrder,
  { url: invoiceUrl, invoiceTime }: Invoice,
): GiftCard {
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
