/*
 * Shows the linked exchange account and its user, switches the entry on the home page, and logs
 * out. Loading starts with the page and ends in one of three ways: the connection fails, there is
 * no link, or a link is found and the account and the user are asked for separately. Whether the
 * page counts as linked comes from the provider and not from the success of these requests, so a
 * logout stays possible after an error.
 */
import { Component, DestroyRef, ElementRef, OnInit, inject, signal } from '@angular/core';
import {
  IonButton,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonSpinner,
  IonToggle,
} from '@ionic/angular';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import {
  type CoinbaseLink,
  CoinbaseProvider,
} from '../../../../providers/coinbase/coinbase.provider';
import {
  type ExchangeAccount,
  type ExchangeUser,
  ask,
} from '../../../../providers/coinbase/records';
import { ErrorSheetProvider } from '../../../../providers/error-sheet/error-sheet.provider';
import { HomeIntegrationsProvider } from '../../../../providers/home-integrations/home-integrations.provider';
import { Logger } from '../../../../providers/logger/logger';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { WideHeaderPage } from '../../../templates/wide-header-page/wide-header-page';
import { exchangeErrorText, isRevoked } from '../exchange-errors';

const UNFINISHED =
  'Purchases and sales that are still pending will not be completed: their bitcoin will stay in your Coinbase account.';

/** Shows the linked account of the exchange, and lets it go. */
@Component({
  selector: 'page-coinbase-settings',
  imports: [
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSpinner,
    IonToggle,
    TranslatePipe,
    WideHeaderPage,
  ],
  templateUrl: './coinbase-settings.page.html',
})
export class CoinbaseSettingsPage implements OnInit {
  private readonly coinbase = inject(CoinbaseProvider);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly integrations = inject(HomeIntegrationsProvider);
  private readonly logger = inject(Logger);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  /**
   * Read while the class is being built, so `integrations` has to be declared above it.
   */
  readonly showInHome = signal(this.integrations.shouldShowInHome('coinbase'));
  readonly loading = signal(true);
  /** Also if the exchange refuses the link: only the user can end it then. */
  readonly isLinked = signal(false);
  readonly coinbaseAccount = signal<ExchangeAccount | undefined>(undefined);
  readonly coinbaseUser = signal<ExchangeUser | undefined>(undefined);

  ngOnInit(): void {
    void this.load();
  }

  /**
   * Changes the switch on the page and the stored choice together. The logout uses it too.
   */
  showInHomeSwitch(show: boolean): void {
    this.showInHome.set(show);
    this.integrations.showInHome('coinbase', show);
  }

  async revokeToken(): Promise<void> {
    const question = 'Are you sure you would like to log out of your Coinbase account?';
    // If the check itself fails, the user is asked without the warning, as that must not stand in
    // the way of a logout.
    const isUnfinished = await this.coinbase.hasUnfinishedTrades().catch(() => false);
    const text = isUnfinished ? `${question} ${UNFINISHED}` : question;
    // A no leaves everything as it was.
    if (!(await this.popup.showConfirm('Coinbase', text, null, null, this.page))) return;
    try {
      await ask((cb) => this.coinbase.logout(cb));
    } catch {
      await this.errorSheet.tell(this.translate.instant('Could not log out. Please try again.'));
      return;
    }
    // Reached only after a successful logout. A failed one returns above, and keeps both the entry
    // on the home page and this page.
    this.showInHomeSwitch(false);
    await this.stack.popToRoot();
  }

  private async load(): Promise<void> {
    let link: CoinbaseLink | undefined;
    try {
      // Resolves to nothing if no account is linked, which is no error and is handled further
      // down.
      link = await ask<CoinbaseLink | undefined>((cb) => this.coinbase.init(cb));
    } catch (error) {
      // Comes before the alert, which is awaited: the spinner should not keep turning until the
      // user has read it.
      this.endLoading();
      this.logger.error('Could not connect to the exchange:', exchangeErrorText(error));
      await this.popup.showAlert('Error connecting to Coinbase', exchangeErrorText(error));
      // After other errors the page stays open, and the link is kept for the user to retry or to
      // end.
      if (!isRevoked(error)) return;
      // Called without a callback, so closing the page does not wait for the outcome.
      this.coinbase.logout();
      // The answer may come late, when the user is at something else.
      await this.stack.drop(this.element);
      return;
    }
    // `isLinked` is false from the start, so only the spinner has to end here.
    if (!link) {
      this.loading.set(false);
      return;
    }
    const { accessToken, accountId } = link;
    // Failures are in the log already, and leave their part of the page out.
    this.coinbase.api.getAccount(accessToken, accountId, (_error, accounts) => {
      // Runs on failure too, or the spinner would never stop.
      this.endLoading();
      // Takes the first account of the answer. A failed request or an empty list leaves it
      // undefined.
      this.coinbaseAccount.set(accounts?.data.at(0));
    });
    // Runs beside the request above. The spinner does not wait for it, so the user's details may
    // appear a little later.
    this.coinbase.api.getCurrentUser(accessToken, (_error, user) =>
      this.coinbaseUser.set(user?.data),
    );
  }

  /**
   * Asks the provider whether a link is stored, so `isLinked` can be true although the exchange
   * has just given an error.
   */
  private endLoading(): void {
    this.loading.set(false);
    this.coinbase.isActive((linked) => this.isLinked.set(linked));
  }
}
