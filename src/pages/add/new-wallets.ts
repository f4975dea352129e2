import { Injectable, inject } from '@angular/core';
import { isCancelled } from '../../models/cancelled';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../../providers/events/events.provider';
import { Logger } from '../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';

const FAILURES = {
  creatingWallet: 'Create: could not create wallet',
  joiningWallet: 'Join: could not join wallet',
};

/** What the forms do around the making of wallets. */
@Injectable({ providedIn: 'root' })
export class NewWallets {
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly popup = inject(PopupProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  /** Gives the new wallets, or none after a failure, which the user then knows of. */
  async make(
    processName: keyof typeof FAILURES,
    create: () => Promise<Wallet[]>,
  ): Promise<Wallet[]> {
    this.onGoingProcess.set(processName);
    let wallets: Wallet[];
    try {
      wallets = await create();
    } catch (error) {
      this.onGoingProcess.clear();
      await this.showError(error, FAILURES[processName]);
      return [];
    }
    this.onGoingProcess.clear();
    return wallets;
  }

  /**
   * Tells of the new wallet, and opens it from the home screen after a moment, in which the user sees that
   * they are back there.
   * @param isHome false if a link, say, has opened a page meanwhile. That one stays in sight.
   */
  show(wallet: Wallet, isHome: boolean): void {
    this.events.publish('Local/WalletListChange');
    if (isHome) setTimeout(() => this.events.publish('OpenWallet', wallet), 1000);
  }

  private async showError(error: unknown, logLine: string): Promise<void> {
    if (isCancelled(error)) return;
    this.logger.error(logLine, error);
    await this.popup.showAlert(this.translate.instant('Error'), this.twcError.msg(error));
  }
}
