import { Injectable, inject, signal } from '@angular/core';
import type { Key, KeyRecord, KeySecrets, Txp } from 'wallet-client';
import { READ_ONLY } from '../../models/wallet';
import { DamageProvider } from '../damage/damage.provider';
import { Logger } from '../logger/logger';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PopupProvider } from '../popup/popup.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcProvider } from '../twc/twc.provider';

/** Keeps the keys of all wallets, and asks for the passwords that protect them. */
@Injectable({ providedIn: 'root' })
export class KeyProvider {
  private readonly damage = inject(DamageProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  private readonly list = signal<readonly Key[]>([]);
  /** Records that this version can't read. They stay in the store, as another one may. */
  private unreadable: readonly KeyRecord[] = [];
  private isDirty = false;
  /** The latest write. */
  private storing = Promise.resolve();
  private writes = 0;
  private readonly asking = new Map<string, Promise<string>>();

  constructor() {
    this.logger.debug('KeyProvider initialized');
  }

  get keys(): readonly Key[] {
    return this.list();
  }

  /** Comes before everything else here, and before the profile. */
  async load(): Promise<void> {
    const [stored = []] = await Promise.all([
      this.persistence.getKeys<(KeyRecord | null)[]>(),
      this.twc.load(),
    ]);
    const records = stored.filter((record) => record !== null);
    const keys = records.map((record) => this.read(record));
    this.list.set(keys.filter((key) => key !== undefined));
    this.unreadable = records.filter((_, index) => !keys[index]);
    if (this.unreadable.length) this.damage.note(Keys.KEYS.title!);
  }

  private read(record: KeyRecord): Key | undefined {
    try {
      return this.twc.getKey().fromObj(record);
    } catch {
      // Without the cause: the record holds secrets.
      this.logger.error('A stored key is damaged');
      return undefined;
    }
  }

  /** Every change is stored by itself. This waits for that, and repeats a write that failed. */
  async storeKeysIfDirty(): Promise<void> {
    if (this.isDirty) this.storing = this.store();
    else this.logger.debug('The keys have not been saved. Not dirty');
    await this.storing;
  }

  private async store(): Promise<void> {
    // A change that comes during this write is written next.
    this.isDirty = false;
    const write = ++this.writes;
    const records = this.keys.map((key) => key.toObj());
    const text = JSON.stringify([...records, ...this.unreadable]);
    try {
      await this.persistence.setKeys(text);
      // Checked, as the other copies of these keys are deleted next.
      const stored = await this.persistence.getKeys();
      if (write === this.writes && JSON.stringify(stored) !== text) {
        throw new Error('The keys were not kept as they were written');
      }
    } catch (error) {
      this.isDirty = true;
      throw error;
    }
  }

  addKey(key: Key | KeyRecord): Promise<void> {
    return this.addKeys([key]);
  }

  /** A key that is here already stays as it is: the other may have another password, or tell less. */
  async addKeys(keys: readonly (Key | KeyRecord)[]): Promise<void> {
    for (const key of keys) {
      if (this.keys.some((known) => this.twc.getKey().match(known, key))) {
        this.logger.debug('Key already added');
      } else {
        this.change([...this.keys, this.twc.getKey().fromObj(key)]);
        this.unreadable = this.unreadable.filter(({ id }) => id !== key.id);
      }
    }
    await this.storeKeysIfDirty();
  }

  async removeKey(keyId: string): Promise<void> {
    this.logger.debug('Removing a key');
    if (keyId === READ_ONLY) return;
    if (!this.holds(keyId)) this.requireKey(keyId);
    this.change(this.keys.filter((key) => key.id !== keyId));
    this.unreadable = this.unreadable.filter(({ id }) => id !== keyId);
    await this.storeKeysIfDirty();
  }

  /** Also true for a key that can't be read. */
  holds(keyId: string): boolean {
    return [...this.keys, ...this.unreadable].some(({ id }) => id === keyId);
  }

  /** The stored key itself, not a copy. */
  getKey(keyId?: string): Key | undefined {
    return this.keys.find(({ id }) => id === keyId);
  }

  /**
   * All ids under which the secrets of a key are stored in the open: each way to derive has one of its own,
   * and so has a phrase with each passphrase.
   */
  findOpenIds({ mnemonic, xPrivKey }: Pick<Key, 'mnemonic' | 'xPrivKey'>): string[] {
    return this.keys
      .filter(
        (key) =>
          (!!xPrivKey && key.xPrivKey === xPrivKey) || (!!mnemonic && key.mnemonic === mnemonic),
      )
      .map(({ id }) => id);
  }

  /** A copy of a key with its secrets in plain text. Throws on a wrong password. */
  open(key: Key, password?: string): Key {
    return this.twc.getKey().fromObj({ ...key.toObj(), ...key.get(password) });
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
    return this.signer(keyId, rootPath, password)?.(txp);
  }

  /** Opens the key once for all that is signed together: each time takes the device a while. */
  signer(
    keyId: string | undefined,
    rootPath: string,
    password?: string,
  ): ((txp: Txp) => string[]) | undefined {
    if (keyId) return this.requireKey(keyId).signer(rootPath, password);
    this.logger.warn("Can't sign. No key provided");
    return undefined;
  }

  /** Asks for a new password, and stores the key under it. */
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
    await this.lock(this.requireKey(keyId), password);
  }

  /** Asks for the password, and stores the key without one. */
  async decrypt(keyId: string): Promise<void> {
    const password = await this.askPassword(this.translate.instant('Enter encrypt password'));
    if (!password) throw new Error(this.translate.instant('No password'));
    const tryToOpen = (key?: Key) => {
      try {
        return key && this.open(key, password);
      } catch {
        return undefined;
      }
    };
    const key = tryToOpen(this.getKey(keyId));
    if (!key) throw new Error(this.translate.instant('Wrong password'));
    // Under other ids, the password would no longer protect what this one tells.
    const { mnemonic, xPrivKey } = key;
    const isTold = (other: Key) =>
      other.xPrivKey === xPrivKey ||
      (!!mnemonic && other.mnemonic === mnemonic && !other.mnemonicHasPassphrase);
    const others = this.keys.filter(({ id }) => id !== keyId);
    const opened = others.flatMap((other) => tryToOpen(other) ?? []);
    await this.replace([key, ...opened.filter(isTold)]);
  }

  /** Gives a phrase that was typed to keys that have none. Tells which got it. */
  async addPhrase(key: Key, ids: readonly string[]): Promise<string[]> {
    const lacking = ids.filter((id) => this.isDeletedSeed(id) && !this.isPrivKeyEncrypted(id));
    if (!key.mnemonic || !lacking.length) return [];
    await this.replace(lacking.map((id) => this.renewed(id, key)));
    return lacking;
  }

  /** Whether a locked key can get the secrets of another one, and loses no phrase by that. */
  canReplace(id: string, key: Key): boolean {
    return !!key.xPrivKey && (!!key.mnemonic || this.isDeletedSeed(id));
  }

  /**
   * Offers a password for a stored key whose secrets are at hand, as it was just made or typed. One that
   * has a password keeps it unless the user sets a new one: the secrets prove the right to.
   * @param ids are all under which the key is stored.
   * @returns those that have got a new password, or the phrase that they lacked.
   */
  async askToEncryptKey(key: Key, ids: readonly string[] = [key.id]): Promise<readonly string[]> {
    if (key.isPrivKeyEncrypted()) return [];
    const locked = ids.filter((id) => this.isPrivKeyEncrypted(id) && this.canReplace(id, key));
    const renewed = locked.length ? await this.askToReplacePassword(key, locked) : [];
    if (this.getKey(key.id) && !this.isPrivKeyEncrypted(key.id)) await this.askToProtect(key);
    return renewed;
  }

  private async askToProtect(key: Key): Promise<void> {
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

  private async askToReplacePassword(key: Key, ids: readonly string[]): Promise<readonly string[]> {
    const keepsIt = await this.popup.showConfirm(
      this.translate.instant('This key already has a password on this device'),
      this.translate.instant('You can set a new one without the old one.'),
      this.translate.instant('Keep password'),
      this.translate.instant('New password'),
    );
    if (keepsIt) return this.addLockedPhrase(key, ids);
    const password = await this.askNewPassword();
    if (!password) return [];
    await this.lock(key, password, ids);
    return ids;
  }

  private async addLockedPhrase(key: Key, ids: readonly string[]): Promise<string[]> {
    const lacking = key.mnemonic ? ids.filter((id) => this.isDeletedSeed(id)) : [];
    try {
      for (const id of lacking) await this.lock(key, await this.askForKey(id), [id]);
      return lacking;
    } catch (error) {
      this.logger.info('The phrase was not added:', error);
      return [];
    }
  }

  /** Asks until there is a password, or until the user is sure to go without one. */
  async encryptNewKey(key: Key): Promise<void> {
    for (;;) {
      const password = await this.askNewPassword();
      if (password) return this.lock(key, password);
      if (await this.showWarningNoEncrypt()) return;
    }
  }

  /** Asks until the same password came twice. Gives none if the user gives up. */
  private async askNewPassword(): Promise<string | undefined> {
    const message = this.translate.instant(
      'This password is only for this device, and it cannot be recovered. To avoid losing funds, write your password down.',
    );
    for (;;) {
      const password = await this.askPassword(
        this.translate.instant('Enter a password to encrypt your wallet'),
        message,
      );
      if (!password) return undefined;
      const repeated = await this.askPassword(
        this.translate.instant('Enter your encrypt password again to confirm'),
        message,
      );
      if (repeated === password) return password;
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

  /**
   * Gives the password without which the key can't be used, if it has one.
   * @param name tells people which key is meant, where they may think of another.
   */
  handleEncryptedWallet(keyId?: string, name?: string): Promise<string | undefined> {
    if (!keyId || !this.isPrivKeyEncrypted(keyId)) return Promise.resolve(undefined);
    // Wallets that are made side by side on one key ask once.
    const asking =
      this.asking.get(keyId) ??
      this.askForKey(keyId, name).finally(() => this.asking.delete(keyId));
    this.asking.set(keyId, asking);
    return asking;
  }

  private async askForKey(keyId: string, name?: string): Promise<string> {
    const title = this.translate.instant('Enter encrypt password');
    const password = await this.askPassword(title, name);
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
    if (!key) throw new Error('No matches for key id');
    return key;
  }

  private async lock(key: Key, password: string, ids: readonly string[] = [key.id]): Promise<void> {
    // The same secrets must not stay in the open under another id.
    const allIds = new Set([...ids, ...this.findOpenIds(key)]);
    const locked = [...allIds].map((id) => {
      const known = this.requireKey(id);
      // The typed key may come from a backup, whose phrase need not be that of the stored one.
      const open = known.isPrivKeyEncrypted() ? this.renewed(id, key) : known;
      const copy = this.twc.getKey().fromObj(open);
      copy.encrypt(password);
      return copy;
    });
    await this.replace(locked);
  }

  /** A stored key with the secrets of another one. */
  private renewed(id: string, { mnemonic, xPrivKey, mnemonicHasPassphrase }: Key): Key {
    const record = { ...this.requireKey(id).toObj(), mnemonic, xPrivKey, mnemonicHasPassphrase };
    return this.twc.getKey().fromObj(record);
  }

  /**
   * Puts changed keys in the place of those with the same ids: under another password or none, or
   * with a phrase that they lacked.
   */
  private async replace(keys: readonly Key[]): Promise<void> {
    const before = keys.map(({ id }) => this.requireKey(id));
    const put = (keys: readonly Key[]) =>
      this.change(this.keys.map((known) => keys.find(({ id }) => id === known.id) ?? known));
    put(keys);
    try {
      await this.storeKeysIfDirty();
    } catch (error) {
      // The user is told that it failed, and goes on with the password of before.
      put(before);
      throw error;
    }
  }

  private change(keys: readonly Key[]): void {
    this.list.set(keys);
    this.isDirty = true;
  }
}
