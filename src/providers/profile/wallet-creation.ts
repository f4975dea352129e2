import { inject } from '@angular/core';
import type { CreateWalletOpts } from '../../models/create-wallet-opts';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { TwcProvider } from '../twc/twc.provider';
import type { ProfileProvider } from './profile.provider';
import { type NewWallet, NoFreeAccount, WalletSource } from './wallet-source.provider';

/** Names that people know from earlier versions. Other coins are named like any new wallet. */
const CoinName: Partial<Record<CreateWalletOpts['coin'], string>> = {
  btc: 'Personal Wallet [BTC]',
  bch: 'Personal Wallet [BTH]',
  eth: 'Personal Wallet [ETH]',
};

/** Creates wallets, and joins shared ones. */
export class WalletCreation {
  private readonly events = inject(EventsProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly source = inject(WalletSource);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  constructor(private readonly profiles: ProfileProvider) {}

  /** @param addingNewWallet whether the key has wallets already. If not, it is offered a password. */
  async createWallet(addingNewWallet: boolean, opts: CreateWalletOpts): Promise<Wallet> {
    const password = (await this.keys.handleEncryptedWallet(opts.keyId)) ?? opts.password;
    const created = await this.source.create({ ...opts, password }, this.velkerIds());
    return this.addNewWallet(created, addingNewWallet, opts);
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
    const { walletId, network, coin } = this.readInvitation(opts.secret);
    if (this.profiles.profile.hasWallet(walletId)) {
      throw new Error(this.translate.instant('Cannot join the same wallet more that once'));
    }
    const invited = { coin: opts.coin ?? coin, networkName: network, n: 2 };
    const isTyped = opts.mnemonic || opts.extendedPrivateKey;
    const earlier = this.keys.getKey(await this.persistence.getJoiningKey(walletId));
    const chosenId = isTyped ? opts.keyId : (earlier?.id ?? opts.keyId);
    const password = await this.keys.handleEncryptedWallet(chosenId);
    const keyId = isTyped ? chosenId : await this.keepJoiningKey(walletId, chosenId);
    const joining = { ...opts, ...invited, keyId, password };
    const joined = await this.source.join(joining, this.velkerIds()).catch(async (error) => {
      // The key can't have a seat there: the next try may come with another.
      const isOfNoUse = !isTyped && error instanceof NoFreeAccount;
      if (isOfNoUse) await this.persistence.removeJoiningKey(walletId);
      throw error;
    });
    return this.addNewWallet(joined, addingNewWallet, opts);
  }

  private velkerIds(): ReadonlySet<string> {
    return new Set(this.profiles.getWallets({ showHidden: true }).map(({ velkerId }) => velkerId));
  }

  /**
   * Stored before the velker takes its seat. If the answer gets lost, the next try comes back with the
   * same key, whichever is chosen then: without it, the money of all velkers could be locked for good.
   */
  private async keepJoiningKey(walletId: string, keyId?: string): Promise<string> {
    const key = this.keys.getKey(keyId) ?? (await this.source.createKey());
    await this.persistence.setJoiningKey(walletId, key.id);
    await this.keys.addKey(key);
    return key.id;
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
    { key, walletClient }: NewWallet,
    addingNewWallet: boolean,
    { twsurl, mnemonic, extendedPrivateKey }: Partial<CreateWalletOpts>,
  ): Promise<Wallet> {
    const isTyped = !!(mnemonic || extendedPrivateKey);
    await this.profiles.addWallets([walletClient], { key, twsurl, isTyped });
    // Asked after all is stored: the app may be killed meanwhile, and the velkers of a shared wallet rely
    // on this key already.
    if (!addingNewWallet) await this.profiles.offerPassword(key);
    this.events.publish('Local/WalletListChange');
    return walletClient as Wallet;
  }
}
