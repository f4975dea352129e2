import { Injectable, inject } from '@angular/core';
import type { Credentials, Key, KeyRecord } from 'wallet-client';
import { isRecord } from '../../models/merge';
import { Profile } from '../../models/profile';
import { KeyMatches } from '../key/key-matches';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TwcProvider } from '../twc/twc.provider';

/** Wallets, with keys that are not stored yet. */
interface Upgraded {
  credentials: Credentials[];
  keys: Key[];
}

interface Earlier extends Upgraded {
  /** Entries in the place of wallets. */
  unreadable: unknown[];
  areKeysSound: boolean;
}

/** Reads what earlier versions have stored. */
@Injectable({ providedIn: 'root' })
export class EarlierWallets {
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly matches = inject(KeyMatches);
  private readonly persistence = inject(PersistenceProvider);
  private readonly twc = inject(TwcProvider);

  /** Parts wallets from the secrets that early versions kept with them. Gives nothing if all are parted. */
  upgrade(list: Credentials[]): Upgraded | undefined {
    const { keys, credentials } = this.twc.upgradeMultipleCredentialsV1(list);
    return credentials.length ? this.withStored(credentials as Credentials[], keys) : undefined;
  }

  /** What a version that someone went back to has stored beside what is here. */
  async find(): Promise<Earlier | undefined> {
    const earlier = await this.persistence.getEarlierWallets();
    if (!earlier) return undefined;
    const { profile = {}, keys } = earlier;
    const stored = Profile.fromObj(isRecord(profile) ? profile : { credentials: profile });
    const upgrade = (wallet: Credentials) => this.twc.upgradeMultipleCredentialsV1([wallet]);
    stored.setAside(stored.credentials.filter((wallet) => !isSound(wallet, upgrade)));

    const records = [...readList(keys), ...stored.newKeys];
    const read = (record: KeyRecord) => this.twc.getKey().fromObj(record);
    const sound = records.filter((record) => isSound(record, read));
    const { credentials, unreadable } = stored;
    const parted = this.upgrade(credentials) ?? { credentials, keys: [] };
    const found = this.withStored(parted.credentials, [...sound.map(read), ...parted.keys]);
    return { ...found, unreadable, areKeysSound: sound.length === records.length };
  }

  join(profile: Profile, { credentials, keys, unreadable }: Earlier): void {
    if (unreadable.length) profile.keepUnreadable(unreadable);
    for (const wallet of credentials) profile.addWallet(wallet, this.matches.hasKey);
    for (const key of keys) {
      // Other wallets are here already, with keys that made them.
      const isLeft = !credentials.some(({ keyId }) => keyId === key.id);
      if (isLeft || profile.isKeyInUse(key.id)) profile.addKey(key.toObj());
    }
  }

  /**
   * Gives keys the mark that their phrase is backed up. Earlier versions noted that for each
   * wallet.
   */
  async keepBackupFlags(credentials: readonly Credentials[]): Promise<void> {
    const keyIds = new Set(credentials.map(({ keyId }) => keyId));
    await Promise.all(
      [...keyIds].map(async (keyId) => {
        if (!keyId || (await this.persistence.getBackupGroupFlag(keyId))) return;
        const wallets = credentials.filter((wallet) => wallet.keyId === keyId);
        const times = await Promise.all(
          wallets.map(({ walletId }) => this.persistence.getBackupFlag(walletId!)),
        );
        const time = times.find((time) => time);
        if (time) await this.persistence.setBackupGroupFlag(keyId, time);
      }),
    ).catch((error) => this.logger.error(error));
  }

  /** An upgrade that was cut off has stored the keys, but not yet the wallets that name them. */
  private withStored(credentials: Credentials[], keys: Key[]): Upgraded {
    const known = this.keys.keys;
    const stored = new Map(
      [secretsOf, contentOf].flatMap((textOf) => known.map((key) => [textOf(key), key.id])),
    );
    // Several keys may have one phrase, and each has its own wallets.
    const idOf = (key: Key) => stored.get(contentOf(key)) ?? stored.get(secretsOf(key));
    const ids = new Map(keys.map((key) => [key.id, idOf(key)]));
    return {
      credentials: credentials.map((wallet) => {
        const keyId = wallet.keyId && (ids.get(wallet.keyId) ?? wallet.keyId);
        return keyId === wallet.keyId ? wallet : { ...wallet, keyId };
      }),
      keys: keys.filter(({ id }) => !ids.get(id) && !this.keys.getKey(id)),
    };
  }
}

function secretsOf({ mnemonic, mnemonicEncrypted, xPrivKey, xPrivKeyEncrypted }: Key): string {
  return JSON.stringify([mnemonic, mnemonicEncrypted, xPrivKey, xPrivKeyEncrypted]);
}

/** With the ways of deriving. */
function contentOf(key: Key): string {
  return JSON.stringify({ ...key.toObj(), id: undefined });
}

/** Early versions stored the text of a list. What is none is kept like a damaged key. */
function readList(stored: unknown = []): KeyRecord[] {
  try {
    return [typeof stored === 'string' ? JSON.parse(stored) : stored].flat() as KeyRecord[];
  } catch {
    return [stored] as KeyRecord[];
  }
}

/** Tells nothing of the cause, which may quote a secret. */
function isSound<Entry>(entry: Entry, read: (entry: Entry) => unknown): boolean {
  try {
    read(entry);
    return true;
  } catch {
    return false;
  }
}
