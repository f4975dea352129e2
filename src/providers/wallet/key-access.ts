import { Injectable, inject } from '@angular/core';
import type { Wallet } from '../../models/wallet';
import { KeyProvider } from '../key/key.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TouchIdProvider } from '../touchid/touchid.provider';

/** Stands before whatever needs the key of a wallet. */
@Injectable({ providedIn: 'root' })
export class KeyAccess {
  private readonly keys = inject(KeyProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly touchId = inject(TouchIdProvider);

  /** Checks who is there, and gives the password of the key if it has one. */
  async prepare(wallet: Wallet): Promise<string | undefined> {
    await this.touchId.checkWallet(wallet);
    return this.unlock(wallet.credentials.keyId);
  }

  /**
   * The same before secrets are shown or leave the app. They open all wallets made with them, so the check
   * is made if any of these needs it.
   */
  async prepareSecrets(keyId: string): Promise<string | undefined> {
    const ids = new Set([keyId, ...this.keys.findOpenIds(this.keys.getKey(keyId)?.xPrivKey)]);
    const wallets = [...ids].flatMap((id) =>
      this.profile.getWalletsFromGroup({ keyId: id, showHidden: true }),
    );
    const guarded = wallets.find((wallet) => this.touchId.isNeeded(wallet));
    if (guarded) await this.touchId.checkWallet(guarded);
    return this.unlock(keyId);
  }

  private async unlock(keyId?: string): Promise<string | undefined> {
    const password = await this.keys.handleEncryptedWallet(keyId);
    await this.profile.completeWallets(keyId, password);
    return password;
  }
}
