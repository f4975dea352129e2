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
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { WalletDeletion } from './wallet-deletion';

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

/** Asks whether wallets are to be deleted, and goes home once they are. */
@Directive()
export abstract class DeletionPage {
  protected abstract readonly title: string;
  protected abstract readonly warning: string;
  protected abstract readonly question: string;

  private readonly deletion = inject(WalletDeletion);
  private readonly events = inject(EventsProvider);
  private readonly popup = inject(PopupProvider);
  protected readonly profile = inject(ProfileProvider);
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

  /** As `WalletDeletion` has it. */
  protected async deleteWallets(
    keyId: string,
    wallets: readonly Wallet[],
    remove: () => Promise<void>,
  ): Promise<void> {
    // It holds the recovery phrases of old wallets.
    void this.profile.removeProfileLegacy();
    if (await this.deletion.run(keyId, wallets, remove)) this.goHome();
  }

  private goHome(): void {
    this.isDeleted = true;
    this.events.publish('Local/WalletListChange');
    setTimeout(() => void this.stack.popToRoot(), 1000);
  }
}
