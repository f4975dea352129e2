import { Injectable, inject } from '@angular/core';
import type { Wallet } from '../../../models/wallet';
import { KeyProvider } from '../../../providers/key/key.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { PushNotificationsProvider } from '../../../providers/push-notifications/push-notifications.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';

/** Removes wallets from this device, and with the last one of a key also that. */
@Injectable({ providedIn: 'root' })
export class WalletDeletion {
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly pushNotifications = inject(PushNotificationsProvider);
  private readonly translate = inject(TranslateProvider);

  /**
   * Gives true once all is gone. Failures are told, after which it can be tried again.
   * @param wallets are all of one key.
   * @param remove takes them out of the profile.
   */
  async run(
    keyId: string,
    wallets: readonly Wallet[],
    remove: () => Promise<void>,
  ): Promise<boolean> {
    this.onGoingProcess.set('deletingWallet');
    try {
      await remove();
      for (const wallet of wallets) this.pushNotifications.unsubscribe(wallet);
      if (this.profile.isKeyInUse(keyId)) this.logger.warn('Key was not removed. Still in use');
      else await this.removeKey(keyId);
    } catch (error) {
      this.onGoingProcess.clear();
      this.logger.warn('Could not remove all wallet data:', error);
      const text = (error as Partial<Error> | undefined)?.message || String(error);
      await this.popup.showAlert(this.translate.instant('Error'), text);
      return false;
    }
    this.onGoingProcess.clear();
    return true;
  }

  /** Awaited: nobody would find a key that stays behind without wallets, except a thief. */
  private async removeKey(keyId: string): Promise<void> {
    if (this.keys.getKey(keyId)) await this.keys.removeKey(keyId);
    // On a second try, only storage may still hold it.
    else await this.keys.storeKeysIfDirty();
    this.profile.walletsGroups.delete(keyId);
  }
}
