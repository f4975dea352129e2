import { AfterViewInit, Component, inject, viewChild } from '@angular/core';
import { IonApp, IonNav, Platform } from '@ionic/angular';
import { LockScreenComponent } from '../components/lock-screen/lock-screen.component';
import { PageStack } from '../components/page-stack/page-stack.directive';
import { preloadPages } from '../pages/registry';
import { AppProvider } from '../providers/app/app.provider';
import { LockProvider } from '../providers/lock/lock.provider';
import { Logger } from '../providers/logger/logger';
import { NavigationProvider } from '../providers/navigation/navigation.provider';
import { OverlayProvider } from '../providers/overlay/overlay.provider';

/** The root component. Its stack holds the tab bar, and what covers it. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonNav, LockScreenComponent, PageStack],
  template: `
    <!-- The theme stands here and not on the stack, as modals and sheets lie beside that. -->
    <ion-app [class]="app.activeTheme" [inert]="lock.locked()"><ion-nav /></ion-app>
    <lock-screen [class]="app.activeTheme" />
  `,
})
export class VelkApp implements AfterViewInit {
  protected readonly app = inject(AppProvider);
  protected readonly lock = inject(LockProvider);
  private readonly logger = inject(Logger);
  private readonly navigation = inject(NavigationProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly platform = inject(Platform);
  private readonly nav = viewChild.required(PageStack);

  ngAfterViewInit(): void {
    this.navigation.root = this.nav();
    void this.start();
  }

  private async start(): Promise<void> {
    await this.platform.ready();
    try {
      await this.app.load();
    } catch (error) {
      this.logger.error(error);
      const header = 'Could not initialize the app';
      const message = String(error);
      this.overlays.openAlert({ header, message, buttons: ['Ok'], backdropDismiss: false });
      return;
    }
    await this.nav().setRoot('TabsPage');
    void preloadPages();
  }
}
