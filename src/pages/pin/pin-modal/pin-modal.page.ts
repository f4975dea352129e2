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
import { Observable, Subscription, from, switchMap, take, timer } from 'rxjs';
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
  protected readonly disableButtons = signal(false);
  /** What is left of a lock-out, such as "01:59". */
  protected readonly expires = signal('');
  protected readonly expiresText = computed(() =>
    this.replaceParameters.replace(this.translate.instant('Try again in {{expires}}'), {
      expires: this.expires(),
    }),
  );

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
  private currentAttempts = 0;

  ngOnInit(): void {
    // Whoever opens it: a tap beside it or the back button must not pass for the right PIN.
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
    this.currentPin.update((pin) => pin + value);
    if (!this.isComplete()) return;

    this.disableButtons.set(this.action() !== 'pinSetUp');
    const entry = this.currentPin();
    const verifier = timer(STEP).pipe(switchMap(() => this.verifierFor(entry)));
    this.begin(verifier, (verifier) => {
      if (verifier) this.accept(verifier);
      else if (this.action() !== 'pinSetUp') this.checkAttempts();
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

  private accept(verifier: string): void {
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

  private checkAttempts(): void {
    this.currentPin.set('');
    this.incorrect.set(true);
    this.shakeCode();
    this.currentAttempts++;
    this.logger.info('Attempts to unlock:', this.currentAttempts);

    if (this.currentAttempts !== this.ATTEMPT_LIMIT || this.action() === 'lockSetUp') {
      this.disableButtons.set(false);
      return;
    }
    this.currentAttempts = 0;
    // Outlives the app, so that no restart shortens the lock-out.
    this.persistence
      .setLockStatus('locked')
      .catch((error) => this.logger.error('Could not store the lock-out:', error));
    this.showLockTimer();
  }

  /** A lock-out that was running goes before whatever was typed meanwhile. */
  private checkIfLocked(): void {
    const marker = from(this.persistence.getLockStatus()).subscribe({
      next: (status) => {
        if (!status) this.disableButtons.set(false);
        else if (this.action() === 'checkPin') this.showLockTimer();
      },
      error: (error) => this.logger.error('Could not read the lock-out:', error),
    });
    this.subscriptions.add(marker);
  }

  /** Counts seconds, not by the clock: that can be set. */
  private showLockTimer(): void {
    this.disableButtons.set(true);
    const seconds = timer(1000, 1000).pipe(take(this.ATTEMPT_LOCK_OUT_TIME));
    this.begin(seconds, (passed) => {
      const left = this.ATTEMPT_LOCK_OUT_TIME - 1 - passed;
      this.expires.set(timeLeft(left));
      if (!left) this.releaseLock();
    });
  }

  private releaseLock(): void {
    this.reset();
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
      error: (error) => this.logger.error('Could not check the PIN:', error),
    });
  }
}
