/*
 * Loads the linked account as soon as the page is built, and offers to log out of it or to switch
 * the entry on the home page. The constructor first has the provider test the link, and only with
 * the access token that this yields is the account read. Both steps report through callbacks and
 * share the loading signal, which stays on until the last step needed has answered. Logging out
 * asks first, then fetches the stored token, and leaves for the root page once the provider
 * reports success.
 */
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
import { ErrorSheetProvider } from '../../../../providers/error-sheet/error-sheet.provider';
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
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly logger = inject(Logger);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly shapeshift = inject(ShapeshiftProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);

  protected readonly headerColor = '#0d172c';

  /**
   * Read once, when the page is built; from then on showInHomeSwitch keeps it in step with the
   * provider. Field initializers run in order, so the injected provider has to stand above this
   * line.
   */
  readonly showInHome = signal(this.integrations.shouldShowInHome('shapeshift'));
  readonly loading = signal(true);
  readonly unverifiedAccount = signal(false);
  readonly shapeshiftUser = signal<ShapeshiftUser | undefined>(undefined);

  constructor() {
    // Three outcomes are possible: data with a token, an error, or neither. The last one means
    // there is nothing to read and nothing to tell, so only the loading state ends.
    this.shapeshift.init((error, data) => {
      if (data) {
        // Loading stays on here, because the account is still to be fetched; readAccount turns it
        // off.
        this.readAccount(data.accessToken);
        return;
      }
      this.loading.set(false);
      if (!error) return;
      this.logger.error('Could not connect to ShapeShift:', error);
      // An unverified account is kept as a state of the page rather than told in a popup, which is
      // why the next check leaves early for it.
      this.unverifiedAccount.set(error === 'unverified_account');
      // The answer may come late, when the user is at something else.
      if (this.unverifiedAccount() || this.page.destroyed) return;
      const title = this.translate.instant('Error connecting to ShapeShift');
      void this.popup.showAlert(title, this.shapeshift.parseError({ error }));
    });
  }

  ionViewWillEnter(): void {
    // Undone by ionViewWillLeave. The two must stay a pair, or the style chosen here would be
    // carried over to the next page.
    void this.statusBar.styleBlackOpaque();
  }

  ionViewWillLeave(): void {
    void this.statusBar.styleDefault();
  }

  showInHomeSwitch(show: boolean): void {
    // The signal changes the page at once, while the provider is given the same value to keep for
    // the home page.
    this.showInHome.set(show);
    this.integrations.showInHome('shapeshift', show);
  }

  openAuthenticateWindow(): void {
    void this.externalLinks.open(`${env.swaps.accounts}/me/fox/dashboard`);
  }

  async revokeToken(): Promise<void> {
    const message = 'Are you sure you would like to log out of your ShapeShift account?';
    // Anything but a confirmation ends the method before the token is touched. The page's
    // DestroyRef goes along with the question, tying it to the life of this page.
    if (!(await this.popup.showConfirm('ShapeShift', message, null, null, this.page))) return;
    // The token is fetched when it is needed, since the page keeps no copy of the one it got in
    // the constructor.
    this.shapeshift.getStoredToken((token) => {
      this.shapeshift.logout(token, (error) => {
        const text = this.translate.instant('Could not log out. Please try again.');
        // After a failure the user stays here and can try again. Success goes back to the root,
        // because this page would otherwise go on showing an account that is no longer linked.
        if (error) void this.errorSheet.tell(text);
        else void this.stack.popToRoot();
      });
    });
  }

  private readAccount(accessToken: string): void {
    this.shapeshift.getAccount(accessToken, (error, account) => {
      // Cleared before the error is looked at, so that loading ends either way. After an error the
      // user signal stays undefined.
      this.loading.set(false);
      if (error) this.logger.error('Could not read the ShapeShift account:', error);
      else this.shapeshiftUser.set(account?.data);
    });
  }
}
