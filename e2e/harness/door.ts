import type { Signal, WritableSignal } from '@angular/core';
import type { Wallet } from '../../src/models/wallet';
import type { ActionSheetProvider } from '../../src/providers/action-sheet/action-sheet.provider';
import type { ConfigProvider } from '../../src/providers/config/config.provider';
import type { EventsProvider } from '../../src/providers/events/events.provider';
import type { NavigationProvider } from '../../src/providers/navigation/navigation.provider';
import type { OnGoingProcessProvider } from '../../src/providers/on-going-process/on-going-process.provider';
import type { OverlayProvider } from '../../src/providers/overlay/overlay.provider';
import type { PopupProvider } from '../../src/providers/popup/popup.provider';
import type { WalletTabsProvider } from '../../src/providers/wallet-tabs/wallet-tabs.provider';

/**
 * What the small app hands out to its tests. The compiler has other pages for it than for them, so
 * they can't take the types of its pages: those implement the interfaces here.
 */
export interface Providers {
  busy: OnGoingProcessProvider;
  config: ConfigProvider;
  events: EventsProvider;
  navigation: NavigationProvider;
  overlays: OverlayProvider;
  popup: PopupProvider;
  sheets: ActionSheetProvider;
  walletTabs: WalletTabsProvider;
  wallets: Wallet[];
}

export interface WalletDetails {
  wallet: Wallet;
}

export interface WalletTabs {
  walletId: Signal<string>;
}

export interface Widgets {
  disabled: WritableSignal<boolean>;
  wallets: Wallet[];
}
