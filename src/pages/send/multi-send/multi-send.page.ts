/*
 * Turns typed, scanned or chosen recipients into one list and hands it to the confirmation page.
 * Typed and scanned text goes through `processInput`, which judges it, and `newRecipient` then
 * makes an entry of the text still held in `search`. Chosen wallets and contacts arrive as events
 * from a modal, amount included. All these ways end in the `multiRecipients` signal, whose entries
 * are replaced and not changed in place. Events are heard just between entering and leaving the
 * page.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton, IonCard, IonIcon, IonInput, IonItem, IonLabel, IonList } from '@ionic/angular';
import { backspaceOutline, close, peopleOutline, scanOutline, timeOutline } from 'ionicons/icons';
import { GravatarPage } from '../../../components/gravatar/gravatar';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ShortAddress } from '../../../components/short-address/short-address.component';
import { NothingLearns } from '../../../directives/nothing-learns/nothing-learns';
import { WalletCoin } from '../../../directives/wallet-coin/wallet-coin';
import { coinText } from '../../../models/amounts';
import { readCode } from '../../../models/pasted-text';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { AddressProvider } from '../../../providers/address/address.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import {
  IncomingDataProvider,
  IncomingDataType,
} from '../../../providers/incoming-data/incoming-data.provider';
import { TextRecognition } from '../../../providers/incoming-data/text-recognition';
import { Logger } from '../../../providers/logger/logger';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { WalletTabsProvider } from '../../../providers/wallet-tabs/wallet-tabs.provider';
import { PAGE_FRAME } from '../../page-frame';
import { WalletTabsChild } from '../../wallet-tabs/wallet-tabs-child';
import type { MultiRecipientItem, TypedPayment } from '../payment';
import { RecipientCheck } from '../recipient-check';

/** Links that tell an amount as well. */
const COIN_OF_URI: Partial<Record<IncomingDataType, 'btc' | 'bch' | 'nvx'>> = {
  BitcoinUri: 'btc',
  BitcoinCashUri: 'bch',
  NorvaneUri: 'nvx',
};

/** Texts that name a recipient. */
const validDataTypeMap: (string | undefined)[] = [
  'BitcoinAddress',
  'BitcoinCashAddress',
  ...Object.keys(COIN_OF_URI),
];

/** Collects several recipients, each with an amount, who are then paid at once. */
@Component({
  selector: 'page-multi-send',
  imports: [
    GravatarPage,
    IonButton,
    IonCard,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    NothingLearns,
    PAGE_FRAME,
    ShortAddress,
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
  /**
   * One entry without an amount, such as that of a link without one, is enough to block. On an
   * empty list `some` gives false, so this doesn't tell whether there is anybody to pay.
   */
  protected readonly isDisabledContinue = computed(() =>
    this.multiRecipients().some(({ amountToShow }) => !amountToShow),
  );

  private readonly addresses = inject(AddressProvider);
  private readonly events = inject(EventsProvider);
  private readonly incomingData = inject(IncomingDataProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly recipientCheck = inject(RecipientCheck);
  private readonly stack = inject(PageStack);
  private readonly tabsProvider = inject(WalletTabsProvider);
  private readonly texts = inject(TextRecognition);
  private readonly txFormat = inject(TxFormatProvider);

  constructor() {
    super();
    inject(Logger).info('Loaded: MultiSendPage');
  }

  ionViewWillEnter(): void {
    this.events.subscribe('Local/AddressScan', this.updateAddressHandler);
    this.events.subscribe('addRecipient', this.addRecipientHandler);
  }

  /**
   * Has to mirror `ionViewWillEnter`: a handler left behind would still change this list while the
   * page is away.
   */
  ionViewWillLeave(): void {
    this.events.unsubscribe('Local/AddressScan', this.updateAddressHandler);
    this.events.unsubscribe('addRecipient', this.addRecipientHandler);
  }

  /**
   * Ends in one of three ways: text of no recipient type is marked invalid, payable text clears
   * the mark, and a recipient this wallet can't pay is marked, explained and then removed from the
   * search. In a btc wallet, a `norvane:` link takes the third way, because `canPay` judges the
   * whole link and not just the address in it.
   */
  protected async processInput(typed: string): Promise<void> {
    this.search.set(typed);
    const text = readCode(typed);
    // Empty text leaves `invalidAddress` as the last text set it, so that signal has to be read
    // together with `search`.
    if (!text) return;
    const type = this.incomingData.parseData(text)?.type;
    const isAddress = validDataTypeMap.includes(type);
    const isPayable = isAddress && this.recipientCheck.canPay(this.wallet!, text);
    this.invalidAddress.set(!isPayable);
    // Text of no recipient type gets no sheet. Otherwise a half-typed address would raise one
    // while the user is still typing.
    if (!isAddress || isPayable) return;
    await this.recipientCheck.explainRefusal(this.wallet!, text);
    this.search.set('');
  }

  /** A link has its amount with it. Without one, its card asks for it. */
  protected async newRecipient(): Promise<void> {
    const text = readCode(this.search());
    const type = this.incomingData.parseData(text)?.type;
    // Undefined for a bare address, which has a type but isn't a key of the map. It then takes the
    // branch that asks for an amount.
    const coin = type && COIN_OF_URI[type];
    if (coin) {
      // `bitcoin:<address>?amount=1.5` gives 150000000 base units here, and the list gets the bare
      // address without prefix or query.
      const { amount } = this.texts.readPaymentUri(text, coin);
      const toAddress = this.addresses.extractAddress(text);
      this.addRecipient({ toAddress, recipientType: 'address' }, amount);
    } else {
      const recipient = { toAddress: text, recipientType: 'address' } as const;
      // The list's length as position means a new entry at the end.
      await this.openAmountModal(recipient, this.multiRecipients().length);
    }
  }

  /** The recipient joins the list, or takes its place there again, once the amount is known. */
  protected async openAmountModal(recipient: MultiRecipientItem, position: number): Promise<void> {
    const params = { coin: this.wallet!.coin, useAsModal: true };
    const { data: payment } = await this.overlays.openModal('AmountPage', params).closed;
    // Comes before the check for a payment, so the search is emptied even if the modal was closed
    // without an amount. The list then stays as it was.
    this.search.set('');
    if (!payment) return;
    const changed = this.withAmount(recipient, Number(payment.amount));
    // With three recipients, position 1 replaces the second, while position 3 keeps all three and
    // appends, as the last slice is then empty.
    this.multiRecipients.update((recipients) => [
      ...recipients.slice(0, position),
      changed,
      ...recipients.slice(position + 1),
    ]);
  }

  /**
   * Goes by position, since the same address may be listed twice and just one of the two should
   * go.
   */
  protected removeRecipient(position: number): void {
    this.multiRecipients.update((recipients) => recipients.filter((_, i) => i !== position));
  }

  /** Who is chosen there comes back as `addRecipient`. */
  protected openTransferToModal(): void {
    this.overlays.openModal('TransferToModalPage', { wallet: this.wallet! });
  }

  /** What it reads comes back as `Local/AddressScan`. */
  protected openScanner(): void {
    // Set before the event is published, so that whoever handles it already finds where the scan
    // was asked for.
    this.tabsProvider.setFromPage({ fromSend: true });
    this.events.publish('ScanFromWallet');
  }

  protected async goToConfirm(): Promise<void> {
    const { coin, network } = this.wallet!;
    // Copies, as the next page brings the addresses into another form.
    const recipients = this.multiRecipients().map((recipient) => ({ ...recipient }));
    // The sum is in base units: 150000000 and 50000000 give 200000000. A missing amount counts as
    // 0, which the type allows but `isDisabledContinue` is there to hold back.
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

  /**
   * An amount that is undefined, 0 or NaN adds the entry without `amountToShow`, which keeps
   * `isDisabledContinue` true until `openAmountModal` fills it in.
   */
  private addRecipient(recipient: MultiRecipientItem, amount?: number): void {
    const added = amount ? this.withAmount(recipient, amount) : recipient;
    this.multiRecipients.update((recipients) => [...recipients, added]);
    this.search.set('');
  }

  /**
   * Sets the number and both of its texts together, so that they can't disagree after a change. It
   * returns a new object and leaves the given one alone. The amount is in base units.
   */
  private withAmount(recipient: MultiRecipientItem, amount: number): MultiRecipientItem {
    const { coin } = this.wallet!;
    return {
      ...recipient,
      amount,
      amountToShow: coinText(amount, coin, 2, 6),
      altAmountStr: this.txFormat.formatAlternativeStr(coin, amount) ?? undefined,
    };
  }

  /**
   * Both handlers are arrow functions in fields: they keep `this` when called from outside, and
   * `unsubscribe` gets the very function that `subscribe` got.
   */
  private readonly updateAddressHandler = ({ value }: { value: string }) =>
    this.processInput(value);

  /**
   * Whoever was chosen comes with the amount as a string of digits, hence `Number`. The whole
   * payment is kept under `recipient`, so that name, email and colour aren't lost.
   */
  private readonly addRecipientHandler = (payment: TypedPayment): void => {
    const { toAddress = '', recipientType = '' } = payment;
    this.addRecipient({ toAddress, recipientType, recipient: payment }, Number(payment.amount));
  };
}
