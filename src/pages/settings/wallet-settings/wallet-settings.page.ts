/*
 * Shows the switches of one wallet and opens the pages for its name, addresses, export and the
 * like. The id comes in as an input, and each action works on that id or on the wallet that the
 * profile finds for it. The hiding switches go through ProfileProvider and the biometric one
 * through WalletProvider, while TouchIdProvider tells whether the wallet has that check on. The
 * two biometric signals are read anew on each entry into the page and after a change that failed.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonItem, IonLabel, IonList, IonListHeader, IonNote, IonToggle } from '@ionic/angular';
import { LabelTip } from '../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { drawn } from '../../../models/wait';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { EventsProvider } from '../../../providers/events/events.provider';
import { Logger } from '../../../providers/logger/logger';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TouchIdProvider } from '../../../providers/touchid/touchid.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { PAGE_FRAME } from '../../page-frame';

/** The settings of one wallet. */
@Component({
  selector: 'page-wallet-settings',
  imports: [
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    IonToggle,
    LabelTip,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './wallet-settings.page.html',
})
export class WalletSettingsPage {
  readonly walletId = input.required<string>();

  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly touchId = inject(TouchIdProvider);
  private readonly walletProvider = inject(WalletProvider);

  /**
   * The `!` rests on the caller passing the id of a wallet that the profile holds; nothing here
   * handles another id.
   */
  protected readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly touchIdAvailable = signal(false);
  protected readonly touchIdEnabled = signal(false);

  constructor() {
    this.logger.info('Loaded:  WalletSettingsPage');
  }

  /**
   * Ionic calls this on each entry, also on the way back from a page pushed on top, when the
   * constructor doesn't run again. A required input can't be read in the constructor either, so
   * work on the wallet waits until here.
   */
  ionViewWillEnter(): void {
    void this.checkBiometricIdAvailable();
    this.touchIdEnabled.set(this.touchId.isNeeded(this.wallet()));
  }

  protected async hiddenWalletChange(): Promise<void> {
    await this.profile.toggleHideWalletFlag(this.walletId());
    // Comes after the awaited toggle, so listeners hear of it once the flag has been handled; if
    // the toggle rejects, nothing is published.
    this.events.publish('Local/WalletListChange');
  }

  protected hiddenBalanceChange(): void {
    void this.profile.toggleHideBalanceFlag(this.walletId());
  }

  protected async touchIdChange(enabled: boolean): Promise<void> {
    // Follows the switch before the outcome is known, so that signal and control agree while the
    // change runs. A failure sets it back below.
    this.touchIdEnabled.set(enabled);
    try {
      await this.walletProvider.setTouchId([this.wallet()], enabled);
      this.logger.debug('Touch Id status changed:', enabled);
    } catch (error) {
      this.logger.error('Error with fingerprint:', error);
      void this.checkBiometricIdAvailable();
      // The switch has turned itself, and turns back only if it was drawn so.
      await drawn();
      // Asks for the state anew instead of negating `enabled`, so the switch ends on what holds
      // for the wallet after the failure.
      this.touchIdEnabled.set(this.touchId.isNeeded(this.wallet()));
    }
  }

  // Pages

  protected openWalletName(): void {
    void this.stack.push('WalletNamePage', { walletId: this.walletId() });
  }

  protected openWalletInformation(): void {
    void this.stack.push('WalletInformationPage', { walletId: this.walletId() });
  }

  protected openWalletAddresses(): void {
    void this.stack.push('WalletAddressesPage', { walletId: this.walletId() });
  }

  protected openExportWallet(): void {
    void this.stack.push('WalletExportPage', { walletId: this.walletId() });
  }

  protected openWalletServiceUrl(): void {
    void this.stack.push('WalletServiceUrlPage', { walletId: this.walletId() });
  }

  protected openTransactionHistory(): void {
    void this.stack.push('WalletTransactionHistoryPage', { walletId: this.walletId() });
  }

  protected openWalletGroupDelete(): void {
    const { id: walletId, keyId } = this.wallet();
    void this.stack.push('WalletDeletePage', { walletId, keyId });
  }

  /** A check that is on also shows while only the code of the phone will do. */
  private async checkBiometricIdAvailable(): Promise<void> {
    const isOn = this.touchId.isNeeded(this.wallet());
    // With the check on, `||` skips the question to the device, and the signal is set without a
    // wait.
    this.touchIdAvailable.set(isOn || (await this.touchId.isAvailable()));
  }
}
