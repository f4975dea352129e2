import type { Credentials, KeyRecord } from 'wallet-client';
import { isRecord } from './merge';
import { READ_ONLY } from './wallet';

const VERSION = '2.0.0';

/** What it takes to have the mails about a deleted wallet stopped. It leads to no address. */
export type LeftWallet = Pick<Credentials, 'coin' | 'network' | 'velkerId' | 'requestPrivKey'> & {
  walletId: string;
  twsurl: string;
};

/** A shared wallet that a key has asked to join. As long as no answer came, the key may have a seat there. */
export interface OpenJoin {
  /** Absent for the default service. */
  twsurl?: string;
  credentials: Credentials;
}

/**
 * Which wallets there are. One record for the installation.
 *
 * Keys, histories and the like are stored in others, and the app may end between the writes. So this one
 * carries new keys until they are stored, and names what was deleted until nothing is left of it.
 */
export class Profile {
  version = VERSION;
  createdOn = Date.now();
  /** Key by key. Otherwise, the deletion of a wallet could change the order of the keys. */
  credentials: Credentials[] = [];
  /** Entries of `credentials` that this version can't read. Another one may. */
  unreadable: unknown[] = [];
  /** Keys whose wallets aren't all known here any more. The wallet service is yet to be asked for them. */
  lostKeys: string[] = [];
  /**
   * Wallets that may hold funds of which the service doesn't know: it had lost them, or their key was
   * typed, so that another program may have used it.
   */
  typed: string[] = [];
  /** Keys that were typed. Another program may have used them for coins that have no wallet here yet. */
  typedKeys: string[] = [];
  newKeys: KeyRecord[] = [];
  deletedKeys: string[] = [];
  deletedWallets: string[] = [];
  /** Velkers of deleted wallets whose keys are still here. Their accounts stay taken. */
  deletedVelkers: Pick<Credentials, 'keyId' | 'velkerId'>[] = [];
  /** Deleted wallets about which the wallet service may still write mails. */
  leftWallets: LeftWallet[] = [];
  openJoins: OpenJoin[] = [];
  /** From earlier versions. */
  disclaimerAccepted = false;
  /** The wallets whose keys were found to derive well, and where that was. */
  checked: Record<string, true> = {};
  checkedUA?: string;
  defaultWalletCreated?: unknown;
  /** Set by the first change. */
  dirty?: boolean;

  static create(): Profile {
    return new Profile();
  }

  /** Takes a stored record, of this version or an earlier one, or makes a copy that can be changed. */
  static fromObj(record: unknown): Profile {
    if (typeof record !== 'object' || record === null) {
      // Not the record itself: it holds secrets.
      throw new Error(`Wrong params at Profile.fromObj: ${typeof record}`);
    }
    const stored = record as Partial<Profile>;
    // Whatever stands in place of the list is kept like an entry of it.
    const entries: unknown[] = [stored.credentials ?? []].flat();
    const profile = new Profile();
    profile.createdOn = stored.createdOn ?? profile.createdOn;
    profile.credentials = keyByKey(entries.filter(isEntry));
    profile.unreadable = [
      ...(stored.unreadable ?? []),
      ...entries.filter((entry) => !isEntry(entry)),
    ];
    profile.lostKeys = [...(stored.lostKeys ?? [])];
    profile.typed = [...(stored.typed ?? [])];
    if (stored.typedKeys) profile.typedKeys = [...stored.typedKeys];
    else profile.noteEarlierKeys();
    profile.newKeys = stored.newKeys ?? [];
    profile.deletedKeys = stored.deletedKeys ?? [];
    profile.deletedWallets = stored.deletedWallets ?? [];
    profile.deletedVelkers = [...(stored.deletedVelkers ?? [])];
    profile.leftWallets = [...(stored.leftWallets ?? [])];
    profile.openJoins = [...(stored.openJoins ?? [])];
    profile.disclaimerAccepted = stored.disclaimerAccepted ?? false;
    profile.checked = { ...stored.checked };
    profile.checkedUA = stored.checkedUA;
    profile.defaultWalletCreated = stored.defaultWalletCreated;
    return profile;
  }

  hasWallet(walletId: string): boolean {
    return this.indexOf(walletId) >= 0;
  }

  /** Whether a wallet may name the key. With `read-only`, whether there are wallets without a key. */
  isKeyInUse(keyId: string): boolean {
    return (
      this.lostKeys.includes(keyId) ||
      this.credentials.some((wallet) => (wallet.keyId ?? READ_ONLY) === keyId)
    );
  }

  /** Earlier versions did not note which keys were typed, so any of theirs may have been. */
  noteEarlierKeys(): void {
    this.noteTypedKeys(this.credentials.flatMap(({ keyId }) => keyId ?? []));
  }

  noteTypedKeys(ids: readonly string[]): void {
    this.typedKeys = [...new Set([...this.typedKeys, ...ids])];
  }

  /** Whether a new wallet of the key may hold funds already. */
  isKeyTyped(keyId: string): boolean {
    const wallets = this.credentials.filter((wallet) => wallet.keyId === keyId);
    return (
      this.typedKeys.includes(keyId) || wallets.some((wallet) => this.typed.includes(idOf(wallet)))
    );
  }

  /** Notes wallets that may hold funds of which the service doesn't know. */
  search(walletIds: readonly string[]): void {
    const others = walletIds.filter((id) => !this.typed.includes(id));
    if (!others.length) return;
    this.typed.push(...others);
    this.dirty = true;
  }

  /** Moves entries that turn out to be unreadable out of the list of wallets. */
  setAside(entries: readonly Credentials[]): void {
    this.credentials = this.credentials.filter((entry) => !entries.includes(entry));
    this.keepUnreadable(entries);
  }

  keepUnreadable(entries: readonly unknown[]): void {
    this.unreadable = [...this.unreadable, ...entries];
    this.dirty = true;
  }

  /**
   * Whether the wallet is new, or would now have a key.
   * @param hasKey tells it of those that are here: the key that they name may be lost.
   */
  lacks(credentials: Credentials, hasKey: (known: Credentials) => boolean): boolean {
    const known = this.credentials[this.indexOf(idOf(credentials))];
    return !known || (!!credentials.keyId && !hasKey(known));
  }

  /** False if there is no news of the wallet. It then stays as it is. */
  addWallet(credentials: Credentials, hasKey: (known: Credentials) => boolean): boolean {
    if (!this.lacks(credentials, hasKey)) return false;
    this.replace(idOf(credentials));
    this.forgetLeftWallet(idOf(credentials));
    this.forgetJoin(idOf(credentials));
    this.credentials = keyByKey([...this.credentials, credentials]);
    this.unreadable = this.unreadable.filter(
      (entry) => !isEntry(entry) || entry.walletId !== credentials.walletId,
    );
    this.dirty = true;
    return true;
  }

  /** False if there is no such wallet. */
  updateWallet(credentials: Credentials): boolean {
    return this.replace(idOf(credentials), credentials);
  }

  /** False if there is no such wallet. */
  deleteWallet(walletId: string): boolean {
    this.typed = this.typed.filter((id) => id !== walletId);
    this.deletedWallets = [...this.deletedWallets, walletId];
    return this.replace(walletId);
  }

  forgetLeftWallet(walletId: string): void {
    this.leftWallets = this.leftWallets.filter((wallet) => wallet.walletId !== walletId);
    this.dirty = true;
  }

  /** Takes the place of an earlier one for the same wallet. */
  addJoin(join: OpenJoin): void {
    this.forgetJoin(idOf(join.credentials));
    this.openJoins.push(join);
  }

  forgetJoin(walletId: string): void {
    this.openJoins = this.openJoins.filter(({ credentials }) => credentials.walletId !== walletId);
    this.dirty = true;
  }

  addKey(key: KeyRecord): void {
    this.newKeys = [...this.newKeys, key];
    this.dirty = true;
  }

  deleteKey(keyId: string): void {
    this.newKeys = this.newKeys.filter(({ id }) => id !== keyId);
    this.deletedKeys = [...this.deletedKeys, keyId];
    this.typedKeys = this.typedKeys.filter((id) => id !== keyId);
    this.unreadable = this.unreadable.filter(
      (entry) => (Object(entry) as Partial<Credentials>).keyId !== keyId,
    );
    this.deletedVelkers = this.deletedVelkers.filter((velker) => velker.keyId !== keyId);
    this.openJoins = this.openJoins.filter(({ credentials }) => credentials.keyId !== keyId);
    this.dirty = true;
  }

  addLostKeys(ids: readonly string[]): void {
    this.lostKeys = [...new Set([...this.lostKeys, ...ids])];
    // Whether they were typed may be lost, too.
    this.noteTypedKeys(ids);
    this.dirty = true;
  }

  removeLostKey(keyId: string): void {
    this.lostKeys = this.lostKeys.filter((id) => id !== keyId);
    this.dirty = true;
  }

  isChecked(ua: string, walletId: string): boolean {
    return this.isDeviceChecked(ua) && !!this.checked[walletId];
  }

  isDeviceChecked(ua: string): boolean {
    return this.checkedUA === ua;
  }

  /**
   * Notes that the keys of a wallet were found to derive well. Another browser, or another version
   * of it, begins anew.
   */
  setChecked(ua: string, walletId: string): void {
    if (!this.isDeviceChecked(ua)) {
      this.checkedUA = ua;
      this.checked = {};
    }
    this.checked[walletId] = true;
    this.dirty = true;
  }

  private replace(walletId: string, ...credentials: Credentials[]): boolean {
    const index = this.indexOf(walletId);
    if (index < 0) return false;
    this.credentials.splice(index, 1, ...credentials);
    this.dirty = true;
    return true;
  }

  private indexOf(walletId: string): number {
    return this.credentials.findIndex((credentials) => credentials.walletId === walletId);
  }
}

function isEntry(entry: unknown): entry is Credentials {
  return isRecord(entry) && typeof (entry as Credentials).walletId === 'string';
}

function keyByKey(credentials: Credentials[]): Credentials[] {
  const keyIds = new Set(credentials.map(({ keyId }) => keyId));
  return [...keyIds].flatMap((keyId) => credentials.filter((wallet) => wallet.keyId === keyId));
}

function idOf({ walletId }: Credentials): string {
  if (!walletId) throw new Error('credentials must have .walletId');
  return walletId;
}
