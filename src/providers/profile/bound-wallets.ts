import { Injectable, inject, signal } from '@angular/core';
import type { Client, Credentials } from 'wallet-client';
import { withSignalFields } from '../../models/signal-fields';
import { READ_ONLY, type Wallet, type WalletGroup, toWallet } from '../../models/wallet';
import { ConfigProvider } from '../config/config.provider';
import { DerivationPathHelperProvider } from '../derivation-path-helper/derivation-path-helper.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { SaveFailureProvider } from '../save-failure/save-failure.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { WalletFilter, isWanted } from './wallet-filter';

/** The wallets of this run by key, and what is stored for each beside the profile. */
@Injectable({ providedIn: 'root' })
export class BoundWallets {
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly paths = inject(DerivationPathHelperProvider);

  /** By wallet id, in the order of the profile. Undefined as long as a wallet is being bound. */
  readonly wallet = new Map<string, Wallet | undefined>();
  /** By key id, and by `read-only`. */
  readonly walletsGroups = new Map<string, WalletGroup>();

  constructor() {
    this.events.subscribe('Local/ConfigUpdate', ({ walletId }) => {
      const wallet = this.getWallet(walletId);
      if (!wallet) return;
      this.logger.debug('Updating wallet from config', walletId);
      Object.assign(wallet, this.readSettings(wallet.credentials));
    });
  }

  getWallet(walletId: string): Wallet | undefined {
    return this.wallet.get(walletId);
  }

  /** Key by key, and those without one at the end. Without a filter, all but the hidden ones. */
  getWallets(filter: WalletFilter = {}): Wallet[] {
    return [...this.keyIds(), READ_ONLY].flatMap((keyId) =>
      this.getWalletsFromGroup({ ...filter, keyId }),
    );
  }

  private keyIds(): string[] {
    return [...this.walletsGroups.keys()].filter((keyId) => keyId !== READ_ONLY);
  }

  /** In the order that the user gave them, those without a place at the end. */
  getWalletsFromGroup(filter: WalletFilter = {}): Wallet[] {
    const placeOf = ({ order }: Wallet) => order ?? Number.MAX_SAFE_INTEGER;
    return this.allWallets()
      .filter((wallet) => isWanted(wallet, filter))
      .sort((a, b) => placeOf(a) - placeOf(b));
  }

  getWalletGroup(keyId: string = READ_ONLY): WalletGroup | undefined {
    return this.walletsGroups.get(keyId);
  }

  /** Gives the wallets the balances that were last shown, as soon as they are read. */
  setLastKnownBalance(): void {
    for (const wallet of this.allWallets()) this.inBackground(this.readLastKnownBalance(wallet));
  }

  /** On this device. The wallet service, and other velkers, know the wallet by its first name. */
  async setWalletName(walletId: string, name: string): Promise<void> {
    this.config.set({ aliasFor: { [walletId]: name } });
    // A failure is told already.
    await this.config.whenSaved().catch(() => undefined);
    this.events.publish('Local/ConfigUpdate', { walletId });
  }

  async setWalletGroupName(keyId: string, name: string): Promise<void> {
    await this.keep(this.persistence.setWalletGroupName(keyId, name));
    const group = this.walletsGroups.get(keyId);
    if (group) group.name = name;
  }

  async setWalletOrder(walletId: string, index: number): Promise<void> {
    await this.keep(this.persistence.setWalletOrder(walletId, index));
    this.logger.debug(`Wallet new order stored for ${walletId}: ${index}`);
    const wallet = this.getWallet(walletId);
    if (wallet) wallet.order = index;
  }

  /** Holds for this run. What lasts is the mark of the key, by `setBackupGroupFlag`. */
  setWalletBackup(walletId: string): void {
    const wallet = this.getWallet(walletId);
    if (wallet) wallet.needsBackup = false;
  }

  /** Notes that the recovery phrase of a key is backed up, now or at a given time. */
  async setBackupGroupFlag(keyId?: string, timestamp?: number): Promise<void> {
    if (!keyId) return;
    await this.keep(this.persistence.setBackupGroupFlag(keyId, timestamp));
    this.logger.debug('Backup flag stored');
    const group = this.walletsGroups.get(keyId);
    if (group) group.needsBackup = false;
  }

  async toggleHideWalletFlag(walletId: string): Promise<void> {
    const wallet = this.getWallet(walletId);
    if (!wallet) return;
    const hidden = !wallet.hidden;
    await this.keep(this.persistence.setHideWalletFlag(walletId, hidden));
    wallet.hidden = hidden;
  }

  toggleHideBalanceFlag(walletId: string): Promise<void> {
    return this.hideBalance(walletId, !this.getWallet(walletId)?.balanceHidden);
  }

  toggleHideBalanceFlagShow(walletId: string): Promise<void> {
    return this.hideBalance(walletId, true);
  }

  toggleHideBalanceFlagall(walletId: string): Promise<void> {
    return this.hideBalance(walletId, false);
  }

  /** Makes a client the shared object of its wallet. */
  async bind(client: Client): Promise<Wallet> {
    const credentials = client.credentials as Wallet['credentials'];
    const { walletId: id, keyId, coin, network, m, n, velkerId } = credentials;
    // Wallets are bound side by side, but stand in the order in which that began.
    this.wallet.set(id, undefined);
    if (keyId) this.groupOf(keyId);

    const [order, hidden, balanceHidden, groupName, backup] = await Promise.all([
      this.orNothing(this.persistence.getWalletOrder(id)),
      this.orNothing(this.persistence.getHideWalletFlag(id)),
      this.orNothing(this.persistence.getHideBalanceFlag(id)),
      this.orNothing(this.persistence.getWalletGroupName(keyId ?? READ_ONLY)),
      this.getBackupGroupInfo(keyId),
    ]);
    const group = this.groupOf(keyId);
    if (groupName !== undefined) group.name = String(groupName);
    // Test coins need no backup. That says nothing of the other wallets of the key.
    const needsBackup = network === 'livenet' && backup.needsBackup;
    const { keys } = this;
    if (network === 'livenet') group.needsBackup = needsBackup;

    const wallet = toWallet(client, {
      id,
      started: true,
      coin,
      network,
      m,
      n,
      velkerId,
      keyId: keyId ?? READ_ONLY,
      canSign: group.canSign,
      get isPrivKeyEncrypted() {
        return group.isPrivKeyEncrypted;
      },
      get isKeyMissing() {
        return !!keyId && !keys.getKey(keyId);
      },
      canAddNewAccount: this.checkAccountCreation(credentials),
      needsBackup,
      get walletGroupName() {
        return group.name;
      },
      ...this.readSettings(credentials),
      order: order === undefined ? undefined : Number(order),
      hidden: hidden === true,
      balanceHidden: balanceHidden === true,
      cachedStatus: {},
    });
    this.wallet.set(id, wallet);
    const backedUpOn = backup.timestamp ? new Date(backup.timestamp).toString() : '';
    this.logger.info(
      `Binding wallet: ${id} - Backed up: ${!needsBackup} ${backedUpOn} - Encrypted: ${wallet.isPrivKeyEncrypted}`,
    );
    return wallet;
  }

  release(wallet: Wallet): void {
    wallet.started = false;
    wallet.removeAllListeners();
    this.wallet.delete(wallet.id);
  }

  /** Logs the failure of a write that no one waits for. */
  private inBackground(work: Promise<unknown>): void {
    work.catch((error) => this.logger.error(error));
  }

  private allWallets(): Wallet[] {
    return [...this.wallet.values()].filter((wallet) => wallet !== undefined);
  }

  /** The group of a key, which begins with the first wallet, or that of all wallets without one. */
  private groupOf(keyId?: string): WalletGroup {
    const known = this.getWalletGroup(keyId);
    if (known) return known;
    const { keys } = this;
    const keyIds = () => this.keyIds();
    const givenName = signal('');
    const fields: WalletGroup = {
      get name() {
        if (givenName()) return givenName();
        if (!keyId) return 'Read Only Wallets';
        // The number is counted anew each time, as keys before this one may go. The next key would
        // else bear the same name.
        return `GROUP ${keyIds().indexOf(keyId) + 1}`;
      },
      set name(name) {
        givenName.set(name);
      },
      get isPrivKeyEncrypted() {
        return keys.isPrivKeyEncrypted(keyId);
      },
      needsBackup: false,
      canSign: !!keyId,
      get isDeletedSeed() {
        return keys.isDeletedSeed(keyId);
      },
    };
    const group = withSignalFields({}, fields);
    this.walletsGroups.set(keyId ?? READ_ONLY, group);
    return group;
  }

  /** What the user has set for a wallet. */
  private readSettings({ walletId, walletName = '', n }: Wallet['credentials']) {
    const { aliasFor, emailFor, twsFor } = this.config.get();
    const twsurl = twsFor?.[walletId];
    // A device that was restored without the wallet's key can't read its name.
    const unreadName = n > 1 ? this.translate.instant('Shared Wallet') : '';
    return {
      name: aliasFor?.[walletId] || walletName || unreadName,
      email: emailFor?.[walletId],
      usingCustomTWS: !!twsurl && twsurl !== this.config.getDefaults().tws.url,
    };
  }

  /**
   * Whether the key can take another wallet beside this one. Only on the paths of today: others
   * would not be found again with the recovery phrase.
   */
  private checkAccountCreation(credentials: Credentials): boolean {
    const { keyId, coin, network, n, rootPath, addressType } = credentials;
    const key = this.keys.getKey(keyId);
    if (!key || key.use44forMultisig || key.use0forBCH || key.BIP45) return false;
    if (key.compliantDerivation === false) return false;
    const [type, strategy] = n > 1 ? ['P2SH', 'BIP48'] : ['P2PKH', 'BIP44'];
    if (addressType !== type) return false;
    if (this.paths.getDerivationStrategy(rootPath) !== strategy) return false;
    // Test wallets share one coin code, whatever the coin.
    if (network === 'testnet') return true;
    const coinCode = { btc: undefined, nvx: undefined, bch: "145'", eth: "60'" }[coin];
    return !coinCode || this.paths.parsePath(rootPath).coinCode === coinCode;
  }

  private async getBackupGroupInfo(
    keyId: string | undefined,
  ): Promise<{ needsBackup: boolean; timestamp?: number }> {
    if (!keyId || this.keys.isDeletedSeed(keyId)) return { needsBackup: false };
    try {
      const timestamp = await this.persistence.getBackupGroupFlag(keyId);
      return { needsBackup: !timestamp, timestamp };
    } catch (error) {
      this.logger.error(error);
      return { needsBackup: true };
    }
  }

  /**
   * Gives nothing for what can't be read: it must not keep anyone from the wallet that it belongs
   * to.
   */
  private async orNothing<T>(reading: Promise<T | undefined>): Promise<T | undefined> {
    try {
      return await reading;
    } catch (error) {
      this.logger.error(error);
      return undefined;
    }
  }

  private async readLastKnownBalance(wallet: Wallet): Promise<void> {
    const known = await this.persistence.getLastKnownBalance(wallet.id);
    const age = known ? Math.floor(Date.now() / 1000) - known.updatedOn : 0;
    wallet.lastKnownBalance = known?.balance ?? null;
    wallet.lastKnownBalanceUpdatedOn = age > 120 ? known!.updatedOn : null;
  }

  private async hideBalance(walletId: string, hidden: boolean): Promise<void> {
    const wallet = this.getWallet(walletId);
    if (!wallet) return;
    await this.keep(this.persistence.setHideBalanceFlag(walletId, hidden));
    wallet.balanceHidden = hidden;
  }

  /**
   * Waits for a write before its change is shown, which then outlives the app. After a failure the
   * user is told that it doesn't.
   */
  private keep(storing: Promise<void>): Promise<void> {
    return storing.catch(this.saveFailure.tell);
  }
}
