import { Component, computed, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { KeySecrets } from 'wallet-client';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { isCancelled } from '../../../models/cancelled';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { KeyProvider } from '../../../providers/key/key.provider';
import { Logger } from '../../../providers/logger/logger';
import { forbidPictures } from '../../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../providers/twc-error/twc-error.provider';

/** Shows the recovery phrase of a key, word by word, to be written down. */
@Component({
  selector: 'page-backup-key',
  imports: [
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './backup-key.page.html',
})
export class BackupKeyPage {
  readonly keyId = input<string>();

  protected readonly mnemonicWords = signal<readonly string[]>([]);
  protected readonly wordToShow = signal(0);
  protected readonly isLastWord = computed(
    () => this.wordToShow() === this.mnemonicWords().length - 1,
  );
  private keys?: KeySecrets;
  private isShown = false;

  private readonly keyProvider = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  constructor() {
    forbidPictures();
  }

  /** Reads the phrase anew each time, so that nobody finds it on a page that was left open. */
  async ionViewDidEnter(): Promise<void> {
    this.isShown = true;
    const keyId = this.keyId();
    if (!keyId || !this.profile.getWalletGroup(keyId)?.canSign) {
      await this.showNoRecoveryPhraseError();
      return;
    }
    try {
      const password = await this.keyProvider.handleEncryptedWallet(keyId);
      // A link may have opened another page over the question.
      if (this.isShown) await this.setFlow(this.keyProvider.get(keyId, password));
    } catch (error) {
      if (!isCancelled(error)) {
        const title = this.translate.instant('Could not decrypt wallet');
        this.showErrorInfoSheet(this.twcError.msg(error), title);
      }
      await this.close();
    }
  }

  ionViewDidLeave(): void {
    this.isShown = false;
    this.keys = undefined;
    this.mnemonicWords.set([]);
  }

  protected previousWord(): void {
    this.wordToShow.update((position) => position - 1);
  }

  protected nextWord(): void {
    this.wordToShow.update((position) => position + 1);
  }

  protected async goToBackupGame(): Promise<void> {
    const words = this.mnemonicWords();
    await this.stack.push('BackupGamePage', { words, keys: this.keys!, keyId: this.keyId()! });
  }

  showDoThisLaterMessage(): void {
    const sheet = this.sheets.createInfoSheet('backup-later-warning');
    sheet.onDidDismiss((isLater) => isLater && void this.close());
    void sheet.present();
  }

  private async setFlow(keys: KeySecrets): Promise<void> {
    if (!keys.mnemonic) {
      await this.showNoRecoveryPhraseError();
      return;
    }
    void this.sheets.createInfoSheet('backup-safeguard-warning').present();
    this.keys = keys;
    // Japanese phrases have wide blanks between their words.
    this.mnemonicWords.set(keys.mnemonic.trim().split(/\s+/));
    this.wordToShow.set(0);
  }

  private async showNoRecoveryPhraseError(): Promise<void> {
    this.showErrorInfoSheet(
      this.translate.instant('You can still export it from "Export Wallet" option.'),
      this.translate.instant('Wallet recovery phrase not available'),
    );
    await this.close();
    this.logger.warn('no mnemonics');
  }

  private showErrorInfoSheet(msg: string, title: string): void {
    this.logger.warn('Could not get keys:', msg);
    void this.sheets.createInfoSheet('default-error', { title, msg }).present();
  }

  private async close(): Promise<void> {
    if (this.isShown) await this.stack.pop();
  }
}
