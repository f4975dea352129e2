/*
 * Shows one transaction of a wallet, stores its memo, switches its confirmation notice and opens
 * it at a block explorer. Loading shows the entry from the wallet's history if there is one, then
 * asks the service; show() puts the result into btx, from which the computed values follow, and
 * starts the requests for note, fiat rate and low amount. Service events for the same coin and
 * network lead through a debounced refresh to the same path. While isMemoEdited is set, nothing
 * that arrives touches the memo text, and a save first waits for the note request under way.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  OnDestroy,
  OnInit,
  computed,
  inject,
  input,
  signal,
} from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonListHeader, IonToggle } from '@ionic/angular';
import type { Notification, TxNote } from 'wallet-client';
import { LabelTip } from '../../components/label-tip/label-tip.component';
import { MemoField } from '../../components/memo-field/memo-field.component';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import {
  PaymentTimeline,
  type TimelineEntry,
  votesOf,
} from '../../components/payment-timeline/payment-timeline.component';
import { CopyToClipboard } from '../../directives/copy-to-clipboard/copy-to-clipboard';
import { env } from '../../environments/environment';
import { debounce } from '../../models/debounce';
import { translatable } from '../../models/translatable';
import { Turns } from '../../models/turns';
import type { TxHistoryItem, Wallet } from '../../models/wallet';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { DateFormat } from '../../platform/date-format/date-format';
import { StatusBar } from '../../platform/status-bar/status-bar';
import { ConfigProvider } from '../../providers/config/config.provider';
import { ErrorSheetProvider } from '../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import { FilterProvider } from '../../providers/filter/filter.provider';
import { Logger } from '../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { RateProvider } from '../../providers/rate/rate.provider';
import { TimeProvider } from '../../providers/time/time.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';
import { TxConfirmNotificationProvider } from '../../providers/tx-confirm-notification/tx-confirm-notification.provider';
import { TxFormatProvider } from '../../providers/tx-format/tx-format.provider';
import { showNote } from '../../providers/wallet/wallet-history';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { MultipleOutputsPage } from '../includes/multiple-outputs/multiple-outputs';
import { PAGE_FRAME } from '../page-frame';
import { getFeeRate } from '../payment/miner-fee';

/**
 * Keyed by the transaction's action. The actions invalid and failed have no entry here, as
 * UNPAID_TEXTS covers them.
 */
const TEXTS = translatable({
  sent: { title: 'Sent Funds', done: 'Sent', pending: 'Sending' },
  received: { title: 'Received Funds', done: 'Received', pending: 'Receiving' },
  moved: { title: 'Moved Funds', done: 'Moved', pending: 'Moving' },
});

const UNPAID_TEXTS = translatable({
  invalid: 'Not paid. Another payment took its place.',
  failed: 'Failed. Nothing was paid; the fee is gone.',
});

/** One transaction of a wallet, with a memo that all velkers share. */
@Component({
  selector: 'page-tx-details',
  imports: [
    CopyToClipboard,
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonToggle,
    LabelTip,
    MemoField,
    MultipleOutputsPage,
    PAGE_FRAME,
    PaymentTimeline,
    TranslatePipe,
  ],
  templateUrl: './tx-details.page.html',
})
export class TxDetailsPage implements OnInit, OnDestroy {
  readonly walletId = input.required<string>();
  readonly txid = input.required<string>();

  private readonly errorSheet = inject(ErrorSheetProvider);
  protected readonly dates = inject(DateFormat);
  protected readonly time = inject(TimeProvider);
  private readonly config = inject(ConfigProvider);
  private readonly confirmNotification = inject(TxConfirmNotificationProvider);
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(EventsProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly filter = inject(FilterProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly rate = inject(RateProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);

  protected readonly lowAmountHelp = env.lowAmountHelp;
  protected readonly unconfirmedHelp = env.unconfirmedHelp;
  /**
   * Set in ngOnInit, because required inputs can't be read while the class is being constructed.
   * It is no signal, so the computed values that use it are only worked out again when btx
   * changes.
   */
  protected wallet!: Wallet;
  protected isShared = false;
  /**
   * Undefined until show() has run. Until then isUnconfirmed, icon, fee and actionList throw when
   * read, so the template may ask for them only once this is set.
   */
  protected readonly btx = signal<TxHistoryItem | undefined>(undefined);
  /** What it was worth then, or else what it is worth now. */
  protected readonly fiatRateStr = signal('');
  protected readonly lowAmount = signal(false);

  /** Whether the user may ask for a notice of this transaction, as there are none for all. */
  protected readonly txsUnsubscribedForNotifications =
    !this.config.get().confirmedTxsNotifications?.enabled;
  protected readonly txNotification = signal(false);

  protected readonly txMemo = signal('');
  /** What was typed and isn't stored yet, which nothing that arrives may replace. */
  private isMemoEdited = false;
  /**
   * The latest request for the note, which saveMemo waits for. It doesn't reject when the request
   * fails, as updateMemo catches that, so a failed fetch can't stop a save.
   */
  private noteUpdate?: Promise<void>;
  /**
   * One save after the other: a memo that gets to the service late would else replace the one typed
   * after it.
   */
  private readonly memoSaves = new Turns();

  /** What is said of a payment that was not made. */
  protected readonly unpaidText = computed(() => {
    const action = this.btx()?.action;
    return action === 'invalid' || action === 'failed' ? UNPAID_TEXTS[action] : undefined;
  });
  /**
   * Undefined before the transaction is there and for a payment that was not made, so the template
   * needs a case for both.
   */
  protected readonly texts = computed(() => {
    const action = this.btx()?.action;
    return action && action !== 'invalid' && action !== 'failed' ? TEXTS[action] : undefined;
  });
  /**
   * Missing confirmations count as unconfirmed too, since undefined > 0 is false. A payment that
   * was not made is neither confirmed nor unconfirmed.
   */
  protected readonly isUnconfirmed = computed(
    () => !this.unpaidText() && !(this.btx()!.confirmations > 0),
  );
  /**
   * Zero and missing differ here: 0 gives the confirming icon, undefined gives none, and 3 with
   * the action 'sent' gives icon-sent.svg.
   */
  protected readonly icon = computed(() => {
    const { action, confirmations } = this.btx()!;
    if (this.unpaidText()) return undefined;
    if (confirmations === 0) return 'assets/img/tx-action/icon-confirming.svg';
    return confirmations ? `assets/img/tx-action/icon-${action}.svg` : undefined;
  });
  /** As the list of recipients wants it. */
  protected readonly payment = computed(() => {
    const { coin, network } = this.wallet;
    return { ...this.btx()!, coin, network };
  });
  /**
   * There is no fee to show when it is zero or missing, or when the payment was not made. The rate
   * gets two decimals, so 0.5 reads 0.50%.
   */
  protected readonly fee = computed(() => {
    const { amount, fees } = this.btx()!;
    if (!fees || this.unpaidText()) return undefined;
    return {
      fiat: this.txFormat.formatAlternativeStr(this.wallet.coin, fees),
      rate: `${getFeeRate(amount, fees).toFixed(2)}%`,
    };
  });
  /**
   * Only a shared wallet's own payments have a timeline. It begins with the proposal, goes on with
   * the votes and ends with the broadcast. Without createdOn the first entry takes the
   * transaction's time, the same as the last.
   */
  protected readonly actionList = computed((): TimelineEntry[] => {
    const { action, actions = [], createdOn, creatorName, time } = this.btx()!;
    if (!this.isShared || !['sent', 'moved'].includes(action)) return [];
    return [
      { type: 'created', time: createdOn ?? time, by: creatorName },
      ...votesOf(actions),
      { type: 'broadcasted', time },
    ];
  });

  ngOnInit(): void {
    // Comes first, because the event handler and loadTx both read the wallet.
    this.wallet = this.profile.getWallet(this.walletId())!;
    this.isShared = this.wallet.credentials.n > 1;
    this.events.subscribe('twsEvent', this.onTwsEvent);
    this.confirmNotification.checkIfEnabled(this.txid()).then(
      (isEnabled) => this.txNotification.set(isEnabled),
      () => undefined, // It is logged already.
    );
    void this.loadTx();
  }

  ionViewWillEnter(): void {
    void this.statusBar.styleDefault();
  }

  ionViewWillLeave(): void {
    // Stores what was typed.
    this.element.querySelector<HTMLElement>(':focus')?.blur();
    void this.statusBar.styleBlackOpaque();
  }

  ngOnDestroy(): void {
    this.events.unsubscribe('twsEvent', this.onTwsEvent);
  }

  /**
   * An arrow function in a field, so that `this` holds when the provider calls it and unsubscribe
   * gets the same reference as subscribe. The wallet id in the event is ignored; coin and network
   * decide.
   */
  private readonly onTwsEvent = (_: string, type: string, { data }: Notification) => {
    const { coin, network } = this.wallet;
    // Another payment may have taken its place.
    if (type !== 'NewBlock' && type !== 'UpdateTx') return;
    if (data.coin === coin && data.network === network) this.refresh();
  };

  /** Blocks come in bursts. */
  private readonly refresh = debounce(() => {
    // A call that is still waiting can outlive the page, since ngOnDestroy only ends the
    // subscription.
    if (!this.destroyRef.destroyed) void this.updateTx();
  }, 1000);

  /** What is known shows at once, and stays as long as the service can't be reached. */
  private async loadTx(): Promise<void> {
    const known = this.wallet.completeHistory?.find(({ txid }) => txid === this.txid());
    if (known) {
      this.show(known);
      // Handing over the known entry spares a second show() if the service gives back the same
      // object.
      await this.updateTx(known);
      return;
    }
    // Only an unknown transaction needs the busy sign, as there is nothing else to look at.
    // updateTx catches a failed request, so the sign is cleared then too.
    this.onGoingProcess.set('loadingTxInfo');
    await this.updateTx();
    this.onGoingProcess.clear();
  }

  /**
   * A refresh passes no `shown`, so its entry is shown in any case and the note, rate and low
   * amount are asked for again.
   */
  private async updateTx(shown?: TxHistoryItem): Promise<void> {
    try {
      const entry = await this.walletProvider.getTx(this.wallet, this.txid());
      if (entry !== shown) this.show(entry);
    } catch (error) {
      const { message } = error as Error;
      // With nothing on screen any error closes the page. Otherwise only a transaction that can't
      // be found does; a history still being fetched leads to another try, and other errors leave
      // the page as it is.
      if (!this.btx() || message === 'Could not get transaction') void this.leave(error);
      else if (message === 'HISTORY_IN_PROGRESS') this.refresh();
      else this.logger.warn('Could not update the transaction:', error);
    }
  }

  private show(entry: TxHistoryItem): void {
    // The copy makes sure that the signal gets a new object. Setting a signal to the reference it
    // already holds would update nothing.
    const tx = { ...this.txFormat.processTx(this.wallet.coin, entry) };
    this.btx.set(tx);
    this.lowAmount.set(!!tx.lowAmount);
    this.showMemo(tx);
    // Started after btx is set, because updateMemo compares the fetched note with the one in btx.
    this.noteUpdate = this.updateMemo();
    void this.updateFiatRate(tx);
    // Replaces the flag set above once the wallet's limit is known. An amount equal to the limit
    // is not low, and a limit of 0 makes none low.
    this.walletProvider.getLowAmount(this.wallet).then(
      (lowAmount) => this.lowAmount.set(tx.amount < lowAmount),
      (error) => this.logger.warn('Error getting low amounts:', error),
    );
  }

  /**
   * Closes the page before it shows the alert. The check below relies on a page opened later being
   * the next sibling in the DOM.
   */
  private async leave(error: unknown): Promise<void> {
    this.logger.warn('Error getting transaction:', error);
    // A page that has been opened over this one meanwhile, such as a payment, must stay.
    if (this.destroyRef.destroyed || this.element.nextElementSibling) return;
    await this.stack.pop();
    const text = this.translate.instant('Transaction not available at this time');
    await this.popup.showAlert('Error', text);
  }

  private async updateFiatRate({ time, ...tx }: TxHistoryItem): Promise<void> {
    const { coin } = this.wallet;
    const { alternativeIsoCode } = this.config.get().wallet.settings;
    // The transaction's time is in seconds and the rate is asked for in milliseconds: 1 becomes
    // '1000'.
    const ts = `${time * 1000}`;
    const answer = await this.rate.getHistoricFiatRate(alternativeIsoCode, coin, ts);
    if (!tx.amountValueStr) return;
    const rate = answer?.rate;
    // Without a rate for that time the amount's present worth is shown, or nothing if that is
    // missing as well.
    if (!rate) {
      this.fiatRateStr.set(tx.alternativeAmountStr ?? '');
      return;
    }
    const toText = (amount: number) =>
      `${this.filter.formatFiatAmount(amount.toFixed(2))} ${alternativeIsoCode}`;
    // The commas must go, as Number('2,000.00') is NaN. The unrounded rate is used: 1234.567 ×
    // 2000 gives 2469134.00, while the rate shown next to it is rounded to 1234.57.
    const value = toText(rate * Number(tx.amountValueStr.replaceAll(',', '')));
    this.fiatRateStr.set(`${value} @ ${toText(rate)} per ${coin.toUpperCase()}`);
  }

  // The memo

  private showMemo({ note, message }: TxHistoryItem): void {
    // A note wins over the message even when its body is '', so a memo that somebody emptied stays
    // empty.
    if (!this.isMemoEdited) this.txMemo.set((note ? note.body : message) ?? '');
  }

  private async updateMemo(): Promise<void> {
    try {
      const note = await this.walletProvider.getTxNote(this.wallet, this.txid());
      // Read after the request, so that a save which ended meanwhile is seen. If the shown note
      // has editedOn 2 and the fetched one 1, the fetched one is dropped; with equal times it is
      // taken.
      const shown = this.btx()!.note;
      // A note that was written meanwhile stays.
      if (note && !(shown && shown.editedOn > note.editedOn)) this.setNote(note);
    } catch (error) {
      this.logger.warn('Could not fetch transaction note:', error);
    }
  }

  /**
   * Brings a note to the three places that hold it: btx, the memo text unless that is being
   * edited, and the wallet's history, from which the page is filled when it is opened again.
   */
  private setNote(note: TxNote): void {
    const tx = { ...this.btx()!, note };
    this.btx.set(tx);
    this.showMemo(tx);
    showNote(this.wallet, note);
  }

  protected editMemo(text: string): void {
    this.isMemoEdited = true;
    this.txMemo.set(text);
  }

  protected saveMemoInfo(): Promise<void> {
    return this.memoSaves.take(() => this.saveMemo());
  }

  private async saveMemo(): Promise<void> {
    // A memo that only stood there must not replace what another velker has written since.
    if (!this.isMemoEdited) return;
    // Another velker's note may be on its way.
    await this.noteUpdate;
    // Read when the save has its turn, not when it was asked for. If more was typed during the
    // wait, this save takes the newest text, and the next one in line finds nothing edited and
    // ends.
    const body = this.txMemo();
    // Text equal to the stored note needs no request. Without a note the right side is undefined,
    // so an emptied message, '', still differs and is stored.
    if (body === this.btx()!.note?.body) {
      this.isMemoEdited = false;
      return;
    }
    this.logger.info('Saving memo');
    try {
      const note = await this.walletProvider.editTxNote(this.wallet, { txid: this.txid(), body });
      // It may have been typed on meanwhile.
      if (this.txMemo() === body) this.isMemoEdited = false;
      // Must follow the line that clears the flag, because showMemo skips the text while it is
      // set. If typing went on, the flag stays, the newer text remains in the field and the next
      // save stores it.
      this.setNote(note);
      this.logger.info('Tx Note edited');
    } catch (error) {
      // isMemoEdited stays set, so the typed text is kept and leaving the field again makes
      // another try.
      this.logger.error('Could not save tx comment', error);
      const title = this.translate.instant('Could not save the memo');
      void this.errorSheet.tell(error, title);
    }
  }

  protected txConfirmNotificationChange(isWanted: boolean): void {
    const txid = this.txid();
    // The toggle follows the user at once and doesn't wait for the service.
    this.txNotification.set(isWanted);
    const change = isWanted
      ? this.confirmNotification.subscribe(this.wallet, { txid })
      : this.confirmNotification.unsubscribe(this.wallet, txid);
    change.catch((error) =>
      this.popup.showAlert(this.translate.instant('Error'), this.twcError.msg(error)),
    );
  }

  // Outside pages

  protected viewOnBlockchain(): void {
    const { coin, network } = this.wallet;
    // The configured value is the explorer's address without a scheme, up to the point where the
    // network or TX follows. For btc on livenet, 'mainnet/tx/' and the id are added to it; any
    // network but testnet counts as mainnet.
    const blockexplorerUrl = this.config.getDefaults().blockExplorerUrl[coin];
    const url =
      coin === 'nvx'
        ? `http://${blockexplorerUrl}TX?loading=true&TX=${this.txid()}`
        : `https://${blockexplorerUrl}${network === 'testnet' ? 'testnet' : 'mainnet'}/tx/${this.txid()}`;
    const message = this.translate.instant('View Transaction on Scryline');
    const [open, goBack] = [
      this.translate.instant('Open Scryline'),
      this.translate.instant('Go Back'),
    ];
    void this.externalLinks.open(url, true, null, message, open, goBack);
  }

  protected readMore(event: Event): void {
    // Keeps the browser from following the link itself, as the page is opened only after asking.
    event.preventDefault();
    const message = this.translate.instant('Read more in our support page');
    void this.externalLinks.openAfterAsking(this.lowAmountHelp, message);
  }

  protected openExternalLink(url: string): void {
    const message = this.translate.instant(
      'Help and support information is available at the website.',
    );
    void this.externalLinks.openAfterAsking(url, message);
  }
}
