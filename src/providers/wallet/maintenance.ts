import { Injectable, inject } from '@angular/core';
import type { KeySecrets } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { Outbox } from '../outbox/outbox.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TouchIdProvider } from '../touchid/touchid.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { KeyAccess } from './key-access';
import { WalletHistory } from './wallet-history';
import { WalletStatus } from './wallet-status';

/** What the exported code of a wallet holds: a recovery phrase or an extended private key. */
const EXPORT_TYPES = { words: 1, xPrivKey: 2 };

/** Keeps wallets in order at the wallet service, and hands out their secrets. */
@Injectable({ providedIn: 'root' })
export class Maintenance {
  private readonly access = inject(KeyAccess);
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly history = inject(WalletHistory);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly outbox = inject(Outbox);
  private readonly profiles = inject(ProfileProvider);
  private readonly status = inject(WalletStatus);
  private readonly touchId = inject(TouchIdProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  /** Lets the service search for funds that it doesn't know of. They would stay out of sight. */
  private readonly sendScans = this.outbox.add(() =>
    this.profiles.getWalletsToSearch().map((wallet) => ({
      matter: scanOf(wallet),
      content: () => 'wanted',
      send: () => this.status.startScan(wallet),
    })),
  );

  /**
   * Joins velkers into duplicates that lack them. Nobody else can, and what is paid there would be
   * locked without them.
   */
  private readonly sendVelkers = this.outbox.add(() =>
    this.findUnfinishedDuplicates().map(([wallet, duplicate]) => ({
      matter: `velkers ${duplicate.id}`,
      content: () => 'joined',
      send: () => this.copyVelkers(wallet, duplicate),
    })),
  );

  constructor() {
    this.events.subscribe('OpenWallet', (wallet) => {
      if (wallet.isComplete()) return;
      this.sendVelkers().catch((error) => this.logger.warn('Could not join all velkers:', error));
    });
  }

  /** Shared wallets that have the private key of another one, with that one. */
  private findUnfinishedDuplicates(): [wallet: Wallet, duplicate: Wallet][] {
    const shared = this.profiles.getWallets({ showHidden: true }).filter(({ n }) => n > 1);
    const keyOf = ({ credentials }: Wallet) => credentials.walletPrivKey;
    return shared
      .filter((duplicate) => !duplicate.isComplete() && keyOf(duplicate))
      .flatMap((duplicate) => {
        const wallet = shared.find(
          (other) =>
            other.isComplete() && other.areMembersKnown() && keyOf(other) === keyOf(duplicate),
        );
        return wallet ? [[wallet, duplicate]] : [];
      });
  }

  /** Joins the velkers of shared wallets into their duplicates, where they are missing. */
  completeDuplicates(): Promise<void> {
    return this.sendVelkers();
  }

  async recreate(wallet: Wallet): Promise<void> {
    this.logger.info('Recreating wallet:', wallet.id);
    // First, as the app may end in between.
    await this.profiles.addWalletToSearch(wallet);
    await this.history.renewTxHistory(wallet);
    await this.outbox.forget(scanOf(wallet));
    try {
      await answerOf((done) => wallet.recreateWallet(done));
      this.outbox.forgetWallet(wallet);
    } finally {
      wallet.notAuthorized = false;
    }
    await this.sendScans();
  }

  async setTouchId(wallets: readonly Wallet[], enabled: boolean): Promise<void> {
    // Only someone who passes the check may switch it off.
    await this.touchId.checkWallet(wallets[0]);
    this.config.set({ touchIdFor: Object.fromEntries(wallets.map(({ id }) => [id, enabled])) });
  }

  async getKeys(wallet: Wallet): Promise<KeySecrets | undefined> {
    return this.getKeysWithPassword(wallet, await this.access.prepareSecrets(wallet.keyId));
  }

  async getMnemonicAndPassword(wallet: Wallet): Promise<{ mnemonic?: string; password?: string }> {
    const password = await this.access.prepareSecrets(wallet.keyId);
    return { mnemonic: this.keys.get(wallet.keyId, password).mnemonic, password };
  }

  getKeysWithPassword(wallet: Wallet, password?: string): KeySecrets | undefined {
    try {
      return this.keys.get(wallet.keyId, password);
    } catch (error) {
      this.logger.error(error);
      return undefined;
    }
  }

  getEncodedWalletInfo(wallet: Wallet, password?: string): string | undefined {
    const { keyId, coin, network, account, n } = wallet.credentials;
    if (!keyId) return undefined;
    const { mnemonic, xPrivKey } = this.getKeysWithPassword(wallet, password) ?? {};
    const secret = mnemonic ?? xPrivKey;
    if (!secret) {
      throw new Error(this.translate.instant('Exporting via QR not supported for this wallet'));
    }
    return [
      mnemonic ? EXPORT_TYPES.words : EXPORT_TYPES.xPrivKey,
      secret,
      network,
      this.keys.getBaseAddressDerivationPath(keyId, { account, coin, n, network }),
      this.keys.mnemonicHasPassphrase(keyId),
      coin,
    ].join('|');
  }

  async copyVelkers(wallet: Wallet, newWallet: Wallet): Promise<void> {
    const { publicKeyRing, walletPrivKey } = wallet.credentials;
    const key = this.twc.getTavrin().PrivateKey.fromString(walletPrivKey!);
    const { walletId, coin } = newWallet.credentials;
    let nameless = 0;
    const joinAll = publicKeyRing.map(async ({ xPubKey, requestPubKey, velkerName }) => {
      const name = velkerName || `velker ${++nameless}`;
      try {
        await answerOf((done) =>
          newWallet._doJoinWallet(walletId, key, xPubKey, requestPubKey, name, { coin }, done),
        );
      } catch (error) {
        if (!(error instanceof this.twc.getErrors().VELKER_IN_WALLET)) throw error;
      }
    });
    await Promise.all(joinAll);
  }
}

/** Each service searches for itself: one that the wallet comes back to has missed what it did elsewhere. */
function scanOf({ id, baseUrl }: Wallet): string {
  return `scan ${id} ${baseUrl}`;
}
