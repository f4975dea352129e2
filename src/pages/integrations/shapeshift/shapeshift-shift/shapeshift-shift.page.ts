/*
 * Prepares a swap between a BTC and a BCH wallet and passes the choice on to the amount page.
 * Choosing the source drives the rest: it fixes the list of destinations, picks the first of them,
 * drops the old market data and asks for the data of the new pair. The constructor makes the first
 * choice from wallets with funds, or falls back to the payer of an earlier swap. Where no swap is
 * possible, an alert is shown and the page then goes back. Market answers may come late, so they
 * are matched against the current source, and a bad one is held until the page is in view.
 */
import { Component, DestroyRef, computed, inject, signal } from '@angular/core';
import {
  IonButton,
  IonCheckbox,
  IonFooter,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
} from '@ionic/angular';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { WalletItemContent } from '../../../../components/wallet-item-content/wallet-item-content';
import { NoLowFee } from '../../../../directives/no-low-fee/no-low-fee';
import { env } from '../../../../environments/environment';
import type { Wallet } from '../../../../models/wallet';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { ExternalLinkProvider } from '../../../../providers/external-link/external-link.provider';
import { Logger } from '../../../../providers/logger/logger';
import { Payments } from '../../../../providers/payments/payments.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import {
  type MarketInfo,
  ShapeshiftProvider,
} from '../../../../providers/shapeshift/shapeshift.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { PAGE_FRAME } from '../../../page-frame';

const TERMS = `${env.swaps.information}/sites/default/files/ShapeShift_Terms_Conditions%20v1.1.pdf`;

/** Asks from which wallet to which other one coins are swapped, and shows at what rate. */
@Component({
  selector: 'page-shapeshift-shift',
  imports: [
    IonButton,
    IonCheckbox,
    IonFooter,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    NoLowFee,
    PAGE_FRAME,
    TranslatePipe,
    WalletItemContent,
  ],
  templateUrl: './shapeshift-shift.page.html',
})
export class ShapeshiftShiftPage {
  private readonly externalLinks = inject(ExternalLinkProvider);
  private readonly logger = inject(Logger);
  private readonly page = inject(DestroyRef);
  private readonly payments = inject(Payments);
  private readonly popup = inject(PopupProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly shapeshift = inject(ShapeshiftProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);

  /**
   * Has to come before the two wallet lists: their initializers call getWallets, which reads this
   * field and the injected profile.
   */
  private readonly network = this.shapeshift.getNetwork();
  /**
   * Both lists serve as destinations, so they are not limited to wallets with funds. They are read
   * once and stay the same for the life of the page.
   */
  private readonly walletsBtc = this.getWallets('btc');
  private readonly walletsBch = this.getWallets('bch');

  /**
   * Holds BTC and BCH wallets together, whereas toWallets holds one coin only, the opposite of the
   * chosen source.
   */
  readonly fromWallets = signal<Wallet[]>([]);
  readonly toWallets = signal<Wallet[]>([]);
  readonly fromWallet = signal<Wallet | undefined>(undefined);
  readonly toWallet = signal<Wallet | undefined>(undefined);
  readonly termsAccepted = signal(false);
  /** Of the chosen pair. Nothing until the service has answered. */
  readonly limit = signal<MarketInfo | undefined>(undefined);

  protected readonly hasWallets = computed(
    () => this.fromWallets().length > 0 && this.toWallets().length > 0,
  );
  protected readonly coins = computed(() => ({
    from: this.fromWallet()?.coin.toUpperCase(),
    to: this.toWallet()?.coin.toUpperCase(),
  }));

  /** While another page lies above, going back would close that one. */
  private isShown = false;
  /**
   * Remembers a bad market answer that came while the page was out of view, so that
   * ionViewWillEnter can tell of it. Each accepted answer sets it anew.
   */
  private isUnavailable = false;

  constructor() {
    this.logger.info('Loaded: ShapeshiftShiftPage');
    // One wallet of each coin is the least that is needed, because a swap goes from one coin to
    // the other. Three BTC wallets and no BCH wallet still end here.
    if (!this.walletsBtc.length || !this.walletsBch.length) {
      this.showErrorAndBack(this.translate.instant('No wallets available to use ShapeShift'));
      return;
    }
    const { network } = this;
    this.fromWallets.set(
      this.profile
        .getWallets({ onlyComplete: true, network, hasFunds: true })
        .filter(({ coin }) => coin === 'btc' || coin === 'bch'),
    );
    // An empty list gives undefined here, which leads to the search for an earlier payer.
    const [first] = this.fromWallets();
    if (first) this.onFromWalletSelect(first);
    else void this.offerEarlierPayer();
  }

  /** An earlier try may hold all that there is. */
  private async offerEarlierPayer(): Promise<void> {
    // Payments are told apart by the start of their purpose: "swap " with its space has to match
    // what is written when a swap is paid.
    const payer = await this.payments.payerOf(({ purpose }) => purpose.startsWith('swap '));
    if (payer) {
      // The payer becomes the only source on offer, and is then selected in the same way as a
      // wallet with funds.
      this.fromWallets.set([payer]);
      this.onFromWalletSelect(payer);
    } else {
      this.showErrorAndBack(this.translate.instant('No wallets with funds'));
    }
  }

  ionViewWillEnter(): void {
    this.isShown = true;
    // Ionic calls this on each entry, also on the way back from the amount page, so the terms have
    // to be accepted again before every further try.
    this.termsAccepted.set(false);
    if (this.isUnavailable) this.tellUnavailable();
  }

  ionViewWillLeave(): void {
    this.isShown = false;
  }

  showWallets(selector: 'from' | 'to'): void {
    const isFrom = selector === 'from';
    // One selector serves both sides; the id of the current wallet lets the sheet mark what is
    // chosen now.
    const sheet = this.sheets.createWalletSelector({
      wallets: isFrom ? this.fromWallets() : this.toWallets(),
      selectedWalletId: (isFrom ? this.fromWallet() : this.toWallet())?.id,
      title: this.translate.instant(isFrom ? 'From' : 'To'),
    });
    // A sheet closed without a choice changes nothing. A new source goes through
    // onFromWalletSelect, because destinations and market data depend on it. A new destination is
    // only set: all wallets on that list have the same coin, so the pair and its rate still hold.
    sheet.onDidDismiss((wallet) => {
      if (!wallet) return;
      if (isFrom) this.onFromWalletSelect(wallet);
      else this.toWallet.set(wallet);
    });
    void sheet.present();
  }

  openTerms(): void {
    void this.externalLinks.open(TERMS);
  }

  setAmount(): void {
    const [from, to] = [this.fromWallet(), this.toWallet()];
    // Keeps the amount page from opening until the terms are accepted and both wallets are known.
    if (!this.termsAccepted() || !from || !to) return;
    // Wallets are passed by id, not as objects. The coin is that of the source, so the amount is
    // entered in what is paid, and nextPage names the page that follows.
    void this.stack.push('AmountPage', {
      nextPage: 'ShapeshiftConfirmPage',
      fixedUnit: true,
      coin: from.coin,
      id: from.id,
      toWalletId: to.id,
    });
  }

  /** What is received is always the other coin. */
  private onFromWalletSelect(wallet: Wallet): void {
    this.fromWallet.set(wallet);
    // A "btc" source gets the BCH wallets. Any other coin gets the BTC ones, which is right only
    // because the sources are limited to these two coins.
    const others = wallet.coin === 'btc' ? this.walletsBch : this.walletsBtc;
    // Wallets that still need a backup may pay but not receive. If this leaves none, the page
    // tells so and goes back.
    this.toWallets.set(others.filter(({ needsBackup }) => !needsBackup));
    const [first] = this.toWallets();
    // Set even when there is none, so that a destination of the former pair, which might have the
    // same coin as the new source, does not remain.
    this.toWallet.set(first);
    // Cleared before the request, so the limits and rate of the former pair are not shown for the
    // new one while the answer is awaited.
    this.limit.set(undefined);
    if (first) this.showMarket(wallet, first);
    else this.showErrorAndBack(this.translate.instant('Destination wallet needs to be backed up'));
  }

  private showMarket(from: Wallet, to: Wallet): void {
    // The pair is written source first, such as "btc_bch". The check below compares the source
    // alone, since the destination's coin follows from it.
    this.shapeshift.getMarketInfo(`${from.coin}_${to.coin}`, (error, limit) => {
      // Another one may have been chosen meanwhile, or the user has gone back.
      if (from !== this.fromWallet() || this.page.destroyed) return;
      if (limit) this.limit.set(limit);
      // A missing rate becomes NaN and "0" becomes 0; both count as unavailable, as does an error.
      // A rate of "12.5" lets the swap go on.
      this.isUnavailable = !!error || !Number(limit?.rate);
      // Out of view, only the flag is kept. Telling it now would end in a pop that hits the page
      // above.
      if (this.isUnavailable && this.isShown) this.tellUnavailable();
    });
  }

  private tellUnavailable(): void {
    this.showErrorAndBack(
      this.translate.instant(
        'ShapeShift is not available at this moment. Please, try again later.',
      ),
    );
  }

  private getWallets(coin: 'btc' | 'bch'): Wallet[] {
    return this.profile.getWallets({ onlyComplete: true, network: this.network, coin });
  }

  private showErrorAndBack(message: string): void {
    this.logger.error(message);
    const title = this.translate.instant('Error');
    // Going back waits for the alert to be done, so the user reads the reason before the page
    // disappears.
    void this.popup.showAlert(title, message).then(() => this.stack.pop());
  }
}
