import { ElementRef, inject, signal } from '@angular/core';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { isCancelled } from '../../models/cancelled';
import { StatusBar } from '../../platform/status-bar/status-bar';
import { ErrorSheetProvider } from '../../providers/error-sheet/error-sheet.provider';
import { Logger } from '../../providers/logger/logger';
import { NavigationProvider } from '../../providers/navigation/navigation.provider';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { WalletModalProvider } from '../../providers/wallet-tabs/wallet-modal.provider';
import type { ApprovalFooter } from '../slide-to-accept/approval-footer.component';
import type { WalletTabsChild } from '../wallet-tabs/wallet-tabs-child';
import { WalletTabsPage } from '../wallet-tabs/wallet-tabs.page';

/** What each page that pays does around its payment: the control that approves it, and what failed. */
export class PaymentScreen {
  /** Moves the slide control out of view, as while a payment is made. */
  readonly hideSlideButton = signal(false);

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly logger = inject(Logger);
  private readonly navigation = inject(NavigationProvider);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly walletModal = inject(WalletModalProvider);
  private readonly walletTabs = inject(WalletTabsPage, { optional: true });
  private isPaying = false;

  constructor(private readonly footer: () => ApprovalFooter | undefined) {}

  enter(): void {
    void this.statusBar.styleDefault();
    this.stack.swipeBack = false;
  }

  leave(): void {
    void this.statusBar.styleBlackOpaque();
    this.stack.swipeBack = true;
  }

  /**
   * Runs one approval at a time: a second tap does nothing.
   * @param pay gives true once the payment is made. The page is on its way out then, and takes no more.
   */
  async approve(pay: () => Promise<boolean>): Promise<void> {
    if (this.isPaying) return;
    this.isPaying = true;
    this.isPaying = await pay();
  }

  /** Ends what was going on, and puts the slide control back to its start. */
  end(): void {
    this.onGoingProcess.clear();
    this.footer()?.isConfirmed(false);
  }

  /** Tells why a payment wasn't made, unless the user has withdrawn it. Ends when they have read it. */
  async tell(error: unknown, title?: string): Promise<void> {
    this.end();
    if (isCancelled(error)) {
      this.logger.info('The payment was withdrawn:', error);
    } else {
      this.logger.error('Could not make the payment:', error);
      await this.errorSheet.tell(error, title);
    }
    this.hideSlideButton.set(false);
  }

  /** Whether the user still has this page before them: a link, say, may have opened another one. */
  async isInSight(): Promise<boolean> {
    const { isWalletModalOpen, isScanning } = this.walletModal;
    // A scanner hides the wallet, and what it leads to opens beneath that.
    const isCovered = this.walletTabs ? isScanning : isWalletModalOpen && !isScanning;
    return !isCovered && (await this.stack.isOnTop(this.element));
  }

  /**
   * Once the payment is made, a page that is out of sight goes without a word: nothing is left to do on
   * it. Tells whether it did.
   */
  async leaveUnseen(): Promise<boolean> {
    if (await this.isInSight()) return false;
    await this.stack.drop(this.element);
    return true;
  }

  /** Goes back one page, unless a link, say, has opened another one above this. Tells whether it did. */
  close(): Promise<boolean> {
    return this.stack.leave(this.element);
  }

  /** Goes back to where a payment begins, unless another page lies above this one. */
  async goBack(page: Pick<WalletTabsChild, 'isOnShopPage' | 'isWithinWalletTabs'>): Promise<void> {
    if (!(await this.stack.isOnTop(this.element))) return;
    if (page.isOnShopPage()) await this.stack.pop();
    else if (page.isWithinWalletTabs()) await this.stack.popToRoot();
    else await this.navigation.root.setRoot('TabsPage', { selectedTabIndex: 1 });
  }
}
