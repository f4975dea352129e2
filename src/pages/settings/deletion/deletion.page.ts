import { Directive, inject } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { EventsProvider } from '../../../providers/events/events.provider';
import { KeyProvider } from '../../../providers/key/key.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { PushNotificationsProvider } from '../../../providers/push-notifications/push-notifications.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';

/** Of the template `deletion.page.html`, which each such page names. */
export const DELETION_IMPORTS = [
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
  TranslatePipe,
];

/** Removes wallets from this device, and with the last one of a key also that. */
@Directive()
export abstract class DeletionPage {
  protected abstract readonly title: string;
  protected abstract readonly warning: string;
  protected abstract readonly question: string;

  private readonly events = inject(EventsProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly popup = inject(PopupProvider);
  protected readonly profile = inject(ProfileProvider);
  private readonly pushNotifications = inject(PushNotificationsProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  /** The page stays for a moment then. */
  private isDeleted = false;

  /** Comes once the user is sure. */
  protected abstract delete(): Promise<void>;

  protected async showDeletePopup(): Promise<void> {
    if (this.isDeleted) return;
    const title = this.translate.instant('Warning!');
    const isSure = await this.popup.showConfirm(title, this.translate.instant(this.question));
    if (isSure) await this.delete();
  }

  /** @param remove takes the wallets, which are all of one key, out of the profile. */
  protected async deleteWallets(
    keyId: string,
    wallets: readonly Wallet[],
    remove: () => Promise<void>,
  ): Promise<void> {
    this.onGoingProcess.set('deletingWallet');
    // It holds the recovery phrases of old wallets.
    void this.profile.removeProfileLegacy();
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
      return;
    }
    this.onGoingProcess.clear();
    this.goHome();
  }

  /** Awaited: nobody would find a key that stays behind without wallets, except a thief. */
  private async removeKey(keyId: string): Promise<void> {
    if (this.keys.getKey(keyId)) await this.keys.removeKey(keyId);
    // On a second try, only storage may still hold it.
    else await this.keys.storeKeysIfDirty();
    this.profile.walletsGroups.delete(keyId);
  }

  private goHome(): void {
    this.isDeleted = true;
    this.events.publish('Local/WalletListChange');
    setTimeout(() => void this.stack.popToRoot(), 1000);
  }
}
