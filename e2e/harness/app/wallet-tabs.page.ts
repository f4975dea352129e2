/*
 * Shows one wallet's tabs and gives their stacks to WalletTabsProvider for as long as the modal
 * lives. Pages inside inject this class to learn the walletId. Without a selectedTabIndex it opens
 * Activity, while an explicit 0 still means Receive, as ?? replaces only null and undefined.
 */
import { AfterViewInit, Component, OnDestroy, inject, input, viewChild } from '@angular/core';
import { download, send, time } from 'ionicons/icons';
import { TabItem, TabStacksComponent } from 'src/components/tab-stacks/tab-stacks.component';
import { WalletTabsProvider } from 'src/providers/wallet-tabs/wallet-tabs.provider';
import type { WalletTabs } from '../door';

/** One wallet, in a modal with tabs of its own. */
@Component({
  selector: 'page-wallet-tabs',
  imports: [TabStacksComponent],
  template: `<ion-tabs [tabs]="tabs" [selectedTabIndex]="selectedTabIndex() ?? 1" />`,
})
export class WalletTabsPage implements AfterViewInit, OnDestroy, WalletTabs {
  readonly walletId = input.required<string>();
  readonly selectedTabIndex = input<number>();

  protected readonly tabs: TabItem[] = [
    { title: 'Receive', icon: download, page: 'ReceivePage' },
    { title: 'Activity', icon: time, page: 'WalletDetailsPage' },
    { title: 'Send', icon: send, page: 'SendPage' },
  ];
  private readonly tabStacks = viewChild.required(TabStacksComponent);
  private readonly walletTabs = inject(WalletTabsProvider);

  ngAfterViewInit(): void {
    this.walletTabs.setTabNav(this.tabStacks());
  }

  ngOnDestroy(): void {
    // Otherwise the provider would keep the stacks of a modal that is gone.
    this.walletTabs.clear();
  }
}
