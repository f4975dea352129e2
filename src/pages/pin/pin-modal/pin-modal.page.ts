import {
  Component,
  ElementRef,
  OnDestroy,
  OnInit,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonToolbar, Platform } from '@ionic/angular';
import {
  Observable,
  Subscription,
  catchError,
  endWith,
  filter,
  finalize,
  from,
  ignoreElements,
  map,
  of,
  switchMap,
  take,
  tap,
  timer,
} from 'rxjs';
import { Animate } from '../../../directives/animate/animate';
import { timeLeft } from '../../../models/time-left';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { StatusBar } from '../../../platform/status-bar/status-bar';
import { Vibration } from '../../../platform/vibration/vibration';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { Logger } from '../../../providers/logger/logger';
import { Overlay } from '../../../providers/overlay/overlay';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { PinDots } from '../pin-dots/pin-dots.component';
import { PinPad } from '../pin-pad/pin-pad.component';
import { createVerifier, isPin, isVerifier } from '../pin-verifier';

const PIN_LENGTH = 4;
/** In ms: lets the last dot fill before anything happens. */
const STEP = 100;

/**
 * Takes a PIN: to unlock the app ("checkPin"), before the lock is changed ("lockSetUp"), or a new
 * one, typed twice ("pinSetUp"). Answers true when "lockSetUp" was cancelled, and else nothing.
 */
@Component({
  selector: 'page-pin',
  imports: [
    Animate,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonToolbar,
    PinDots,
    PinPad,
    TranslatePipe,
  ],
  templateUrl: './pin-modal.page.html',
  host: { class: 'ion-page' },
})
export class PinModalPage implements OnInit, OnDestroy {
  readonly ATTEMPT_LIMIT = 3;
  /** In seconds. */
  readonly ATTEMPT_LOCK_OUT_TIME = 120;

  readonly action = input.required<'checkPin' | 'lockSetUp' | 'pinSetUp'>();
  readonly overlay = inject<Overlay<true>>(Overlay);

  protected readonly currentPin = signal('');
  protected readonly confirmingPin = signal(false);
  protected readonly incorrect = signal(false);
  /** Whether the entry could not be checked. */
  protected readonly failed = signal(false);
  protected readonly disableButtons = signal(false);
  /** What is left of a lock-out, such as "01:59". */
  protected readonly expires = signal('');
  /** The entry waits, as its attempt could not be counted. */
  private readonly isWaiting = signal(false);
  protected readonly expiresText = computed(() => {
    const text = this.isWaiting()
      ? this.translate.instant('This device is full. Your PIN will be checked in {{expires}}')
      : this.translate.instant('Try again in {{expires}}');
    return this.replaceParameters.replace(text, { expires: this.expires() });
  });

  private readonly config = inject(ConfigProvider);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly platform = inject(Platform);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);
  private readonly vibration = inject(Vibration);
  private readonly pinCode = viewChild.required(Animate);

  private readonly subscriptions = new Subscription();
  /** The one thing under way: a look at an entry, or a lock-out. */
  private work?: Subscription;
  private firstPinEntered = '';

  ngOnInit(): void {
    // A tap beside the modal or the back button must not pass for the right PIN, whoever opens it.
    const modal = this.element.closest('ion-modal');
    if (modal) modal.backdropDismiss = false;

    void this.statusBar.styleDefault();
    this.subscriptions.add(this.platform.pause.subscribe(() => this.pause()));
    this.subscriptions.add(this.platform.resume.subscribe(() => this.resume()));
    if (this.action() !== 'pinSetUp') this.checkIfLocked();
  }

  ngOnDestroy(): void {
    this.work?.unsubscribe();
    this.subscriptions.unsubscribe();
  }

  newEntry(value: string): void {
    // Once complete, the entry stands until it was looked at, though its keys may look live.
    if (this.disableButtons() || this.isComplete()) return;
    if (value === 'delete') {
      this.delete();
      return;
    }
    this.incorrect.set(false);
    this.failed.set(false);
    this.currentPin.update((pin) => pin + value);
    if (!this.isComplete()) return;

    this.disableButtons.set(this.action() !== 'pinSetUp');
    const entry = this.currentPin();
    const verifier = timer(STEP).pipe(
      switchMap(() => this.mayLook()),
      switchMap((mayLook) => (mayLook ? this.verifierFor(entry) : of(undefined))),
    );
    this.begin(verifier, (verifier) => {
      if (verifier) this.accept(verifier);
      else if (this.action() !== 'pinSetUp') this.refuse();
      else this.goOnWithSetUp(entry);
    });
  }

  close(cancelClicked?: true): void {
    this.work?.unsubscribe();
    void this.overlay.dismiss(this.action() === 'lockSetUp' ? cancelClicked : undefined);
  }

  private delete(): void {
    this.currentPin.update((pin) => pin.slice(0, -1));
  }

  private isComplete(): boolean {
    return this.currentPin().length === PIN_LENGTH;
  }

  /** What to keep of the entry if it is the PIN, or the new one for the second time. */
  private async verifierFor(entry: string): Promise<string | undefined> {
    if (this.action() === 'pinSetUp') {
      return entry === this.firstPinEntered ? createVerifier(entry) : undefined;
    }
    const stored = this.config.get().lock.value ?? '';
    if (!(await isPin(entry, stored))) return undefined;
    return isVerifier(stored) ? stored : createVerifier(entry);
  }

  /**
   * On a full disk, no attempt can be counted. Each then takes the time of a whole lock-out before the
   * entry is looked at: who finds the PIN gets in, and who guesses gets fewer attempts than ever.
   */
  private mayLook(): Observable<boolean> {
    if (this.action() !== 'checkPin') return of(true);
    return from(this.countAttempt()).pipe(
      catchError((error) => {
        this.logger.error('Could not count the attempt:', error);
        this.isWaiting.set(true);
        return this.waitOut().pipe(
          ignoreElements(),
          endWith(true),
          finalize(() => this.isWaiting.set(false)),
        );
      }),
    );
  }

  /**
   * Stored before the entry is looked at, and the lock-out with it: no restart gives an attempt back.
   * False if there is none left.
   */
  private async countAttempt(): Promise<boolean> {
    const status = (await this.persistence.getLockStatus()) ?? 0;
    if (status === 'locked') return false;
    const attempts = status + 1;
    this.logger.info('Attempts to unlock:', attempts);
    await this.persistence.setLockStatus(attempts < this.ATTEMPT_LIMIT ? attempts : 'locked');
    return true;
  }

  private accept(verifier: string): void {
    if (this.action() === 'checkPin') this.forgetAttempts();
    if (verifier !== this.config.get().lock.value) {
      this.config.set({ lock: { method: 'pin', value: verifier, bannedUntil: null } });
    }
    this.close();
  }

  private goOnWithSetUp(entry: string): void {
    const first = !this.confirmingPin();
    this.firstPinEntered = first ? entry : '';
    this.confirmingPin.set(first);
    this.currentPin.set('');
    if (first) return;
    this.incorrect.set(true);
    this.shakeCode();
  }

  private refuse(): void {
    this.currentPin.set('');
    this.incorrect.set(true);
    this.shakeCode();
    this.checkIfLocked();
  }

  /** A lock-out that was running goes before whatever was typed meanwhile. */
  private checkIfLocked(): void {
    const marker = from(this.persistence.getLockStatus()).subscribe({
      next: (status) => {
        if (status !== 'locked') this.disableButtons.set(false);
        else if (this.action() === 'checkPin') this.showLockTimer();
      },
      error: (error) => this.logger.error('Could not read the lock-out:', error),
    });
    this.subscriptions.add(marker);
  }

  private showLockTimer(): void {
    this.disableButtons.set(true);
    this.begin(this.waitOut().pipe(filter((left) => !left)), () => this.releaseLock());
  }

  /** Shows and gives the seconds that are left of a lock-out. Counts them itself: the clock can be set. */
  private waitOut(): Observable<number> {
    return timer(1000, 1000).pipe(
      take(this.ATTEMPT_LOCK_OUT_TIME),
      map((passed) => this.ATTEMPT_LOCK_OUT_TIME - 1 - passed),
      tap((left) => this.expires.set(timeLeft(left))),
      finalize(() => this.expires.set('')),
    );
  }

  private releaseLock(): void {
    this.reset();
    this.forgetAttempts();
  }

  private forgetAttempts(): void {
    this.persistence
      .removeLockStatus()
      .catch((error) => this.logger.error('Could not remove the lock-out:', error));
  }

  private shakeCode(): void {
    this.pinCode().animate('shake');
    void this.vibration.vibrate(100);
  }

  private pause(): void {
    this.reset();
    this.confirmingPin.set(false);
  }

  /** Nobody may type before it is known whether a lock-out was running. */
  private resume(): void {
    this.disableButtons.set(true);
    this.checkIfLocked();
  }

  private reset(): void {
    this.work?.unsubscribe();
    this.expires.set('');
    this.disableButtons.set(false);
    this.currentPin.set('');
    this.firstPinEntered = '';
  }

  private begin<T>(work: Observable<T>, next: (value: T) => void): void {
    this.work?.unsubscribe();
    this.work = work.subscribe({
      next,
      error: (error) => {
        this.logger.error('Could not check the PIN:', error);
        this.reset();
        this.failed.set(true);
      },
    });
  }
}
