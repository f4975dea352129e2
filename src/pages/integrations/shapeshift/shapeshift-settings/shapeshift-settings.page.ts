import { Component, DestroyRef, inject, signal } from '@angular/core';
import {
  IonButton,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSpinner,
  IonToggle,
} from '@ionic/angular';
import { LabelTip } from '../../../../components/label-tip/label-tip.component';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { env } from '../../../../environments/environment';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { StatusBar } from '../../../../platform/status-bar/status-bar';
import { ConfigProvider } from '../../../../providers/config/config.provider';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import { HomeIntegrationsProvider } from '../../../../providers/home-integrations/home-integrations.provider';
import { Logger } from '../../../../providers/logger/logger';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import {
  ShapeshiftProvider,
  type ShapeshiftUser,
} from '../../../../providers/shapeshift/shapeshift.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { WideHeaderPage } from '../../../templates/wide-header-page/wide-header-page';

/** Shows the account at the service that swaps coins, and ends the link to it. */
@Component({
  selector: 'page-shapeshift-settings',
  imports: [
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSpinner,
    IonToggle,
    LabelTip,
    TranslatePipe,
    WideHeaderPage,
  ],
  templateUrl: './shapeshift-settings.page.html',
})
export class ShapeshiftSettingsPage {
  private readonly config = inject(ConfigProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly logger = inject(Logger);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly shapeshift = inject(ShapeshiftProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);

  private readonly serviceName = 'shapeshift';
  protected readonly headerColor = '#0d172c';

  readonly showInHome = signal(
    !!this.integrations.get().find(({ name }) => name === this.serviceName)?.show,
  );
  readonly loading = signal(true);
  readonly unverifiedAccount = signal(false);
  readonly shapeshiftUser = signal<ShapeshiftUser | undefined>(undefined);

  constructor() {
    this.shapeshift.init((error, data) => {
      if (data) {
        this.readAccount(data.accessToken);
        return;
      }
      this.loading.set(false);
      if (!error) return;
      this.logger.error('Could not connect to ShapeShift:', error);
      this.unverifiedAccount.set(error === 'unverified_account');
      // The answer may come late, when the user is at something else.
      if (this.unverifiedAccount() || this.page.destroyed) return;
      const title = this.translate.instant('Error connecting to ShapeShift');
      void this.popup.showAlert(title, this.shapeshift.parseError({ error }));
    });
  }

  ionViewWillEnter(): void {
    void this.statusBar.styleBlackOpaque();
  }

  ionViewWillLeave(): void {
    void this.statusBar.styleDefault();
  }

  showInHomeSwitch(shapeshift: boolean): void {
    this.showInHome.set(shapeshift);
    this.integrations.updateConfig(this.serviceName, shapeshift);
    this.config.set({ showIntegration: { shapeshift } });
  }

  openAuthenticateWindow(): void {
    void this.externalLinks.open(`${env.swaps.accounts}/me/fox/dashboard`);
  }

  async revokeToken(): Promise<void> {
    const message = 'Are you sure you would like to log out of your ShapeShift account?';
    if (!(await this.popup.showConfirm('ShapeShift', message))) return;
    this.shapeshift.getStoredToken((token) => {
      this.shapeshift.logout(token);
      void this.stack.popToRoot();
    });
  }

  private readAccount(accessToken: string): void {
    this.shapeshift.getAccount(accessToken, (error, account) => {
      this.loading.set(false);
      if (error) this.logger.error('Could not read the ShapeShift account:', error);
      else this.shapeshiftUser.set(account?.data);
    });
  }
}
