import { type DestroyRef, Injectable, inject } from '@angular/core';
import type { KeySecrets } from 'wallet-client';
import type { PageStack } from '../../components/page-stack/page-stack.directive';
import type { Wallet } from '../../models/wallet';
import { DerivationPathHelperProvider } from '../../providers/derivation-path-helper/derivation-path-helper.provider';
import { KeyProvider } from '../../providers/key/key.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcProvider } from '../../providers/twc/twc.provider';

/** Knows how a key is backed up. */
@Injectable({ providedIn: 'root' })
export class KeyBackup {
  private readonly keys = inject(KeyProvider);
  private readonly paths = inject(DerivationPathHelperProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  /** Opens the page for the key of a wallet. */
  open(stack: PageStack, wallet: Wallet): void {
    const { keyId, credentials } = wallet;
    if (this.needsFile(wallet)) {
      void stack.push('WalletExportPage', { walletId: credentials.walletId });
    } else {
      void stack.push('BackupKeyPage', { keyId });
    }
  }

  /**
   * Comes when a wallet was exported with its key. If that is the backup of the key, it counts once the user
   * says so: nobody else knows whether the file was saved, or the mail sent.
   */
  async confirmFile(wallet: Wallet, page: DestroyRef): Promise<void> {
    if (!wallet.needsBackup || !this.needsFile(wallet)) return;
    const question = this.translate.instant(
      'Have you put the backup and its password in a safe place?',
    );
    const [yes, no] = [this.translate.instant('Yes'), this.translate.instant('No')];
    if (!(await this.popup.showConfirm(question, null, yes, no, page))) return;
    const { keyId } = wallet;
    await this.profile.setBackupGroupFlag(keyId);
    for (const { id } of this.profile.getWalletsFromGroup({ keyId, showHidden: true })) {
      this.profile.setWalletBackup(id);
    }
  }

  /** Names the shared wallets that a phrase doesn't bring back, though it is verified. */
  async tellOfFiles(keyId: string, secrets: KeySecrets): Promise<void> {
    const key = this.twc.getKey().fromObj({ ...this.keys.getKey(keyId)!.toObj(), ...secrets });
    const wallets = this.profile.getWalletsFromGroup({ keyId, showHidden: true });
    for (const { name } of wallets.filter(
      ({ n, credentials }) => n > 1 && !key.finds(credentials),
    )) {
      const text = this.translate.instant(
        'The recovery phrase alone does not bring the shared wallet "{name}" back. Save a backup file as well, with its "Export Wallet" option.',
        { name },
      );
      await this.popup.showAlert(this.translate.instant('Warning!'), text);
    }
  }

  /** The recovery phrase brings such a wallet back only as long as the service knows it. */
  private needsFile({ credentials }: Wallet): boolean {
    return this.paths.getDerivationStrategy(credentials.rootPath) === 'BIP45';
  }
}
