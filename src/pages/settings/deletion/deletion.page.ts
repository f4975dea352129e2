import { DestroyRef, Directive, ElementRef, inject } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { EventsProvider } from '../../../providers/events/events.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../page-frame';
import { WalletDeletion } from './wallet-deletion';

/** Of the template `deletion.page.html`, which each such page names. */
export const DELETION_IMPORTS = [IonButton, PAGE_FRAME, TranslatePipe];

/** Asks whether wallets are to be deleted, and goes home once they are. */
@Directive()
export abstract class DeletionPage {
  protected abstract readonly title: string;
  protected abstract readonly warning: string;
  protected abstract readonly question: string;

  private readonly deletion = inject(WalletDeletion);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly events = inject(EventsProvider);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  protected readonly profile = inject(ProfileProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  /** True while the page stays for a moment after the deletion. */
  private isDeleted = false;

  /** Comes once the user is sure. */
  protected abstract delete(): Promise<void>;

  protected async showDeletePopup(): Promise<void> {
    if (this.isDeleted) return;
    const title = this.translate.instant('Warning!');
    const question = this.translate.instant(this.question);
    const isSure = await this.popup.showConfirm(title, question, null, null, this.page);
    if (isSure) await this.delete();
  }

  /** As `WalletDeletion` has it. */
  protected async deleteWallets(
    keyId: string,
    wallets: readonly Wallet[],
    alsoLost = false,
  ): Promise<void> {
    const incomplete = wallets.filter((wallet) => !wallet.isComplete());
    if (await this.deletion.run(keyId, wallets, { legacy: true, lost: alsoLost }))
      return this.goHome();
    // The last velker has joined meanwhile. That is news to a user who wanted to delete the wallet.
    const completed = incomplete.find((wallet) => wallet.isComplete());
    if (completed) this.events.publish('OpenWallet', completed);
  }

  private goHome(): void {
    this.isDeleted = true;
    this.events.publish('Local/WalletListChange');
    // Who has gone back by then is on a page of what was deleted.
    const leave = () =>
      this.page.destroyed ? this.stack.popToRoot() : this.stack.drop(this.element);
    setTimeout(() => void leave(), 1000);
  }
}
