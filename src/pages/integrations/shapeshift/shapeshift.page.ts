/*
 * Runs the login at the swap service and keeps the list of swaps up to date. On entry, a login
 * code that came with the link is exchanged for a token once; otherwise the stored token is read,
 * the link is tested and the swaps are loaded. The token signal decides what is possible: without
 * one, no status is asked for. Loaded swaps are merged into the records already shown, and new
 * blocks trigger status requests whose answers are written into those records and saved. Events
 * are followed only while the page is in view.
 */
import { Component, ElementRef, computed, inject, input, signal } from '@angular/core';
import { FormField, FormRoot, form, required } from '@angular/forms/signals';
import {
  IonButton,
  IonButtons,
  IonIcon,
  IonInput,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSpinner,
} from '@ionic/angular';
import { arrowForward } from 'ionicons/icons';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ShortAddress } from '../../../components/short-address/short-address.component';
import { NoLowFee } from '../../../directives/no-low-fee/no-low-fee';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import { env } from '../../../environments/environment';
import { debounce } from '../../../models/debounce';
import { fieldClasses } from '../../../models/field-classes';
import { withSignalFields } from '../../../models/signal-fields';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { DateFormat } from '../../../platform/date-format/date-format';
import { StatusBar } from '../../../platform/status-bar/status-bar';
import { EventsProvider } from '../../../providers/events/events.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import {
  ShapeshiftProvider,
  type ShiftMap,
  type ShiftRecord,
} from '../../../providers/shapeshift/shapeshift.provider';
import { TimeProvider } from '../../../providers/time/time.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { WideHeaderBarButton } from '../../templates/wide-header-page/wide-header-bar-button';
import { WideHeaderPage } from '../../templates/wide-header-page/wide-header-page';
import { SHIFT_STATUS, toStatus } from './shift-status';

/** Links the user's account at the service, and lists the swaps that were made with it. */
@Component({
  selector: 'page-shapeshift',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonButtons,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSpinner,
    NoLowFee,
    NothingLearns,
    ShortAddress,
    TranslatePipe,
    WideHeaderBarButton,
    WideHeaderPage,
  ],
  templateUrl: './shapeshift.page.html',
  providers: [fieldClasses],
})
export class ShapeshiftPage {
  /** What a login gives, as the link back to the app holds it. */
  readonly code = input<string | null>();
  /**
   * Handed to isOwnLogin, which decides whether the code in the link belongs to a login begun in
   * this app.
   */
  readonly state = input<string | null>();

  /** Null if there is none: then the page offers to link an account. Nothing until that is known. */
  readonly accessToken = signal<string | null | undefined>(undefined);
  /**
   * Keyed by the address of each swap, which is also how status answers find their record.
   */
  readonly shifts = signal<ShiftMap>({});
  readonly loading = signal(false);
  /** The browser may not lead back to the app: then the user types the code. */
  readonly showOauthForm = signal(false);
  readonly error = signal<string | undefined>(undefined);
  private readonly typed = signal({ code: '' });
  /**
   * An empty code cannot be submitted. The action resolves at once and does not wait for the
   * token; the wait is shown by onGoingProcess instead.
   */
  readonly oauthCodeForm = form(this.typed, (path) => required(path.code), {
    submission: { action: () => Promise.resolve(this.submitOauthCode(this.typed().code)) },
  });

  /** The newest first. */
  protected readonly rows = computed(() =>
    Object.values(this.shifts()).toSorted((a, b) => b.date - a.date),
  );
  protected readonly dates = inject(DateFormat);
  protected readonly icons = { arrowForward };
  protected readonly links = {
    website: env.swaps.website,
    article: `${env.swaps.information}/blog/2018/09/04/introducing-shapeshift-membership/`,
    support: `${env.swaps.helpDesk}/hc/en-us/requests/new`,
  };
  /**
   * Only the host, without scheme or path, for use in the text that announces the sign-up page.
   */
  protected readonly domain = new URL(env.swaps.website).host;
  protected readonly statusOf = ({ status }: ShiftRecord) => SHIFT_STATUS.get(status);

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly events = inject(EventsProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly popup = inject(PopupProvider);
  private readonly shapeshift = inject(ShapeshiftProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly time = inject(TimeProvider);
  private readonly translate = inject(TranslateProvider);
  /**
   * Tells late answers whether they may still open a popup or move the page stack.
   */
  private isShown = false;
  /** A code serves once, but the page is shown again whenever its tab is. */
  private isCodeUsed = false;

  /** Each wallet tells of the same block. */
  private readonly updateShift = debounce(() => this.updateAll(), 1000, { leading: true });

  constructor() {
    this.logger.info('Loaded: ShapeshiftPage');
  }

  ionViewWillEnter(): void {
    this.isShown = true;
    void this.statusBar.styleBlackOpaque();
    // Ended in ionViewWillLeave. Entering happens many times in the life of the page, so without
    // that each entry would add another subscription.
    this.events.subscribe('twsEvent', this.onEvent);
    const code = this.code();
    // Without a fresh code this is a plain visit: test the link and list the swaps.
    if (!code || this.isCodeUsed) {
      this.init();
      return;
    }
    // Set before the exchange starts, so that leaving and coming back during it does not send the
    // same code again.
    this.isCodeUsed = true;
    void this.finishLogin(code);
  }

  ionViewWillLeave(): void {
    this.isShown = false;
    void this.statusBar.styleDefault();
    this.events.unsubscribe('twsEvent', this.onEvent);
  }

  // The account

  openAuthenticateWindow(): void {
    // The form appears before the browser opens, so it is already there when the user returns with
    // a code to type.
    this.showOauthForm.set(true);
    void this.externalLinks.open(this.shapeshift.getOauthCodeUrl());
  }

  openSignupWindow(): void {
    void this.externalLinks.open(
      this.shapeshift.getSignupUrl(),
      true,
      'Sign Up for ShapeShift',
      `This will open ${this.domain}, where you can create an account.`,
      'Go to ShapeShift',
      'Back',
    );
  }

  openExternalLink(url: string): void {
    void this.externalLinks.open(url);
  }

  private async finishLogin(code: string): Promise<void> {
    // A check that fails counts as a login from elsewhere, so a code is used only when the check
    // clearly says yes.
    const isOwn = await this.shapeshift.isOwnLogin(this.state()).catch(() => false);
    // The stored token comes first: if an account is already linked, the code is ignored, whatever
    // its origin, and the page loads as usual.
    this.shapeshift.getStoredToken((token) => {
      this.accessToken.set(token ?? null);
      if (token) {
        this.init();
      } else if (isOwn) {
        this.submitOauthCode(code);
      } else {
        this.logger.warn('A login was refused that did not begin in this app');
        this.error.set(
          this.translate.instant('This login did not begin here. Please connect again.'),
        );
        // Still needed after the refusal, to bring the page into its normal state; the error text
        // set above stays beside it.
        this.init();
      }
    });
  }

  submitOauthCode(code: string): void {
    // Cleared as the first step of the callback, so that neither outcome leaves the progress
    // display standing.
    this.onGoingProcess.set('connectingShapeshift');
    this.shapeshift.getToken(code, (error, token) => {
      this.onGoingProcess.clear();
      if (error) {
        this.error.set(error as string);
        this.logger.error('Error connecting to ShapeShift: ' + (error as string));
        // Ends with the page still open and the token unchanged, so the user can try another code.
        return;
      }
      // Not awaited: the token is set and the swaps are loaded while the page may already be
      // closing.
      void this.closeLogin();
      this.accessToken.set(token);
      this.init();
    });
  }

  /** Back to the page on which the login began, unless the phone has ended the app with it. */
  private async closeLogin(): Promise<void> {
    // A typed code means the link brought none, and the page is popped without asking the stack.
    // With a code from the link, it is popped only if the stack finds this page above another
    // ShapeshiftPage; otherwise there is nothing to go back to and it stays.
    if (!this.code() || (await this.stack.isAbove('ShapeshiftPage'))) await this.stack.pop();
  }

  // The swaps

  /** Tests the link to the account, and lists the swaps. */
  init(): void {
    // Turned off on each path below: after an error, when no account is linked, or once the swaps
    // have been answered for.
    this.loading.set(true);
    this.shapeshift.getStoredToken((token) => {
      // A missing token is stored as null, not undefined, since undefined stands for "not known
      // yet".
      this.accessToken.set(token ?? null);
      this.shapeshift.init((error, data) => {
        if (error) {
          this.loading.set(false);
          this.logger.error('Error connecting to ShapeShift:', error);
          // Another page may be at work by now.
          if (this.isShown) void this.leave(error);
        } else if (data) {
          // The swaps are loaded only after the link has passed the test, and loading lasts until
          // they are there.
          this.loadShifts(() => this.loading.set(false));
        } else {
          this.loading.set(false);
        }
      });
    });
  }

  goTo(name: 'Shift'): void {
    if (name === 'Shift') void this.stack.push('ShapeshiftShiftPage');
  }

  async openShiftModal(ssData: ShiftRecord): Promise<void> {
    // The details page gets the record itself, so updates made here while it is open can reach it.
    // The swaps are read again after it closes, because it can remove one.
    await this.overlays.openModal('ShapeshiftDetailsPage', { ssData }).closed;
    // The test of the link may take its time, and the swap may be gone.
    this.loadShifts();
    this.init();
  }

  private async leave(error: unknown): Promise<void> {
    // Only the first answer counts: a user who came back to the page within ten seconds gets it
    // twice.
    this.isShown = false;
    if (error === 'unverified_account') {
      // The page waits until the question about verifying is dealt with, and is dropped whatever
      // the answer was.
      await this.openShafeShiftWindow();
    } else {
      const title = this.translate.instant('Error connecting to ShapeShift');
      await this.popup.showAlert(title, this.shapeshift.parseError({ error }));
    }
    // The element tells the stack which page is meant. After the waits above, another one may lie
    // on top.
    await this.stack.drop(this.element);
  }

  private openShafeShiftWindow(): Promise<void> {
    return this.externalLinks.open(
      `${env.swaps.accounts}/me/fox/dashboard`,
      true,
      this.translate.instant('Unverified Account'),
      this.translate.instant('Do you want to verify your account now?'),
      this.translate.instant('Verify Account'),
      this.translate.instant('Cancel'),
    );
  }

  private loadShifts(done?: () => void): void {
    this.shapeshift.getShapeshift((error, shifts) => {
      // Runs before the error is looked at, so loading ends on failure too. In that case the list
      // shown before is kept.
      done?.();
      if (error) this.logger.error('Could not read the swaps:', error);
      if (shifts) this.shifts.set(this.keepRecords(shifts));
      // Loading reads only what is stored, so statuses are asked for afterwards. The call is
      // debounced, which joins it with block events that arrive close to it.
      this.updateShift();
    });
  }

  /**
   * Updates the records that are shown already: the details of a swap may be open, and follow
   * theirs.
   */
  private keepRecords(shifts: ShiftMap): ShiftMap {
    const known = new Map(Object.entries(this.shifts()));
    // A known record keeps its identity and takes over the stored fields; a new one starts as an
    // object whose status fields are signals, so changes to them are noticed. With a and b shown
    // and b and c stored, b stays the same object, c is created and a drops out.
    const keep = (shift: ShiftRecord) =>
      Object.assign(known.get(shift.address) ?? withSignalFields({}, toStatus(shift)), shift);
    return Object.fromEntries(
      Object.entries(shifts).map(([address, shift]) => [address, keep(shift)]),
    );
  }

  /**
   * An arrow function in a field keeps its "this" and is one and the same reference, which
   * unsubscribe needs to find it again.
   */
  private readonly onEvent = (_walletId: string, type: string): void => {
    if (type === 'NewBlock') this.updateShift();
  };

  private updateAll(): void {
    const token = this.accessToken();
    // Without a linked account there is nothing to ask with, so block events pass without effect.
    if (!token) return;
    for (const shift of this.rows()) {
      if (this.checkIfShiftNeedsUpdate(shift)) this.updateStatus(shift.address, token);
    }
  }

  private checkIfShiftNeedsUpdate({ status, date }: ShiftRecord): boolean {
    // A received deposit is still under way, so it is asked about however old it is.
    if (status === 'received') return true;
    // These two may still change for a while: a "failed" swap of three hours ago is asked about,
    // one of two days ago no longer. Swaps with other statuses are left alone.
    return ['failed', 'no_deposits'].includes(status) && this.time.withinPastDay(date);
  }

  private updateStatus(address: string, token: string): void {
    this.shapeshift.getStatus(address, token, (error, answer) => {
      // Read only after the answer has come, because the swap may have been removed meanwhile.
      // Such an answer is dropped, and saving cannot bring the swap back.
      const shifts = this.shifts();
      if (error || !answer || !Object.hasOwn(shifts, answer.address)) return;
      // Written into the existing record rather than a copy, so the list and an open details page
      // see the same change. The merged record is what gets saved, with its other fields intact.
      const shift = Object.assign(shifts[answer.address], toStatus(answer));
      this.shapeshift.saveShapeshift(shift, null, () =>
        this.logger.debug(`Saved shift with status: ${shift.status}`),
      );
    });
  }
}
