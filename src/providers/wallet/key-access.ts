import { Injectable, inject } from '@angular/core';
import type { Wallet } from '../../models/wallet';
import { KeyMatches } from '../key/key-matches';
import { KeyProvider } from '../key/key.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TouchIdProvider } from '../touchid/touchid.provider';

/** Stands before whatever needs the key of a wallet. */
@Injectable({ providedIn: 'root' })
export class KeyAccess {
  private readonly keys = inject(KeyProvider);
  private readonly matches = inject(KeyMatches);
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
    const wallets = this.profile.getWallets({ showHidden: true });
    const guarded = wallets.filter((wallet) => this.touchId.isNeeded(wallet));
    const own = guarded.find((wallet) => wallet.keyId === keyId);
    if (own) await this.touchId.checkWallet(own);
    const password = await this.unlock(keyId);

    const key = this.keys.getKey(keyId);
    if (own || !guarded.length || !key) return password;
    // Some may name the key by another id. Only once it is open, it tells which ones.
    const open = this.keys.open(key, password);
    const other = guarded.find(({ credentials }) => this.matches.findIds(open, [credentials])[0]);
    if (other) await this.touchId.checkWallet(other);
    return password;
  }

  private async unlock(keyId?: string): Promise<string | undefined> {
    const password = await this.keys.handleEncryptedWallet(keyId);
    await this.profile.completeWallets(keyId, password);
    return password;
  }
}
