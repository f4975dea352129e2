/*
 * Builds a payment request from a wallet id, an amount and a currency. On init the wallet is
 * looked up, its address is fetched, and the amount is worked out both as typed and in the other
 * kind of money; the results go into signals that start empty. The share action and the info
 * sheets read those signals, so they have no amount or address to offer until setRequest has
 * finished.
 */
import { Component, DestroyRef, OnInit, inject, input, signal } from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonCard,
  IonContent,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { copyOutline, informationCircleOutline, shareOutline } from 'ionicons/icons';
import { BarCloseButton } from '../../../components/bar-close-button/bar-close-button.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { QrCodeComponent } from '../../../components/qr-code/qr-code.component';
import { ShortAddress } from '../../../components/short-address/short-address.component';
import { CopyToClipboard } from '../../../directives/copy-to-clipboard/copy-to-clipboard';
import type { Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { Share } from '../../../platform/share/share';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { Logger } from '../../../providers/logger/logger';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { Coin } from '../../../providers/wallet/coins';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { paymentText } from '../payment-text';

/** Asks for a payment of one amount, which was typed on the page before. */
@Component({
  selector: 'page-custom-amount',
  imports: [
    BarCloseButton,
    CopyToClipboard,
    IonButton,
    IonButtons,
    IonCard,
    IonContent,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    QrCodeComponent,
    ShortAddress,
    TranslatePipe,
  ],
  templateUrl: './custom-amount.page.html',
})
export class CustomAmountPage implements OnInit {
  /** Of the wallet. */
  readonly id = input.required<string>();
  /** In coins or in fiat money, as the currency tells. */
  readonly amount = input.required<number>();
  readonly currency = input.required<string>();

  protected readonly icons = { copyOutline, informationCircleOutline, shareOutline };
  private readonly errorSheet = inject(ErrorSheetProvider);
  protected readonly showShareButton = inject(PlatformProvider).isPhoneShell;
  /**
   * Stays undefined when no wallet is found for the id; the signals below then stay empty.
   */
  protected wallet?: Wallet;
  protected readonly address = signal('');
  /**
   * The address with the amount in it, as paymentText writes it. This is what gets shared.
   */
  protected readonly qrAddress = signal('');
  protected readonly amountUnitStr = signal('');
  /**
   * The worth in fiat money if coins were typed, or in coins if fiat money was.
   */
  protected readonly altAmountStr = signal('');

  private readonly destroyRef = inject(DestroyRef);
  private readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  private readonly share = inject(Share);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);

  ngOnInit(): void {
    this.logger.info('Loaded: CustomAmountPage');
    // Angular has set the required inputs by now; reading them in the constructor would throw.
    this.wallet = this.profile.getWallet(this.id());
    if (!this.wallet) return;
    this.setRequest(this.wallet).catch((error) => {
      this.logger.warn('Could not ask for a payment:', error);
      // The request can fail after the page is gone. That is still logged, but no sheet opens over
      // another screen.
      if (this.destroyRef.destroyed) return;
      void this.errorSheet.tell(error);
    });
  }

  /** Goes back past the page on which the amount was typed. */
  protected async close(): Promise<void> {
    await this.stack.popToRoot();
  }

  protected shareAddress(): void {
    this.share
      .share({ text: this.qrAddress() })
      .catch((error) => this.logger.warn('Could not share the request:', error));
  }

  protected showPaymentRequestInfo(): void {
    const params = { amount: this.amountUnitStr(), name: this.wallet!.name };
    void this.sheets.createInfoSheet('payment-request', params).present();
  }

  protected showFullInfo(): void {
    const params = { qrAddress: this.qrAddress() };
    void this.sheets.createInfoSheet('custom-amount', params).present();
  }

  private async setRequest(wallet: Wallet): Promise<void> {
    const { coin, network } = wallet;
    // Comes before any signal is set: if it fails, the page shows no half-made request.
    const address = await this.walletProvider.getAddress(wallet);
    const typed = this.txFormat.parseAmount(coin, this.amount(), this.currency());
    const isCoin = typed.currency in Coin;
    // A request names its amount in coins, so fiat money takes a second pass from base units: a
    // sum worth 150000 sat becomes 0.0015 for a btc wallet.
    const coins = isCoin ? typed : this.txFormat.parseAmount(coin, typed.amountSat, 'sat');
    this.amountUnitStr.set(typed.amountUnitStr);
    // Coins without a fiat worth give an empty text here.
    this.altAmountStr.set(
      isCoin
        ? (this.txFormat.formatAlternativeStr(coin, typed.amountSat) ?? '')
        : coins.amountUnitStr,
    );
    this.address.set(this.walletProvider.getAddressView(coin, network, address));
    // Reads the address set just above, so the two lines can't change places. A btc wallet on
    // livenet and 1.5 coins give bitcoin:ADDRESS?amount=1.5.
    this.qrAddress.set(paymentText(wallet, this.address(), String(coins.amount)));
  }
}
