/*
 * Shows what the profile holds of one wallet and lets the user confirm its members. Entering the
 * page copies the cached status into a signal, which the view can read while the wallet itself
 * goes on changing. Confirming runs the wallet's callback method as a promise, then goes back a
 * page or tells the error.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonListHeader, IonNote } from '@ionic/angular';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import { CopyToClipboard } from '../../../../../directives/copy-to-clipboard/copy-to-clipboard';
import { plainCoins } from '../../../../../models/amounts';
import type { Wallet } from '../../../../../models/wallet';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { Logger } from '../../../../../providers/logger/logger';
import { PopupProvider } from '../../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { TranslateProvider } from '../../../../../providers/translate/translate.provider';
import { answerOf } from '../../../../../providers/twc/answer-of';
import { TwcErrorProvider } from '../../../../../providers/twc-error/twc-error.provider';
import { UTXO_COINS } from '../../../../../providers/wallet/coins';
import { PAGE_FRAME } from '../../../../page-frame';

/** The facts of a wallet that this device holds. */
@Component({
  selector: 'page-wallet-information',
  imports: [
    CopyToClipboard,
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonNote,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './wallet-information.page.html',
})
export class WalletInformationPage {
  readonly walletId = input.required<string>();

  private readonly profile = inject(ProfileProvider);
  private readonly popup = inject(PopupProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);

  protected readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  /**
   * In upper case, both for display and for the lookup in UTXO_COINS.
   */
  protected readonly coin = computed(() => this.wallet().coin.toUpperCase());
  /** As it was when the page opened, so that no line moves under a finger. */
  protected readonly status = signal<Wallet['cachedStatus']>(undefined);
  protected readonly isConfirming = signal(false);

  constructor() {
    inject(Logger).info('Loaded:  WalletInformationPage');
  }

  ionViewWillEnter(): void {
    // A shallow copy, taken anew at each entry: replacing a top-level field of the wallet's status
    // later doesn't reach it. Without a cached status this gives an empty object, not undefined.
    this.status.set({ ...this.wallet().cachedStatus });
  }

  /** The user has compared the keys with those on the device of a co-signer. */
  protected async confirmMembers(): Promise<void> {
    // True from the start until the page has been popped or the alert call has settled.
    this.isConfirming.set(true);
    try {
      await answerOf((done) => this.wallet().confirmMembers(done));
      // Only after success. A failure leaves the user on the page, where confirming can be tried
      // again.
      await this.stack.pop();
    } catch (error) {
      await this.popup.showAlert(this.translate.instant('Error'), this.twcError.msg(error));
    } finally {
      this.isConfirming.set(false);
    }
  }

  protected checkIfUtxoCoin(): boolean {
    // Looks for the key, not its value: a wallet of 'btc' is looked up as 'BTC'.
    return this.coin() in UTXO_COINS;
  }

  protected format(amount: number): string {
    // Takes the amount in the coin's smallest unit: 50000000 for 'btc' gives '0.50000000 BTC'.
    return `${plainCoins(amount, this.wallet().coin)} ${this.coin()}`;
  }
}
