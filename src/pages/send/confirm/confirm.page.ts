import { Component, computed, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonItem,
  IonLabel,
  IonList,
  IonTextarea,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { chevronDown, chevronUp, warning } from 'ionicons/icons';
import type { CoinCode, NetworkName, PayProDetails } from 'wallet-client';
import { WalletCoin } from '../../../directives/wallet-coin/wallet-coin';
import { env } from '../../../environments/environment';
import { decimalText, movePoint } from '../../../models/decimals';
import { withSignalFields } from '../../../models/signal-fields';
import { MEMO_LIMIT } from '../../../models/text-limits';
import { translatable } from '../../../models/translatable';
import type { Wallet } from '../../../models/wallet';
import { SatToFiatPipe } from '../../../pipes/satToFiat.pipe';
import { SatToUnitPipe } from '../../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressProvider } from '../../../providers/address/address.provider';
import { AppProvider } from '../../../providers/app/app.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { ApprovalFooter } from '../../slide-to-accept/approval-footer.component';
import type { MultiRecipientItem, RecipientType } from '../payment';
import { SHORTAGES } from '../shortages';
import { PaymentApproval } from './payment-approval';
import type { PaymentRecord } from './payment-record';
import { PaymentRecipient } from './payment-recipient.component';

const BUTTON_TEXTS = translatable({
  phone: { pay: 'Slide to pay', accept: 'Slide to accept', send: 'Slide to send' },
  other: { pay: 'Click to pay', accept: 'Click to accept', send: 'Click to send' },
});

/** The last step of a payment: shows what it costs and whom it reaches, and makes it. */
@Component({
  selector: 'page-confirm',
  imports: [
    ApprovalFooter,
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonTextarea,
    IonTitle,
    IonToolbar,
    PaymentRecipient,
    SatToFiatPipe,
    SatToUnitPipe,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './confirm.page.html',
})
export class ConfirmPage extends PaymentApproval {
  /** Base units. */
  readonly amount = input<number | string>();
  readonly toAddress = input<string>();
  readonly coin = input.required<CoinCode>();
  /** Where the address doesn't tell it. */
  readonly network = input<NetworkName>();
  readonly useSendMax = input<boolean>();
  readonly description = input<string>();
  /** With `payProUrl`: what a merchant asks for. */
  readonly paypro = input<PayProDetails>();
  readonly data = input<string>();
  readonly payProUrl = input<string>();
  readonly requiredFeeRate = input<number | string>();
  readonly recipientType = input<RecipientType>();
  readonly name = input<string>();
  readonly email = input<string>();
  readonly color = input<string>();
  /** Then `recipients` are paid `totalAmount`. */
  readonly fromMultiSend = input<boolean>();
  readonly totalAmount = input<number>();
  readonly recipients = input<MultiRecipientItem[]>();

  /** In coins: "1,234.50". */
  readonly amountStr = computed(() => {
    const { amount, coin } = this.tx()!;
    return decimalText(Number(amount) / this.config.getCoinOpts()[coin].unitToSatoshi, 2, 8);
  });
  readonly buttonText = computed(() => {
    if (!this.wallet) return '';
    const texts = BUTTON_TEXTS[this.isPhoneShell ? 'phone' : 'other'];
    const isShared = this.wallet.credentials.m > 1;
    return this.translate.instant(texts[this.tx()?.paypro ? 'pay' : isShared ? 'accept' : 'send']);
  });

  /** Where the chosen wallet is paid, as people see it. */
  readonly fromAddress = signal('');
  readonly fromBalance = computed(() => this.wallet?.cachedStatus?.totalBalanceStr);
  /** The user's own wallet that is paid. */
  private readonly toWallet = signal<Wallet | undefined>(undefined);
  readonly toBalance = computed(() => {
    const wallet = this.toWallet();
    return wallet?.balanceHidden ? undefined : wallet?.cachedStatus?.totalBalanceStr;
  });

  protected readonly icons = { chevronDown, chevronUp, warning };
  protected readonly memoLimit = MEMO_LIMIT;
  /** A contact is shown by the address, not by the name. */
  readonly showAddress = signal(false);
  /** Lists the recipients, if there are several. */
  readonly showMultiplesOutputs = signal(false);

  private readonly address = inject(AddressProvider);
  private readonly app = inject(AppProvider);
  private readonly externalLink = inject(ExternalLinkProvider);

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.showAddress.set(false);
    const tx = this.tx();
    if (tx && this.wallet) {
      // Only another tab was looked at. What was typed and chosen stays.
      void this.setWallet(tx, this.wallet);
      return;
    }
    this.usingCustomFee.set(false);
    this.usingMerchantFee.set(!!Number(this.requiredFeeRate()));
    try {
      this.tx.set(this.readParams());
    } catch (error) {
      this.logger.warn('The address can not be paid:', error);
      void this.refuseAddress();
      return;
    }
    this.setWalletSelector(this.tx()!);
    this.afterWalletSelectorSet();
    void this.findPaidWallet(this.tx()!);
  }

  // What is to be paid

  private readParams(): PaymentRecord {
    const coin = this.coin();
    const origToAddress = this.address.extractAddress(this.toAddress() ?? '');
    const isMulti = !!this.fromMultiSend();
    const network = (isMulti && this.network()) || this.networkOf(origToAddress);
    const recipients = isMulti ? this.recipients() : undefined;
    for (const recipient of recipients ?? []) this.cleanAddress(recipient, network);

    const sendMax = !!this.useSendMax();
    const amount = sendMax ? 0 : isMulti ? this.totalAmount() : this.amount();
    // Links may ask for a part of a base unit, too.
    const units = String(amount).replace(/\.\d*$/, '');
    const tx = withSignalFields<object, PaymentRecord>(
      {},
      {
        coin,
        network,
        toAddress:
          coin === 'bch' && !isMulti ? this.txFormat.toCashAddress(origToAddress) : origToAddress,
        origToAddress,
        recipients,
        recipientType: this.recipientType() ?? '',
        name: this.name(),
        email: this.email(),
        color: this.color(),
        description: this.description(),
        amount: String(movePoint(units, 0) ?? 0),
        sendMax,
        sendMaxInfo: undefined,
        spendUnconfirmed: this.config.get().wallet.spendUnconfirmed,
        paypro: this.paypro(),
        payProUrl: this.payProUrl(),
        data: this.data(),
        feeLevel: undefined,
        feeLevelName: undefined,
        feeRate: Number(this.requiredFeeRate()) || undefined,
        txp: {},
      },
    );
    this.useDefaultLevel(tx);
    return tx;
  }

  /** Throws for an address that the coin doesn't have. */
  private networkOf(toAddress: string): NetworkName {
    const coin = this.coin();
    if (coin === 'eth') {
      // Its addresses are the same on all networks. Who pays within a wallet means that one's.
      const wallet = this.getParentWallet();
      const parentNetwork = wallet?.coin === 'eth' ? wallet.network : 'livenet';
      return this.network() ?? this.paypro()?.network ?? parentNetwork;
    }
    const libraries = {
      btc: this.twc.getTavrin(),
      bch: this.twc.getTavrinCash(),
      nvx: this.twc.getTavrinNorvane(),
    };
    return new libraries[coin].Address(toAddress).network;
  }

  /** Writes into the list of the page before, which shares it. */
  private cleanAddress(recipient: MultiRecipientItem, network: NetworkName): void {
    recipient.toAddress = this.address.extractAddress(recipient.toAddress);
    if (this.coin() !== 'bch') return;
    recipient.toAddress = this.txFormat.toCashAddress(recipient.toAddress);
    recipient.addressToShow = this.walletProvider.getAddressView(
      'bch',
      network,
      recipient.toAddress,
    );
  }

  private async refuseAddress(): Promise<void> {
    const text = this.translate.instant(
      '{{appName}} only supports Bitcoin Cash using new version numbers addresses.',
    );
    const goesBack = await this.popup.showConfirm(
      null,
      this.replaceParameters.replace(text, { appName: this.app.info.nameCase }),
      this.translate.instant('Go back'),
      this.translate.instant('Learn more'),
    );
    if (!goesBack) void this.externalLink.open(env.cashAddressHelp);
    await this.stack.pop();
  }

  // Who pays

  /** Within a wallet, that one pays if it can. */
  private setWalletSelector({ coin, network }: PaymentRecord): void {
    const parent = this.getParentWallet();
    const filter = { onlyComplete: true, hasFunds: true, coin, network };
    this.wallets =
      parent?.coin === coin && parent.network === network
        ? [parent]
        : this.profileProvider.getWallets(filter);
  }

  private afterWalletSelectorSet(): void {
    if (this.wallets.length > 1) this.showWallets();
    else if (this.wallets.length) this.onWalletSelect(this.wallets[0]);
  }

  override onWalletSelect(wallet: Wallet): void {
    const tx = this.tx()!;
    if (!this.usingCustomFee()) this.useDefaultLevel(tx);
    void this.setWallet(tx, wallet);
  }

  private async setWallet(tx: PaymentRecord, wallet: Wallet): Promise<void> {
    this.wallet = wallet;
    void this.setAddress(wallet);
    if (tx.paypro) this.countDown.paymentTimeControl(tx.paypro.expires);
    try {
      await this.updateTx(tx, wallet);
    } catch (error) {
      const { INSUFFICIENT_FUNDS, INSUFFICIENT_FUNDS_FOR_FEE } = this.twc.getErrors();
      if (error instanceof INSUFFICIENT_FUNDS) {
        await this.tellInsufficientFunds(tx, wallet);
      } else if (
        error instanceof INSUFFICIENT_FUNDS_FOR_FEE &&
        (await this.stack.isAbove('AmountPage'))
      ) {
        // Who types all there is means to send it.
        this.showInsufficientFundsInfoSheet(tx, wallet);
      } else {
        this.showErrorInfoSheet(error);
      }
    }
  }

  private useDefaultLevel(tx: PaymentRecord): void {
    if (this.usingMerchantFee()) return;
    tx.feeLevel = tx.coin === 'bch' ? 'normal' : this.feeProvider.getCurrentFeeLevel();
    tx.feeLevelName = this.feeProvider.getFeeOpts()[tx.feeLevel];
  }

  private async setAddress(wallet: Wallet): Promise<void> {
    this.fromAddress.set('');
    const getAddress = () => this.walletProvider.getAddress(wallet);
    try {
      const address = await getAddress().catch((error: Error) => {
        if (error.message === 'INVALID_ADDRESS') return getAddress();
        throw error;
      });
      if (wallet !== this.wallet) return;
      const { coin, network } = wallet;
      this.fromAddress.set(this.walletProvider.getAddressView(coin, network, address));
    } catch (error) {
      this.logger.warn('Could not get the address of the wallet:', error);
    }
  }

  private async findPaidWallet(tx: PaymentRecord): Promise<void> {
    this.toWallet.set(undefined);
    if (tx.recipientType !== 'wallet') return;
    const { coin, network } = tx;
    const wallets = this.profileProvider.getWallets({ coin, network });
    const lookups = wallets
      .filter(({ needsBackup }) => !needsBackup)
      .map(async (wallet) => {
        const address = await this.walletProvider.getAddress(wallet);
        if (address === tx.toAddress) this.toWallet.set(wallet);
      });
    for (const { reason } of (await Promise.allSettled(lookups)) as PromiseRejectedResult[]) {
      if (reason) this.logger.warn('Could not get the address of a wallet:', reason);
    }
  }

  /** Goes back no further than to the list of recipients, which took some typing. */
  protected override async leave(): Promise<void> {
    if (this.fromMultiSend()) await this.stack.pop();
    else await super.leave();
  }

  // Too little to pay with

  private async tellInsufficientFunds(tx: PaymentRecord, wallet: Wallet): Promise<void> {
    if (this.showUseUnconfirmedMsg(tx, wallet)) {
      this.tellShortage('unconfirmed');
    } else if (await this.stack.isAbove('AmountPage')) {
      this.showInsufficientFundsInfoSheet(tx, wallet);
    } else {
      this.tellShortage('locked');
    }
  }

  private tellShortage(shortage: keyof typeof SHORTAGES): void {
    const { title, msg } = SHORTAGES[shortage];
    this.showErrorInfoSheet(this.translate.instant(msg), this.translate.instant(title), true);
  }

  /** Whether the payment fails only because some funds are not confirmed yet. */
  private showUseUnconfirmedMsg(tx: PaymentRecord, { cachedStatus }: Wallet): boolean {
    const total = cachedStatus?.balance?.totalAmount ?? 0;
    return !tx.spendUnconfirmed && total >= Number(tx.amount) + tx.feeRate!;
  }

  private showInsufficientFundsInfoSheet(tx: PaymentRecord, wallet: Wallet): void {
    const sheet = this.sheets.createInfoSheet('insufficient-funds');
    sheet.onDidDismiss((changesAmount) => {
      if (changesAmount === false) {
        tx.sendMax = true;
        void this.setWallet(tx, wallet);
      } else if (this.isWithinWalletTabs()) {
        void this.stack.pop();
      } else {
        void this.leave();
      }
    });
    void sheet.present();
  }
}
