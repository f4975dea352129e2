import { Injectable, inject } from '@angular/core';
import { Turns } from '../../models/turns';
import { wait } from '../../models/wait';
import { PageArguments, PageName } from '../../pages/registry';
import { LayersProvider } from '../layers/layers.provider';
import { NavigationProvider } from '../navigation/navigation.provider';
import type { OpenOverlay } from '../overlay/overlay';
import { OverlayProvider } from '../overlay/overlay.provider';
import { WalletTabsProvider } from './wallet-tabs.provider';

/** How long the wallet modal takes to fade, see `theme/layers.scss`. */
const FADE = 300;

/** The one wallet modal, and the scanner that shows through it. */
@Injectable({ providedIn: 'root' })
export class WalletModalProvider {
  private readonly layers = inject(LayersProvider);
  private readonly navigation = inject(NavigationProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly walletTabs = inject(WalletTabsProvider);
  /**
   * The scanner opens and closes in turn: one that is told to close while it opens must not leave
   * the wallet out of sight.
   */
  private readonly scannerTurns = new Turns();
  private walletModal?: OpenOverlay;

  get isWalletModalOpen(): boolean {
    return !!this.getWalletDetailsModal();
  }

  /** The open one closes, and is destroyed before this one is made. */
  open<N extends PageName>(name: N, ...[params]: PageArguments<N>): void {
    // Its scanner would stay beneath the next wallet.
    if (this.isWalletModalOpen) void this.closeScannerFromWithinWallet();
    void this.walletModal?.dismiss();
    const options = {
      cssClass: 'wallet-details-modal',
      // The back button first goes back on the selected tab.
      canDismiss: async (_data?: unknown, role?: string) =>
        role !== 'back' || !(await this.walletTabs.getTabNav()?.selected.pop()),
    };
    this.walletModal = this.overlays.openModal(
      name,
      ...([params, options] as PageArguments<N, typeof options>),
    );
  }

  /** The scanner stands on the root stack, so an open wallet modal has to let it show through. */
  openScanner<N extends PageName>(name: N, ...params: PageArguments<N>): Promise<void> {
    return this.scannerTurns.take(async () => {
      // A wallet that is opened while the scanner still slides in must not be hidden for it.
      const { isWalletModalOpen } = this;
      await this.navigation.root.push(name, ...params);
      if (isWalletModalOpen) await this.toggleScannerVisibilityFromWithinWallet(true, FADE);
    });
  }

  /** Ends when the scanner is gone, with all that was opened from it. */
  closeScannerFromWithinWallet(): Promise<void> {
    return this.scannerTurns.take(async () => {
      // The wallet fades in before the scanner goes, or the tab bar would shine through.
      if (this.isScanning) await this.toggleScannerVisibilityFromWithinWallet(false, FADE);
      await this.navigation.root.popToRoot();
    });
  }

  get isScanning(): boolean {
    return !!this.getWalletDetailsModal()?.matches('.scanning');
  }

  private async toggleScannerVisibilityFromWithinWallet(
    visible: boolean,
    transitionDuration: number,
  ): Promise<void> {
    const modal = this.getWalletDetailsModal();
    if (!modal) return;
    modal.classList.toggle('scanning', visible);
    if (visible) this.layers.hide(modal);
    else this.layers.show(modal);
    await wait(transitionDuration);
  }

  getWalletDetailsModal(): HTMLElement | null {
    return document.querySelector('.wallet-details-modal');
  }
}
