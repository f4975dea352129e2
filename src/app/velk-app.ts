import { AfterViewInit, Component, inject, viewChild } from '@angular/core';
import { IonApp, IonNav } from '@ionic/angular';
import { LockScreenComponent } from '../components/lock-screen/lock-screen.component';
import { PageStack } from '../components/page-stack/page-stack.directive';
import { AppProvider } from '../providers/app/app.provider';
import { LockProvider } from '../providers/lock/lock.provider';
import { NavigationProvider } from '../providers/navigation/navigation.provider';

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
  private readonly navigation = inject(NavigationProvider);
  private readonly nav = viewChild.required(PageStack);

  ngAfterViewInit(): void {
    this.navigation.root = this.nav();
    void this.nav().setRoot('TabsPage');
  }
}
