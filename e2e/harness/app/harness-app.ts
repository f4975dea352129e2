/*
 * Builds the root of the app: one navigation stack, with the lock screen beside it. The
 * constructor subscribes the navigation to its events and puts the providers on window, where the
 * tests' appOf finds them. Once the view exists, the stack becomes navigation.root, and TabsPage
 * is set on it when the app has loaded. The lock screen stands outside ion-app, so it stays usable
 * while a lock makes ion-app inert.
 */
import { AfterViewInit, Component, inject, viewChild } from '@angular/core';
import { IonApp, IonNav } from '@ionic/angular';
import { NavigationEvents } from 'src/app/navigation-events';
import { LockScreenComponent } from 'src/components/lock-screen/lock-screen.component';
import { PageStack } from 'src/components/page-stack/page-stack.directive';
import { ActionSheetProvider } from 'src/providers/action-sheet/action-sheet.provider';
import { AppProvider } from 'src/providers/app/app.provider';
import { ConfigProvider } from 'src/providers/config/config.provider';
import { EventsProvider } from 'src/providers/events/events.provider';
import { LockProvider } from 'src/providers/lock/lock.provider';
import { NavigationProvider } from 'src/providers/navigation/navigation.provider';
import { OnGoingProcessProvider } from 'src/providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from 'src/providers/overlay/overlay.provider';
import { PopupProvider } from 'src/providers/popup/popup.provider';
import { WalletTabsProvider } from 'src/providers/wallet-tabs/wallet-tabs.provider';
import type { Providers } from '../door';
import { WALLETS } from './wallets';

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
  private readonly app = inject(AppProvider);
  private readonly navigation = inject(NavigationProvider);
  /**
   * A required query throws when read before the view is there, so it is first read in
   * ngAfterViewInit.
   */
  private readonly nav = viewChild.required(PageStack);

  constructor() {
    inject(NavigationEvents).subscribe();
    const providers: Providers = {
      busy: inject(OnGoingProcessProvider),
      config: inject(ConfigProvider),
      events: inject(EventsProvider),
      navigation: this.navigation,
      overlays: inject(OverlayProvider),
      popup: inject(PopupProvider),
      sheets: inject(ActionSheetProvider),
      walletTabs: inject(WalletTabsProvider),
      wallets: WALLETS,
    };
    // As a property of window, providers is also a global name, which
    // page.evaluateHandle('providers') relies on.
    Object.assign(window, { providers });
  }

  ngAfterViewInit(): void {
    // Set before any page is shown, since pages such as ConfirmPage reach the outermost stack
    // through it.
    this.navigation.root = this.nav();
    void this.app.load().then(() => this.nav().setRoot('TabsPage'));
  }
}
