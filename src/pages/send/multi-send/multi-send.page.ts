import { Component, computed, inject, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonCard,
  IonContent,
  IonHeader,
  IonIcon,
  IonInput,
  IonItem,
  IonLabel,
  IonList,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { backspaceOutline, close, peopleOutline, scanOutline, timeOutline } from 'ionicons/icons';
import { GravatarPage } from '../../../components/gravatar/gravatar';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { WalletCoin } from '../../../directives/wallet-coin/wallet-coin';
import { decimalText } from '../../../models/decimals';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressProvider } from '../../../providers/address/address.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import {
  IncomingDataProvider,
  IncomingDataType,
} from '../../../providers/incoming-data/incoming-data.provider';
import { sanitizeUri } from '../../../providers/incoming-data/link-parameters';
import { Logger } from '../../../providers/logger/logger';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { WalletTabsProvider } from '../../../providers/wallet-tabs/wallet-tabs.provider';
import { WalletTabsChild } from '../../wallet-tabs/wallet-tabs-child';
import type { MultiRecipientItem, TypedPayment } from '../payment';
import { RecipientCheck } from '../recipient-check';

/** Texts that name a recipient. */
const validDataTypeMap: (IncomingDataType | undefined)[] = [
  'BitcoinAddress',
  'BitcoinCashAddress',
  'BitcoinUri',
  'BitcoinCashUri',
];

/** Collects several recipients, each with an amount, who are then paid at once. */
@Component({
  selector: 'page-multi-send',
  imports: [
    GravatarPage,
    IonBackButton,
    IonButton,
    IonButtons,
    IonCard,
    IonContent,
    IonHeader,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    IonTitle,
    IonToolbar,
    TranslatePipe,
    WalletCoin,
  ],
  templateUrl: './multi-send.page.html',
})
export class MultiSendPage extends WalletTabsChild {
  protected readonly icons = { backspaceOutline, close, peopleOutline, scanOutline, timeOutline };
  protected readonly multiRecipients = signal<readonly MultiRecipientItem[]>([]);
  protected readonly search = signal('');
  /** What was typed names nobody whom this wallet can pay. */
  protected readonly invalidAddress = signal(false);
  protected readonly isDisabledContinue = computed(() =>
    this.multiRecipients().some(({ amountToShow }) => !amountToShow),
  );

  private readonly addresses = inject(AddressProvider);
  private readonly coinOpts = inject(ConfigProvider).getCoinOpts();
  private readonly events = inject(EventsProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly recipientCheck = inject(RecipientCheck);
  private readonly stack = inject(PageStack);
  private readonly tabsProvider = inject(WalletTabsProvider);
  private readonly twc = inject(TwcProvider);
  private readonly txFormat = inject(TxFormatProvider);

  constructor() {
    super();
    inject(Logger).info('Loaded: MultiSendPage');
  }

  ionViewWillEnter(): void {
    this.events.subscribe('Local/AddressScan', this.updateAddressHandler);
    this.events.subscribe('addRecipient', this.addRecipientHandler);
  }

  ionViewWillLeave(): void {
    this.events.unsubscribe('Local/AddressScan', this.updateAddressHandler);
    this.events.unsubscribe('addRecipient', this.addRecipientHandler);
  }

  protected async processInput(typed: string): Promise<void> {
    this.search.set(typed);
    const text = typed.trim();
    if (!text) return;
    const type = this.incomingData.parseData(text)?.type;
    const isAddress = validDataTypeMap.includes(type);
    const isPayable = isAddress && this.checkCoinAndNetwork(text, type);
    this.invalidAddress.set(!isPayable);
    if (!isAddress || isPayable) return;
    await this.recipientCheck.explainRefusal(this.wallet!, text);
    this.search.set('');
  }

  /** A link has its amount with it. Without one, its card asks for it. */
  protected async newRecipient(): Promise<void> {
    const text = this.search().trim();
    const type = this.incomingData.parseData(text)?.type;
    if (type === 'BitcoinUri' || type === 'BitcoinCashUri') {
      const { URI } = type === 'BitcoinUri' ? this.twc.getTavrin() : this.twc.getTavrinCash();
      const { amount } = new URI(sanitizeUri(text));
      const toAddress = this.addresses.extractAddress(text);
      this.addRecipient({ toAddress, recipientType: 'address' }, amount);
    } else {
      const recipient = { toAddress: text, recipientType: 'address' } as const;
      await this.openAmountModal(recipient, this.multiRecipients().length);
    }
  }

  /** The recipient joins the list, or takes its place there again, once the amount is known. */
  protected async openAmountModal(recipient: MultiRecipientItem, position: number): Promise<void> {
    const params = { coin: this.wallet!.coin, useAsModal: true };
    const { data: payment } = await this.overlays.openModal('AmountPage', params).closed;
    this.search.set('');
    if (!payment) return;
    const changed = this.withAmount(recipient, Number(payment.amount));
    this.multiRecipients.update((recipients) => [
      ...recipients.slice(0, position),
      changed,
      ...recipients.slice(position + 1),
    ]);
  }

  protected removeRecipient(position: number): void {
    this.multiRecipients.update((recipients) => recipients.filter((_, i) => i !== position));
  }

  /** Who is chosen there comes back as `addRecipient`. */
  protected openTransferToModal(): void {
    this.overlays.openModal('TransferToModalPage', { wallet: this.wallet! });
  }

  /** What it reads comes back as `Local/AddressScan`. */
  protected openScanner(): void {
    this.tabsProvider.setFromPage({ fromSend: true });
    this.events.publish('ScanFromWallet');
  }

  protected async goToConfirm(): Promise<void> {
    const { coin, network } = this.wallet!;
    // Copies, as the next page brings the addresses into another form.
    const recipients = this.multiRecipients().map((recipient) => ({ ...recipient }));
    await this.stack.push('ConfirmPage', {
      fromMultiSend: true,
      recipientType: 'multi',
      recipients,
      totalAmount: recipients.reduce((sum, { amount = 0 }) => sum + amount, 0),
      coin,
      network,
      useSendMax: false,
    });
  }

  private checkCoinAndNetwork(text: string, type?: IncomingDataType): boolean {
    // Its address could be one of Norvane, but whoever made the link expects bitcoins.
    const isForeignLink = type === 'BitcoinUri' && this.wallet!.coin === 'nvx';
    return !isForeignLink && this.recipientCheck.checkCoinAndNetwork(this.wallet!, text);
  }

  private addRecipient(recipient: MultiRecipientItem, amount?: number): void {
    const added = amount ? this.withAmount(recipient, amount) : recipient;
    this.multiRecipients.update((recipients) => [...recipients, added]);
    this.search.set('');
  }

  private withAmount(recipient: MultiRecipientItem, amount: number): MultiRecipientItem {
    const { coin } = this.wallet!;
    return {
      ...recipient,
      amount,
      amountToShow: decimalText(amount / this.coinOpts[coin].unitToSatoshi, 2, 6),
      altAmountStr: this.txFormat.formatAlternativeStr(coin, amount) ?? undefined,
    };
  }

  private readonly updateAddressHandler = ({ value }: { value: string }) =>
    this.processInput(value);

  private readonly addRecipientHandler = (payment: TypedPayment): void => {
    const { toAddress = '', recipientType = '' } = payment;
    this.addRecipient({ toAddress, recipientType, recipient: payment }, Number(payment.amount));
  };
}
