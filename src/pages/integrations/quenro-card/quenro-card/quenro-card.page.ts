/*
 * Loads the balance and the transactions of a payment card for a chosen period and groups them for
 * the template. Every load goes through `update`, called at the start, on a new range and on the
 * return to a page whose load failed. It ends in `show` or `fail`, which set the signals that
 * `balance` and `groups` are derived from. When the period holds no transactions, a second request
 * over all time decides on `getStarted` before the first answer is shown.
 */
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import {
  IonButton,
  IonList,
  IonListHeader,
  IonSelect,
  IonSelectOption,
  IonSpinner,
} from '@ionic/angular';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { NoLowFee } from '../../../../directives/no-low-fee/no-low-fee';
import { env } from '../../../../environments/environment';
import { decimalText, toNumber } from '../../../../models/decimals';
import { translatable } from '../../../../models/translatable';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { DateFormat } from '../../../../platform/date-format/date-format';
import { StatusBar } from '../../../../platform/status-bar/status-bar';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import { Logger } from '../../../../providers/logger/logger';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import type { ActivityEntry, CardHistory } from '../../../../providers/quenro-card/activity';
import {
  type HistoryPeriod,
  type PaymentCard,
  QuenroCardProvider,
} from '../../../../providers/quenro-card/quenro-card.provider';
import { TimeProvider } from '../../../../providers/time/time.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../../providers/twc-error/twc-error.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { CardItemPage, type ShownEntry } from './card-item';

type History = CardHistory & { txs: ActivityEntry[] };

interface Group {
  name?: string;
  /** The address of an article. */
  help?: string;
  entries: ShownEntry[];
}

type DateRange = 'last30Days' | 'lastMonth' | 'all';

/** One payment card: what is on it, and what has happened to it. */
@Component({
  selector: 'page-quenro-card',
  imports: [
    CardItemPage,
    IonButton,
    IonList,
    IonListHeader,
    IonSelect,
    IonSelectOption,
    IonSpinner,
    NoLowFee,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './quenro-card.page.html',
})
export class QuenroCardPage implements OnInit {
  readonly id = input.required<string>();

  private readonly cards = inject(QuenroCardProvider);
  private readonly dates = inject(DateFormat);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly isIOS = inject(PlatformProvider).isIOS;
  private readonly logger = inject(Logger);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly time = inject(TimeProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  protected readonly card = signal<PaymentCard | undefined>(undefined);
  /** The balance that the service has just told. Null if it could not be loaded. */
  private readonly loadedBalance = signal<number | null | undefined>(undefined);
  /**
   * Undefined means that no load has ended yet, so the stored card's balance stands in. Null after
   * a failure is passed on, so that the old balance does not pass for a current one.
   */
  readonly balance = computed(() => {
    const loaded = this.loadedBalance();
    return loaded === undefined ? this.card()?.balance : loaded;
  });
  readonly dateRange = signal<DateRange>('last30Days');
  readonly loadingHistory = signal(false);
  /** Nothing has ever happened to the card. */
  readonly getStarted = signal(false);
  private readonly txs = signal<readonly ShownEntry[]>([]);
  /** Completed entries have a title only if others stand above them. */
  readonly groups = computed(() => {
    const groups: Group[] = [
      {
        name: translatable('Confirming'),
        help: env.cardConfirmationHelp,
        entries: this.filter('confirming'),
      },
      {
        name: translatable('Pre-Auth Holds'),
        help: env.cardHoldHelp,
        entries: this.filter('preAuth'),
      },
    ].filter(({ entries }) => entries.length);
    const name = groups.length ? translatable('Completed') : undefined;
    // The completed group stays even when it is empty, unlike the two above, so there is at least
    // one group.
    return [...groups, { name, entries: this.filter('completed') }];
  });

  /** Counts the requests: an answer that comes late must not replace a newer one. */
  private requests = 0;
  /**
   * Starts true, so that the first `ionViewWillEnter` is not taken for a return and an early
   * failure is still told.
   */
  private isShown = true;

  ngOnInit(): void {
    const cardId = this.id();
    if (!cardId) {
      void this.stack.pop();
      return;
    }
    // The default `[]` covers an answer without cards: `card` is then undefined.
    this.cards.get({ cardId, noRefresh: true }, (_error, [card] = []) => this.card.set(card));
    this.update();
  }

  ionViewWillEnter(): void {
    if (this.isIOS) void this.statusBar.styleLightContent();
    // It failed while another page stood over this one.
    if (!this.isShown && this.loadedBalance() === null) this.update();
    // Set last, because the check above needs to know that the page was away.
    this.isShown = true;
  }

  ionViewWillLeave(): void {
    if (this.isIOS) void this.statusBar.styleDefault();
    this.isShown = false;
  }

  protected formatBalance(balance: number): string {
    return `${decimalText(balance, 2, 2)} ${this.card()?.currency ?? ''}`;
  }

  selectRange(range: DateRange): void {
    // The range has to be set first: `update` reads it from the signal.
    this.dateRange.set(range);
    this.update();
  }

  topUp(): void {
    const currency = this.card()?.currency;
    void this.stack.push('AmountPage', {
      id: this.id(),
      nextPage: 'QuenroCardTopUpPage',
      currency,
    });
  }

  openExternalLink(url: string): void {
    const message = this.translate.instant(
      'Help and support information is available at the website.',
    );
    void this.externalLinks.openAfterAsking(url, message);
  }

  /** Loads what happened in the chosen time, and the balance. */
  update(): void {
    // Each request remembers its own number. After three calls the counter is 3, so the answers to
    // 1 and 2 return early and leave the loading flag to the third.
    const request = ++this.requests;
    this.loadingHistory.set(true);
    this.cards.updateHistory(this.id(), periodOf(this.dateRange()), (error, history) => {
      if (request !== this.requests) return;
      this.loadingHistory.set(false);
      if (error || !history) {
        void this.fail(error);
      } else {
        this.setGetStarted(history, () => {
          // Checked again, because the look at all time may have taken long enough for a newer
          // request to start.
          if (request === this.requests) this.show(history);
        });
      }
    });
  }

  private show({ txs, currentCardBalance }: History): void {
    // Dates become text once, here. "10 minutes ago" therefore stays as it is until the next load.
    this.txs.set(txs.map((tx) => ({ ...tx, date: this.dateText(tx.date) })));
    const balance = toNumber(currentCardBalance);
    // A balance that is no number counts as not loaded, so `ionViewWillEnter` asks again after the
    // page was left.
    this.loadedBalance.set(Number.isFinite(balance) ? balance : null);
  }

  private async fail(error: unknown): Promise<void> {
    this.logger.error('Could not load the history of the card:', error);
    // Entries of the range shown before must not stand under a range that failed to load.
    this.txs.set([]);
    this.loadedBalance.set(null);
    // The null balance set above is what `ionViewWillEnter` looks for later, so nothing is lost by
    // staying silent here.
    if (!this.isShown) return;
    const text = this.translate.instant('Could not get transactions');
    await this.popup.showAlert(this.twcError.msg(error), text);
    await this.stack.pop();
  }

  /** Finds out whether a time without transactions is all that there ever was. */
  private setGetStarted({ transactionList }: History, then: () => void): void {
    // Any transaction in the period already answers the question and saves the second request.
    if (transactionList?.length) {
      then();
      return;
    }
    this.cards.updateHistory(this.id(), periodOf('all'), (error, history) => {
      // An error proves nothing about the card, so it leaves the flag alone. `then` runs either
      // way: the first answer is good and still has to be shown.
      if (!error && !history?.transactionList?.length) this.getStarted.set(true);
      then();
    });
  }

  private filter(type: 'confirming' | 'preAuth' | 'completed'): ShownEntry[] {
    return this.cards.filterTransactions(type, this.txs()) as ShownEntry[];
  }

  /** "3 hours ago", or "Mar 3, 2018" for what is older than a day. Nothing without a date. */
  private dateText(date: string | Date): string {
    const time = new Date(date);
    if (Number.isNaN(time.getTime())) return '';
    if (this.time.withinPastDay(time)) {
      // Its digits are those of a local clock.
      return this.dates.timeAgo(typeof date === 'string' ? new Date(date.replace('Z', '')) : date);
    }
    // The day is that of UTC.
    return this.dates.date(new Date(time.getUTCFullYear(), time.getUTCMonth(), time.getUTCDate()));
  }
}

/** In local time. */
function periodOf(range: DateRange): HistoryPeriod {
  // Null on both sides leaves the period open.
  if (range === 'all') return { startDate: null, endDate: null };
  const now = new Date();
  const [start, end] = [new Date(now), new Date(now)];
  if (range === 'last30Days') {
    // `setDate` rolls over into earlier months: on March 15, 2026 it gets -15, which is February
    // 13. The time of day stays.
    start.setDate(now.getDate() - 30);
  } else {
    // Year, month and day go in one call: on March 31, setting the month alone would make February
    // 31, which rolls over into March. In January the month is -1, which is December of the year
    // before.
    start.setFullYear(now.getFullYear(), now.getMonth() - 1, 1);
    // The end is the first midnight of this month, so on March 15 the range runs from February 1
    // to March 1.
    end.setDate(1);
    start.setHours(0, 0, 0, 0);
    end.setHours(0, 0, 0, 0);
  }
  return { startDate: start.toISOString(), endDate: end.toISOString() };
}
