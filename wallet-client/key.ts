import { HDKey } from '@scure/bip32';
import { generateMnemonic, mnemonicToSeedSync } from '@scure/bip39';
import { addressTypeOf } from './addresses/derive';
import { publicTextOf, readExtendedKey } from './addresses/public-keys';
import { type Credentials, newCredentials, requestKeyOf } from './credentials';
import { decrypt, decryptAll, encryptSecrets, sha256 } from './crypto-helper';
import { errors } from './errors';
import { deriveAccounts } from './derivation';
import { accountPath, type AccountOptions, type LegacyPaths } from './paths';
import { signTxp, type Txp } from './proposals';
import { languageOfPhrase, wordListOf } from './wordlists';

/** What is stored of a key. Each secret stands there plain or encrypted, never both. */
export interface KeyRecord extends LegacyPaths {
  id: string;
  /** Absent for a key that came from an extended private key. */
  mnemonic?: string;
  mnemonicEncrypted?: string;
  xPrivKey?: string;
  xPrivKeyEncrypted?: string;
  mnemonicHasPassphrase: boolean;
  /** Only false counts: the key derives as `deriveAccount` tells. */
  compliantDerivation?: boolean;
}

export interface KeySecrets {
  mnemonic?: string;
  xPrivKey: string;
}

export interface LegacyOptions extends Pick<KeyRecord, 'BIP45' | 'compliantDerivation'> {
  useLegacyCoinType?: boolean;
  useLegacyPurpose?: boolean;
}

export interface NewCredentialsOptions extends AccountOptions {
  /** Follows from the number of members, whatever is asked for. */
  addressType?: string;
}

/** The secrets of one recovery phrase or one extended private key, from which wallets are made. */
export class Key implements KeyRecord {
  declare id: string;
  declare mnemonic?: string;
  declare mnemonicEncrypted?: string;
  declare xPrivKey?: string;
  declare xPrivKeyEncrypted?: string;
  declare mnemonicHasPassphrase: boolean;
  declare use44forMultisig: boolean;
  declare use0forBCH: boolean;
  declare BIP45: boolean;
  declare compliantDerivation?: boolean;

  private constructor(record: KeyRecord) {
    Object.assign(this, pickRecord(record));
  }

  /** A new random key of 12 words. Other languages than English need `loadWordLists`. */
  static create({ lang = 'en' }: { lang?: string } = {}): Key {
    const words = wordListOf(lang);
    if (!words) throw new errors.ERROR('There are no recovery words in this language');
    return Key.fromMnemonic(generateMnemonic(words));
  }

  static fromMnemonic(
    phrase: string,
    { passphrase, ...legacy }: LegacyOptions & { passphrase?: string | null } = {},
  ): Key {
    const separator = phrase.includes('\u3000') ? '\u3000' : ' ';
    const mnemonic = phrase.trim().split(/\s+/).join(separator);
    if (!languageOfPhrase(mnemonic)) throw new errors.INVALID_BACKUP();
    const master = HDKey.fromMasterSeed(mnemonicToSeedSync(mnemonic, passphrase ?? ''));
    return newKey(master, {
      mnemonic,
      xPrivKey: master.privateExtendedKey,
      mnemonicHasPassphrase: !!passphrase,
      ...legacyFieldsOf(legacy),
    });
  }

  static fromExtendedPrivateKey(text: string, legacy: LegacyOptions = {}): Key {
    const xPrivKey = text.trim();
    return newKey(readPrivateKey(xPrivKey), {
      xPrivKey,
      mnemonicHasPassphrase: false,
      ...legacyFieldsOf(legacy),
    });
  }

  /** Takes a stored record, one from a backup file, or another key. */
  static fromObj(record: KeyRecord): Key {
    const key = new Key(Object(record) as KeyRecord);
    if (!key.id || !(key.xPrivKey || key.xPrivKeyEncrypted)) {
      throw new errors.ERROR('The record of the key is malformed');
    }
    return key;
  }

  /**
   * Takes a record from outside, which could claim the id of another key. So its id follows from its
   * secrets or, as long as these are locked, from the wallet that they made.
   */
  static fromBackup(record: Omit<KeyRecord, 'id'>, wallet = ''): Key {
    const key = pickRecord({ ...record, id: '' });
    const { xPrivKey } = key;
    if (xPrivKey) return newKey(readPrivateKey(xPrivKey), key);
    return Key.fromObj({ ...key, id: keyIdOf(wallet, key) });
  }

  static match(a: Pick<KeyRecord, 'id'>, b: Pick<KeyRecord, 'id'>): boolean {
    return a.id === b.id;
  }

  toObj(): KeyRecord {
    return { ...this };
  }

  isPrivKeyEncrypted(): boolean {
    return !!this.xPrivKeyEncrypted;
  }

  checkPassword(password: string): boolean {
    if (!this.xPrivKeyEncrypted) return false;
    try {
      decrypt(password, this.xPrivKeyEncrypted);
      return true;
    } catch {
      return false;
    }
  }

  encrypt(password: string): void {
    if (!password) throw new errors.NO_PASSWORD();
    const { mnemonic, xPrivKey } = this;
    if (!xPrivKey) throw new errors.ENCRYPTED_PRIVATE_KEY('The key is encrypted already');
    const secrets = mnemonic ? [xPrivKey, mnemonic] : [xPrivKey];
    const [sealedKey, sealedPhrase] = encryptSecrets(password, secrets);
    this.xPrivKeyEncrypted = sealedKey;
    if (sealedPhrase) this.mnemonicEncrypted = sealedPhrase;
    delete this.xPrivKey;
    delete this.mnemonic;
  }

  decrypt(password: string): void {
    Object.assign(this, this.get(password));
    delete this.xPrivKeyEncrypted;
    delete this.mnemonicEncrypted;
  }

  /** The secrets in plain. The key stays as it is. */
  get(password?: string | null): KeySecrets {
    const { mnemonic, mnemonicEncrypted, xPrivKey, xPrivKeyEncrypted } = this;
    if (xPrivKey) return mnemonic ? { mnemonic, xPrivKey } : { xPrivKey };
    if (typeof password !== 'string') throw new errors.ENCRYPTED_PRIVATE_KEY();
    const sealed = [xPrivKeyEncrypted, mnemonicEncrypted].filter((text) => text !== undefined);
    const [openKey, openPhrase] = decryptAll(password, sealed);
    return openPhrase ? { mnemonic: openPhrase, xPrivKey: openKey } : { xPrivKey: openKey };
  }

  /** The private key of the account at `rootPath`. All that is signed is signed by keys below it. */
  accountKey(rootPath: string, password?: string | null): HDKey {
    return this.accountKeys(rootPath, password)[0];
  }

  /**
   * The account's private keys, as this key derives and the other way: the wallets of one phrase
   * may have come about by both.
   */
  private accountKeys(rootPath: string, password?: string | null): HDKey[] {
    const accounts = deriveAccounts(readPrivateKey(this.get(password).xPrivKey), rootPath);
    return this.compliantDerivation === false ? accounts.reverse() : accounts;
  }

  /** Whether a wallet is one of this key. A locked key can't tell. */
  owns({ rootPath, network, xPubKey }: Credentials): boolean {
    if (!this.xPrivKey) return false;
    return this.accountKeys(rootPath).some((key) => publicTextOf(key, network) === xPubKey);
  }

  /** Whether the open key finds its wallet again: the service may know that by another request key. */
  finds({ rootPath, requestPrivKey }: Credentials): boolean {
    return this.accountKeys(rootPath).some((key) => requestKeyOf(key) === requestPrivKey);
  }

  getBaseAddressDerivationPath(options: AccountOptions): string {
    return accountPath(options, this);
  }

  /** The text of credentials for a wallet that is yet to be created, joined or opened. */
  createCredentials(password: string | null | undefined, options: NewCredentialsOptions): string {
    const accountKey = this.accountKey(accountPath(options, this), password);
    return JSON.stringify(this.credentialsOf(accountKey, options));
  }

  /** Credentials from the private key of an account, without the secrets of this key. */
  credentialsOf(
    accountKey: HDKey,
    { coin, network, account = 0, n = 1 }: AccountOptions,
  ): Credentials {
    return newCredentials(accountKey, {
      coin,
      network,
      account,
      n,
      rootPath: accountPath({ coin, network, account, n }, this),
      addressType: addressTypeOf(n),
      compliantDerivation: this.compliantDerivation !== false,
      keyId: this.id,
    });
  }

  /**
   * Opens the account at `rootPath` once for all proposals that are signed together, each for
   * `pushSignatures`. Refuses one that would pay anything else than it shows.
   */
  signer(rootPath: string, password?: string | null): (txp: Txp) => string[] {
    const accounts = this.accountKeys(rootPath, password);
    return (txp) => signTxp(accounts, txp);
  }

  sign(rootPath: string, txp: Txp, password?: string | null): string[] {
    return this.signer(rootPath, password)(txp);
  }
}

function legacyFieldsOf(options: LegacyOptions) {
  const { useLegacyCoinType, useLegacyPurpose, BIP45, compliantDerivation } = options;
  return {
    use44forMultisig: !!useLegacyPurpose,
    use0forBCH: !!useLegacyCoinType,
    BIP45,
    compliantDerivation,
  };
}

export function readPrivateKey(text: string): HDKey {
  try {
    const key = readExtendedKey(text);
    if (key.privateKey) return key;
  } catch {
    // Refused below, without the text.
  }
  throw new errors.INVALID_BACKUP('The extended private key is invalid');
}

export function newKey(master: HDKey, record: Omit<KeyRecord, 'id'>): Key {
  return Key.fromObj({ ...record, id: keyIdOf(publicTextOf(master, 'livenet'), record) });
}

/**
 * Wallets name their key by its id, and of two keys with one id only the first is stored. So whatever
 * must not be lost by that is part of it: the ways of deriving, and whether there is a phrase.
 */
function keyIdOf(origin: string, record: Omit<KeyRecord, 'id'>): string {
  const { use44forMultisig, use0forBCH, BIP45, compliantDerivation } = record;
  const flags = [use44forMultisig, use0forBCH, BIP45, compliantDerivation === false];
  const hasPhrase = !!(record.mnemonic || record.mnemonicEncrypted);
  return sha256([origin, ...[...flags, hasPhrase].map(Boolean)].join('\n'));
}

/** The fields of a key, whatever else stands in the record. Plain secrets win over encrypted ones. */
function pickRecord(record: KeyRecord): KeyRecord {
  const { id, mnemonic, mnemonicEncrypted, xPrivKey, xPrivKeyEncrypted } = record;
  const secrets = xPrivKey ? { mnemonic, xPrivKey } : { mnemonicEncrypted, xPrivKeyEncrypted };
  const texts = Object.entries({ id, ...secrets }).filter(([, text]) => typeof text === 'string');
  return {
    ...(Object.fromEntries(texts) as { id: string }),
    mnemonicHasPassphrase: !!record.mnemonicHasPassphrase,
    use44forMultisig: !!record.use44forMultisig,
    use0forBCH: !!record.use0forBCH,
    BIP45: !!record.BIP45,
    compliantDerivation: record.compliantDerivation !== false,
  };
}
