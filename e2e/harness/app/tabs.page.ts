/*
 * Fills the main tab bar with Trade and Wallet and hands its tab stacks to the NavigationProvider.
 * Without a selectedTabIndex it opens Trade; ConfirmPage passes 1 to land on the wallets.
 */
import { AfterViewInit, Component, inject, input, signal, viewChild } from '@angular/core';
import { card, statsChart } from 'ionicons/icons';
import { TabItem, TabStacksComponent } from 'src/components/tab-stacks/tab-stacks.component';
import { NavigationProvider } from 'src/providers/navigation/navigation.provider';

@Component({
  selector: 'page-tabs',
  imports: [TabStacksComponent],
  template: `<ion-tabs [tabs]="tabs" [selectedTabIndex]="selectedTabIndex() ?? 0" />`,
})
export class TabsPage implements AfterViewInit {
  readonly selectedTabIndex = input<number>();

  /**
   * Must stand above tabs, as fields are initialised in order and the badge takes this signal
   * itself, not its text.
   */
  protected readonly news = signal('');
  protected readonly tabs: TabItem[] = [
    { title: 'Trade', icon: statsChart, page: 'MarketPage', badge: this.news },
    { title: 'Wallet', icon: card, page: 'HomePage' },
  ];
  private readonly tabStacks = viewChild.required(TabStacksComponent);
  private readonly navigation = inject(NavigationProvider);

  ngAfterViewInit(): void {
    this.navigation.tabs = this.tabStacks();
  }
}
