/*
 * Presents the payment card in slides, links to its web pages and brings the cards of an account
 * into the app. There are two ways to do that. If the page was opened with a secret, entering it
 * pairs the account, syncs the cards and moves on to the first one. Otherwise the user picks a
 * paired account, whose cards are synced, or goes to the web page to add another. Both ways work
 * with callbacks that may come after the page is gone, which isGone keeps track of.
 */
import { Component, OnDestroy, inject, input, signal } from '@angular/core';
import { IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonToolbar } from '@ionic/angular';
import { informationCircleOutline } from 'ionicons/icons';
import { BackButtonComponent } from '../../../../components/back-button/back-button.component';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { env } from '../../../../environments/environment';
import { translatable } from '../../../../models/translatable';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { StatusBar } from '../../../../platform/status-bar/status-bar';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import { OverlayProvider } from '../../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import {
  type ApiContext,
  type PairedAccount,
  QuenroAccountProvider,
} from '../../../../providers/quenro-account/quenro-account.provider';
import { QuenroCardProvider } from '../../../../providers/quenro-card/quenro-card.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../../providers/twc-error/twc-error.provider';

const CARD_PAGES = `${env.paymentService}/visa`;

/** Tells what the payment card is good for, and connects the cards of an account. */
@Component({
  selector: 'page-quenro-card-intro',
  imports: [
    BackButtonComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './quenro-card-intro.page.html',
})
export class QuenroCardIntroPage implements OnDestroy {
  /** Of the account, as the link of its web page holds them. */
  readonly secret = input<string | null>();
  readonly email = input<string | null>();
  readonly otp = input<string | null>();

  private readonly accountProvider = inject(QuenroAccountProvider);
  private readonly cards = inject(QuenroCardProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly isIOS = inject(PlatformProvider).isIOS;
  private readonly overlays = inject(OverlayProvider);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  protected readonly icons = { informationCircleOutline };
  protected readonly slides = translatable([
    'Turn bitcoin into dollars, swipe anywhere Visa® is accepted.',
    'Get local cash anywhere you go, from any Visa® compatible ATM. ATM bank fees may apply.',
    'Pay 0% fees to turn bitcoin into dollars.',
  ]);
  protected readonly slide = signal(0);

  /** Nothing until they are read. */
  protected readonly accounts = signal<readonly PairedAccount[] | undefined>(undefined);
  /** The secret of a link serves once, but the page may be shown again. */
  private wasPaired = false;
  /**
   * Set once the page is destroyed, and read before the delayed move to the card.
   */
  private isGone = false;

  ionViewWillEnter(): void {
    if (this.isIOS) void this.statusBar.styleLightContent();
    const secret = this.secret();
    if (secret && !this.wasPaired) this.pair(secret);
    // Doesn't wait for the pairing started above, so the list may still lack the account that is
    // just being added. On an error the user is told, and accounts takes whatever came along with
    // it.
    this.accountProvider.getAccounts((error, accounts) => {
      if (error) this.showError(this.translate.instant('Error'), error);
      this.accounts.set(accounts);
    });
  }

  ionViewWillLeave(): void {
    if (this.isIOS) void this.statusBar.styleDefault();
  }

  ngOnDestroy(): void {
    this.isGone = true;
  }

  protected showSlide({ scrollLeft, clientWidth }: HTMLElement): void {
    // The nearest slide counts: with a width of 375, a scroll of 180 gives 0 and one of 190 gives
    // 1.
    this.slide.set(Math.round(scrollLeft / clientWidth));
  }

  quenroCardInfo(): void {
    void this.externalLinks.open(`${CARD_PAGES}/faq`);
  }

  orderQuenroCard(): void {
    void this.externalLinks.open(`${CARD_PAGES}/get-started`);
  }

  connectQuenroCard(): void {
    // May be called only after the accounts were read, as the list is undefined until then. An
    // empty list leads straight to the web page, since there is nothing to choose from.
    const accounts = this.accounts()!;
    if (accounts.length) this.showAccountSelector(accounts);
    else void this.startPairQuenroAccount();
  }

  /** Leads to the web page that gives the link for another account. */
  private async startPairQuenroAccount(): Promise<void> {
    // Leaves this page before the browser opens, so that the user doesn't return to an intro that
    // is still waiting.
    await this.stack.popToRoot({ animated: false });
    await this.externalLinks.open(`${CARD_PAGES}/dashboard/add-to-quenro-wallet-confirm`);
  }

  private showAccountSelector(accounts: readonly PairedAccount[]): void {
    this.overlays.openActionSheet({
      header: this.translate.instant('From Quenro account'),
      buttons: [
        ...accounts.map((account) => ({
          text: `${account.givenName || account.familyName} (${account.email})`,
          handler: () => this.onAccountSelect(account),
        })),
        { text: this.translate.instant('Add account'), handler: () => this.onAccountSelect() },
        { text: this.translate.instant('Cancel'), role: 'cancel' },
      ],
    });
  }

  /**
   * Called without an account by the "Add account" button. With one, its cards are synced and the
   * page closes; on an error it stays open, so that another try is possible.
   */
  private onAccountSelect(account?: PairedAccount): void {
    if (!account) {
      void this.startPairQuenroAccount();
      return;
    }
    this.cards.sync(account.apiContext, (error) => {
      if (error) this.showError(this.translate.instant('Error'), error);
      else void this.stack.pop();
    });
  }

  private pair(secret: string): void {
    // Set before the request and not after it, so that entering the page again while it runs
    // doesn't send the secret twice. An error takes it back, and the next time the page is entered
    // the pairing is tried again.
    this.wasPaired = true;
    const pairData = { secret, email: this.email() ?? '', otp: this.otp() };
    const reason = this.translate.instant('add your Quenro Visa card(s)');
    this.accountProvider.pair(pairData, reason, (error, _paired, apiContext) => {
      if (error) {
        this.wasPaired = false;
        this.showError(this.translate.instant('Error pairing Quenro Account'), error);
      } else if (apiContext) {
        this.openFirstCard(apiContext);
      }
    });
  }

  private openFirstCard(apiContext: ApiContext): void {
    this.cards.sync(apiContext, (error, cards) => {
      if (error) {
        this.showError(this.translate.instant('Error updating Debit Cards'), error);
        return;
      }
      // The list may be missing or empty. Then the account is paired all the same, and the user
      // stays on this page.
      const [card] = cards ?? [];
      if (!card) return;
      setTimeout(() => {
        // Whoever has left meanwhile is not led on.
        if (this.isGone) return;
        // Replaces the intro page, so that going back from the card doesn't lead to it again.
        void this.stack.replace('QuenroCardPage', { id: card.id }, { animated: false });
      }, 200);
    });
  }

  private showError(title: string, error: unknown): void {
    void this.popup.showAlert(title, this.twcError.msg(error));
  }
}
