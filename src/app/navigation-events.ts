/*
 * Turns events on the bus into steps of navigation. A page that is asked for by name goes on the
 * stack in sight, once what lies above that is closed. A wallet opens in a modal instead, and the
 * scanner opens and closes by events of its own.
 */
import { Injectable, inject } from '@angular/core';
import type { PageStack } from '../components/page-stack/page-stack.directive';
import type { Wallet } from '../models/wallet';
import { EventsProvider } from '../providers/events/events.provider';
import { pageMap } from '../providers/events/topics';
import { LayersProvider } from '../providers/layers/layers.provider';
import { NavigationProvider } from '../providers/navigation/navigation.provider';
import { PopupProvider } from '../providers/popup/popup.provider';
import { WalletModalProvider } from '../providers/wallet-tabs/wallet-modal.provider';
import { WalletTabsProvider } from '../providers/wallet-tabs/wallet-tabs.provider';

/** Carries out what pages and providers ask for on the event bus. */
@Injectable({ providedIn: 'root' })
export class NavigationEvents {
  private readonly events = inject(EventsProvider);
  private readonly layers = inject(LayersProvider);
  private readonly navigation = inject(NavigationProvider);
  private readonly popup = inject(PopupProvider);
  private readonly walletModal = inject(WalletModalProvider);
  private readonly walletTabs = inject(WalletTabsProvider);

  /** Once, for the life of the app. */
  subscribe(): void {
    this.events.subscribe('IncomingDataRedir', ({ name, params }) => {
      void this.walletModal.closeScannerFromWithinWallet();
      // An unknown name opens nothing, but the scanner has been told to close by then.
      if (!pageMap.includes(name)) return;
      // The page would open beneath what lies over the stack.
      this.popup.cancelPageQuestions();
      // Asked before anything closes. In a wallet, its modal is the limit for what closes, as the
      // page goes on a stack within it.
      const isInWallet = !!this.walletTabs.getTabNav();
      this.layers.closeAbove(isInWallet ? this.walletModal.getWalletDetailsModal() : undefined);
      // Looked up after the closing, so that the page lands on the stack that is left in sight.
      // Without a selected stack, nothing is opened.
      void this.getSelectedTabNav()?.push(name, params);
    });
    this.events.subscribe('ScanFromWallet', () => void this.walletModal.openScanner('ScanPage'));
    this.events.subscribe('ExitScan', () => void this.walletModal.closeScannerFromWithinWallet());
    this.events.subscribe('OpenWallet', (wallet, params) => this.openWallet(wallet, params));
  }

  private openWallet(wallet: Wallet, params?: { selectedTabIndex?: number }): void {
    this.popup.cancelPageQuestions();
    const { walletId } = wallet.credentials;
    // `walletId` comes last, so that no entry in `params` can replace it. A wallet that isn't
    // complete gets another page, and `params` don't reach that.
    if (wallet.isComplete()) this.walletModal.open('WalletTabsPage', { ...params, walletId });
    else this.walletModal.open('VelkersPage', { walletId });
  }

  /** The stack in sight: in the wallet modal if it has tabs, or else beneath it. */
  private getSelectedTabNav(): PageStack | undefined {
    // Wallet tabs win even when none of them is selected: the result is then undefined, and not
    // the stack beneath.
    return (this.walletTabs.getTabNav() ?? this.navigation.tabs)?.selected;
  }
}
