import { Component, computed, inject, input } from '@angular/core';
import { translatable } from '../../../../models/translatable';
import { Logger } from '../../../../providers/logger/logger';
import { DELETION_IMPORTS, DeletionPage } from '../../deletion/deletion.page';

/** Deletes one wallet. Those of a key go with their key. */
@Component({
  selector: 'page-wallet-delete',
  imports: DELETION_IMPORTS,
  templateUrl: '../../deletion/deletion.page.html',
})
export class WalletDeletePage extends DeletionPage {
  readonly walletId = input.required<string>();
  readonly keyId = input.required<string>();

  /** The wallet object outlives its deletion, which is tried again if it could not be stored. */
  private readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly title = translatable('Delete Wallet');
  protected readonly warning = translatable('Permanently delete this wallet.');
  protected readonly question = translatable('Are you sure you want to delete this wallet?');

  constructor() {
    super();
    inject(Logger).info('Loaded: WalletDeletePage');
  }

  protected delete(): Promise<void> {
    return this.deleteWallets(this.keyId(), [this.wallet()]);
  }
}
