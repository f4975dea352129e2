import { Injectable, inject } from '@angular/core';
import type { PageStack } from '../../components/page-stack/page-stack.directive';
import type { Wallet } from '../../models/wallet';
import { DerivationPathHelperProvider } from '../../providers/derivation-path-helper/derivation-path-helper.provider';

/** Knows how a key is backed up. */
@Injectable({ providedIn: 'root' })
export class KeyBackup {
  private readonly paths = inject(DerivationPathHelperProvider);

  /** Opens the page for the key of a wallet. */
  open(stack: PageStack, { keyId, credentials }: Wallet): void {
    const { walletId, rootPath } = credentials;
    // The recovery phrase brings such a wallet back only as long as the service knows it.
    if (this.paths.getDerivationStrategy(rootPath) === 'BIP45') {
      void stack.push('WalletExportPage', { walletId });
    } else {
      void stack.push('BackupKeyPage', { keyId });
    }
  }
}
