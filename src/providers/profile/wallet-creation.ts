import { inject } from '@angular/core';
import { Platform } from '@ionic/angular';
import type { Client, Credentials, Key } from 'wallet-client';
import type { CreateWalletOpts } from '../../models/create-wallet-opts';
import { KeyQueues } from '../../models/key-queues';
import type { OpenJoin } from '../../models/profile';
import { wait } from '../../models/wait';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider, fixTwsUrl } from '../twc/twc.provider';
import type { ProfileProvider } from './profile.provider';
import { StoredProfile } from './stored-profile';
import { type NewWallet, NoFreeAccount, WalletSource } from './wallet-source.provider';

/** Names that people know from earlier versions. Other coins are named like any new wallet. */
const CoinName: Partial<Record<CreateWalletOpts['coin'], string>> = {
  btc: 'Personal Wallet [BTC]',
  bch: 'Personal Wallet [BTH]',
  eth: 'Personal Wallet [ETH]',
};

/**
 * Milliseconds before each look for joined wallets. The first leave room for the screen, the others follow if
 * a service can't be asked. One that is dead for longer is asked at the next start or return to the app.
 */
const LOOK_PAUSES = [1_000, 10_000, 60_000, 600_000];

/** Creates wallets, and joins shared ones. */
export class WalletCreation {
  private readonly events = inject(EventsProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly platform = inject(Platform);
  private readonly source = inject(WalletSource);
  private readonly stored = inject(StoredProfile);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  /** By key and coin: of two that are made side by side, one would find the other at the service. */
  private readonly creations = new KeyQueues();
  /** By wallet id: what is found in the background must not cross what the user does. */
  private readonly joins = new KeyQueues();
  /** Ids of wallets that were found joined in this run. To a user who joins one again, it is new. */
  private readonly found = new Set<string>();
  /** How often the app began to look for joined wallets. The last look takes the place of the others. */
  private looks = 0;

  constructor(private readonly profiles: ProfileProvider) {}

  /** @param addingNewWallet whether the key has wallets already. If not, it is offered a password. */
  async createWallet(addingNewWallet: boolean, opts: CreateWalletOpts): Promise<Wallet> {
    const password = (await this.keys.handleEncryptedWallet(opts.keyId)) ?? opts.password;
    // Tells of a full disk before the service has a wallet that can't be stored: each takes one of the
    // key's twenty accounts.
    await this.stored.change((profile) => {
      profile.dirty = true;
    });
    return this.creations.run(`${opts.keyId} ${opts.coin}`, async () => {
      // One that was joined without an answer has taken an account, too.
      const isHere = ({ twsurl, credentials }: OpenJoin) =>
        credentials.keyId === opts.keyId && fixTwsUrl(twsurl) === fixTwsUrl(opts.twsurl);
      await this.addJoined(this.profiles.profile.openJoins.filter(isHere)).catch(this.warn);
      const deleted = this.profiles.profile.deletedVelkers.map(({ velkerId }) => velkerId);
      const known = new Set([...this.velkerIds(), ...deleted]);
      const created = await this.source.create({ ...opts, password }, known);
      return this.addNewWallet(created, addingNewWallet, opts);
    });
  }

  createDefaultWallet(
    addingNewWallet: boolean,
    {
      keyId,
      coin,
      singleAddress = false,
    }: Pick<CreateWalletOpts, 'keyId' | 'coin' | 'singleAddress'>,
  ): Promise<Wallet> {
    const name = CoinName[coin];
    return this.createWallet(addingNewWallet, { keyId, name, m: 1, n: 1, singleAddress, coin });
  }

  /** Joins a shared wallet. Coin and network are those of the invitation. */
  async joinWallet(
    addingNewWallet: boolean,
    opts: Partial<CreateWalletOpts> & { secret: string },
  ): Promise<Wallet> {
    this.logger.info('Joining Wallet...');
    const invitation = this.readInvitation(opts.secret);
    return this.joins.run(invitation.walletId, () => this.join(addingNewWallet, opts, invitation));
  }

  private async join(
    addingNewWallet: boolean,
    opts: Partial<CreateWalletOpts> & { secret: string },
    { walletId, network, coin }: ReturnType<TwcProvider['parseSecret']>,
  ): Promise<Wallet> {
    const isTyped = !!(opts.mnemonic || opts.extendedPrivateKey);
    const found = this.profiles.getWallet(walletId);
    if (found && !isTyped && this.found.delete(walletId)) {
      const key = this.keys.getKey(found.keyId);
      if (key && !addingNewWallet) await this.profiles.offerPassword(key);
      return found;
    }
    if (this.profiles.profile.hasWallet(walletId)) {
      throw new Error(this.translate.instant('Cannot join the same wallet more that once'));
    }
    const invited = { coin: opts.coin ?? coin, networkName: network, n: 2 };
    // If the answer got lost, the seat is taken: whichever key is chosen now, only that one gets back to it.
    const earlier = isTyped ? undefined : await this.findOpenJoin(walletId);
    const { keyId, account } = earlier ?? opts;
    const keyName = earlier && this.profiles.getWalletGroup(keyId)?.name;
    const password = await this.keys.handleEncryptedWallet(keyId, keyName);
    const joining = { ...opts, ...invited, keyId, account, password };
    const keep = (credentials: Credentials, key: Key) =>
      this.keepJoin(credentials, key, opts.twsurl);
    const joined = await this.source
      .join(joining, this.velkerIds(), isTyped ? undefined : keep)
      .catch(async (error) => {
        // The key has no seat there: the next try may come with another.
        const isFull = (error as Error).cause instanceof this.twc.getErrors().WALLET_FULL;
        if (!isTyped && (isFull || error instanceof NoFreeAccount)) await this.forgetJoin(walletId);
        throw error;
      });
    return this.addNewWallet(joined, addingNewWallet, opts);
  }

  /**
   * Looks for joined wallets now and on each return to the app: to the other velkers they are complete,
   * and may hold money that needs this one.
   */
  startLookingForJoined(): void {
    const look = () => void this.lookForJoined();
    this.platform.resume.subscribe(look);
    look();
  }

  private async lookForJoined(): Promise<void> {
    const look = ++this.looks;
    for (const pause of LOOK_PAUSES) {
      await wait(pause);
      if (look !== this.looks) return;
      // Each on its own: a service that is gone for good holds no other wallet back.
      const { openJoins } = this.profiles.profile;
      const results = await Promise.allSettled(openJoins.map((join) => this.addJoined([join])));
      const failure = results.find((result) => result.status === 'rejected');
      if (!failure) return;
      this.warn(failure.reason);
    }
  }

  private readonly warn = (error: unknown): void =>
    this.logger.warn('Could not look for a joined wallet:', error);

  /**
   * Adds the shared wallets in which a key has got a seat though no answer said so. Without the key, the
   * money of all velkers could be locked for good.
   */
  addJoinedWallets(keyId: string): Promise<Wallet[]> {
    const { openJoins } = this.profiles.profile;
    return this.addJoined(openJoins.filter(({ credentials }) => credentials.keyId === keyId));
  }

  private async addJoined(joins: readonly OpenJoin[]): Promise<Wallet[]> {
    const found: { client: Client; join: OpenJoin }[] = [];
    for (const join of joins) {
      const client = this.source.getClient(join.twsurl, JSON.stringify(join.credentials));
      try {
        await answerOf((done) => client.openWallet(done));
      } catch (error) {
        if (error instanceof this.twc.getErrors().WALLET_NOT_FOUND) continue;
        throw error;
      }
      found.push({ client, join });
    }
    // All or none: who tries again after a failure would take those that are here for wallets like any other.
    const wallets: Wallet[] = [];
    for (const { client, join } of found) {
      await this.joins.run(join.credentials.walletId!, async () => {
        // Meanwhile, the user may have joined again, or deleted the key.
        if (!this.profiles.profile.openJoins.includes(join)) return;
        const key = this.keys.getKey(join.credentials.keyId);
        const opts = { key, twsurl: join.twsurl, isCreated: true };
        wallets.push(...(await this.profiles.addWallets([client], opts)));
        this.found.add(join.credentials.walletId!);
      });
    }
    if (wallets.length) this.events.publish('Local/WalletListChange');
    return wallets;
  }

  private velkerIds(): ReadonlySet<string> {
    return new Set(this.profiles.getWallets({ showHidden: true }).map(({ velkerId }) => velkerId));
  }

  /** Which key and account of it may have a seat in a wallet. */
  private async findOpenJoin(
    walletId: string,
  ): Promise<Pick<Credentials, 'keyId' | 'account'> | undefined> {
    const join = this.profiles.profile.openJoins
      .map(({ credentials }) => credentials)
      .find((wallet) => wallet.walletId === walletId && this.keys.getKey(wallet.keyId));
    if (join) return join;
    const key = this.keys.getKey(await this.persistence.getJoiningKey(walletId));
    return key && { keyId: key.id, account: 0 };
  }

  private async forgetJoin(walletId: string): Promise<void> {
    await this.persistence.removeJoiningKey(walletId);
    await this.stored.change((profile) => profile.forgetJoin(walletId));
  }

  /** With the key, which may be new. */
  private async keepJoin(credentials: Credentials, key: Key, twsurl?: string): Promise<void> {
    await this.stored.change((profile) => {
      profile.addJoin({ twsurl, credentials });
      if (!this.keys.getKey(key.id)) profile.addKey(key.toObj());
    });
    await this.stored.settleOrLater();
  }

  private readInvitation(secret: string): ReturnType<TwcProvider['parseSecret']> {
    try {
      return this.twc.parseSecret(secret);
    } catch (cause) {
      this.logger.error(cause);
      throw new Error(this.translate.instant('Bad wallet invitation'), { cause });
    }
  }

  private async addNewWallet(
    { key, walletClient, others = [] }: NewWallet,
    addingNewWallet: boolean,
    { twsurl, mnemonic, extendedPrivateKey }: Partial<CreateWalletOpts>,
  ): Promise<Wallet> {
    const isTyped = !!(mnemonic || extendedPrivateKey);
    const clients = [...others, walletClient];
    await this.profiles.addWallets(clients, { key, twsurl, isTyped, isCreated: true });
    // Asked after all is stored: the app may be killed meanwhile, and the velkers of a shared wallet rely
    // on this key already.
    if (!addingNewWallet) await this.profiles.offerPassword(key);
    this.events.publish('Local/WalletListChange');
    return this.profiles.getWallet(walletClient.credentials.walletId!)!;
  }
}
