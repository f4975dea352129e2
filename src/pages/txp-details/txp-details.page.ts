/*
 * Shows one payment proposal and lets the user sign, reject, delete or broadcast it. The txp
 * signal is the centre: ngOnInit fills it from the input, and answers from the service, the
 * merchant's request and the delete timer then update it, while the computed signals derive from
 * it what the user may do. Fetches from the service pass through one queue, whether opening, news
 * or a failed action caused them. The actions hand the current txp to WalletProvider and end by
 * closing the page, or by an error sheet after which the user can try again.
 */
import {
  Component,
  DestroyRef,
  OnDestroy,
  OnInit,
  computed,
  effect,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import {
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
import { cloudUploadOutline } from 'ionicons/icons';
import type { Notification, PayProDetails, Txp } from 'wallet-client';
import { BarCloseButton } from '../../components/bar-close-button/bar-close-button.component';
import {
  PaymentTimeline,
  type TimelineEntry,
  votesOf,
} from '../../components/payment-timeline/payment-timeline.component';
import { WalletCoin } from '../../directives/wallet-coin/wallet-coin';
import { isCancelled } from '../../models/cancelled';
import { translatable } from '../../models/translatable';
import { Turns } from '../../models/turns';
import { UnsettledPayment } from '../../models/unsettled-payment';
import type { PendingTxp, Wallet, WithTexts } from '../../models/wallet';
import { SatToUnitPipe } from '../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { DateFormat } from '../../platform/date-format/date-format';
import { ConfigProvider } from '../../providers/config/config.provider';
import { ErrorSheetProvider } from '../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { FeeProvider } from '../../providers/fee/fee.provider';
import { Logger } from '../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { Overlay } from '../../providers/overlay/overlay';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import { PayproProvider } from '../../providers/paypro/paypro.provider';
import { PlatformProvider } from '../../providers/platform/platform.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcProvider } from '../../providers/twc/twc.provider';
import { TxFormatProvider } from '../../providers/tx-format/tx-format.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { FINISH_MODAL } from '../finish/finish-modal';
import { MultipleOutputsPage } from '../includes/multiple-outputs/multiple-outputs';
import { ExpiryCountdown } from '../payment/expiry-countdown';
import { getFeeRate } from '../payment/miner-fee';
import { ApprovalFooter } from '../slide-to-accept/approval-footer.component';

/** A proposal with what this page knows of it. */
type ShownTxp = WithTexts<Txp> &
  Partial<Record<'pendingForUs' | 'canBeRemoved' | 'removed', boolean>> & {
    feeFiatStr?: string | null;
    /** The fee's share of all that is paid. */
    feeRateStr?: string;
    feeLevelName?: string;
    /**
     * Set only when the merchant's request matches this payment.
     */
    paypro?: PayProDetails;
  };

/**
 * News of other types is ignored. Those listed here lead to a fresh fetch, as the page takes
 * nothing but the proposal's id from the event itself.
 */
const CHANGES = [
  'TxProposalRejectedBy',
  'TxProposalAcceptedBy',
  'transactionProposalRemoved',
  'TxProposalRemoved',
  'NewOutgoingTx',
  'UpdateTx',
];
/**
 * Only after these does a "not found" from a fetch that news caused count as a removal. After the
 * other types it leaves the page as it is.
 */
const REMOVALS = ['transactionProposalRemoved', 'TxProposalRemoved'];

/** Milliseconds for which a higher fee shows before it can be approved. */
const READING_TIME = 1000;

const LAST_SIGNER = translatable({ onPhones: 'Slide to send', elsewhere: 'Click to send' });
const EARLIER_SIGNER = translatable({ onPhones: 'Slide to accept', elsewhere: 'Click to accept' });

/** A payment that waits for its velkers, and what this one can do with it. */
@Component({
  selector: 'page-txp-details',
  imports: [
    ApprovalFooter,
    BarCloseButton,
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
    MultipleOutputsPage,
    PaymentTimeline,
    SatToUnitPipe,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './txp-details.page.html',
})
export class TxpDetailsPage implements OnInit, OnDestroy {
  /**
   * Copied once in ngOnInit, so a later change of this input does not reach txp.
   */
  readonly tx = input.required<PendingTxp>();

  /** As the service had it last. */
  protected readonly txp = signal<ShownTxp>(undefined!);
  /**
   * Assigned in ngOnInit before the first show(), which needs its coin.
   */
  protected wallet!: Wallet;
  /**
   * A plain field and no signal: actionList would not notice a change, so it has to be set before
   * that is first read.
   */
  protected isShared = false;

  protected readonly loading = signal(false);
  /**
   * Set when signing starts. After an error it stays set until the user has closed the error
   * sheet.
   */
  protected readonly hideSlideButton = signal(false);
  /**
   * Takes a function because this initializer runs before ngOnInit has assigned the wallet.
   */
  protected readonly countDown = new ExpiryCountdown(() => this.wallet);
  /** The merchant told nothing of the payment request. */
  private readonly isRequestLost = signal(false);
  /**
   * A lost request counts like an expired one: either way isOpenForUs turns false and the payment
   * is no longer open for approval.
   */
  protected readonly paymentExpired = computed(
    () => this.isRequestLost() || this.countDown.expired(),
  );

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly config = inject(ConfigProvider);
  protected readonly dates = inject(DateFormat);
  private readonly destroyRef = inject(DestroyRef);
  private readonly events = inject(EventsProvider);
  private readonly fees = inject(FeeProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlay = inject(Overlay);
  private readonly overlays = inject(OverlayProvider);
  private readonly payproProvider = inject(PayproProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);
  private readonly slideButton = viewChild(ApprovalFooter);
  private readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  protected readonly icons = { cloudUploadOutline };
  protected readonly currentSpendUnconfirmed = this.config.get().wallet.spendUnconfirmed;

  /**
   * With three required signatures and two accepts, 2 equals 3 - 1 and this velker's approval is
   * the last one, so the text says send. With one accept it says accept. Rejections don't count.
   */
  protected readonly buttonText = computed(() => {
    const { actions, requiredSignatures } = this.txp();
    const accepted = actions.filter(({ type }) => type === 'accept').length;
    const texts = accepted === requiredSignatures - 1 ? LAST_SIGNER : EARLIER_SIGNER;
    return this.translate.instant(this.isPhoneShell ? texts.onPhones : texts.elsewhere);
  });
  protected readonly isOpenForUs = computed(
    () => !this.txp().removed && !!this.txp().pendingForUs && !this.paymentExpired(),
  );
  /** The fee that has been on screen long enough to be read. */
  private readonly seenFee = signal(0);
  /** Whether the fee has just risen, maybe under the finger that approves the payment. */
  protected readonly isFeeUnseen = computed(() => this.txp().fee > this.seenFee());
  /**
   * There are two ways to get here: a proposal that may be removed and has not been, or one with
   * all its approvals that was not broadcast.
   */
  protected readonly canBeDeleted = computed(() => {
    const { removed, canBeRemoved, status, broadcastedOn } = this.txp();
    return (!removed && canBeRemoved) || (status === 'accepted' && !broadcastedOn);
  });
  /**
   * A wallet with a single velker gets an empty timeline, as there is nobody else whose votes
   * could be told.
   */
  protected readonly actionList = computed((): TimelineEntry[] => {
    const { actions, createdOn, creatorName } = this.txp();
    if (!this.isShared) return [];
    return [{ type: 'created', time: createdOn, by: creatorName }, ...votesOf(actions)];
  });

  constructor() {
    // After some minutes every velker may delete the payment, also if it was fetched before that.
    effect((onCleanup) => {
      // Reading txp here makes the effect run again after every update of it. The cleanup drops
      // the old timer first, so there is at most one.
      const { deleteLockTime, status } = this.txp();
      if (!deleteLockTime || status !== 'pending') return;
      // Clearing deleteLockTime ends the cycle: this update runs the effect again, which would
      // otherwise find the time passed and start another timer at once, without end.
      const unlock = () =>
        this.txp.update((txp) => ({ ...txp, deleteLockTime: undefined, canBeRemoved: true }));
      // The lock time is in seconds since the epoch and the timer wants milliseconds from now. A
      // lock of 600 at time 0 gives 600,000 ms; one that has passed gives a negative delay, which
      // fires right away.
      const timer = setTimeout(unlock, deleteLockTime * 1000 - Date.now());
      onCleanup(() => clearTimeout(timer));
    });
  }

  /**
   * The order matters. The wallet comes before show(), and show() before the fetch and the
   * merchant check, which read the id and the coin from txp. Subscribing before the first fetch
   * means that news arriving during it is not missed.
   */
  ngOnInit(): void {
    // A shallow copy, so that setting a property on it does not touch the object that the opener
    // passed in.
    const tx = { ...this.tx() };
    this.wallet = tx.wallet ?? this.profile.getWallet(tx.walletId)!;
    this.isShared = this.wallet.credentials.n > 1;
    this.show(tx);
    // The fee that the page opens with counts as read at once; only a later rise has to wait.
    this.seenFee.set(tx.fee);
    this.events.subscribe('twsEvent', this.onTwsEvent);
    // The list may lack the latest news, which then don't come again.
    void this.updates.take(() => this.updateTxInfo(true));
    // Runs beside the queue of fetches. It only adds the merchant's details to txp, and show()
    // keeps them, so either may finish first.
    if (tx.payProUrl) void this.checkPaypro(tx.payProUrl);
  }

  ngOnDestroy(): void {
    // Unsubscribing needs the very function that was subscribed, which is why onTwsEvent is an
    // arrow function in a field.
    this.events.unsubscribe('twsEvent', this.onTwsEvent);
    this.countDown.stop();
  }

  protected readonly toTime = Date.parse;
  /**
   * Throws on a text that is no absolute URL. The result includes a port that is not the default
   * one.
   */
  protected readonly hostOf = (address: string) => new URL(address).host;

  /**
   * Replaces the whole payment and carries over nothing but paypro. Flags such as pendingForUs or
   * removed vanish unless tx brings them, so a caller has to pass those that still hold. On the
   * first call there is no earlier value, hence the cast.
   */
  private show(tx: Txp): void {
    this.txp.update((shown) => ({
      ...this.txFormat.processTx(this.wallet.coin, tx),
      ...this.displayFeeValues(tx),
      paypro: (shown as ShownTxp | undefined)?.paypro,
    }));
  }

  /**
   * Worked out again at each show(), so that the texts follow a renewed fee.
   */
  private displayFeeValues({ amount, fee, feeLevel = '' }: Txp) {
    return {
      feeFiatStr: this.txFormat.formatAlternativeStr(this.wallet.coin, fee),
      feeRateStr: `${getFeeRate(amount, fee).toFixed(2)}%`,
      feeLevelName: this.fees.getFeeOpts()[feeLevel],
    };
  }

  // The payment request

  private async checkPaypro(payProUrl: string): Promise<void> {
    // An unreachable merchant, one that does not take the coin and one that asks for something
    // else all end in the same catch, and each closes the payment for approval.
    try {
      const paypro = await this.payproProvider.getPayProDetails(payProUrl, this.txp().coin, true);
      if (!paypro) throw new Error('The merchant does not take this coin');
      if (!this.isAskedFor(paypro)) {
        throw new Error(this.translate.instant('The merchant asks for another payment than this.'));
      }
      // The user may have left during the request. A countdown started now would come after
      // ngOnDestroy has stopped it and would go on running.
      if (this.destroyRef.destroyed) return;
      // Patches the current value instead of calling show(), which would drop flags that a fetch
      // has set meanwhile.
      this.txp.update((txp) => ({ ...txp, paypro }));
      this.countDown.paymentTimeControl(paypro.expires);
    } catch (error) {
      this.logger.warn('Error in Payment Protocol:', error);
      if (this.destroyRef.destroyed) return;
      // Nothing sets this back, so the payment stays closed for approval until the page is opened
      // anew.
      this.isRequestLost.set(true);
      this.showErrorInfoSheet(error, this.translate.instant('Error fetching this invoice'));
    }
  }

  /** Any velker can name a merchant's request in a payment to someone else. */
  private isAskedFor({ amount, toAddress, network }: PayProDetails): boolean {
    const { coin, exact, outputs } = this.txp();
    // A bch address can be written in two ways. Both sides are brought to the same form, so that a
    // mere difference in notation is no mismatch.
    const bare = (address = '') =>
      coin === 'bch' ? this.txFormat.toCashAddress(address) : address;
    // A payment with a second output fails even if the first one matches, because the merchant
    // asks for a single one.
    return (
      network === this.wallet.network &&
      outputs.length === 1 &&
      // Merchants give the nearest float, and that of an output is rounded down.
      Number(exact.proposal.outputs[0].amount) === amount &&
      bare(outputs[0].toAddress) === bare(toAddress)
    );
  }

  // What happens at the service meanwhile

  /** One after the other: a late answer would else bring back what has changed since. */
  private readonly updates = new Turns();

  private readonly onTwsEvent = (walletId: string, type: string, { data }: Notification) => {
    if (walletId !== this.wallet.id || !CHANGES.includes(type)) return;
    const { id } = this.txp();
    // News without a proposal id may concern this payment, so it falls back to the page's own id
    // and passes. Only news that names another proposal is dropped.
    if ((data['txProposalId'] ?? id) !== id) return;
    void this.updates.take(() => this.updateTxInfo(REMOVALS.includes(type)));
  };

  /**
   * Fetches the payment and shows it with the flags that its state allows. With mayBeRemoved a
   * "not found" marks it as removed. Any other failure is passed over and the page keeps what it
   * shows, so this does not reject for a failed request.
   */
  private async updateTxInfo(mayBeRemoved: boolean): Promise<void> {
    const { id } = this.txp();
    try {
      const tx = await this.walletProvider.getTxp(this.wallet, id);
      const { velkerId } = this.wallet.credentials;
      // A rejection is a vote as well, so someone who has rejected the payment is not asked again.
      const hasVoted = tx.actions.some((action) => action.velkerId === velkerId);
      const isPending = tx.status === 'pending';
      const isOpen = !hasVoted && isPending;
      // Only a payment that this velker can still approve needs a current fee. For the others the
      // fee stays as proposed.
      const current = isOpen ? await this.renew(tx) : tx;
      // Spreading false adds nothing, so each flag is set only when it holds. While deleteLockTime
      // is present, canBeRemoved is left to the timer in the constructor.
      this.show({
        ...current,
        ...(isOpen && { pendingForUs: true }),
        ...(isPending && !tx.deleteLockTime && { canBeRemoved: true }),
      });
      // Until this fires, a risen fee counts as unseen. If it goes from 10 to 11 and soon after to
      // 12, the first timer sets 11 and 12 is still unseen, so each rise gets its full time. A fee
      // that falls is never above the seen one and needs no wait.
      setTimeout(() => this.seenFee.set(current.fee), READING_TIME);
    } catch (error) {
      if (!mayBeRemoved || !this.isGone(error)) return;
      // Only the flags change, so the user still sees which payment was removed.
      const gone = { removed: true, canBeRemoved: false, pendingForUs: false };
      this.txp.update((txp) => ({ ...txp, ...gone }));
    }
  }

  /** Whether the payment was removed, also when the answer to that got lost. */
  private isGone(error: unknown): boolean {
    return error instanceof this.twc.getErrors().TX_NOT_FOUND;
  }

  /** What the network takes for ether changes, and nobody signs for more than is shown. */
  private renew(tx: Txp): Promise<Txp> {
    // A failed renewal falls back to the payment as fetched. Its error must not reach
    // updateTxInfo, whose catch would discard the fetched state with it.
    return this.walletProvider.renewTxp(this.wallet, tx).catch((error) => {
      this.logger.warn('Could not renew the payment:', error);
      return tx;
    });
  }

  // What the user does

  /** Once at a time: a second tap may come before the busy indicator covers the button. */
  protected onConfirm(): void {
    if (!this.loading()) void this.sign();
  }

  private async sign(): Promise<void> {
    // Set before the first await, so a second onConfirm in the same moment already finds it.
    this.loading.set(true);
    this.hideSlideButton.set(true);
    try {
      // Signs the value that txp holds at this moment, which is the one on screen. A txid in the
      // answer means that the payment has gone out, its absence that further approvals are
      // awaited.
      const { txid } = await this.walletProvider.publishAndSign(this.wallet, this.txp());
      this.onGoingProcess.clear();
      // Others may have signed or sent it in the same moment.
      const finishText = txid
        ? this.translate.instant('Payment Sent')
        : this.translate.instant('Payment Accepted');
      await this.openFinishModal({ finishText });
    } catch (error) {
      this.fail(error, 'Could not send payment');
    }
  }

  protected async reject(): Promise<void> {
    const question = translatable('Are you sure you want to reject this transaction?');
    // The question comes before any state changes, so declining leaves the page as it was.
    if (!(await this.confirm(question))) return;
    this.loading.set(true);
    this.onGoingProcess.set('rejectTx');
    try {
      await this.walletProvider.reject(this.wallet, this.txp());
      this.onGoingProcess.clear();
      await this.close();
    } catch (error) {
      this.fail(error, this.translate.instant('Could not reject payment'));
    }
  }

  protected async remove(): Promise<void> {
    const question = translatable('Are you sure you want to remove this transaction?');
    if (!(await this.confirm(question))) return;
    this.onGoingProcess.set('removeTx');
    // The error becomes a value here. Whatever removeTx resolves with must therefore be falsy on
    // success, or it would be shown as a refusal.
    const refusal = await this.walletProvider
      .removeTx(this.wallet, this.txp())
      .catch((error: unknown) => error);
    this.onGoingProcess.clear();
    const title = this.translate.instant('Could not delete payment proposal');
    // A payment that no longer exists is what the user wanted, so "not found" closes the page like
    // a success.
    if (refusal && !this.isGone(refusal)) this.showErrorInfoSheet(refusal, title);
    else await this.close();
  }

  protected async broadcast(): Promise<void> {
    this.loading.set(true);
    this.onGoingProcess.set('broadcastingTx');
    try {
      await this.walletProvider.broadcastTx(this.wallet, this.txp());
      this.onGoingProcess.clear();
      // The service tells only the others of it.
      this.walletProvider.invalidateCache(this.wallet);
      this.events.publish('Local/TxAction', { walletId: this.wallet.id });
      await this.openFinishModal();
    } catch (error) {
      this.fail(error, 'Could not broadcast payment');
      const { coin, network } = this.txp();
      this.logger.error('Could not broadcast:', coin, network);
    }
  }

  /**
   * The question comes as an untranslated text, which the callers mark with translatable(), and is
   * translated only here.
   */
  private confirm(question: string): Promise<boolean> {
    const title = this.translate.instant('Warning!');
    const text = this.translate.instant(question);
    return this.popup.showConfirm(title, text, null, null, this.destroyRef);
  }

  /** Tells that the payment was sent, unless told otherwise. */
  private async openFinishModal(params: { finishText?: string } = {}): Promise<void> {
    // People would take the page for paid that a link has opened in place of this one.
    const finishComment = this.destroyRef.destroyed ? this.txp().amountStr : undefined;
    const texts = { ...params, finishComment };
    // The page stays beneath until the user has closed the finish modal, and dismisses itself only
    // then.
    await this.overlays.openModal('FinishModalPage', texts, FINISH_MODAL).closed;
    await this.close();
  }

  /** Maybe others were faster. What has become of the payment then shows beneath the reason. */
  private fail(error: unknown, failure: string): void {
    // The busy indicator goes before the sheet appears. After a cancellation there is no fetch,
    // since the user stopped the action and nobody else was faster.
    this.onGoingProcess.clear();
    this.showErrorInfoSheet(error, failure);
    if (!isCancelled(error)) void this.updates.take(() => this.updateTxInfo(true));
  }

  /** The user can try again, and is told why unless they cancelled. */
  private showErrorInfoSheet(error: unknown, failure: string): void {
    this.loading.set(false);
    this.logger.warn('ERROR:', error);
    // The footer may not be rendered at this moment, hence the optional call. Otherwise its
    // confirmed state is taken back for the next attempt.
    this.slideButton()?.isConfirmed(false);
    // Someone who cancelled needs no explanation and gets the button back at once. In the other
    // cases it returns when the sheet has been closed.
    if (isCancelled(error)) {
      this.hideSlideButton.set(false);
      return;
    }
    // For an UnsettledPayment the title does not claim that the action failed.
    const title = error instanceof UnsettledPayment ? this.translate.instant('Error') : failure;
    void this.errorSheet.tell(error, title).then(() => this.hideSlideButton.set(false));
  }

  /**
   * The end of a rejection, a removal and the finish modal alike.
   */
  protected close(): Promise<void> {
    this.loading.set(false);
    this.hideSlideButton.set(false);
    return this.overlay.dismiss();
  }
}
