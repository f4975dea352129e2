/*
 * Steps through a recovery phrase one word at a time and then passes all words, with the secrets
 * and the key id, to BackupGamePage. The base class supplies the secrets; words and language are
 * computed from them, and so are empty until they arrive. Entering the page decides whether there
 * is a phrase to show, and leaves again if there is none.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton, IonFooter } from '@ionic/angular';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { PAGE_FRAME } from '../../page-frame';
import { KeySecretsPage } from '../../settings/wallet-group-settings/key-secrets.page';

/** Shows the recovery phrase of a key, word by word, to be written down. */
@Component({
  selector: 'page-backup-key',
  imports: [IonButton, IonFooter, PAGE_FRAME, TranslatePipe],
  templateUrl: './backup-key.page.html',
})
export class BackupKeyPage extends KeySecretsPage {
  /**
   * Trimming comes first, since ' a b' would otherwise split into '', 'a' and 'b', and the first
   * word shown would be blank.
   */
  protected readonly mnemonicWords = computed(
    // Japanese phrases have wide blanks between their words.
    () => this.secrets()?.mnemonic?.trim().split(/\s+/) ?? [],
  );
  /** Often another one than the app's. */
  protected readonly wordLanguage = computed(() =>
    this.twc.languageOfPhrase(this.secrets()?.mnemonic ?? ''),
  );
  protected readonly wordToShow = signal(0);
  /**
   * Positions count from 0: of 12 words, the last is at 11. Without words the comparison is 0 with
   * -1, so this is false.
   */
  protected readonly isLastWord = computed(
    () => this.wordToShow() === this.mnemonicWords().length - 1,
  );
  protected override readonly logLevel = 'warn';
  private readonly twc = inject(TwcProvider);

  override async ionViewDidEnter(): Promise<void> {
    // The page can be entered again, for instance on the way back from the game, and then starts
    // over.
    this.wordToShow.set(0);
    if (!this.walletsGroup()?.canSign) {
      await this.showNoRecoveryPhraseError();
      return;
    }
    await super.ionViewDidEnter();
    // Read only after the base class has finished. If there are still no secrets, neither branch
    // below runs.
    const secrets = this.secrets();
    if (secrets?.mnemonic) void this.sheets.createInfoSheet('backup-safeguard-warning').present();
    else if (secrets) await this.showNoRecoveryPhraseError();
  }

  protected previousWord(): void {
    // Neither this nor `nextWord` checks the range, so callers have to stop at the first and the
    // last word.
    this.wordToShow.update((position) => position - 1);
  }

  protected nextWord(): void {
    this.wordToShow.update((position) => position + 1);
  }

  protected async goToBackupGame(): Promise<void> {
    const words = this.mnemonicWords();
    await this.stack.push('BackupGamePage', { words, keys: this.secrets()!, keyId: this.keyId() });
  }

  /** No control leads to this. */
  showDoThisLaterMessage(): void {
    const sheet = this.sheets.createInfoSheet('backup-later-warning');
    sheet.onDidDismiss((isLater) => isLater && void this.stack.pop());
    void sheet.present();
  }

  private async showNoRecoveryPhraseError(): Promise<void> {
    this.showErrorInfoSheet(
      this.translate.instant('You can still export it from "Export Wallet" option.'),
      this.translate.instant('Wallet recovery phrase not available'),
    );
    await this.stack.pop();
    this.logger.warn('no mnemonics');
  }
}
