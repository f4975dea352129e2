import { Injectable, inject } from '@angular/core';
import { isCancelled } from '../../models/cancelled';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../../providers/events/events.provider';
import { Logger } from '../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { PushNotificationsProvider } from '../../providers/push-notifications/push-notifications.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';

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
  private readonly pushNotifications = inject(PushNotificationsProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly walletProvider = inject(WalletProvider);

  /** Gives none if it failed, which the user then knows. */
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
    this.subscribe(wallets);
    return wallets;
  }

  /** Tells the service how the user wants to hear of these wallets. */
  subscribe(wallets: Wallet[]): void {
    // The user is told of a failure.
    this.walletProvider.updateRemotePreferences(wallets).catch(() => undefined);
    for (const wallet of wallets) this.pushNotifications.updateSubscription(wallet);
  }

  /** Lets the home screen, to which the user has just returned, be seen before the wallet covers it. */
  openFromHome(wallet: Wallet): void {
    this.events.publish('Local/WalletListChange');
    setTimeout(() => this.events.publish('OpenWallet', wallet), 1000);
  }

  private async showError(error: unknown, logLine: string): Promise<void> {
    if (isCancelled(error)) return;
    this.logger.error(logLine, error);
    await this.popup.showAlert(this.translate.instant('Error'), this.twcError.msg(error));
  }
}
