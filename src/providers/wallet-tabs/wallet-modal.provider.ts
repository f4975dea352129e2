import { Injectable, inject } from '@angular/core';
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
  private modal?: OpenOverlay;
  private closing?: Promise<void>;

  get isOpen(): boolean {
    return !!this.getWalletDetailsModal();
  }

  /** The open one closes, and is destroyed before this one is made. */
  open<N extends PageName>(name: N, ...[params]: PageArguments<N>): void {
    void this.modal?.dismiss();
    const options = {
      cssClass: 'wallet-details-modal',
      // The back button first goes back on the selected tab.
      canDismiss: async (_data?: unknown, role?: string) =>
        role !== 'back' || !(await this.walletTabs.getTabNav()?.selected.pop()),
    };
    this.modal = this.overlays.openModal(
      name,
      ...([params, options] as PageArguments<N, typeof options>),
    );
  }

  /** The scanner stands on the root stack, so an open wallet modal has to let it show through. */
  async openScanner<N extends PageName>(name: N, ...params: PageArguments<N>): Promise<void> {
    await this.closing;
    // A wallet that is opened while the scanner still slides in must not be hidden for it.
    const { isOpen } = this;
    await this.navigation.root.push(name, ...params);
    if (isOpen) await this.toggleScannerVisibilityFromWithinWallet(true, FADE);
  }

  /** Ends when the scanner is gone. Does nothing while no wallet modal is open. */
  closeScannerFromWithinWallet(): Promise<void> {
    this.closing ??= this.closeScanner().finally(() => (this.closing = undefined));
    return this.closing;
  }

  private async closeScanner(): Promise<void> {
    if (!this.getWalletDetailsModal()) return;
    // Until the modal has faded in, the tab bar would shine through.
    await this.toggleScannerVisibilityFromWithinWallet(false, FADE);
    await this.navigation.root.popToRoot();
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
    await new Promise((resolve) => setTimeout(resolve, transitionDuration));
  }

  private getWalletDetailsModal(): HTMLElement | null {
    return document.querySelector('.wallet-details-modal');
  }
}
