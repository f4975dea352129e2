import { Injectable, inject } from '@angular/core';
import type { KeySecrets } from 'wallet-client';
import { Turns } from '../../models/turns';
import type { Wallet } from '../../models/wallet';
import { ConfigProvider } from '../config/config.provider';
import { KeyProvider } from '../key/key.provider';
import { LanguageProvider } from '../language/language.provider';
import { Logger } from '../logger/logger';
import { PopupProvider } from '../popup/popup.provider';
import { TouchIdProvider } from '../touchid/touchid.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import { Proposals } from './proposals';

/** What the exported code of a wallet holds: a recovery phrase or an extended private key. */
const EXPORT_TYPES = { words: 1, xPrivKey: 2 };

/** Keeps wallets in order at the wallet service, and hands out their secrets. */
@Injectable({ providedIn: 'root' })
export class Maintenance {
  private readonly config = inject(ConfigProvider);
  private readonly keys = inject(KeyProvider);
  private readonly language = inject(LanguageProvider);
  private readonly logger = inject(Logger);
  private readonly popup = inject(PopupProvider);
  private readonly proposals = inject(Proposals);
  private readonly touchId = inject(TouchIdProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);
  /** Or earlier preferences that reach the service late would replace the latest. */
  private readonly updates = new Turns();

  updateRemotePreferences(wallets: Wallet | readonly Wallet[]): Promise<void> {
    return this.updates.take(() => this.savePreferences([wallets].flat()));
  }

  private async savePreferences(list: readonly Wallet[]): Promise<void> {
    const preferences = {
      email: this.config.get().emailNotifications.email ?? '',
      language: this.language.getCurrent(),
      unit: 'btc',
    };
    for (const wallet of list) {
      this.logger.debug('Saving remote preferences', wallet.name, preferences);
      try {
        await answerOf((done) => wallet.savePreferences(preferences, done));
      } catch (error) {
        const prefix = this.translate.instant('Could not save preferences on the server');
        void this.popup.showAlert(this.twcError.msg(error, prefix));
        throw error;
      }
    }
    this.logger.debug('Remote preferences saved for', list.map(({ id }) => id).join());
  }

  async recreate(wallet: Wallet): Promise<void> {
    this.logger.info('Recreating wallet:', wallet.id);
    try {
      await answerOf((done) => wallet.recreateWallet(done));
    } finally {
      wallet.notAuthorized = false;
    }
  }

  async startScan(wallet: Wallet): Promise<void> {
    this.logger.info('Scanning wallet', wallet.id);
    if (!wallet.isComplete()) throw new Error(`Wallet incomplete: ${wallet.name}`);
    wallet.scanning = true;
    try {
      await answerOf((done) => wallet.startScan({ includeVelkerBranches: true }, done));
    } catch (error) {
      wallet.scanning = false;
      throw error;
    }
  }

  async setTouchId(wallets: readonly Wallet[], enabled: boolean): Promise<void> {
    // Only who passes the check may do without it.
    await this.touchId.checkWallet(wallets[0]);
    this.config.set({ touchIdFor: Object.fromEntries(wallets.map(({ id }) => [id, enabled])) });
  }

  async getKeys(wallet: Wallet): Promise<KeySecrets | undefined> {
    return this.getKeysWithPassword(wallet, await this.proposals.prepare(wallet));
  }

  async getMnemonicAndPassword(wallet: Wallet): Promise<{ mnemonic?: string; password?: string }> {
    const password = await this.proposals.prepare(wallet);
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
