import type { Credentials } from 'wallet-client';

const VERSION = '2.0.0';

/** Which wallets there are, in the order in which they were added. One record for the installation. */
export class Profile {
  version = VERSION;
  createdOn = Date.now();
  credentials: Credentials[] = [];
  /** From earlier versions. */
  disclaimerAccepted = false;
  /** The wallets whose keys were found to derive well, and where that was. */
  checked: Record<string, true> = {};
  checkedUA?: string;
  defaultWalletCreated?: unknown;
  /** Set by the first change of a run. */
  dirty?: boolean;

  static create(): Profile {
    return new Profile();
  }

  /** Takes a stored record, of this version or an earlier one. */
  static fromObj(record: unknown): Profile {
    if (typeof record !== 'object' || record === null) {
      // Not the record itself: it holds secrets.
      throw new Error(`Wrong params at Profile.fromObj: ${typeof record}`);
    }
    const stored = record as Partial<Profile>;
    const [first] = stored.credentials ?? [];
    if (first && typeof first !== 'object') {
      throw new Error('credentials should be an array of objects');
    }
    const profile = new Profile();
    profile.createdOn = stored.createdOn ?? profile.createdOn;
    profile.credentials = stored.credentials ?? [];
    profile.disclaimerAccepted = stored.disclaimerAccepted ?? false;
    profile.checked = stored.checked ?? {};
    profile.checkedUA = stored.checkedUA;
    profile.defaultWalletCreated = stored.defaultWalletCreated;
    return profile;
  }

  hasWallet(walletId: string): boolean {
    return this.indexOf(walletId) >= 0;
  }

  /** Whether the wallet is new, or would now have a key. */
  lacks(credentials: Credentials): boolean {
    const known = this.credentials[this.indexOf(idOf(credentials))];
    return !known || (!known.keyId && !!credentials.keyId);
  }

  /** False if there is no news of the wallet. It then stays as it is. */
  addWallet(credentials: Credentials): boolean {
    if (!this.lacks(credentials)) return false;
    if (!this.updateWallet(credentials)) this.credentials.push(credentials);
    this.dirty = true;
    return true;
  }

  /** False if there is no such wallet. */
  updateWallet(credentials: Credentials): boolean {
    return this.replace(idOf(credentials), credentials);
  }

  /** False if there is no such wallet. */
  deleteWallet(walletId: string): boolean {
    return this.replace(walletId);
  }

  isChecked(ua: string, walletId: string): boolean {
    return this.isDeviceChecked(ua) && !!this.checked[walletId];
  }

  isDeviceChecked(ua: string): boolean {
    return this.checkedUA === ua;
  }

  /** Another browser, or another version of it, begins anew. */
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

function idOf({ walletId }: Credentials): string {
  if (!walletId) throw new Error('credentials must have .walletId');
  return walletId;
}
