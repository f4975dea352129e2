import { Injectable, inject, signal } from '@angular/core';
import type { Key, KeyRecord, KeySecrets, Txp } from 'wallet-client';
import { READ_ONLY } from '../../models/wallet';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PopupProvider } from '../popup/popup.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcProvider } from '../twc/twc.provider';

/** Keeps the keys of all wallets, and asks for the passwords that protect them. */
@Injectable({ providedIn: 'root' })
export class KeyProvider {
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  private readonly list = signal<readonly Key[]>([]);
  private isDirty = false;
  private readonly asking = new Map<string, Promise<string>>();

  constructor() {
    this.logger.debug('KeyProvider initialized');
  }

  get keys(): readonly Key[] {
    return this.list();
  }

  /** Comes before everything else here, and before the profile. */
  async load(): Promise<void> {
    const [stored] = await Promise.all([this.persistence.getKeys(), this.twc.load()]);
    this.list.set(this.readList(stored).map((record) => this.twc.getKey().fromObj(record)));
  }

  /** Every change is stored by itself. This repeats a write that failed. */
  async storeKeysIfDirty(): Promise<void> {
    if (!this.isDirty) {
      this.logger.debug('The keys have not been saved. Not dirty');
      return;
    }
    // A change that comes while this one is written is written next.
    this.isDirty = false;
    try {
      await this.persistence.setKeys(this.keys.map((key) => key.toObj()));
    } catch (error) {
      this.isDirty = true;
      throw error;
    }
  }

  /** Takes the place of the same key, so that it may come with another password or without one. */
  async addKey(key?: Key | KeyRecord): Promise<void> {
    if (!key) return;
    const added = this.twc.getKey().fromObj(key);
    const index = this.keys.findIndex((known) => this.twc.getKey().match(known, added));
    this.change(index < 0 ? [...this.keys, added] : this.keys.with(index, added));
    await this.storeKeysIfDirty();
  }

  /** Leaves the keys that are there as they are. */
  async addKeys(keys: readonly (Key | KeyRecord)[]): Promise<void> {
    for (const key of keys) {
      if (this.keys.some((known) => this.twc.getKey().match(known, key))) {
        this.logger.warn('Key already added');
      } else {
        this.change([...this.keys, this.twc.getKey().fromObj(key)]);
      }
    }
    await this.storeKeysIfDirty();
  }

  async removeKey(keyId: string): Promise<void> {
    this.logger.debug('Removing key:', keyId);
    if (keyId === READ_ONLY) return;
    const others = this.keys.filter((key) => key.id !== keyId);
    if (others.length === this.keys.length) {
      this.logger.warn('No matches for key id:', keyId);
      throw new Error(`No matches for key id: ${keyId}`);
    }
    this.change(others);
    await this.storeKeysIfDirty();
  }

  /** The stored key itself: what is changed on it is stored with the next write. */
  getKey(keyId?: string): Key | undefined {
    const key = this.keys.find(({ id }) => id === keyId);
    if (!key) this.logger.debug('No matches for key id:', keyId);
    return key;
  }

  isPrivKeyEncrypted(keyId?: string): boolean {
    return !!keyId && !!this.getKey(keyId)?.isPrivKeyEncrypted();
  }

  /** True as well for a key without a recovery phrase, and for one that isn't there. */
  isDeletedSeed(keyId?: string): boolean {
    const key = keyId ? this.getKey(keyId) : undefined;
    return !key?.mnemonic && !key?.mnemonicEncrypted;
  }

  mnemonicHasPassphrase(keyId?: string): boolean {
    return !!keyId && this.requireKey(keyId).mnemonicHasPassphrase;
  }

  /** The secrets in plain text. Throws on a wrong password. */
  get(keyId: string, password?: string): KeySecrets {
    return this.requireKey(keyId).get(password);
  }

  getBaseAddressDerivationPath(
    keyId: string,
    ...[options]: Parameters<Key['getBaseAddressDerivationPath']>
  ): string {
    return this.requireKey(keyId).getBaseAddressDerivationPath(options);
  }

  /** Signatures as `pushSignatures` of a wallet takes them. */
  sign(
    keyId: string | undefined,
    rootPath: string,
    txp: Txp,
    password?: string,
  ): string[] | undefined {
    if (keyId) return this.requireKey(keyId).sign(rootPath, txp, password);
    this.logger.warn("Can't sign. No key provided");
    return undefined;
  }

  /** Asks for a new password. Storing the key is left to the caller, by `addKey`. */
  async encrypt(keyId: string): Promise<void> {
    const message = this.translate.instant(
      'Your wallet key will be encrypted. The encrypt password cannot be recovered. Be sure to write it down.',
    );
    const password = await this.askPassword(
      this.translate.instant('Enter a new encrypt password'),
      message,
    );
    if (!password) throw new Error(this.translate.instant('No password'));
    const repeated = await this.askPassword(
      this.translate.instant('Confirm your new encrypt password'),
      message,
    );
    if (repeated !== password) throw new Error(this.translate.instant('Password mismatch'));
    this.requireKey(keyId).encrypt(password);
    this.redraw();
  }

  /** Asks for the password and does without it from now on. Storing the key is left to the caller. */
  async decrypt(keyId: string): Promise<void> {
    const password = await this.askPassword(this.translate.instant('Enter encrypt password'));
    if (!password) throw new Error(this.translate.instant('No password'));
    try {
      this.requireKey(keyId).decrypt(password);
    } catch {
      throw new Error(this.translate.instant('Wrong password'));
    }
    this.redraw();
  }

  /** Offers a password for a key that is about to be stored. */
  async askToEncryptKey(key: Key): Promise<void> {
    const wantsPassword = await this.popup.showConfirm(
      this.translate.instant('Would you like to protect this wallet with a password?'),
      this.translate.instant(
        'Encryption can protect your funds if this device is stolen or compromised by malicious software.',
      ),
      this.translate.instant('Yes'),
      this.translate.instant('No'),
    );
    if (!wantsPassword && (await this.showWarningNoEncrypt())) return;
    await this.encryptNewKey(key);
  }

  /** Asks until the same password came twice, or until the user is sure to go without one. */
  async encryptNewKey(key: Key): Promise<void> {
    const message = this.translate.instant(
      'This password is only for this device, and it cannot be recovered. To avoid losing funds, write your password down.',
    );
    for (;;) {
      const password = await this.askPassword(
        this.translate.instant('Enter a password to encrypt your wallet'),
        message,
      );
      if (!password) {
        if (await this.showWarningNoEncrypt()) return;
        continue;
      }
      const repeated = await this.askPassword(
        this.translate.instant('Enter your encrypt password again to confirm'),
        message,
      );
      if (repeated === password) return key.encrypt(password);
    }
  }

  /** True if the user is sure. */
  showWarningNoEncrypt(): Promise<boolean> {
    return this.popup.showConfirm(
      this.translate.instant('Are you sure?'),
      this.translate.instant(
        'Without encryption, a thief or another application on this device may be able to access your funds.',
      ),
      this.translate.instant("I'm sure"),
      this.translate.instant('Go Back'),
    );
  }

  /** Gives the password without which the key can't be used, if it has one. */
  handleEncryptedWallet(keyId?: string): Promise<string | undefined> {
    if (!keyId || !this.isPrivKeyEncrypted(keyId)) return Promise.resolve(undefined);
    // Wallets that are made side by side on one key ask once.
    const asking =
      this.asking.get(keyId) ?? this.askForKey(keyId).finally(() => this.asking.delete(keyId));
    this.asking.set(keyId, asking);
    return asking;
  }

  private async askForKey(keyId: string): Promise<string> {
    const password = await this.askPassword(this.translate.instant('Enter encrypt password'));
    if (password === null) throw new Error('PASSWORD_CANCELLED');
    if (!password) throw new Error('NO_PASSWORD');
    if (!this.requireKey(keyId).checkPassword(password)) throw new Error('WRONG_PASSWORD');
    return password;
  }

  private askPassword(title: string, message: string | null = null): Promise<string | null> {
    return this.popup.showPrompt(title, message, { type: 'password', useDanger: true });
  }

  private requireKey(keyId: string): Key {
    const key = this.getKey(keyId);
    if (!key) throw new Error(`No matches for key id: ${keyId}`);
    return key;
  }

  /** Earlier versions stored the text of a list. */
  private readList(stored: unknown): KeyRecord[] {
    try {
      const list: unknown = typeof stored === 'string' ? JSON.parse(stored) : (stored ?? []);
      if (Array.isArray(list)) return list as KeyRecord[];
    } catch {
      // Told below: the parser's message quotes the text, which holds secrets.
    }
    this.logger.warn('Could not parse');
    throw new Error('Could not parse the stored keys');
  }

  private change(keys: readonly Key[]): void {
    this.list.set(keys);
    this.isDirty = true;
  }

  /** Shows what was changed on a key itself. */
  private redraw(): void {
    this.list.set([...this.keys]);
  }
}
