import { Injectable, inject } from '@angular/core';
import type { Credentials, Key } from 'wallet-client';
import { TwcProvider } from '../twc/twc.provider';
import { KeyProvider } from './key.provider';

/**
 * Tells which wallets a key made. Its id does not: keys of old wallets that were locked have one of
 * their own, and so have those that came from an extended private key.
 */
@Injectable({ providedIn: 'root' })
export class KeyMatches {
  private readonly keys = inject(KeyProvider);
  private readonly twc = inject(TwcProvider);

  /** Whether the key that a wallet names is here, and made it. A locked one is believed. */
  readonly hasKey = (wallet: Credentials): boolean => {
    const key = this.keys.getKey(wallet.keyId);
    return !!key && (key.isPrivKeyEncrypted() || this.hasMade(key, wallet));
  };

  /** The wallets that name a key which isn't here, but were made by this one. */
  findLost(key: Key, wallets: readonly Credentials[]): Credentials[] {
    return wallets.filter(
      (wallet) => wallet.keyId && !this.keys.getKey(wallet.keyId) && this.hasMade(key, wallet),
    );
  }

  /** The ids by which the wallets of a key name it. */
  findIds(key: Key, wallets: readonly Credentials[]): string[] {
    const made = wallets.filter((wallet) => this.hasMade(key, wallet) && this.hasKey(wallet));
    const ids = [...made, ...this.findLost(key, wallets)].map(({ keyId }) => keyId!);
    return [...new Set(ids)];
  }

  /** Whether a key has something to tell that isn't known under its ids. */
  isNews(key: Key, ids: readonly string[]): boolean {
    return ids.some((id) => {
      const isLocked = this.keys.isPrivKeyEncrypted(id) && this.keys.canReplace(id, key);
      return isLocked || !this.keys.getKey(id) || (!!key.mnemonic && this.keys.isDeletedSeed(id));
    });
  }

  /** The key under an id that it has here, so that its wallets stay together. */
  asKnown(key: Key, ids: readonly string[]): Key {
    const id = ids.find((id) => {
      const known = this.keys.getKey(id);
      if (!known) return true;
      const isOpen = !known.isPrivKeyEncrypted() || this.keys.canReplace(id, key);
      return isOpen && waysOf(known) === waysOf(key);
    });
    return id ? this.twc.getKey().fromObj({ ...key.toObj(), id }) : key;
  }

  /**
   * Whether a key made a wallet. It may also lie elsewhere than stored: the path of an old wallet
   * may be a guess.
   */
  private hasMade(key: Key, wallet: Credentials): boolean {
    if (!key.xPrivKey) return false;
    return key.owns(wallet) || !!this.twc.completeUpgrade(wallet, key);
  }
}

/** The ways in which a key derives. Keys that differ in them stay apart. */
function waysOf({ use44forMultisig, use0forBCH, BIP45, compliantDerivation }: Key): string {
  return [use44forMultisig, use0forBCH, BIP45, compliantDerivation !== false].join();
}
