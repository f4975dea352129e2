import { AfterViewInit, Component, inject, viewChild } from '@angular/core';
import { IonApp, IonNav } from '@ionic/angular';
import { LockScreenComponent } from 'src/components/lock-screen/lock-screen.component';
import { PageStack } from 'src/components/page-stack/page-stack.directive';
import { EventsProvider } from 'src/providers/events/events.provider';
import { LockProvider } from 'src/providers/lock/lock.provider';
import { NavigationProvider } from 'src/providers/navigation/navigation.provider';
import { WalletModalProvider } from 'src/providers/wallet-tabs/wallet-modal.provider';
import { WalletTabsProvider } from 'src/providers/wallet-tabs/wallet-tabs.provider';

/** A small wallet app, by which the browser tests try the navigation. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonNav, LockScreenComponent, PageStack],
  template: `
    <ion-app class="theme-dark" [inert]="lock.locked()"><ion-nav /></ion-app>
    <lock-screen class="theme-dark" />
  `,
})
export class HarnessApp implements AfterViewInit {
  protected readonly lock = inject(LockProvider);
  private readonly events = inject(EventsProvider);
  private readonly navigation = inject(NavigationProvider);
  private readonly walletModal = inject(WalletModalProvider);
  private readonly walletTabs = inject(WalletTabsProvider);
  private readonly nav = viewChild.required(PageStack);

  constructor() {
    this.events.subscribe('IncomingDataRedir', ({ name, params }) => {
      void this.walletModal.closeScannerFromWithinWallet();
      const tabs = this.walletTabs.getTabNav() ?? this.navigation.tabs;
      void tabs?.selected.push(name, params);
    });
    this.events.subscribe('ScanFromWallet', () => this.walletModal.openScanner('ScanPage'));
    this.events.subscribe('ExitScan', () => this.walletModal.closeScannerFromWithinWallet());
    this.events.subscribe('OpenWallet', ({ credentials }, params) =>
      this.walletModal.open('WalletTabsPage', { ...params, walletId: credentials.walletId }),
    );
  }

  ngAfterViewInit(): void {
    this.navigation.root = this.nav();
    void this.nav().setRoot('TabsPage');
  }
}
