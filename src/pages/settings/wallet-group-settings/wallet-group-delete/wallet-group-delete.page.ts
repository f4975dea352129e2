import { Component, inject, input } from '@angular/core';
import { translatable } from '../../../../models/translatable';
import { Logger } from '../../../../providers/logger/logger';
import { DELETION_IMPORTS, DeletionPage } from '../../deletion/deletion.page';

/** Deletes a key with all its wallets. */
@Component({
  selector: 'page-wallet-group-delete',
  imports: DELETION_IMPORTS,
  templateUrl: '../../deletion/deletion.page.html',
})
export class WalletGroupDeletePage extends DeletionPage {
  readonly keyId = input.required<string>();

  protected readonly title = translatable('Delete key');
  protected readonly warning = translatable('Permanently delete all wallets using this key.');
  protected readonly question = translatable(
    'Are you sure you want to delete all wallets using this key?',
  );

  constructor() {
    super();
    inject(Logger).info('Loaded: WalletGroupDeletePage');
  }

  protected delete(): Promise<void> {
    const keyId = this.keyId();
    const wallets = this.profile.getWalletsFromGroup({ keyId, showHidden: true });
    return this.deleteWallets(keyId, wallets, true);
  }
}
