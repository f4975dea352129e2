import { Component, ElementRef, OnInit, computed, inject, input } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { arrowForward, close, swapVertical, timeOutline } from 'ionicons/icons';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { translatable } from '../../../models/translatable';
import type { CachedStatus } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { StatusBar } from '../../../platform/status-bar/status-bar';
import { DesktopShellProvider } from '../../../providers/desktop-shell/desktop-shell.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { type CardConfig, getActivationFee } from '../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../providers/gift-card/gift-card.provider';
import { listenForKeys } from '../../../providers/layers/listen-for-keys';
import { Overlay } from '../../../providers/overlay/overlay';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { PinPad } from '../../pin/pin-pad/pin-pad.component';
import { plainAmount } from '../../receive/payment-text';
import type { PageArguments } from '../../registry';
import type { NextPage, RecipientType, TypedPayment } from '../payment';
import { SHORTAGES } from '../shortages';
import { AmountEntry } from './amount-entry';
import { evaluate } from './evaluate';

/** Pages that find out by themselves how much can be sent at most. */
const TAKE_MAX: (NextPage | undefined)[] = [
  undefined,
  'QuenroCardTopUpPage',
  'ShapeshiftConfirmPage',
];

const UNKNOWN = translatable({
  balance: {
    title: 'Error',
    msg: 'The balance of this wallet is not known yet. Please try again.',
  },
  rate: { title: 'Error', msg: 'The exchange rate is not known yet. Please try again.' },
});

/** Asks for an amount, and hands it to the page that follows or back to the list of recipients. */
@Component({
  selector: 'page-amount',
  imports: [
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    PinPad,
    TranslatePipe,
  ],
  templateUrl: './amount.page.html',
})
export class AmountPage extends AmountEntry implements OnInit {
  readonly toAddress = input<string>();
  readonly id = input<string>();
  readonly toWalletId = input<string>();
  readonly cardName = input<string>();
  readonly recipientType = input<RecipientType>();
  readonly name = input<string>();
  readonly email = input<string>();
  readonly color = input<string>();
  readonly description = input<string>();
  readonly network = input<string>();
  readonly showBalance = input<boolean>();
  /** It stands in a modal of its own, which closes with the payment. */
  readonly useAsModal = input<boolean>();
  readonly overlay = inject<Overlay<TypedPayment>>(Overlay, { optional: true });

  protected readonly icons = { arrowForward, close, swapVertical, timeOutline };
  protected readonly isSendMaxButtonShown = computed(
    () => !this.expression() && !this.useAsModal() && TAKE_MAX.includes(this.nextPage()),
  );
  protected readonly showsBalance = computed(
    () => this.showBalance() && this.nextPage() !== 'CustomAmountPage',
  );
  /** Shown until something is typed. */
  protected readonly placeholder = computed(() =>
    this.onlyIntegers() || ['btc', 'bch'].includes(this.unit().id) ? '0' : '0.00',
  );
  private cardConfig?: CardConfig;
  private disableHardwareKeyboard = false;
  private isFirstEntry = true;
  /** While the page that follows slides in, which a second tap must not open again. */
  private isHandingOver = false;

  private readonly desktopShell = inject(DesktopShellProvider);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(EventsProvider);
  private readonly giftCards = inject(GiftCardProvider);
  private readonly platform = inject(PlatformProvider);
  private readonly stack = inject(PageStack, { optional: true });
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);

  constructor() {
    super();
    listenForKeys((event) => this.handleKeyboardEvent(event));
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const cardName = this.cardName();
    if (!cardName) return;
    this.giftCards.getCardConfig(cardName).then(
      (config) => (this.cardConfig = config),
      (error) => this.logger.warn('Could not get the limits of the gift card:', error),
    );
  }

  ionViewWillEnter(): void {
    if (this.isForPurchase()) void this.statusBar.styleBlackOpaque();
    this.disableHardwareKeyboard = false;
    this.events.subscribe('Wallet/disableHardwareKeyboard', this.disableKeys);
    if (this.isFirstEntry) void this.applyPreference();
    this.isFirstEntry = false;
  }

  ionViewWillLeave(): void {
    if (this.isForPurchase()) void this.statusBar.styleDefault();
    this.events.unsubscribe('Wallet/disableHardwareKeyboard', this.disableKeys);
    this.disableKeys();
  }

  /** Not on the way in: whoever gives up a swipe back also enters, and has typed already. */
  ionViewDidLeave(): void {
    this.expression.set('');
  }

  protected onKeystroke(key: string): void {
    if (key === 'delete') this.removeDigit();
    else if (key === '.' && this.isSendMaxButtonShown()) this.sendMax();
    else this.pushDigit(key);
  }

  protected finish({ useSendMax = false, skipActivationFeeAlert = false } = {}): void {
    // Without a wallet, the page that follows finds out how much that is.
    if (!this.allowSend() && !(useSendMax && !this.wallet)) return;
    if (this.cardConfig && !this.isFitForCard(this.cardConfig, skipActivationFeeAlert)) return;

    const typed = this.value();
    const amount = useSendMax ? null : typed;
    const currency = this.unit().id.toUpperCase();
    const coin = this.currentCoin();
    const id = this.id()!;
    switch (this.nextPage()) {
      case 'CustomAmountPage':
        return this.push('CustomAmountPage', { id, amount: typed, currency });
      case 'QuenroCardTopUpPage':
        return this.push('QuenroCardTopUpPage', { id, amount, currency, useSendMax });
      case 'ShapeshiftConfirmPage': {
        const toWalletId = this.toWalletId()!;
        return this.push('ShapeshiftConfirmPage', { id, toWalletId, amount, useSendMax });
      }
      case 'ConfirmCardPurchasePage': {
        const cardName = this.cardName()!;
        return this.push('ConfirmCardPurchasePage', { cardName, amount: typed, currency });
      }
      case 'BuyCoinbasePage':
        return this.push('BuyCoinbasePage', { amount: typed, currency, coin });
      case 'SellCoinbasePage':
        return this.push('SellCoinbasePage', { amount: typed, currency, coin });
      case undefined:
        this.pay(useSendMax);
    }
  }

  /** Without a payment when the user closes it. */
  protected closeModal(payment?: TypedPayment): void {
    void this.overlay!.dismiss(payment);
  }

  private sendMax(): void {
    if (this.wallet) {
      const status: Partial<CachedStatus> = this.wallet.cachedStatus ?? {};
      const { availableBalanceSat: available, pendingAmount } = status;
      if (available === undefined) return this.refuseMax(UNKNOWN.balance);
      const coins = this.txFormat.satToUnit(available, this.currentCoin());
      const amount = this.unit().isFiat
        ? this.toFiat(coins)?.toFixed(2)
        : (plainAmount(`${coins}`) ?? '0');
      if (!amount) return this.refuseMax(UNKNOWN.rate);
      this.expression.set(amount);
      if (!available) this.refuseMax(SHORTAGES[pendingAmount ? 'unconfirmed' : 'locked']);
    }
    this.finish({ useSendMax: true });
  }

  /** Tells why all that there is can't be sent. */
  private refuseMax(reason: { title: string; msg: string }): void {
    const title = this.translate.instant(reason.title);
    const msg = this.translate.instant(reason.msg);
    void this.sheets.createInfoSheet('default-error', { title, msg }).present();
  }

  private pay(useSendMax: boolean): void {
    const payment: TypedPayment = {
      recipientType: this.recipientType(),
      toAddress: this.toAddress(),
      name: this.name(),
      email: this.email(),
      color: this.color(),
      description: this.description(),
      amount: `${this.amountSat()}`,
      coin: this.currentCoin(),
      useSendMax,
    };
    if (this.useAsModal()) this.closeModal(payment);
    else this.push('ConfirmPage', payment);
  }

  private push<N extends 'ConfirmPage' | NextPage>(name: N, ...params: PageArguments<N>): void {
    if (this.isHandingOver) return;
    this.isHandingOver = true;
    void this.stack!.push(name, ...params).finally(() => (this.isHandingOver = false));
  }

  /** Tells the user why not, or what the card costs on top. */
  private isFitForCard(card: CardConfig, skipActivationFeeAlert: boolean): boolean {
    if (!this.validateGiftCardAmount(card)) return false;
    const fee = getActivationFee(this.value(), card);
    if (!fee || skipActivationFeeAlert) return true;
    this.alertActivationFeeIncluded(card, fee);
    return false;
  }

  private validateGiftCardAmount({ currency, minAmount, maxAmount }: CardConfig): boolean {
    const amount = this.value();
    if (minAmount && amount < minAmount) {
      const params = { minAmount, currency };
      void this.sheets.createInfoSheet('below-minimum-gift-card-amount', params).present();
      return false;
    }
    if (maxAmount && amount > maxAmount) {
      const params = { maxAmount, currency };
      void this.sheets.createInfoSheet('above-maximum-gift-card-amount', params).present();
      return false;
    }
    return true;
  }

  private alertActivationFeeIncluded({ currency, displayName }: CardConfig, fee: number): void {
    const params = { displayName, fee, currency };
    const sheet = this.sheets.createInfoSheet('activation-fee-included', params);
    sheet.onDidDismiss((isAccepted) => {
      if (isAccepted) this.finish({ skipActivationFeeAlert: true });
    });
    void sheet.present();
  }

  private handleKeyboardEvent(event: KeyboardEvent): void {
    if (this.disableHardwareKeyboard) return;
    const { key } = event;
    if (event.ctrlKey || event.metaKey) {
      if (key.toLowerCase() === 'v') this.processClipboard();
    } else if (/^[\d.]$/.test(key)) {
      this.pushDigit(key);
    } else if (/^[-+*/]$/.test(key)) {
      this.pushOperator(key);
    } else if (key === 'Backspace') {
      event.preventDefault();
      this.removeDigit();
    } else if (key === 'Enter' && !this.isOnControl(event)) {
      event.preventDefault();
      this.finish();
    }
  }

  /** Whether the key answers a button that was reached by the keyboard. The title may have the focus. */
  private isOnControl({ target }: KeyboardEvent): boolean {
    const element = target as Element;
    return this.element.contains(element) && !element.matches('page-amount, ion-title');
  }

  private processClipboard(): void {
    if (!this.platform.isDesktopShell) return;
    const value = evaluate(this.desktopShell.readFromClipboard());
    const amount = plainAmount(`${value}`);
    if (amount) this.expression.set(amount);
  }

  /** On phones, the clock then stands on black. */
  private isForPurchase(): boolean {
    return this.platform.isPhoneShell && !!(this.cardName() || this.id() || this.toWalletId());
  }

  private readonly disableKeys = (): void => {
    this.disableHardwareKeyboard = true;
  };
}
