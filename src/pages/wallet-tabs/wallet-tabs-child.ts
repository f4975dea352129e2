import { Directive, OnInit, inject, signal } from '@angular/core';
import type { Wallet } from '../../models/wallet';
import { Overlay } from '../../providers/overlay/overlay';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { TabsPage } from '../tabs/tabs.page';
import { WalletTabsPage } from './wallet-tabs.page';

/** A page on a tab of the wallet modal. Some also open on the main tabs, where no wallet is given. */
@Directive()
export abstract class WalletTabsChild implements OnInit {
  protected readonly ownWallet = signal<Wallet | undefined>(undefined);
  protected readonly allWallets = signal<Wallet[]>([]);
  protected readonly profileProvider = inject(ProfileProvider);
  private readonly mainTabs = inject(TabsPage, { optional: true });
  private readonly walletModal = inject(Overlay, { optional: true });
  private readonly walletTabs = inject(WalletTabsPage, { optional: true });

  /** The wallet of the modal. Set before the page is drawn. */
  get wallet(): Wallet | undefined {
    return this.ownWallet();
  }

  set wallet(wallet: Wallet | undefined) {
    this.ownWallet.set(wallet);
  }

  /** All that are not hidden, key by key. */
  get wallets(): Wallet[] {
    return this.allWallets();
  }

  set wallets(wallets: Wallet[]) {
    this.allWallets.set(wallets);
  }

  ngOnInit(): void {
    this.wallets = this.profileProvider.getWallets();
    this.wallet = this.getParentWallet();
  }

  /** Closes the modal with all its tabs. Ends when it is gone. */
  async close(): Promise<void> {
    await this.walletModal?.dismiss();
  }

  /** The page whose tabs this one stands on. */
  getParentTabs(): WalletTabsPage | TabsPage | undefined {
    return this.walletTabs ?? this.mainTabs ?? undefined;
  }

  getParentWallet(): Wallet | undefined {
    return this.walletTabs ? this.profileProvider.getWallet(this.walletTabs.walletId()) : undefined;
  }

  isWithinWalletTabs(): boolean {
    return !!this.walletTabs;
  }

  isOnShopPage(): boolean {
    return !this.walletTabs && this.mainTabs?.tabs().selectedTitle === 'Shop';
  }
}
