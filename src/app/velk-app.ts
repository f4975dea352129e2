import { AfterViewInit, Component, inject, viewChild } from '@angular/core';
import { IonApp, IonNav, Platform } from '@ionic/angular';
import { LockScreenComponent } from '../components/lock-screen/lock-screen.component';
import { PageStack } from '../components/page-stack/page-stack.directive';
import { preloadPages } from '../pages/registry';
import { AppProvider } from '../providers/app/app.provider';
import { KeyProvider } from '../providers/key/key.provider';
import { LockProvider } from '../providers/lock/lock.provider';
import { Logger } from '../providers/logger/logger';
import { NavigationProvider } from '../providers/navigation/navigation.provider';
import { OverlayProvider } from '../providers/overlay/overlay.provider';
import { ProfileProvider } from '../providers/profile/profile.provider';
import { TwcProvider } from '../providers/twc/twc.provider';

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
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly navigation = inject(NavigationProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly platform = inject(Platform);
  private readonly profile = inject(ProfileProvider);
  private readonly twc = inject(TwcProvider);
  private readonly nav = viewChild.required(PageStack);

  ngAfterViewInit(): void {
    this.navigation.root = this.nav();
    void this.start();
  }

  private async start(): Promise<void> {
    await this.platform.ready();
    const title = 'Could not initialize the app';
    // The wallet client loads meanwhile.
    const ready =
      (await this.step(title, () => Promise.all([this.app.load(), this.twc.load()]))) &&
      (await this.step('Error loading keys', () => this.keys.load())) &&
      (await this.step(title, () => this.loadProfile()));
    if (!ready) return;
    await this.nav().setRoot('TabsPage');
    void preloadPages();
  }

  /** False if it failed: the start ends there. */
  private async step(header: string, step: () => Promise<unknown>): Promise<boolean> {
    try {
      await step();
      return true;
    } catch (error) {
      this.logger.error(error);
      const message = String(error);
      this.overlays.openAlert({ header, message, buttons: ['Ok'], backdropDismiss: false });
      return false;
    }
  }

  private async loadProfile(): Promise<void> {
    if (!(await this.profile.loadAndBindProfile())) this.profile.createProfile();
  }
}
