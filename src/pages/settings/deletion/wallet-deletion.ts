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
   * @param alsoLegacy whether recovery phrases that earlier versions left go as well.
   */
  async run(keyId: string, wallets: readonly Wallet[], alsoLegacy = false): Promise<boolean> {
    this.onGoingProcess.set('deletingWallet');
    try {
      if (!(await this.leaveIncomplete(wallets))) {
        this.onGoingProcess.clear();
        return false;
      }
      if (alsoLegacy) await this.profile.removeProfileLegacy();
      await this.profile.deleteWalletGroup(keyId, wallets);
    } catch (error) {
      this.onGoingProcess.clear();
      this.logger.warn('Could not remove all wallet data:', error);
      await this.popup.showAlert(this.translate.instant('Error'), this.twcError.msg(error));
      return false;
    }
    this.onGoingProcess.clear();
    return true;
  }

  /** Frees the seats in incomplete wallets: others would wait, and pay, for a velker without a key. */
  private async leaveIncomplete(wallets: readonly Wallet[]): Promise<boolean> {
    // The key of a wallet that only watches is on another device.
    const incomplete = wallets.filter((wallet) => !wallet.isComplete() && wallet.canSign);
    try {
      // All are asked before the first one is left: if one is complete by now, or can't be asked,
      // all stay.
      for (const wallet of incomplete) await this.open(wallet);
      if (incomplete.some((wallet) => wallet.isComplete())) return false;
      for (const wallet of incomplete) {
        if (!(await answerOf<boolean>((done) => wallet.leaveWallet(done)))) return false;
      }
      return true;
    } catch (cause) {
      const prefix = this.translate.instant('Could not leave the shared wallet');
      throw new Error(this.twcError.msg(cause, prefix), { cause });
    }
  }

  private async open(wallet: Wallet): Promise<void> {
    try {
      await answerOf((done) => wallet.openWallet(done));
    } catch (error) {
      if (!(error instanceof this.twc.getErrors().WALLET_NOT_FOUND)) throw error;
    }
  }
}
