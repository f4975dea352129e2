import { Injectable, inject } from '@angular/core';
import type { Wallet } from '../../../models/wallet';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { answerOf } from '../../../providers/twc/answer-of';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { TwcErrorProvider } from '../../../providers/twc-error/twc-error.provider';

/** Removes wallets from this device, and with the last one of a key also that. */
@Injectable({ providedIn: 'root' })
export class WalletDeletion {
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);

  /**
   * Gives true once all is gone. Failures are told, after which it can be tried again. A shared wallet
   * that turns out to be complete by now stays, with all others, as its velkers need this key.
   * @param wallets are all of that key.
   * @param also.legacy whether recovery phrases that earlier versions left go as well.
   * @param also.lost whether the key goes though others of its wallets are lost. Nothing else leads to their
   * funds.
   */
  async run(
    keyId: string,
    wallets: readonly Wallet[],
    also: { legacy?: boolean; lost?: boolean } = {},
  ): Promise<boolean> {
    this.onGoingProcess.set('deletingWallet');
    try {
      const joined = await this.findJoined(keyId, wallets);
      const isKeyNeeded = () => joined.some((wallet) => wallet.isComplete());
      const all = [...wallets, ...joined];
      if (isKeyNeeded() || !(await this.leaveIncomplete(all))) {
        this.onGoingProcess.clear();
        if (isKeyNeeded()) await this.tellOfJoined();
        return false;
      }
      if (also.legacy) await this.profile.removeProfileLegacy();
      await this.profile.deleteWalletGroup(keyId, all, also.lost);
    } catch (error) {
      this.onGoingProcess.clear();
      this.logger.warn('Could not remove all wallet data:', error);
      await this.popup.showAlert(this.translate.instant('Error'), this.twcError.msg(error));
      return false;
    }
    this.onGoingProcess.clear();
    return true;
  }

  /** Shared wallets of whose joining the app hears only now, if their key would go with the others. */
  private async findJoined(keyId: string, wallets: readonly Wallet[]): Promise<Wallet[]> {
    const ofKey = this.profile.getWalletsFromGroup({ keyId, showHidden: true });
    if (ofKey.some((wallet) => !wallets.includes(wallet))) return [];
    return this.profile.addJoinedWallets(keyId).catch(this.failToLeave);
  }

  private tellOfJoined(): Promise<void> {
    return this.popup.showAlert(
      this.translate.instant('Warning!'),
      this.translate.instant(
        'With this key you have joined a shared wallet, which is now in the app. Its funds may need the key, so nothing was deleted.',
      ),
    );
  }

  /** Frees the seats in incomplete wallets: others would wait, and pay, for a velker without a key. */
  private async leaveIncomplete(wallets: readonly Wallet[]): Promise<boolean> {
    // The key of a wallet that only watches is on another device.
    const incomplete = wallets.filter((wallet) => !wallet.isComplete() && wallet.canSign);
    try {
      // All are asked before the first one is left: if one is complete by now, or can't be asked,
      // all stay.
      let areKnown = true;
      for (const wallet of incomplete) areKnown = (await this.open(wallet)) && areKnown;
      if (incomplete.some((wallet) => wallet.isComplete())) return false;
      if (!areKnown && !(await this.confirmUnknown())) return false;
      for (const wallet of incomplete) {
        if (!(await answerOf<boolean>((done) => wallet.leaveWallet(done)))) return false;
      }
      return true;
    } catch (error) {
      return this.failToLeave(error);
    }
  }

  private readonly failToLeave = (cause: unknown): never => {
    const prefix = this.translate.instant('Could not leave the shared wallet');
    throw new Error(this.twcError.msg(cause, prefix), { cause });
  };

  /** Gives false if the service doesn't know the wallet, or this velker of it. */
  private async open(wallet: Wallet): Promise<boolean> {
    try {
      await answerOf((done) => wallet.openWallet(done));
      return true;
    } catch (error) {
      if (error instanceof this.twc.getErrors().WALLET_NOT_FOUND) return false;
      throw error;
    }
  }

  /** If the service has lost a wallet, nobody can tell whether the last velker had joined before. */
  private confirmUnknown(): Promise<boolean> {
    return this.profile.ask(() =>
      this.popup.showConfirm(
        this.translate.instant('Warning!'),
        this.translate.instant(
          'The wallet service no longer knows a shared wallet of this key. If all velkers have joined it, its funds may need this key. Delete anyway?',
        ),
      ),
    );
  }
}
