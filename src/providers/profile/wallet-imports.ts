import { inject } from '@angular/core';
import type { Client, Key } from 'wallet-client';
import type { CreateWalletOpts } from '../../models/create-wallet-opts';
import type { Wallet } from '../../models/wallet';
import { AddressBookProvider } from '../address-book/address-book.provider';
import type { AddressBook } from '../address-book/contacts';
import { AppProvider } from '../app/app.provider';
import { ConfigProvider } from '../config/config.provider';
import { ErrorSheetProvider } from '../error-sheet/error-sheet.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyMatches } from '../key/key-matches';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { ReplaceParametersProvider } from '../replace-parameters/replace-parameters.provider';
import { SaveFailureProvider } from '../save-failure/save-failure.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcProvider } from '../twc/twc.provider';
import type { ProfileProvider } from './profile.provider';
import { StoredProfile } from './stored-profile';
import { WalletSource, normalizeMnemonic } from './wallet-source.provider';

/** Brings back wallets and keys of which someone has the phrase, the private key or a backup file. */
export class WalletImports {
  private readonly app = inject(AppProvider);
  private readonly config = inject(ConfigProvider);
  private readonly contacts = inject(AddressBookProvider);
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly events = inject(EventsProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly matches = inject(KeyMatches);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly source = inject(WalletSource);
  private readonly stored = inject(StoredProfile);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  constructor(private readonly profiles: ProfileProvider) {}

  async importMnemonic(words: string, opts: Partial<CreateWalletOpts> = {}): Promise<Wallet[]> {
    this.logger.info('Importing Wallets Mnemonic');
    return this.importAll({ words: normalizeMnemonic(words) }, opts);
  }

  async importExtendedPrivateKey(
    xPrivKey: string,
    opts: Partial<CreateWalletOpts> = {},
  ): Promise<Wallet[]> {
    this.logger.info('Importing Wallet xPrivKey');
    return this.importAll({ xPrivKey }, opts);
  }

  private async importAll(
    secret: Parameters<WalletSource['serverAssistedImport']>[0],
    opts: Partial<CreateWalletOpts>,
  ): Promise<Wallet[]> {
    const typed =
      'words' in secret ? { mnemonic: secret.words } : { extendedPrivateKey: secret.xPrivKey };
    const { walletClients, ...found } = await this.orKeyAlone(
      this.source.serverAssistedImport(secret, opts),
      { ...opts, ...typed },
    );
    const { twsurl } = opts;
    return this.importWallets(walletClients ?? [], { ...found, twsurl, isTyped: true });
  }

  async importWithDerivationPath(opts: CreateWalletOpts): Promise<Wallet | undefined> {
    this.logger.info('Importing Wallet with derivation path');
    const { walletClient, ...found } = await this.orKeyAlone(this.source.open(opts), opts);
    if (walletClient && opts.walletPrivKey) this.requireSameVelkers(walletClient, opts);
    const clients = walletClient ? [walletClient] : [];
    const [wallet] = await this.importWallets(clients, {
      ...found,
      twsurl: opts.twsurl,
      isTyped: true,
      onlyOpens: true,
    });
    return wallet;
  }

  /**
   * The key of a shared wallet proves the velkers of its duplicate, but each velker has it: one could have
   * made the duplicate for fewer signatures, or with velkers of their own.
   */
  private requireSameVelkers(
    { credentials: { walletPrivKey, m, n, publicKeyRing } }: Client,
    opts: CreateWalletOpts,
  ): void {
    if (n === 1 || walletPrivKey !== opts.walletPrivKey) return;
    const source = this.profiles.getWallet(opts.duplicateOf ?? '')?.credentials;
    const known = new Set(source?.publicKeyRing.map(({ xPubKey }) => xPubKey));
    const isSame =
      source?.m === m &&
      source?.n === n &&
      publicKeyRing.every(({ xPubKey }) => known.has(xPubKey));
    if (!isSame) throw new (this.twc.getErrors().SERVER_COMPROMISED)();
  }

  /**
   * A typed key is of use to wallets that are here, whether the service knows them or not. One that
   * comes with its password was not typed.
   */
  private async orKeyAlone<Found extends { key: Key }>(
    finding: Promise<Found>,
    opts: Partial<CreateWalletOpts>,
  ): Promise<Partial<Found> & { key: Key; failure?: Error }> {
    try {
      return await finding;
    } catch (error) {
      if (opts.password) throw error;
      const key = await this.source.seedKey(opts).catch(() => undefined);
      const ids = key ? this.matches.findIds(key, this.profiles.profile.credentials) : [];
      if (!key || !this.matches.isNews(key, ids)) throw error;
      return { key, failure: error } as Partial<Found> & { key: Key; failure: Error };
    }
  }

  /** Takes the text of a backup file, decrypted. */
  async importFile(
    text: string,
    { twsurl }: Pick<CreateWalletOpts, 'twsurl'> = {},
  ): Promise<Wallet | undefined> {
    const { key, walletClient, addressBook } = this.source.read(text, twsurl);
    await this.setMetaData(walletClient, addressBook);
    const [wallet] = await this.importWallets([walletClient], { key, twsurl });
    return wallet;
  }

  async findLostWallets(): Promise<Wallet[]> {
    const wallets: Wallet[] = [];
    const failures: unknown[] = [];
    for (const keyId of this.profiles.profile.lostKeys) {
      try {
        const key = this.keys.getKey(keyId);
        if (key) wallets.push(...(await this.findWalletsOf(key)));
        await this.stored.change((profile) => profile.removeLostKey(keyId));
      } catch (error) {
        failures.push(error);
      }
    }
    this.events.publish('Local/WalletListChange');
    if (failures.length) throw failures[0];
    return wallets;
  }

  private async findWalletsOf(key: Key): Promise<Wallet[]> {
    const password = await this.keys.handleEncryptedWallet(key.id);
    const wallets: Wallet[] = [];
    const failures: unknown[] = [];
    let areKnown = false;
    for (const twsurl of new Set(['', ...Object.values(this.config.get().twsFor ?? {})])) {
      try {
        const clients = await this.source.findAgain(key, password, twsurl);
        wallets.push(...(await this.profiles.addWallets(clients, { twsurl })));
        areKnown ||= clients.some((client) => !this.isOfOtherVelker(client));
      } catch (error) {
        failures.push(error);
      }
    }
    if (failures.length) throw failures[0];
    // The service may have lost them, and nobody gets at a key without wallets. Where it knows them, they are
    // here: maybe by another key of the same phrase.
    const { credentials } = this.profiles.profile;
    if (!areKnown && !credentials.some(({ keyId }) => keyId === key.id)) {
      wallets.push(await this.profiles.createDefaultWallet(true, { keyId: key.id, coin: 'btc' }));
    }
    return wallets;
  }

  /**
   * @param failure why no wallets were found. It counts unless the key does something for those here. One
   * that only opens them doesn't make up for a service that could not be asked.
   * @param isTyped whether the user has typed the secrets of the key.
   * @param onlyOpens whether a password is offered only for keys that are locked here.
   */
  private async importWallets(
    clients: Client[],
    {
      key: imported,
      failure,
      twsurl,
      isTyped = false,
      onlyOpens = false,
    }: {
      key?: Key;
      failure?: Error;
      twsurl?: string;
      isTyped?: boolean;
      onlyOpens?: boolean;
    },
  ): Promise<Wallet[]> {
    const ids =
      imported && isTyped ? this.matches.findIds(imported, this.profiles.profile.credentials) : [];
    const key = imported && this.matches.asKnown(imported, ids);
    for (const { credentials } of clients) if (key && credentials.keyId) credentials.keyId = key.id;
    let wallets: Wallet[];
    try {
      wallets = await this.profiles.addWallets(clients, { key, twsurl, isTyped });
    } catch (cause) {
      this.logger.error('Could not bind wallets:', cause);
      throw new Error('failed to bind wallets', { cause });
    }
    const renewed = key ? await this.renewKey(key, ids, isTyped, onlyOpens) : [];
    for (const id of [...renewed, key?.id]) await this.profiles.completeWallets(id, undefined, key);
    this.events.publish('Local/WalletListChange');

    const opened = this.profiles
      .getWallets({ showHidden: true })
      .filter(({ keyId }) => renewed.includes(keyId));
    const gained = [...new Set([...wallets, ...opened])];
    // Wallets that are open again are not all that the service may have.
    const isSearched = failure?.message === 'WALLET_DOES_NOT_EXIST';
    if (failure && (!gained.length || (opened.length && !isSearched))) throw failure;
    const known = clients.filter(
      ({ credentials }) => !gained.includes(this.profiles.getWallet(credentials.walletId!)!),
    );
    const others = known.filter((client) => this.isOfOtherVelker(client));
    await this.checkIfAlreadyExist(known.length - others.length);
    if (others.length) await this.tellOfOtherVelker();
    return gained;
  }

  /** Whether a client could sign in the place of another velker than the wallet that is here. */
  private isOfOtherVelker({ credentials: { keyId, velkerId, walletId } }: Client): boolean {
    const wallet = this.profiles.getWallet(walletId!);
    return !!keyId && !!wallet && wallet.velkerId !== velkerId;
  }

  /** Gives the ids of keys that can now do more than before. */
  private async renewKey(
    key: Key,
    ids: readonly string[],
    isTyped: boolean,
    onlyOpens: boolean,
  ): Promise<readonly string[]> {
    const stored = [...new Set([key.id, ...ids])].filter((id) => this.keys.getKey(id));
    const isLocked = stored.some((id) => this.keys.isPrivKeyEncrypted(id));
    const completed = isTyped ? await this.keys.addPhrase(key, stored) : [];
    // A password that the key has got here stays, unless someone has typed its secrets.
    const offersPassword = isLocked ? isTyped : !onlyOpens && stored.length > 0;
    return offersPassword
      ? [...completed, ...(await this.profiles.offerPassword(key, stored))]
      : completed;
  }

  private async checkIfAlreadyExist(countInArray: number): Promise<void> {
    if (!countInArray) return;
    const { nameCase } = this.app.info;
    const several = this.translate.instant(
      '{{countInArray}} of your wallets already exist in {{nameCase}}',
    );
    const msg =
      countInArray === 1
        ? this.translate.instant('The wallet is already in the app')
        : this.replaceParameters.replace(several, { countInArray, nameCase });
    await this.profiles.ask(() => this.errorSheet.tell(msg));
  }

  /** Who took the wallet for theirs might throw the phrase away, and lock the money of all velkers. */
  private async tellOfOtherVelker(): Promise<void> {
    const msg = this.translate.instant(
      'This shared wallet is in the app for another velker, so you cannot sign for it here. Import your recovery phrase or backup file on another device, and keep it safe: the funds of the wallet may need it.',
    );
    await this.profiles.ask(() => this.errorSheet.tell(msg));
  }

  /** Nobody loses a wallet over its contacts, but who loses those is told. */
  private async setMetaData({ credentials }: Client, addressBook?: AddressBook): Promise<void> {
    if (!addressBook) return;
    await this.contacts.restore(credentials.network, addressBook).catch(this.saveFailure.tell);
  }
}
