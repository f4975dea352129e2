import { Component, OnInit, inject, input } from '@angular/core';
import { translatable } from '../../../../models/translatable';
import type { Wallet } from '../../../../models/wallet';
import { Logger } from '../../../../providers/logger/logger';
import { DELETION_IMPORTS, DeletionPage } from '../../deletion/deletion.page';

/** Deletes a key with all its wallets. */
@Component({
  selector: 'page-wallet-group-delete',
  imports: DELETION_IMPORTS,
  templateUrl: '../../deletion/deletion.page.html',
})
export class WalletGroupDeletePage extends DeletionPage implements OnInit {
  readonly keyId = input.required<string>();

  protected readonly title = translatable('Delete key');
  protected readonly warning = translatable('Permanently delete all wallets using this key.');
  protected readonly question = translatable(
    'Are you sure you want to delete all wallets using this key?',
  );

  /**
   * Those that the user knows of. One that is found later, as the answer to its joining was lost, stays
   * with the key: its velkers may need it.
   */
  private known: readonly Wallet[] = [];

  constructor() {
    super();
    inject(Logger).info('Loaded: WalletGroupDeletePage');
  }

  ngOnInit(): void {
    this.known = this.getWallets();
  }

  protected delete(): Promise<void> {
    const wallets = this.getWallets().filter((wallet) => this.known.includes(wallet));
    return this.deleteWallets(this.keyId(), wallets, true);
  }

  private getWallets(): Wallet[] {
    return this.profile.getWalletsFromGroup({ keyId: this.keyId(), showHidden: true });
  }
}
