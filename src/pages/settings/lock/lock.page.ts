/*
 * Offers the ways to lock the app and writes the chosen one to the config. The options and the
 * marked method come from one check, which runs when the page is made and again after each choice,
 * so what is shown follows what was really stored. As long as a livenet wallet has no backup, a
 * notice is shown and both ways of locking are barred.
 */
import { Component, inject, signal } from '@angular/core';
import {
  RadioListComponent,
  type RadioOption,
} from '../../../components/radio-list/radio-list.component';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import type { LockMethod } from '../../../providers/config/config-default';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TouchIdProvider } from '../../../providers/touchid/touchid.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../page-frame';

/** Chooses what opens the app: nothing, a PIN or the owner's finger or face. */
@Component({
  selector: 'page-lock',
  imports: [PAGE_FRAME, RadioListComponent, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Lock' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      @if (options().length) {
        <radio-list [options]="options()" [chosen]="method()" (choose)="select($event)" />
      }
      @if (needsBackupMsg(); as message) {
        <p class="notice warn">{{ message }}</p>
      }
    </ion-content>
  `,
})
export class LockPage {
  private readonly config = inject(ConfigProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly touchId = inject(TouchIdProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * Holds a placeholder until the first check has read the config.
   */
  protected readonly method = signal<LockMethod>('disabled');
  /** Empty until it is known what the phone can do. */
  protected readonly options = signal<readonly RadioOption<LockMethod>[]>([]);
  protected readonly needsBackupMsg = signal<string | null>(null);

  constructor() {
    // A constructor can't wait, so the template has to cope with an empty list at first.
    void this.checkLockOptions();
  }

  protected async select(method: LockMethod): Promise<void> {
    if (method === 'disabled') this.removeLockMethod();
    if (method === 'fingerprint') this.lockByFingerprint();
    if (method === 'pin') await this.openPinModal('pinSetUp');
    // The config decides what is marked, not the tap. If the PIN dialog closes without having
    // stored a PIN, the method from before is read back.
    await this.checkLockOptions();
  }

  private async checkLockOptions(): Promise<void> {
    const hasBiometrics = await this.touchId.isAvailable();
    const needsBackup = this.needsBackup();
    this.method.set(this.config.getLockMethod() || 'disabled');
    // Turning the lock off stays possible without a backup. With all backed up but no biometrics,
    // the PIN can be chosen and the fingerprint can't.
    this.options.set([
      { value: 'disabled', label: this.translate.instant('Disabled') },
      { value: 'pin', label: this.translate.instant('PIN'), disabled: needsBackup },
      {
        value: 'fingerprint',
        label: this.translate.instant('Biometric'),
        disabled: needsBackup || !hasBiometrics,
      },
    ]);
  }

  /** Who forgets the PIN needs the recovery phrases. */
  private needsBackup(): boolean {
    // Besides giving the answer, this sets the notice, so both come from the same look at the
    // wallets. Without wallets nothing needs a backup.
    const wallets = this.profile.getWallets();
    const needsBackup = wallets.some(
      ({ network, needsBackup }) => network === 'livenet' && needsBackup,
    );
    const message =
      wallets.length === 1
        ? this.translate.instant('Back up your wallet before using this function')
        : this.translate.instant('Back up all your wallets before using this function');
    this.needsBackupMsg.set(needsBackup ? message : null);
    return needsBackup;
  }

  /** Also forgets the PIN. */
  private removeLockMethod(): void {
    this.config.set({ lock: { method: 'disabled', value: null, bannedUntil: null } });
  }

  private lockByFingerprint(): void {
    // A former PIN and its ban are overwritten as well, so nothing of them is left beside the new
    // method.
    this.config.set({ lock: { method: 'fingerprint', value: null, bannedUntil: null } });
  }

  /** It keeps the new PIN itself. */
  private async openPinModal(action: 'pinSetUp'): Promise<void> {
    const options = { cssClass: 'fullscreen-modal' };
    // Waits until the dialog is closed, since select reads the config right afterwards.
    await this.overlays.openModal('PinModalPage', { action }, options).closed;
  }
}
