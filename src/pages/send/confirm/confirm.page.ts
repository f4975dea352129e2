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
import { IonButton, IonIcon, IonItem, IonLabel, IonList } from '@ionic/angular';
import { warning } from 'ionicons/icons';
import type { CoinCode, NetworkName, PayProDetails, Txp } from 'wallet-client';
import { MemoField } from '../../../components/memo-field/memo-field.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ShortAddress } from '../../../components/short-address/short-address.component';
import { env } from '../../../environments/environment';
import { coinText } from '../../../models/amounts';
import { movePoint } from '../../../models/decimals';
import { withSignalFields } from '../../../models/signal-fields';
import { translatable } from '../../../models/translatable';
import type { Wallet } from '../../../models/wallet';
import { SatToFiatPipe } from '../../../pipes/satToFiat.pipe';
import { SatToUnitPipe } from '../../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressProvider } from '../../../providers/address/address.provider';
import { AppProvider } from '../../../providers/app/app.provider';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { type PaymentEnd, Payments } from '../../../providers/payments/payments.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { recipientsOf, recipientsText } from '../../../providers/wallet/proposals';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { PAGE_FRAME } from '../../page-frame';
import { ExpiryCountdown } from '../../payment/expiry-countdown';
import { PayerChoice } from '../../payment/payer-choice';
import { PayerLine } from '../../payment/payer-line.component';
import { type MadePayment, PaymentFinish } from '../../payment/payment-finish';
import { PaymentScreen } from '../../payment/payment-screen';
import { ApprovalFooter } from '../../slide-to-accept/approval-footer.component';
import { WalletTabsChild } from '../../wallet-tabs/wallet-tabs-child';
import type { MultiRecipientItem, RecipientType } from '../payment';
import { SHORTAGES } from '../shortages';
import { FeeChoice } from './fee-choice';
import type { DryRun, PaymentRecord } from './payment-record';
import { PaymentRecipient } from './payment-recipient.component';

/** A payment that is worth more USD is confirmed once more, unless a password protects the key. */
const CONFIRM_LIMIT_USD = 20;

const BUTTON_TEXTS = translatable({
  phone: { pay: 'Slide to pay', accept: 'Slide to accept', send: 'Slide to send' },
  other: { pay: 'Click to pay', accept: 'Click to accept', send: 'Click to send' },
});

/** The last step of a payment: shows what it costs and whom it reaches, and makes it. */
@Component({
  selector: 'page-confirm',
  imports: [
    ApprovalFooter,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    MemoField,
    PAGE_FRAME,
    PayerLine,
    PaymentRecipient,
    SatToFiatPipe,
    SatToUnitPipe,
    ShortAddress,
    TranslatePipe,
  ],
  templateUrl: './confirm.page.html',
})
export class ConfirmPage extends WalletTabsChild implements OnInit, OnDestroy {
  /** Base units. */
  readonly amount = input<number | string>();
  readonly toAddress = input<string>();
  readonly coin = input.required<CoinCode>();
  /** Of `recipients`. */
  readonly network = input<NetworkName>();
  readonly useSendMax = input<boolean>();
  readonly description = input<string>();
  /** With `payProUrl`: what a merchant asks for. */
  readonly paypro = input<PayProDetails>();
  readonly data = input<string>();
  readonly payProUrl = input<string>();
  readonly requiredFeeRate = input<number | string>();
  readonly recipientType = input<RecipientType>();
  readonly name = input<string>();
  readonly email = input<string>();
  readonly color = input<string>();
  /** Then `recipients` are paid `totalAmount`. */
  readonly fromMultiSend = input<boolean>();
  readonly totalAmount = input<number>();
  readonly recipients = input<MultiRecipientItem[]>();

  /** Absent until the page is shown, and for an address that can't be paid. */
  readonly tx = signal<PaymentRecord | undefined>(undefined);
  protected readonly payer = new PayerChoice((wallet) => this.onWalletSelect(wallet));
  // Who pays is chosen on the page, also within a wallet.
  protected override readonly ownWallet = this.payer.wallet;
  protected override readonly allWallets = this.payer.wallets;
  /** What the payment costs from the chosen wallet. Without it nothing can be approved. */
  readonly dryRun = computed(() => this.wallet && this.tx()?.txp[this.wallet.id]);
  readonly canApprove = computed(() => !!this.dryRun() && !this.paymentExpired());

  /** In coins: "1,234.50". */
  readonly amountStr = computed(() => {
    const { amount, coin } = this.tx()!;
    return coinText(amount, coin);
  });
  readonly buttonText = computed(() => {
    if (!this.wallet) return '';
    const texts = BUTTON_TEXTS[this.isPhoneShell ? 'phone' : 'other'];
    const isShared = this.wallet.credentials.m > 1;
    return this.translate.instant(texts[this.tx()?.paypro ? 'pay' : isShared ? 'accept' : 'send']);
  });

  /** Where the chosen wallet is paid, as people see it. */
  readonly fromAddress = signal('');
  readonly fromBalance = computed(() => this.wallet?.cachedStatus?.totalBalanceStr);
  /** The user's own wallet that is paid. */
  private readonly toWallet = signal<Wallet | undefined>(undefined);
  readonly toBalance = computed(() => {
    const wallet = this.toWallet();
    return wallet?.balanceHidden ? undefined : wallet?.cachedStatus?.totalBalanceStr;
  });

  protected readonly icons = { warning };
  /** A contact is shown by the address, not by the name. */
  readonly showAddress = signal(false);
  /** Lists the recipients, if there are several. */
  readonly showMultiplesOutputs = signal(false);

  protected readonly fees = new FeeChoice();
  readonly merchantFeeLabel = this.fees.merchantFeeLabel;
  protected readonly countDown = new ExpiryCountdown(() => this.wallet);
  readonly paymentExpired = this.countDown.expired;
  readonly remainingTimeStr = this.countDown.remaining;
  private readonly footer = viewChild(ApprovalFooter);
  private readonly screen = new PaymentScreen(this.footer);
  readonly hideSlideButton = this.screen.hideSlideButton;

  private readonly address = inject(AddressProvider);
  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly externalLink = inject(ExternalLinkProvider);
  private readonly finish = inject(PaymentFinish);
  private readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly payments = inject(Payments);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);

  override ngOnInit(): void {
    // They are found when the page is shown.
    this.wallets = [];
  }

  ionViewWillEnter(): void {
    this.screen.enter();
    this.showAddress.set(false);
    const tx = this.tx();
    if (tx && this.wallet) {
      // Only another tab was looked at. What was typed and chosen stays.
      void this.setWallet(tx, this.wallet);
      return;
    }
    this.fees.usingCustomFee.set(false);
    this.fees.usingMerchantFee.set(!!Number(this.requiredFeeRate()));
    try {
      this.tx.set(this.readParams());
    } catch (error) {
      this.logger.warn('The address can not be paid:', error);
      void this.refuseAddress();
      return;
    }
    this.setWalletSelector(this.tx()!);
    this.afterWalletSelectorSet();
    void this.findPaidWallet(this.tx()!);
  }

  ionViewWillLeave(): void {
    this.screen.leave();
  }

  ngOnDestroy(): void {
    this.countDown.stop();
    this.fees.stop();
  }

  // What is to be paid

  private readParams(): PaymentRecord {
    const coin = this.coin();
    const origToAddress = this.address.extractAddress(this.toAddress() ?? '');
    const isMulti = !!this.fromMultiSend();
    const network = (isMulti && this.network()) || this.networkOf(origToAddress);
    const recipients = isMulti ? this.recipients() : undefined;
    for (const recipient of recipients ?? []) this.cleanAddress(recipient, network);

    const tx = withSignalFields<object, PaymentRecord>(
      {},
      {
        coin,
        network,
        toAddress:
          coin === 'bch' && !isMulti ? this.txFormat.toCashAddress(origToAddress) : origToAddress,
        origToAddress,
        recipients,
        recipientType: this.recipientType() ?? '',
        name: this.name(),
        email: this.email(),
        color: this.color(),
        description: this.description(),
        ...this.askedAmount(),
        sendMaxInfo: undefined,
        spendUnconfirmed: this.config.get().wallet.spendUnconfirmed,
        paypro: this.paypro(),
        payProUrl: this.payProUrl(),
        data: this.data(),
        feeLevel: undefined,
        feeLevelName: undefined,
        feeRate: Number(this.requiredFeeRate()) || undefined,
        txp: {},
      },
    );
    this.fees.useDefaultLevel(tx);
    return tx;
  }

  private askedAmount(): Pick<PaymentRecord, 'amount' | 'sendMax'> {
    if (this.useSendMax()) return { amount: '0', sendMax: true };
    const amount = this.fromMultiSend() ? this.totalAmount() : this.amount();
    // Links may ask for a part of a base unit, too.
    const units = String(amount).replace(/\.\d*$/, '');
    return { amount: String(movePoint(units, 0) ?? 0), sendMax: false };
  }

  /** Throws for an address that the coin doesn't have. */
  private networkOf(toAddress: string): NetworkName {
    const coin = this.coin();
    if (coin === 'eth') {
      // Its addresses are the same on all networks. Who pays within a wallet means that one's.
      const parent = this.getParentWallet();
      const [payer] = [
        ...(parent?.coin === 'eth' ? [parent] : []),
        ...this.profileProvider.getWallets({ coin, network: 'livenet' }),
        ...this.profileProvider.getWallets({ coin }),
      ];
      // A link may be for the main one alone.
      const [fit] = this.address.getCoinsAndNetworks(this.toAddress() ?? '', payer?.network);
      return this.paypro()?.network ?? fit?.network ?? 'livenet';
    }
    const { Address } = this.twc.getTavrinOf(coin);
    return new Address(toAddress).network;
  }

  /** Writes into the list of the page before, which shares it. */
  private cleanAddress(recipient: MultiRecipientItem, network: NetworkName): void {
    recipient.toAddress = this.address.extractAddress(recipient.toAddress);
    if (this.coin() !== 'bch') return;
    recipient.toAddress = this.txFormat.toCashAddress(recipient.toAddress);
    recipient.addressToShow = this.walletProvider.getAddressView(
      'bch',
      network,
      recipient.toAddress,
    );
  }

  private async refuseAddress(): Promise<void> {
    const text = this.translate.instant(
      '{{appName}} only supports Bitcoin Cash using new version numbers addresses.',
    );
    const goesBack = await this.popup.showConfirm(
      null,
      this.replaceParameters.replace(text, { appName: this.app.info.nameCase }),
      this.translate.instant('Go back'),
      this.translate.instant('Learn more'),
    );
    if (!goesBack) void this.externalLink.open(env.cashAddressHelp);
    await this.screen.close();
  }

  // Who pays

  /** Within a wallet, that one pays if it can. */
  private setWalletSelector({ coin, network }: PaymentRecord): void {
    const parent = this.getParentWallet();
    const filter = { onlyComplete: true, hasFunds: true, coin, network };
    this.wallets =
      parent?.coin === coin && parent.network === network
        ? [parent]
        : this.profileProvider.getWallets(filter);
  }

  private afterWalletSelectorSet(): void {
    if (this.wallets.length > 1) this.showWallets();
    else if (this.wallets.length) this.onWalletSelect(this.wallets[0]);
    else void this.chooseEarlierPayer(this.tx()!);
  }

  /** An earlier try to pay the same may hold all the funds of the only wallet that could pay. */
  private async chooseEarlierPayer(tx: PaymentRecord): Promise<void> {
    const payer = await this.payments.payerOf(
      ({ purpose }, wallet) => wallet.coin === tx.coin && purpose === purposeOf(tx, wallet),
    );
    if (!payer || this.page.destroyed) return;
    this.wallets = [payer];
    this.onWalletSelect(payer);
  }

  showWallets(): void {
    this.payer.open(this.translate.instant('Send from'));
  }

  onWalletSelect(wallet: Wallet): void {
    const tx = this.tx()!;
    if (!this.fees.usingCustomFee()) this.fees.useDefaultLevel(tx);
    // Who sends all of a wallet that has too little doesn't mean all of the next one.
    Object.assign(tx, this.askedAmount());
    void this.setWallet(tx, wallet);
  }

  private async setWallet(tx: PaymentRecord, wallet: Wallet): Promise<void> {
    this.wallet = wallet;
    void this.setAddress(wallet);
    if (tx.paypro) this.countDown.paymentTimeControl(tx.paypro.expires);
    try {
      await this.updateTx(tx, wallet);
    } catch (error) {
      const earlier = await this.findEarlier(tx, wallet);
      // Another one was chosen meanwhile.
      if (wallet !== this.wallet) return;
      if (earlier) {
        if (tx.sendMax) tx.amount = earlier.exact.proposal.outputs[0].amount;
        this.fees.showDryRun(tx, earlier, '');
        return;
      }
      const { INSUFFICIENT_FUNDS, INSUFFICIENT_FUNDS_FOR_FEE } = this.twc.getErrors();
      if (error instanceof INSUFFICIENT_FUNDS) {
        await this.tellInsufficientFunds(tx, wallet);
      } else if (error instanceof INSUFFICIENT_FUNDS_FOR_FEE && (await this.isAmountTyped())) {
        // Someone who types the whole balance means to send it all.
        this.showInsufficientFundsInfoSheet(tx, wallet);
      } else {
        void this.showErrorInfoSheet(error);
      }
    }
  }

  /** The funds may be locked by an earlier try to pay the same, which can be approved in its place. */
  private async findEarlier(tx: PaymentRecord, wallet: Wallet): Promise<Txp | undefined> {
    const earlier = await this.payments
      .findWaiting(purposeOf(tx, wallet), wallet)
      .catch(() => undefined);
    if (!earlier) return undefined;
    const amount = tx.sendMax ? earlier.exact.proposal.outputs[0].amount : tx.amount;
    const shown = recipientsText(tx.recipients ?? [{ ...tx, amount }], tx.data);
    // A merchant may ask for another amount by now.
    return recipientsOf(earlier) === shown ? earlier : undefined;
  }

  private async setAddress(wallet: Wallet): Promise<void> {
    this.fromAddress.set('');
    const getAddress = () => this.walletProvider.getAddress(wallet);
    try {
      const address = await getAddress().catch((error: Error) => {
        if (error.message === 'INVALID_ADDRESS') return getAddress();
        throw error;
      });
      if (wallet !== this.wallet) return;
      const { coin, network } = wallet;
      this.fromAddress.set(this.walletProvider.getAddressView(coin, network, address));
    } catch (error) {
      this.logger.warn('Could not get the address of the wallet:', error);
    }
  }

  private async findPaidWallet(tx: PaymentRecord): Promise<void> {
    this.toWallet.set(undefined);
    if (tx.recipientType !== 'wallet') return;
    const { coin, network } = tx;
    const wallets = this.profileProvider.getWallets({ coin, network });
    const lookups = wallets
      .filter(({ needsBackup }) => !needsBackup)
      .map(async (wallet) => {
        const address = await this.walletProvider.getAddress(wallet);
        if (address === tx.toAddress) this.toWallet.set(wallet);
      });
    for (const { reason } of (await Promise.allSettled(lookups)) as PromiseRejectedResult[]) {
      if (reason) this.logger.warn('Could not get the address of a wallet:', reason);
    }
  }

  // What it costs

  updateTx(
    tx: PaymentRecord,
    wallet: Wallet | undefined,
    opts?: { clearCache?: boolean },
  ): Promise<void> {
    return this.fees.updateTx(tx, wallet, opts);
  }

  protected async chooseFeeLevel(): Promise<void> {
    const tx = this.tx()!;
    const { wallet } = this;
    if (!this.fees.isFixed(tx)) {
      await this.fees.choose(tx, wallet).catch((error) => this.showErrorInfoSheet(error));
    } else if (wallet && !this.dryRun()) {
      // There is nothing to choose, but the last try has failed.
      await this.setWallet(tx, wallet);
    }
  }

  // The payment

  /** Makes the payment that is shown. */
  async approve(): Promise<void> {
    const tx = this.tx();
    const { wallet } = this;
    const shown = this.dryRun();
    if (!tx || !wallet || !shown) return;
    await this.screen.approve(async () => {
      this.hideSlideButton.set(true);
      const payment = await this.pay(tx, wallet, shown);
      if (payment.end === 'made') {
        await this.openFinishModal(wallet, payment);
        return true;
      }
      await this.showErrorInfoSheet(payment.reason, await this.titleOfFailure(shown));
      await this.renewMaximum(tx, wallet, payment.reason);
      return false;
    });
  }

  /** Another device may have spent a part of it. Whoever comes back to the page gets it anew anyway. */
  private async renewMaximum(tx: PaymentRecord, wallet: Wallet, reason: unknown): Promise<void> {
    const { INSUFFICIENT_FUNDS, INSUFFICIENT_FUNDS_FOR_FEE, LOCKED_FUNDS } = this.twc.getErrors();
    const shortages = [INSUFFICIENT_FUNDS, INSUFFICIENT_FUNDS_FOR_FEE, LOCKED_FUNDS];
    if (!tx.sendMax || !shortages.some((shortage) => reason instanceof shortage)) return;
    if (await this.screen.isInSight()) void this.setWallet(tx, wallet);
  }

  /** Names the amount if another page is in sight by now: people would take that one for failed. */
  private async titleOfFailure({ coin, amount }: DryRun): Promise<string | undefined> {
    if (await this.screen.isInSight()) return undefined;
    return this.txFormat.formatAmountStr(coin, amount);
  }

  private pay(tx: PaymentRecord, wallet: Wallet, shown: DryRun): Promise<PaymentEnd> {
    this.onGoingProcess.set('creatingTx');
    return this.payments.make({
      wallet,
      purpose: purposeOf(tx, wallet),
      create: async () => {
        this.refuseIfExpired();
        const txp = await this.createTx(tx, wallet);
        this.refuseHigherFee(tx, txp, shown);
        if (!(await this.confirmTx(tx, txp, wallet))) throw new Error('PAYMENT_CANCELLED');
        return txp;
      },
      requireOpen: () => this.refuseIfExpired(),
      fits: (earlier) =>
        recipientsOf(earlier) === recipientsOf(shown) &&
        earlier.fee <= shown.fee &&
        (earlier.message ?? '') === (tx.description ?? ''),
    });
  }

  private async createTx(tx: PaymentRecord, wallet: Wallet): Promise<Txp> {
    try {
      return await this.fees.getTxp(tx, wallet, false);
    } catch (error) {
      // The next try is held against what it costs now.
      const { FEE_RISEN, FEE_TOO_LOW } = this.twc.getErrors();
      const isOutdated = error instanceof FEE_RISEN || (error instanceof FEE_TOO_LOW && !tx.paypro);
      if (isOutdated) await this.updateTx(tx, wallet, { clearCache: true });
      throw error;
    }
  }

  private refuseIfExpired(): void {
    if (!this.countDown.hasExpired()) return;
    throw new Error(this.translate.instant('This bitcoin payment request has expired.'));
  }

  /** Rates and funds change while people think. */
  private refuseHigherFee(tx: PaymentRecord, txp: Txp, shown: DryRun): void {
    if (txp.fee <= shown.fee) return;
    this.fees.showDryRun(tx, txp, shown.terms);
    throw new Error(
      this.translate.instant('The miner fee has risen. Please check the payment and try again.'),
    );
  }

  /** Asks once more, if much is at stake and nothing else will be asked. */
  private async confirmTx(tx: PaymentRecord, txp: Txp, wallet: Wallet): Promise<boolean> {
    if (wallet.isPrivKeyEncrypted) return true;
    const { coin, name } = wallet;
    const value = await this.txFormat.formatToUSD(coin, txp.amount);
    if (value && Number(value) <= CONFIRM_LIMIT_USD) return true;

    const message = this.replaceParameters.replace(
      this.translate.instant('Sending {{amount}} {{unit}} from your {{name}} wallet'),
      {
        amount: coinText(tx.amount, coin, 8)!,
        unit: coin.toUpperCase(),
        name,
      },
    );
    return this.popup.showConfirm(
      null,
      message,
      this.translate.instant('Confirm'),
      this.translate.instant('Cancel'),
      this.page,
    );
  }

  protected openFinishModal(wallet: Wallet, payment: MadePayment): Promise<void> {
    return this.finish.open(this, this.screen, wallet, payment);
  }

  /** @param exit leaves the page as well. */
  async showErrorInfoSheet(error: unknown, title?: string, exit = false): Promise<void> {
    await this.screen.tell(error, title);
    if (exit) await this.leave();
  }

  /** Leaves the payment. A list of recipients stays open, as it took some typing. */
  private async leave(): Promise<void> {
    if (this.fromMultiSend()) await this.screen.close();
    else await this.screen.goBack(this);
  }

  // Too little to pay with

  private async tellInsufficientFunds(tx: PaymentRecord, wallet: Wallet): Promise<void> {
    if (this.showUseUnconfirmedMsg(tx, wallet)) {
      this.tellShortage('unconfirmed');
    } else if (await this.isAmountTyped()) {
      this.showInsufficientFundsInfoSheet(tx, wallet);
    } else {
      this.tellShortage('locked');
    }
  }

  /** Whether it was on the page beneath. A link may open over that of another payment. */
  private async isAmountTyped(): Promise<boolean> {
    // No link tells whether to send all.
    return this.useSendMax() !== undefined && (await this.stack.isAbove('AmountPage'));
  }

  private tellShortage(shortage: keyof typeof SHORTAGES): void {
    const { title, msg } = SHORTAGES[shortage];
    void this.showErrorInfoSheet(this.translate.instant(msg), this.translate.instant(title), true);
  }

  /** Whether the payment fails only because some funds are not confirmed yet. */
  private showUseUnconfirmedMsg(tx: PaymentRecord, { cachedStatus }: Wallet): boolean {
    const total = cachedStatus?.balance?.totalAmount ?? 0;
    // The network lets nobody spend unconfirmed ether.
    const isConfirmedOnly = !tx.spendUnconfirmed || tx.coin === 'eth';
    return isConfirmedOnly && total >= Number(tx.amount) + tx.feeRate!;
  }

  private showInsufficientFundsInfoSheet(tx: PaymentRecord, wallet: Wallet): void {
    const sheet = this.sheets.createInfoSheet('insufficient-funds');
    sheet.onDidDismiss((changesAmount) => {
      if (changesAmount === false) {
        tx.sendMax = true;
        void this.setWallet(tx, wallet);
      } else if (this.isWithinWalletTabs()) {
        void this.screen.close();
      } else {
        void this.leave();
      }
    });
    void sheet.present();
  }
}

/**
 * Two tries to pay the same people the same are one payment, whichever wallet it comes from and in
 * whichever order they are named.
 */
function purposeOf(tx: PaymentRecord, { id }: Wallet): string {
  const { coin, network, recipients, payProUrl, sendMax, amount } = tx;
  if (payProUrl) return payProUrl;
  const paid = (recipients ?? [{ ...tx, amount: sendMax ? `all of ${id}` : amount }]).map(
    // Some QR codes hold addresses in capitals, and those of Ethereum come in either case.
    ({ toAddress, amount }) => `${amount} to ${toAddress}`.toLowerCase(),
  );
  return [coin, network, ...paid.sort()].join(' ');
}
