import { Injectable, Injector, computed, effect, inject } from '@angular/core';
import { Biometrics } from '../platform/biometrics/biometrics';
import { PrivacyScreen } from '../platform/privacy-screen/privacy-screen';
import { SystemQuestion } from '../platform/system-question/system-question';
import { AppProvider } from '../providers/app/app.provider';
import { ConfigProvider } from '../providers/config/config.provider';
import { EventsProvider } from '../providers/events/events.provider';
import { LockProvider } from '../providers/lock/lock.provider';
import { Logger } from '../providers/logger/logger';

/** Locks the app in the way that the user has chosen. */
@Injectable({ providedIn: 'root' })
export class AppLock {
  private readonly app = inject(AppProvider);
  private readonly biometrics = inject(Biometrics);
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly injector = inject(Injector);
  private readonly lock = inject(LockProvider);
  private readonly logger = inject(Logger);
  private readonly privacyScreen = inject(PrivacyScreen);
  private readonly systemQuestion = inject(SystemQuestion);

  /**
   * Hides the app in the phone's list of open apps as long as a lock is set. This has to be asked
   * for ahead: the phone takes that picture as the user leaves.
   */
  coverWhenLeft(): void {
    const warn = (error: unknown) =>
      this.logger.warn('Could not change the privacy screen:', error);
    const isLockSet = computed(() =>
      ['pin', 'fingerprint'].includes(this.config.getLockMethod() ?? ''),
    );
    const change = () => {
      const changed = isLockSet()
        ? this.privacyScreen.cover(this)
        : this.privacyScreen.uncover(this);
      changed.catch(warn);
    };
    effect(change, { injector: this.injector });
  }

  openLockModal(): void {
    if (this.app.isLockModalOpen || this.biometrics.justRecognised) return;
    if (this.systemQuestion.isInFront) return;
    const method = this.config.getLockMethod();
    if (method === 'pin') void this.openPINModal('checkPin');
    if (method === 'fingerprint') void this.openFingerprintModal();
  }

  private openPINModal(action: 'checkPin'): Promise<void> {
    return this.whileLocked(this.lock.lock('PinModalPage', { action }));
  }

  private openFingerprintModal(): Promise<void> {
    return this.whileLocked(this.lock.lock('FingerprintModalPage'));
  }

  private async whileLocked(unlocked: Promise<void>): Promise<void> {
    this.app.isLockModalOpen = true;
    try {
      await unlocked;
    } catch (error) {
      // The app stays covered. The next resume tries again.
      this.logger.error('Could not open the lock screen:', error);
      return;
    } finally {
      this.app.isLockModalOpen = false;
    }
    this.events.publish('Home/reloadStatus');
  }
}
