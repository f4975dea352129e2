/*
 * Links the user's exchange account and shows its prices and pending operations. A login comes
 * back by one of three ways: as page inputs from a link, from the desktop login window, or typed
 * into the form. They meet in `submitOauthCode`, which trades the code for a token and then runs
 * `init`. `init` also serves a plain visit, and decides after a failure whether the page offers a
 * login or closes. The list of pending operations is one shared object, which the details modal
 * reads too.
 */
import { KeyValuePipe } from '@angular/common';
import { Component, inject, input, signal } from '@angular/core';
import { FormField, FormRoot, form, required } from '@angular/forms/signals';
import {
  IonButton,
  IonInput,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonNote,
  IonSpinner,
} from '@ionic/angular';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import { fieldClasses } from '../../../models/field-classes';
import { withSignalFields } from '../../../models/signal-fields';
import { FormatCurrencyPipe } from '../../../pipes/format-currency.pipe';
import { DateFormat } from '../../../platform/date-format/date-format';
import { type CoinbaseLink, CoinbaseProvider } from '../../../providers/coinbase/coinbase.provider';
import type { OperationHolder } from '../../../providers/coinbase/pending-operations';
import {
  type Answer,
  type Callback,
  type CoinbaseTx,
  type Money,
  ask,
} from '../../../providers/coinbase/records';
import { DesktopShellProvider } from '../../../providers/desktop-shell/desktop-shell.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { WideHeaderPage } from '../../templates/wide-header-page/wide-header-page';
import { exchangeErrorText, isRevoked, needsLogin } from './exchange-errors';
import { isPurchase, signedAmount } from './operation-texts';

/** The user's account at the exchange: links it, and leads to buys and sales. */
@Component({
  selector: 'page-coinbase',
  imports: [
    FormField,
    FormRoot,
    IonButton,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    IonSpinner,
    KeyValuePipe,
    NothingLearns,
    WideHeaderPage,
  ],
  templateUrl: './coinbase.page.html',
  providers: [fieldClasses],
})
export class CoinbasePage {
  /** What a login gives, as the link back to the app holds it. */
  readonly code = input<string | null>();
  readonly state = input<string | null>();

  private readonly coinbase = inject(CoinbaseProvider);
  private readonly dates = inject(DateFormat);
  private readonly desktopShell = inject(DesktopShellProvider);
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly formatCurrency = inject(FormatCurrencyPipe);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly platform = inject(PlatformProvider);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);

  /** Set once an account is linked. */
  readonly accessToken = signal<string | undefined>(undefined);
  readonly loading = signal(false);
  readonly buyPrice = signal<Money | undefined>(undefined);
  readonly sellPrice = signal<Money | undefined>(undefined);
  readonly pendingTransactions = withSignalFields<object, OperationHolder>({}, { data: {} });
  readonly showOauthForm = signal(false);

  private readonly currency = this.coinbase.getAvailableCurrency();
  private readonly typed = signal({ code: '' });
  readonly oauthCodeForm = form(this.typed, (path) => required(path.code), {
    submission: {
      action: async () => {
        // People may paste the bare code or the whole address. A bare code has no state, so null
        // is passed on.
        const { code, state } = readLogin(this.typed().code.trim());
        await this.submitOauthCode(code, state);
      },
    },
  });

  private isShown = false;
  /** A code serves once, but the page may be shown again. */
  private isCodeUsed = false;

  /**
   * The code is marked as used before the first wait, so a second entry during that wait can't
   * send it again. The mark is set on the first entry even if no code was there.
   */
  async ionViewWillEnter(): Promise<void> {
    this.isShown = true;
    const code = this.isCodeUsed ? undefined : this.code();
    this.isCodeUsed = true;
    // Whoever has a token as well was asked to log in anew.
    const isPending =
      !!code && (await this.coinbase.isLoginPending(this.state()).catch(() => false));
    this.coinbase.getStoredToken((token) => {
      // A link may come to a build without the exchange, which `init` tells.
      const isOffered = !!this.coinbase.api.credentials.CLIENT_ID;
      // With a code and no token, the code is sent. With both, it is sent only if a login is
      // pending; otherwise the stored token is used and the code is ignored.
      if (code && (!token || isPending) && isOffered) void this.submitOauthCode(code, this.state());
      else void this.init();
    });
  }

  ionViewWillLeave(): void {
    this.isShown = false;
  }

  /**
   * Ends in one of four ways: linked with prices, not linked, unlinked with a new login on offer,
   * or off the page after another failure.
   */
  async init(): Promise<void> {
    this.loading.set(true);
    // Shows the account as linked from the stored token at first; the answer of `init` below then
    // confirms or replaces it.
    this.coinbase.getStoredToken((token) => this.accessToken.set(token));
    let link: CoinbaseLink | undefined;
    try {
      link = await ask<CoinbaseLink | undefined>((cb) => this.coinbase.init(cb));
    } catch (error) {
      this.loading.set(false);
      await this.showError(error);
      if (needsLogin(error)) {
        // Offers one. At the same account, all that is pending goes on.
        this.accessToken.set(undefined);
        return;
      }
      // Only a withdrawn access logs out here. Other failures, such as a lost connection, keep the
      // stored link for the next visit.
      if (isRevoked(error)) this.coinbase.logout();
      // The alert above is awaited, and the user may have left meanwhile. Without this check,
      // `pop` could then remove a different page.
      if (this.isShown) await this.stack.pop();
      return;
    }
    this.accessToken.set(link?.accessToken);
    if (link) {
      this.updateTransactions();
      const { accessToken } = link;
      const { currency } = this;
      // The prices are fetched one after the other, and `loading` lasts until both are settled. A
      // price that fails becomes undefined and doesn't keep the other from loading.
      this.buyPrice.set(
        await priceOf((cb) => this.coinbase.api.buyPrice(accessToken, currency, cb)),
      );
      this.sellPrice.set(
        await priceOf((cb) => this.coinbase.api.sellPrice(accessToken, currency, cb)),
      );
    }
    this.loading.set(false);
  }

  updateTransactions(): void {
    this.logger.info('Getting transactions...');
    this.coinbase.getPendingTransactions(this.pendingTransactions);
  }

  // Linking

  openAuthenticateWindow(): void {
    const url = this.getAuthenticateUrl();
    if (!this.platform.isDesktopShell) {
      void this.externalLinks.open(url);
      return;
    }
    // `close` is assigned from the result of this call, so the callback can use it only once
    // `openLogin` has returned.
    const close = this.desktopShell.openLogin(url, (page) => {
      // The last page has the code for its title.
      if (page.title.includes('Coinbase')) return;
      close();
      const { REDIRECT_URI = '' } = this.coinbase.api.credentials;
      // The state is read only from an address that begins with the redirect address and a
      // question mark. From any other page the title is still sent as the code, but with an
      // undefined state.
      const { state } = page.url.startsWith(`${REDIRECT_URI}?`) ? readLogin(page.url) : {};
      void this.submitOauthCode(page.title, state);
    });
  }

  /** A browser can't lead back to the app: there, people copy the code. */
  getAuthenticateUrl(): string {
    // Asking for the address also switches the form: it is shown in a plain browser and hidden in
    // both shells, where the code comes back by itself.
    this.showOauthForm.set(!this.platform.isPhoneShell && !this.platform.isDesktopShell);
    return this.coinbase.getOauthCodeUrl();
  }

  /** @param state as it came back with the code. */
  async submitOauthCode(code: string, state: string | null | undefined): Promise<void> {
    this.onGoingProcess.set('connectingCoinbase');
    let token: string;
    try {
      token = await ask<string>((cb) => this.coinbase.getToken(code, state, cb));
    } catch (error) {
      // Cleared before the alert, so the progress display doesn't stay up while the user reads it.
      this.onGoingProcess.clear();
      await this.showError(error);
      // A login serves once: the next code comes from a new one.
      this.showOauthForm.set(false);
      return;
    }
    this.onGoingProcess.clear();
    // Removes the page on which the login began.
    if (this.code()) await this.stack.removeBeneath('CoinbasePage');
    this.accessToken.set(token);
    // Loads what a linked account shows. A failure in there is handled by `init` itself, so the
    // token set above may be dropped again.
    await this.init();
  }

  openSignupWindow(): void {
    void this.externalLinks.open(
      this.coinbase.getSignupUrl(),
      true,
      'Sign Up for Coinbase',
      'This will open the website of Coinbase, where you can create an account.',
      'Go to Coinbase',
      'Back',
    );
  }

  openSupportWindow(): void {
    void this.externalLinks.open(
      this.coinbase.getSupportUrl(),
      true,
      'Coinbase Support',
      'You can email support@coinbase.example for direct support, or view the help center.',
      'Open Help Center',
      'Go Back',
    );
  }

  // Trading

  async openTxModal(tx: CoinbaseTx): Promise<void> {
    // Hands over the list object itself and not a copy, so the open modal can look up the current
    // entry by id.
    const params = { tx, list: this.pendingTransactions };
    const { data } = await this.overlays.openModal('CoinbaseTxDetailsPage', params).closed;
    // The modal reports true only after a removal was saved. Closed in another way, it leaves the
    // list as it is.
    if (data?.updateRequired) this.updateTransactions();
  }

  goToBuyCoinbasePage(): void {
    this.askAmount('BuyCoinbasePage');
  }

  goToSellCoinbasePage(): void {
    this.askAmount('SellCoinbasePage');
  }

  /**
   * Both trades begin at the same amount page, which is told by name where to go next.
   */
  private askAmount(nextPage: 'BuyCoinbasePage' | 'SellCoinbasePage'): void {
    const { currency } = this;
    void this.stack.push('AmountPage', { nextPage, currency, coin: 'btc', fixedUnit: true });
  }

  private async showError(error: unknown): Promise<void> {
    this.logger.error('Could not connect to the exchange:', exchangeErrorText(error));
    await this.popup.showAlert('Error connecting to Coinbase', exchangeErrorText(error));
  }

  // The list

  /** As stored. */
  protected readonly inOrder = () => 0;

  /**
   * The suffix comes from the price itself, so a price in EUR ends in 'EUR/BTC'.
   */
  protected priceText({ amount, currency }: Money): string {
    return `${this.formatCurrency.transform(Number(amount), 'USD', 2)} ${currency}/BTC`;
  }

  /**
   * Sends with `to` are caught by the first check, so the second sees only those without it. A
   * sell gets a marker once it is completed, and only if it has no `from`.
   */
  protected marker(tx: CoinbaseTx): string | undefined {
    const isCompleted = tx.status === 'completed';
    if (isPurchase(tx)) return isCompleted ? 'bought' : 'bought-pending';
    if (tx.type === 'send') return tx.from ? 'sold-pending' : undefined;
    return tx.type === 'sell' && !tx.from && isCompleted ? 'sold' : undefined;
  }

  /**
   * A completed sell of 0.01 BTC reads "Sold -0.01 BTC", and a completed send with `to` reads
   * "Bought 0.01 BTC". While pending, the same operations show just the signed amount.
   */
  protected text(tx: CoinbaseTx): string {
    const isCompleted = tx.status === 'completed';
    const isSold = isCompleted && tx.type === 'sell';
    const isBought = isCompleted && tx.type === 'send' && tx.to;
    return `${isSold ? 'Sold ' : isBought ? 'Bought ' : ''}${signedAmount(tx)}`;
  }

  protected timeAgo(time: string): string {
    return this.dates.timeAgo(new Date(time));
  }
}

/** Nothing if the exchange doesn't tell. */
async function priceOf(request: (cb: Callback<Answer<Money>>) => void): Promise<Money | undefined> {
  // The failure is caught before `data` is read, so callers get undefined and need no error
  // handling of their own.
  return (await ask(request).catch(() => undefined))?.data;
}

/** From the whole address that the login has led to, or the bare code. */
function readLogin(text: string): { code: string; state?: string | null } {
  // For text ending in "?code=abc&state=xyz", the part after the question mark gives 'abc' and
  // 'xyz'. A bare "abc" has no such part, so the query is empty, the whole text becomes the code
  // and the state is null.
  const query = new URLSearchParams(text.split(/[?#]/)[1]);
  return { code: query.get('code') ?? text, state: query.get('state') };
}
