import { Directive, OnDestroy, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { Txp } from 'wallet-client';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { isCancelled } from '../../../models/cancelled';
import { withSignalFields } from '../../../models/signal-fields';
import { wait } from '../../../models/wait';
import type { Wallet } from '../../../models/wallet';
import { Keyboard } from '../../../platform/keyboard/keyboard';
import { StatusBar } from '../../../platform/status-bar/status-bar';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ClipboardProvider } from '../../../providers/clipboard/clipboard.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { Logger } from '../../../providers/logger/logger';
import { NavigationProvider } from '../../../providers/navigation/navigation.provider';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { TwcErrorProvider } from '../../../providers/twc-error/twc-error.provider';
import { TxConfirmNotificationProvider } from '../../../providers/tx-confirm-notification/tx-confirm-notification.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { FINISH_MODAL } from '../../finish/finish-modal';
import { WalletTabsChild } from '../../wallet-tabs/wallet-tabs-child';
import { ExpiryCountdown } from './expiry-countdown';

/** Percent of all that is spent. A fee above it is too high. */
const FEE_TOO_HIGH_LIMIT_PER = 15;

/**
 * What the pages share that make a payment: the choice of the wallet, the time that is left, what is
 * told of failures, and the way from a created payment to the end. Each has params of its own.
 */
@Directive()
export abstract class PaymentPage extends WalletTabsChild implements OnDestroy {
  readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  /** Moves the slide control out of view: while someone types, and while a payment is made. */
  readonly hideSlideButton = signal(false);
  /** While the user chooses the wallet. */
  readonly isOpenSelector = signal(false);

  protected readonly countDown = new ExpiryCountdown();
  readonly paymentExpired = this.countDown.expired;
  readonly remainingTimeStr = this.countDown.remaining;

  protected readonly logger = inject(Logger);
  protected readonly config = inject(ConfigProvider);
  protected readonly onGoingProcess = inject(OnGoingProcessProvider);
  protected readonly sheets = inject(ActionSheetProvider);
  protected readonly stack = inject(PageStack);
  protected readonly translate = inject(TranslateProvider);
  protected readonly twc = inject(TwcProvider);
  protected readonly walletProvider = inject(WalletProvider);
  protected readonly clipboard = inject(ClipboardProvider);
  private readonly events = inject(EventsProvider);
  protected readonly navigation = inject(NavigationProvider);
  protected readonly overlays = inject(OverlayProvider);
  protected readonly statusBar = inject(StatusBar);
  protected readonly twcError = inject(TwcErrorProvider);
  private readonly txConfirmNotification = inject(TxConfirmNotificationProvider);

  /** On phones, the template names its slide control so. */
  private readonly slideButton = viewChild<{ isConfirmed(done: boolean): void }>('slideButton');

  protected lastAttempt?: { txp: Txp; wallet: Wallet };

  constructor() {
    super();
    // Unlike on other pages of a wallet, they change while the page is shown.
    withSignalFields(this, { wallet: undefined, wallets: [] });
    const keyboard = inject(Keyboard);
    keyboard.willShow.pipe(takeUntilDestroyed()).subscribe(() => this.hideSlideButton.set(true));
    keyboard.willHide.pipe(takeUntilDestroyed()).subscribe(() => this.hideSlideButton.set(false));
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // Who pays is chosen on the page, also within a wallet.
    this.wallets = [];
    this.wallet = undefined;
  }

  ionViewWillEnter(): void {
    void this.statusBar.styleDefault();
    this.stack.swipeBack = false;
    this.isOpenSelector.set(false);
  }

  ionViewWillLeave(): void {
    void this.statusBar.styleBlackOpaque();
    this.stack.swipeBack = true;
  }

  ngOnDestroy(): void {
    this.countDown.stop();
  }

  // The wallet

  /** Lets the user choose one of `wallets`. */
  showWallets(walletSelectorTitle = this.translate.instant('Send from')): void {
    if (this.isOpenSelector()) return;
    this.isOpenSelector.set(true);
    const selectedWalletId = this.wallet?.credentials.walletId ?? null;
    const selector = this.sheets.createWalletSelector({
      wallets: this.wallets,
      selectedWalletId,
      title: walletSelectorTitle,
    });
    selector.onDidDismiss((wallet) => this.onSelectWalletEvent(wallet));
    void selector.present();
  }

  private onSelectWalletEvent(wallet?: Wallet): void {
    this.isOpenSelector.set(false);
    if (wallet) this.onWalletSelect(wallet);
  }

  abstract onWalletSelect(wallet: Wallet): void;

  /** What the app notes by itself. A wallet that was imported without the key for memos has none. */
  protected memoFor({ credentials }: Wallet, text: string): string {
    return credentials.sharedEncryptingKey ? text : '';
  }

  // The fee

  /** The share of the fee in all that is spent, in percent. */
  getFeeRate(amount: number, fee: number): number {
    return (fee / (amount + fee)) * 100;
  }

  isHighFee(amount: number, fee: number): boolean {
    return this.getFeeRate(amount, fee) > FEE_TOO_HIGH_LIMIT_PER;
  }

  showHighFeeSheet(): void {
    void this.sheets.createInfoSheet('miner-fee').present();
  }

  // The end

  /**
   * Ends an earlier attempt, which may have got further than its answers: it must neither be paid
   * beside this one nor lock the funds.
   */
  protected async wasPaid(): Promise<boolean> {
    if (!this.lastAttempt) return false;
    const { txp, wallet } = this.lastAttempt;
    const refusal = await this.walletProvider.removeTx(wallet, txp);
    const { TX_ALREADY_BROADCASTED, TX_NOT_FOUND } = this.twc.getErrors();
    if (refusal instanceof TX_ALREADY_BROADCASTED) {
      await this.openFinishModal(wallet);
      return true;
    }
    if (refusal && !(refusal instanceof TX_NOT_FOUND)) throw refusal as Error;
    this.lastAttempt = undefined;
    return false;
  }

  /**
   * Signs a created payment and sends it, or leaves it to the other members. Tells the user how it
   * went, and gives true if it went well.
   */
  async publishAndSign(txp: Txp, wallet: Wallet): Promise<boolean> {
    this.lastAttempt = { txp, wallet };
    if (!wallet.canSign) return this.onlyPublish(txp, wallet);
    let txid: string | undefined;
    try {
      ({ txid } = await this.walletProvider.publishAndSign(wallet, txp));
    } catch (error) {
      this.showErrorInfoSheet(error);
      if (txp.payProUrl) void this.removePaymentRequest(txp, wallet);
      return false;
    }
    if (txid && this.config.get().confirmedTxsNotifications.enabled) {
      // Nobody asked for this one, and a failure is logged.
      this.txConfirmNotification.subscribe(wallet, { txid }).catch(() => undefined);
    }
    const finishText = txid ? undefined : this.translate.instant('Proposal created');
    await this.openFinishModal(wallet, { finishText });
    return true;
  }

  private async onlyPublish(txp: Txp, wallet: Wallet): Promise<boolean> {
    this.logger.info('No signing proposal: No private key');
    this.onGoingProcess.set('sendingTx');
    try {
      await this.walletProvider.onlyPublish(wallet, txp);
    } catch (error) {
      this.showErrorInfoSheet(error);
      return false;
    }
    await this.openFinishModal(wallet, {
      finishText: this.translate.instant('Payment Published'),
      finishComment: this.translate.instant(
        'You could sign the transaction later in your wallet details',
      ),
    });
    return true;
  }

  private async removePaymentRequest(txp: Txp, wallet: Wallet): Promise<void> {
    this.logger.warn('Paypro error: removing payment proposal');
    const refusal = await this.walletProvider.removeTx(wallet, txp);
    if (refusal) this.logger.warn('Could not delete payment proposal:', refusal);
  }

  /** Goes on in the wallet that has paid. */
  protected async openFinishModal(
    wallet: Wallet,
    params: { finishText?: string; finishComment?: string } = {},
  ): Promise<void> {
    this.onGoingProcess.clear();
    await this.overlays.openModal('FinishModalPage', params, FINISH_MODAL).opened;
    this.clipboard.clearClipboardIfValidData([
      'PayPro',
      'BitcoinUri',
      'BitcoinCashUri',
      'InvoiceUri',
    ]);
    if (this.isWithinWalletTabs()) {
      await this.close();
    } else {
      await this.navigation.root.setRoot('TabsPage');
      await wait(1000);
    }
    this.events.publish('OpenWallet', wallet);
  }

  // Failures

  /**
   * Ends what was going on, and tells why. The slide control comes back with it.
   * @param exit leaves the page as well.
   */
  showErrorInfoSheet(error: unknown, title?: string, exit = false): void {
    if (!error) return;
    this.logger.error('Could not make the payment:', error);
    this.endAttempt();
    if (isCancelled(error)) {
      this.hideSlideButton.set(false);
      return;
    }
    const sheet = this.sheets.createInfoSheet('default-error', {
      title: title ?? this.translate.instant('Error'),
      msg: this.twcError.msg(error),
    });
    sheet.onDidDismiss(() => {
      this.hideSlideButton.set(false);
      if (exit) void this.leave();
    });
    void sheet.present();
  }

  /** Puts the slide control back to its start. */
  protected endAttempt(): void {
    this.onGoingProcess.clear();
    this.slideButton()?.isConfirmed(false);
  }

  /** Goes back to where a payment begins. */
  protected async leave(): Promise<void> {
    if (this.isOnShopPage()) await this.stack.pop();
    else if (this.isWithinWalletTabs()) await this.stack.popToRoot();
    else await this.navigation.root.setRoot('TabsPage', { selectedTabIndex: 1 });
  }
}
