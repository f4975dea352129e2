import { ElementRef, inject } from '@angular/core';
import { PageStack } from '../components/page-stack/page-stack.directive';
import { NavigationProvider } from '../providers/navigation/navigation.provider';
import { Overlay } from '../providers/overlay/overlay';

/** Leads home from a page whose work is done. */
export class WayHome {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly navigation = inject(NavigationProvider);
  private readonly stack = inject(PageStack);
  /** Around the page if a link or a code has opened it within a wallet. */
  private readonly walletModal = inject(Overlay, { optional: true });

  /**
   * Drops the page alone if another one lies above it: a link, say, has opened a payment meanwhile.
   * Tells whether it led home.
   */
  async go(): Promise<boolean> {
    if (!(await this.stack.isOnTop(this.element))) {
      await this.stack.drop(this.element);
      return false;
    }
    await this.walletModal?.dismiss();
    await this.navigation.root.setRoot('TabsPage', { selectedTabIndex: 1 });
    return true;
  }
}
