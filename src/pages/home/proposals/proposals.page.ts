/*
 * Lists payment proposals by status and wallet, and signs several of one wallet in a single go.
 * Entering the page, finished wallet updates and, in the desktop shell, window focus all lead to a
 * refresh, which first trims the selection to what is still pending and then rebuilds the
 * sections. Approval takes the selected payments, renews them, asks about fees that are high or
 * have risen, signs, and reports successes and failures. The selection signals are shared by both
 * paths, so signing works on the array it read at the start.
 */
import {
  Component,
  DestroyRef,
  OnDestroy,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonCheckbox,
  IonContent,
  IonHeader,
  IonIcon,
  IonList,
  IonListHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { checkmarkDoneOutline, close, listOutline } from 'ionicons/icons';
import type { Txp } from 'wallet-client';
import { BackButtonComponent } from '../../../components/back-button/back-button.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { WalletCoin } from '../../../directives/wallet-coin/wallet-coin';
import { isCancelled } from '../../../models/cancelled';
import { translatable } from '../../../models/translatable';
import type { PendingTxp, Wallet } from '../../../models/wallet';
import { SatToUnitPipe } from '../../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressBookProvider } from '../../../providers/address-book/address-book.provider';
import type { AddressBook } from '../../../providers/address-book/contacts';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import type { Topics } from '../../../providers/events/topics';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { FINISH_MODAL } from '../../finish/finish-modal';
import { TxpPage } from '../../includes/txp/txp';
import { getFeeRate, isHighFee } from '../../payment/miner-fee';
import { ApprovalFooter } from '../../slide-to-accept/approval-footer.component';

/** The proposals of one wallet that this velker has treated alike. */
interface Card {
  walletId: string;
  /**
   * May be absent; signing then looks the wallet up in the profile by its id.
   */
  wallet?: Wallet;
  txps: PendingTxp[];
  /**
   * True just for pending payments, and from two of them on.
   */
  multipleSignAvailable: boolean;
}

interface Section {
  title: string;
  type: PendingTxp['statusForUs'];
  data: Card[];
}

/**
 * The order here is the order of the sections. Each one is built on every refresh, with empty data
 * if no payment has its status.
 */
const SECTIONS = translatable([
  { type: 'pending', title: 'Payment Proposal' },
  { type: 'accepted', title: 'Accepted' },
  { type: 'rejected', title: 'Rejected' },
]);

type Update = Pick<Topics['Local/WalletUpdate'][0], 'finished'>;

/** How many payments are listed, of all wallets together. */
const LIMIT = 50;

/** All payments that wait for signatures. Several of one wallet can be signed at once. */
@Component({
  selector: 'page-proposals',
  imports: [
    ApprovalFooter,
    BackButtonComponent,
    IonButton,
    IonButtons,
    IonCheckbox,
    IonContent,
    IonHeader,
    IonIcon,
    IonList,
    IonListHeader,
    IonTitle,
    IonToolbar,
    SatToUnitPipe,
    TranslatePipe,
    TxpPage,
    WalletCoin,
  ],
  templateUrl: './proposals.page.html',
})
export class ProposalsPage implements OnDestroy {
  /** Without it, all wallets are listed. */
  readonly walletId = input<string>();

  protected readonly allTxps = signal<readonly Section[]>([]);
  protected readonly addressbook = signal<AddressBook>({});
  /** While payments of this wallet are being selected. */
  protected readonly walletIdSelectedToSign = signal<string | undefined>(undefined);
  /**
   * Holds payments of one wallet, since starting on another wallet empties it first. It is
   * replaced and not mutated, which the computed below and the cards that share their array with
   * it rely on.
   */
  protected readonly txpsToSign = signal<readonly PendingTxp[]>([]);
  /**
   * Ids rather than objects, because a refresh may bring new objects for the same payments.
   */
  protected readonly checked = computed(() => new Set(this.txpsToSign().map(({ id }) => id)));

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly addressBookProvider = inject(AddressBookProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);
  /**
   * Undefined while no footer is rendered, hence the optional calls on it.
   */
  private readonly slideButton = viewChild(ApprovalFooter);
  protected readonly icons = { checkmarkDoneOutline, close, listOutline };

  /** Whether the page is on top of its stack, and may take itself off. */
  private isOnTop = false;
  private isSigning = false;

  constructor() {
    // The handler is an arrow function kept in a field: it keeps `this`, and the same reference
    // can be unsubscribed later.
    this.events.subscribe('Local/WalletUpdate', this.updatePendingProposals);
    if (inject(PlatformProvider).isDesktopShell) addEventListener('focus', this.onWindowFocus);
  }

  ngOnDestroy(): void {
    this.events.unsubscribe('Local/WalletUpdate', this.updatePendingProposals);
    // Does nothing where the listener was not added, so the platform needs no second check.
    removeEventListener('focus', this.onWindowFocus);
  }

  ionViewWillEnter(): void {
    // Must come before the refresh, or an empty list would not close the page.
    this.isOnTop = true;
    this.stack.swipeBack = false;
    void this.updateAddressBook();
    void this.updatePendingProposals();
  }

  ionViewWillLeave(): void {
    // From here on a refresh may still empty the list, but it must not pop a page that lies above
    // this one.
    this.isOnTop = false;
    this.stack.swipeBack = true;
  }

  /**
   * The wrapper drops the focus event. Passed on, it would be taken for an update without
   * `finished`, and the refresh would be skipped.
   */
  private readonly onWindowFocus = () => void this.updatePendingProposals();

  // The list

  private async updateAddressBook(): Promise<void> {
    // If loading fails, the names loaded before stay in place.
    try {
      this.addressbook.set(await this.addressBookProvider.list());
    } catch (error) {
      this.logger.error(error);
    }
  }

  /**
   * Called without an argument it always refreshes; as an event handler it waits for the update
   * that is marked finished. On failure the list and the selection stay as they were.
   */
  private readonly updatePendingProposals = async (update: Update = { finished: true }) => {
    if (!update.finished) return;
    try {
      const { txps } = await this.profile.getTxps({ limit: LIMIT });
      const walletId = this.walletId();
      this.show(walletId ? txps.filter((txp) => txp.walletId === walletId) : txps);
    } catch (error) {
      this.logger.error(error);
    }
  };

  private show(txps: PendingTxp[]): void {
    // Accepted and rejected payments are left out, so one that has been settled drops out of the
    // selection even though it is still listed.
    this.keepSelection(txps.filter(({ statusForUs }) => statusForUs === 'pending'));
    this.allTxps.set(
      SECTIONS.map(({ type, title }) => ({
        type,
        title,
        data: this.groupByWallets(txps.filter(({ statusForUs }) => statusForUs === type)),
      })),
    );
    if (txps.length || !this.isOnTop) return;
    // News may come again before the page is gone.
    this.isOnTop = false;
    void this.stack.pop();
  }

  private groupByWallets(txps: PendingTxp[]): Card[] {
    // A Set keeps the order of first appearance, so cards follow the order of the payments. With
    // family, family, boat there are two cards, of two payments and of one, and only the first can
    // offer signing several.
    const walletIds = new Set(txps.map(({ walletId }) => walletId));
    return [...walletIds].map((walletId) => {
      const ofWallet = txps.filter((txp) => txp.walletId === walletId);
      // There is at least one payment, as the id was taken from this list. The caller has filtered
      // by status, so the first one's status holds for the whole card.
      const [{ wallet, statusForUs }] = ofWallet;
      const multipleSignAvailable = statusForUs === 'pending' && ofWallet.length > 1;
      return { walletId, wallet, txps: ofWallet, multipleSignAvailable };
    });
  }

  // The selection

  /** Begins to select payments of a wallet, or ends it. */
  protected signMultipleProposals({ walletId }: Card): void {
    // Read before the reset, which clears it. Tapping the same wallet again ends the selection,
    // while another wallet starts with nothing selected.
    const isSelecting = this.walletIdSelectedToSign() === walletId;
    this.resetMultiSignValues();
    if (!isSelecting) this.walletIdSelectedToSign.set(walletId);
  }

  protected selectAll({ txps }: Card): void {
    this.txpsToSign.set(txps);
  }

  protected txpSelectionChange(txp: PendingTxp): void {
    // `checked` still reflects the selection before this update. With rent and food selected, food
    // leaves rent alone, and fuel would be appended at the end.
    this.txpsToSign.update((txps) =>
      this.checked().has(txp.id) ? txps.filter(({ id }) => id !== txp.id) : [...txps, txp],
    );
  }

  /** What others have settled meanwhile is no longer shown, and can't be signed. */
  private keepSelection(open: PendingTxp[]): void {
    const ids = new Set(open.map(({ id }) => id));
    this.txpsToSign.update((txps) => txps.filter(({ id }) => ids.has(id)));
    // The mode lasts while the wallet has something pending, even if nothing is selected at the
    // moment. Outside the mode no id matches, and the reset changes nothing.
    const isShown = open.some(({ walletId }) => walletId === this.walletIdSelectedToSign());
    if (!isShown) this.resetMultiSignValues();
  }

  private resetMultiSignValues(): void {
    this.txpsToSign.set([]);
    this.walletIdSelectedToSign.set(undefined);
  }

  /** Once at a time: a second tap may come before the busy indicator covers the button. */
  protected async onApproved(): Promise<void> {
    // Nothing is awaited between the check and the assignment, so two taps can't both get through.
    if (this.isSigning) return;
    this.isSigning = true;
    await this.sign();
    // A refused fee and a failed signing both return normally from `sign`, so another try is
    // possible afterwards.
    this.isSigning = false;
  }

  private async sign(): Promise<void> {
    // Needs at least one selected payment. The array is kept because a refresh during the waits
    // below may replace the selection, and fees are compared with it by index.
    const published = this.txpsToSign();
    const wallet = published[0].wallet ?? this.profile.getWallet(published[0].walletId)!;
    this.onGoingProcess.set('calculatingFee');
    // The results keep the order of `published`, which `confirmFees` depends on. `renew` catches
    // its own failures, so one payment can't make the whole batch reject.
    const txps = await Promise.all(published.map((txp) => this.renew(wallet, txp)));
    this.onGoingProcess.clear();
    // After a refusal the selection stays, and nothing has been signed yet.
    if (!(await this.confirmFees(txps, published))) {
      this.slideButton()?.isConfirmed(false);
      return;
    }
    let results: (Txp | string)[];
    try {
      results = await this.walletProvider.signMultipleTxps(wallet, txps);
    } catch (error) {
      this.logger.error('Sign multiple transaction proposals failed:', error);
      this.onGoingProcess.clear();
      // Someone who cancelled knows it already, so that is logged but not shown.
      if (!isCancelled(error)) void this.errorSheet.tell(error);
      this.slideButton()?.isConfirmed(false);
      return;
    }
    // Ends the selection even if some results are failures; those are told as a count, and have to
    // be selected anew.
    this.resetMultiSignValues();
    this.onGoingProcess.clear();
    this.tellOf(results);
    this.events.publish('Local/TxAction', { walletId: wallet.id });
  }

  /** What the network takes for ether changes. One that can't be renewed fails when it is signed. */
  private async renew(wallet: Wallet, txp: PendingTxp): Promise<PendingTxp> {
    try {
      // Renewed fields win, and whatever the answer lacks is kept from the listed payment.
      return { ...txp, ...(await this.walletProvider.renewTxp(wallet, txp)) };
    } catch (error) {
      this.logger.warn('Could not renew the payment:', error);
      return txp;
    }
  }

  /** The list shows no fees, and another velker may have set any. */
  private async confirmFees(
    txps: readonly PendingTxp[],
    published: readonly PendingTxp[],
  ): Promise<boolean> {
    for (const [index, { amount, amountStr, coin, fee }] of txps.entries()) {
      const isHigh = isHighFee(amount, fee);
      // Asks if the fee is high, or if it exceeds the published one. A modest fee that stayed
      // equal or fell passes without a question.
      if (!isHigh && fee <= published[index].fee) continue;
      const share = Math.round(getFeeRate(amount, fee));
      // The share takes precedence: a fee that is both high and risen is told as a percentage. For
      // 100,000 on top of 300,000 that is 25.
      const text = isHigh
        ? this.translate.instant('The miner fee takes {share}% of these funds.', { share })
        : `${this.translate.instant('Miner Fee')}: ${this.txFormat.formatAmountStr(coin, fee)}`;
      // One question at a time, and the first refusal stops the batch, including payments already
      // agreed to.
      if (!(await this.popup.showConfirm(amountStr, text, null, null, this.page))) return false;
    }
    return true;
  }

  private tellOf(results: (Txp | string)[]): void {
    // A string stands for a failure. Of two transactions and one string, one has failed and two
    // are signed, so both messages appear; an empty result brings neither.
    const txpsFailed = results.filter((result) => typeof result === 'string').length;
    const txpsSuccess = results.length - txpsFailed;
    if (txpsFailed) {
      // `instant` gets no parameters here: the double braces are filled in afterwards by
      // `replaceParameters`.
      const text = this.translate.instant(
        'There was problem while trying to sign {{txpsFailed}} of your transactions proposals. Please, try again',
      );
      void this.errorSheet.tell(this.replaceParameters.replace(text, { txpsFailed }));
    }
    if (txpsSuccess) {
      const text =
        txpsSuccess > 1
          ? this.translate.instant('{{txpsSuccess}} proposals signed')
          : this.translate.instant('{{txpsSuccess}} proposal signed');
      const finishText = this.replaceParameters.replace(text, { txpsSuccess });
      this.overlays.openModal('FinishModalPage', { finishText, cssClass: 'success' }, FINISH_MODAL);
    }
  }
}
