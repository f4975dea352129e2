import { Injectable, inject } from '@angular/core';
import type { Client, Credentials, Key, KeyRecord, OldCredentials } from 'wallet-client';
import { env } from '../../environments/environment';
import type { CreateWalletOpts } from '../../models/create-wallet-opts';
import { wait } from '../../models/wait';
import type { AddressBook } from '../address-book/contacts';
import { AppProvider } from '../app/app.provider';
import { KeyProvider } from '../key/key.provider';
import { LanguageProvider } from '../language/language.provider';
import { Logger } from '../logger/logger';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider, fixTwsUrl } from '../twc/twc.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';

/** A wallet that is not in the profile yet. */
export interface NewWallet {
  walletClient: Client;
  key: Key;
  /** Earlier wallets of the key that the profile lacks. They came to light on the way to a free account. */
  others?: Client[];
}

/** What a backup file holds. Without a key, its wallet only watches. */
export interface Backup {
  walletClient: Client;
  key?: Key;
  addressBook?: AddressBook;
}

type ImportSecret = { words: string } | { xPrivKey: string };

interface Found {
  key: Key;
  walletClients: Client[];
}

interface BackupRecord {
  credentials: Credentials;
  key?: KeyRecord | null;
  addressBook?: AddressBook;
}

type OldBackupRecord = OldCredentials & { addressBook?: AddressBook };

/** The app makes no more wallets of one coin and network on one key. */
const MAX_ACCOUNTS = 20;

const SECRETS = [
  'mnemonic',
  'extendedPrivateKey',
  'password',
  'passphrase',
  'secret',
  'walletPrivKey',
] as const;

/** A key has no account left for another wallet. */
export class NoFreeAccount extends Error {}

/** Gets wallets and their keys from the wallet service and from backups. Stores nothing. */
@Injectable({ providedIn: 'root' })
export class WalletSource {
  private readonly app = inject(AppProvider);
  private readonly keys = inject(KeyProvider);
  private readonly language = inject(LanguageProvider);
  private readonly logger = inject(Logger);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);

  /** A client that says which app it speaks for, with the credentials of a wallet if given. */
  getClient(twsurl?: string, credentials?: string): Client {
    return this.twc.getClient(credentials, { twsurl, ...this.partner() });
  }

  /**
   * Creates a wallet at the service. If the answer to an earlier try got lost, gives the wallet of that one.
   * @param known are the velkers that this device has been so far.
   */
  async create(opts: CreateWalletOpts, known: ReadonlySet<string>): Promise<NewWallet> {
    this.log('Creating Wallet:', opts);
    const { coin, networkName: network, m = 1, n = 1, singleAddress, walletPrivKey } = opts;
    const defaultName = `${this.translate.instant('Personal Wallet')} [${coin.toUpperCase()}]`;
    const name = opts.name || defaultName;
    const myName = opts.myName || this.translate.instant('me');
    const options = { network, singleAddress, walletPrivKey, coin };
    // Someone who gives the key means the wallet at this very account.
    const taken = !opts.mnemonic && !opts.extendedPrivateKey ? known : undefined;
    const others: Client[] = [];
    const create = async ({ walletClient }: NewWallet) => {
      try {
        await answerOf((done) => walletClient.createWallet(name, myName, m, n, options, done));
      } catch (error) {
        const isTaken = error instanceof this.twc.getErrors().VELKER_REGISTERED;
        if (!taken || !isTaken || !(await this.isThere(walletClient))) throw error;
        const found = walletClient.credentials;
        const isSame = found.walletName === name && found.m === m && found.n === n;
        // Those of eth have one address, whatever is asked for.
        const isSameKind = coin === 'eth' || found.singleAddress === !!singleAddress;
        if (isSame && isSameKind && found.publicKeyRing.length === 1) return;
        others.push(walletClient);
        throw error;
      }
    };
    const errorPrefix = this.translate.instant('Error creating wallet');
    return { ...(await this.register(opts, create, errorPrefix, taken)), others };
  }

  /** Opens the wallet that has taken an account, if it is there and genuine. */
  private async isThere(client: Client): Promise<boolean> {
    const { SERVER_COMPROMISED, WALLET_NOT_FOUND } = this.twc.getErrors();
    try {
      await answerOf((done) => client.openWallet(done));
      return true;
    } catch (error) {
      if (error instanceof SERVER_COMPROMISED || error instanceof WALLET_NOT_FOUND) return false;
      throw error;
    }
  }

  /**
   * Joins the shared wallet of an invitation. `known` as for `create`.
   * @param keep stores what the wallet is found again with, should the answer get lost.
   */
  join(
    opts: CreateWalletOpts & { secret: string },
    known: ReadonlySet<string>,
    keep?: (credentials: Credentials, key: Key) => Promise<void>,
  ): Promise<NewWallet> {
    this.log('Joining Wallet:', opts);
    const { secret, coin } = opts;
    const myName = opts.myName || 'me';
    return this.register(
      opts,
      ({ walletClient, key }) => {
        const options = { coin, keep: keep && ((planned: Credentials) => keep(planned, key)) };
        return answerOf((done) => walletClient.joinWallet(secret, myName, options, done));
      },
      this.translate.instant('Could not join wallet'),
      known,
    );
  }

  /**
   * Registers a wallet on an account of its key, or on the next one that is free if `known` is given. One
   * of a known wallet isn't, even if the service says so: it has lost that wallet, which may hold money.
   */
  private async register(
    opts: CreateWalletOpts,
    ask: (wallet: NewWallet) => Promise<void>,
    errorPrefix: string,
    known?: ReadonlySet<string>,
  ): Promise<NewWallet> {
    for (let account = opts.account ?? 0; ; account++) {
      // Lets the busy indicator appear: deriving keys stops the screen.
      await wait(50);
      const wallet = await this.seedWallet({ ...opts, account });
      const { VELKER_REGISTERED } = this.twc.getErrors();
      try {
        if (known?.has(wallet.walletClient.credentials.velkerId)) throw new VELKER_REGISTERED();
        await ask(wallet);
        return wallet;
      } catch (error) {
        const isTaken = error instanceof VELKER_REGISTERED;
        if (!isTaken || !known) throw this.failure(error, errorPrefix);
      }
      if (account + 1 >= MAX_ACCOUNTS) {
        throw new NoFreeAccount(
          this.translate.instant(
            'You reach the limit of twenty wallets from the same coin and network',
          ),
        );
      }
    }
  }

  private failure(cause: unknown, prefix: string): Error {
    return new Error(this.twcError.msg(cause, prefix), { cause });
  }

  /** Opens the wallet that the service has for one account of a key. */
  async open(opts: CreateWalletOpts): Promise<NewWallet> {
    this.log('Importing Wallet:', opts);
    try {
      return await this.openAs(opts);
    } catch (error) {
      const other = otherKindOf(opts);
      if (!other || !(error instanceof this.twc.getErrors().SERVER_COMPROMISED)) throw error;
      return this.openAs(other);
    }
  }

  private async openAs(opts: CreateWalletOpts): Promise<NewWallet> {
    const wallet = await this.seedWallet(opts);
    // The key of the wallet that this one duplicates proves who the velkers are.
    wallet.walletClient.credentials.walletPrivKey ??= opts.walletPrivKey;
    try {
      await answerOf((done) => wallet.walletClient.openWallet(done));
      return wallet;
    } catch (error) {
      if (!(error instanceof this.twc.getErrors().WALLET_NOT_FOUND)) throw error;
      // Early versions derived some accounts otherwise at the same path.
      if (opts.compliantDerivation === undefined) {
        return this.openAs({ ...opts, compliantDerivation: false });
      }
      throw new Error('WALLET_DOES_NOT_EXIST', { cause: error });
    }
  }

  /** Finds every wallet that the service has for a phrase or an extended private key. */
  async serverAssistedImport(
    secret: ImportSecret,
    opts: Partial<CreateWalletOpts>,
  ): Promise<Found> {
    const found = await this.search(secret, opts);
    if (!found.walletClients.length) throw new Error('WALLET_DOES_NOT_EXIST');
    return found;
  }

  /** The same for a stored key, which may have no wallets there. */
  async findAgain(key: Key, password?: string, twsurl?: string): Promise<Client[]> {
    const open = this.keys.open(key, password);
    const { walletClients } = await this.search({ xPrivKey: open.xPrivKey! }, { twsurl });
    const own = walletClients.filter(({ credentials }) => open.owns(credentials));
    for (const { credentials } of own) credentials.keyId = key.id;
    return own;
  }

  private search(secret: ImportSecret, opts: Partial<CreateWalletOpts>): Promise<Found> {
    const { passphrase, useLegacyCoinType, useLegacyPurpose, twsurl } = opts;
    const options = { ...secret, passphrase, useLegacyCoinType, useLegacyPurpose };
    const clientOptions = { baseUrl: fixTwsUrl(twsurl), ...this.partner() };
    return new Promise((resolve, reject) =>
      this.twc.Client.serverAssistedImport(options, clientOptions, (error, key, walletClients) => {
        if (error instanceof this.twc.getErrors().INVALID_BACKUP) {
          reject(this.invalid('words' in secret ? 'phrase' : 'extended key', error));
        } else if (error) reject(error);
        else resolve({ key, walletClients });
      }),
    );
  }

  /** Reads the text of a backup file, of this version of the app or an earlier one. */
  read(text: string, twsurl?: string): Backup {
    this.logger.info('Importing Wallet:', { twsurl, ...this.partner() });
    const { credentials, key, addressBook } = this.readBackup(text);
    const { n, m, walletId } = credentials;
    if (!n) {
      const text = this.translate.instant(
        'Backup format not recognized. If you are using a Velk Beta backup and version is older than 0.10, please see: {url}',
        { url: env.oldBackupHelp },
      );
      throw new Error(text);
    }
    // The app could not start with it.
    if (!m || typeof walletId !== 'string' || !walletId) throw this.unreadable();

    const walletClient = this.openBackup({ ...credentials, keyId: key?.id }, twsurl);
    // With a key that isn't there, or isn't its own, a wallet would offer payments that it can't sign.
    const named = this.keys.getKey(credentials.keyId);
    if (!key && named?.owns(walletClient.credentials)) walletClient.credentials.keyId = named.id;
    this.logger.info(
      key ? `Wallet ${walletId} key's extracted` : `READ-ONLY Wallet ${walletId} migrated`,
    );
    return { walletClient, key, addressBook };
  }

  private readBackup(text: string): Omit<Backup, 'walletClient'> & { credentials: Credentials } {
    let backup: BackupRecord | OldBackupRecord;
    try {
      backup = JSON.parse(text) as BackupRecord | OldBackupRecord;
    } catch {
      // Without its cause, which quotes the text.
      throw this.unreadable();
    }
    try {
      const { addressBook } = backup;
      if (!('credentials' in backup)) {
        if (backup.xPrivKey && backup.xPrivKeyEncrypted) {
          this.logger.warn(
            'Found both encrypted and decrypted key. Deleting the encrypted version',
          );
        }
        return { ...this.twc.upgradeCredentialsV1(backup), addressBook };
      }
      const { credentials, key } = backup;
      const { xPubKey } = credentials;
      return {
        credentials,
        key: key ? this.twc.getKey().fromBackup(key, xPubKey) : undefined,
        addressBook,
      };
    } catch (cause) {
      throw this.unreadable(cause);
    }
  }

  private openBackup(credentials: Partial<Credentials>, twsurl?: string): Client {
    try {
      return this.getClient(twsurl, JSON.stringify(credentials));
    } catch (cause) {
      throw this.unreadable(cause);
    }
  }

  private unreadable(cause?: unknown): Error {
    if (cause) this.logger.error('The backup is damaged:', cause);
    const text = this.translate.instant('Could not import. Check input file.');
    return new Error(text, { cause });
  }

  /** A client with the credentials of a wallet that is yet to be created, joined or opened. */
  private async seedWallet(opts: CreateWalletOpts): Promise<NewWallet> {
    const { coin, networkName: network = 'livenet', account, n, addressType, password } = opts;
    const walletClient = this.getClient(opts.twsurl);
    const key = await this.seedKey(opts);
    const wallet = { coin, network, account, n, addressType };
    walletClient.fromString(key.createCredentials(password, wallet));
    if (password && !key.isPrivKeyEncrypted()) key.encrypt(password);
    return { walletClient, key };
  }

  async seedKey(opts: Partial<CreateWalletOpts>): Promise<Key> {
    const Key = this.twc.getKey();
    const { mnemonic, passphrase, extendedPrivateKey, keyId } = opts;
    const { useLegacyCoinType, useLegacyPurpose, compliantDerivation } = opts;
    const BIP45 = opts.derivationStrategy === 'BIP45';
    const legacy = { useLegacyCoinType, useLegacyPurpose, BIP45, compliantDerivation };
    await this.twc.loadWordLists();
    if (mnemonic) {
      try {
        return Key.fromMnemonic(normalizeMnemonic(mnemonic), { ...legacy, passphrase });
      } catch (cause) {
        this.logger.info('Invalid wallet recovery phrase:', cause);
        throw this.invalid('phrase', cause);
      }
    }
    if (extendedPrivateKey) {
      try {
        return Key.fromExtendedPrivateKey(extendedPrivateKey, legacy);
      } catch (cause) {
        this.logger.warn('Could not get seed from Extended Private Key:', cause);
        throw this.invalid('extended key', cause);
      }
    }
    if (!keyId) return this.createKey();
    const key = this.keys.getKey(keyId);
    if (!key) throw new Error('No matches for key id');
    return key;
  }

  private invalid(secret: 'phrase' | 'extended key', cause: unknown): Error {
    const text =
      secret === 'phrase'
        ? this.translate.instant('Could not create: Invalid wallet recovery phrase')
        : this.translate.instant('Could not create using the specified extended private key');
    return new Error(text, { cause });
  }

  /** With recovery words in the user's language, where there are any. */
  async createKey(): Promise<Key> {
    await this.twc.loadWordLists();
    const Key = this.twc.getKey();
    try {
      return Key.create({ lang: this.language.getCurrent() });
    } catch (error) {
      this.logger.info('Error creating recovery phrase:', error);
      this.logger.info('Using default language for recovery phrase');
      return Key.create();
    }
  }

  private partner() {
    const { name, version } = this.app.info;
    return { xq_partner: name, xq_partner_version: version };
  }

  private log(line: string, opts: CreateWalletOpts): void {
    const hidden = SECRETS.filter((name) => opts[name]).map((name) => [name, '[hidden]']);
    this.logger.debug(line, { ...opts, ...Object.fromEntries(hidden) });
  }
}

/**
 * What else may stand at an account: a shared wallet in place of one that isn't, or the other way round. Nothing
 * if the path tells, as that of 48' does, or if the wallet is known from the one that it duplicates.
 */
function otherKindOf(opts: CreateWalletOpts): CreateWalletOpts | undefined {
  const { n = 1, derivationStrategy, duplicateOf } = opts;
  if (derivationStrategy === 'BIP48' || duplicateOf) return undefined;
  const isShared = n === 1;
  const useLegacyPurpose = isShared && derivationStrategy !== 'BIP45';
  return { ...opts, n: isShared ? 2 : 1, useLegacyPurpose };
}

/** The words of a phrase as they were made, however they were typed. */
export function normalizeMnemonic(words: string): string {
  const separator = words.includes('\u3000') ? '\u3000' : ' ';
  return words.trim().toLowerCase().split(/\s+/).join(separator);
}
