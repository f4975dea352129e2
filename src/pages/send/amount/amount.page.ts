import { Component, ElementRef, OnInit, computed, inject, input } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { arrowForward, swapVertical, timeOutline } from 'ionicons/icons';
import { BarCloseButton } from '../../../components/bar-close-button/bar-close-button.component';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { plainAmount } from '../../../models/decimals';
import { translatable } from '../../../models/translatable';
import { UNCLEAR_AMOUNT, toClearText } from '../../../models/typed-number';
import type { CachedStatus, Wallet } from '../../../models/wallet';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import { StatusBar } from '../../../platform/status-bar/status-bar';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { DesktopShellProvider } from '../../../providers/desktop-shell/desktop-shell.provider';
import { ErrorSheetProvider } from '../../../providers/error-sheet/error-sheet.provider';
import { EventsProvider } from '../../../providers/events/events.provider';
import { type CardConfig, getActivationFee } from '../../../providers/gift-card/gift-card';
import { GiftCardProvider } from '../../../providers/gift-card/gift-card.provider';
import { focusedElement } from '../../../providers/layers/focused-element';
import { listenForKeys } from '../../../providers/layers/listen-for-keys';
import { Logger } from '../../../providers/logger/logger';
import { Overlay } from '../../../providers/overlay/overlay';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { RateProvider, UNKNOWN_RATE } from '../../../providers/rate/rate.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { PAGE_FRAME } from '../../page-frame';
import { PinPad } from '../../pin/pin-pad/pin-pad.component';
import type { PageArguments } from '../../registry';
import { WalletTabsChild } from '../../wallet-tabs/wallet-tabs-child';
import type { NextPage, RecipientType, TypedPayment } from '../payment';
import { RecipientCheck } from '../recipient-check';
import { SHORTAGES } from '../shortages';
import { AmountEntry } from './amount-entry';
import { evaluate } from './evaluate';

/** Pages that find out by themselves how much can be sent at most. */
const TAKE_MAX: (NextPage | undefined)[] = [
  undefined,
  'QuenroCardTopUpPage',
  'ShapeshiftConfirmPage',
];

/** What follows takes coins, and by money means what it is worth now. */
const NEED_RATES: (NextPage | undefined)[] = [undefined, 'CustomAmountPage'];

const REFUSALS = translatable({
  balance: {
    title: 'Error',
    msg: 'The balance of this wallet is not known yet. Please try again.',
  },
  rate: { title: 'Error', msg: UNKNOWN_RATE },
  unclear: { title: 'Error', msg: UNCLEAR_AMOUNT },
});

/** Asks for an amount, and hands it to the page that follows or back to the list of recipients. */
@Component({
  selector: 'page-amount',
  imports: [BarCloseButton, IonButton, IonIcon, PAGE_FRAME, PinPad, TranslatePipe],
  templateUrl: './amount.page.html',
})
export class AmountPage extends WalletTabsChild implements OnInit {
  /** One coin, or several with commas between. */
  readonly coin = input<string>();
  /** The money of a state that is typed at first. */
  readonly currency = input<string>();
  /** Nothing but `currency`, or else the coin, can be typed. */
  readonly fixedUnit = input<boolean>();
  readonly onlyIntegers = input<boolean>();
  /** The page that follows, if not the one that confirms a payment. */
  readonly nextPage = input<NextPage>();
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

  protected readonly entry = new AmountEntry(this);
  protected readonly icons = { arrowForward, swapVertical, timeOutline };
  protected readonly unclearText = UNCLEAR_AMOUNT;
  protected readonly isSendMaxButtonShown = computed(
    () => !this.entry.expression() && !this.useAsModal() && TAKE_MAX.includes(this.nextPage()),
  );
  protected readonly showsBalance = computed(
    () => this.showBalance() && this.nextPage() !== 'CustomAmountPage',
  );
  /** Shown until something is typed. */
  protected readonly placeholder = computed(() =>
    this.onlyIntegers() || ['btc', 'bch'].includes(this.entry.unit().id) ? '0' : '0.00',
  );
  private cardConfig?: CardConfig;
  private disableHardwareKeyboard = false;
  private isFirstEntry = true;
  /** While the page that follows slides in, which a second tap must not open again. */
  private isHandingOver = false;

  private readonly errorSheet = inject(ErrorSheetProvider);
  private readonly desktopShell = inject(DesktopShellProvider);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly events = inject(EventsProvider);
  private readonly giftCards = inject(GiftCardProvider);
  private readonly logger = inject(Logger);
  private readonly platform = inject(PlatformProvider);
  private readonly rates = inject(RateProvider);
  private readonly recipientCheck = inject(RecipientCheck);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack, { optional: true });
  private readonly statusBar = inject(StatusBar);
  private readonly translate = inject(TranslateProvider);
  private readonly txFormat = inject(TxFormatProvider);

  constructor() {
    super();
    listenForKeys((event) => this.handleKeyboardEvent(event));
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // A link may open over a wallet that can't pay it.
    if (this.wallet && !this.canPay(this.wallet)) this.wallet = undefined;
    this.entry.setAvailableUnits(this.wallet?.coin);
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
    // If they are old, new ones are there by the time an amount is typed.
    this.rates.renewRates();
    if (this.isFirstEntry) void this.entry.applyPreference();
    this.isFirstEntry = false;
  }

  ionViewWillLeave(): void {
    if (this.isForPurchase()) void this.statusBar.styleDefault();
    this.events.unsubscribe('Wallet/disableHardwareKeyboard', this.disableKeys);
    this.disableKeys();
  }

  /**
   * Forgets the amount on the way out. On the way in it may be typed already: a swipe back that is
   * given up also enters the page.
   */
  ionViewDidLeave(): void {
    this.entry.expression.set('');
  }

  protected onKeystroke(key: string): void {
    if (key === 'delete') this.entry.removeDigit();
    else if (key === '.' && this.isSendMaxButtonShown()) this.sendMax();
    else this.entry.pushDigit(key);
  }

  protected finish({ useSendMax = false, skipActivationFeeAlert = false } = {}): void {
    // To send all there is takes no amount: without a wallet, the page that follows finds out how
    // much that is.
    if (!this.entry.allowSend() && !(useSendMax && !this.wallet)) return;
    if (this.cardConfig && !this.isFitForCard(this.cardConfig, skipActivationFeeAlert)) return;

    const typed = this.entry.value();
    const amount = useSendMax ? null : typed;
    const currency = this.entry.unit().id.toUpperCase();
    const coin = this.entry.currentCoin();
    const needsRate =
      this.entry.unit().isFiat && !useSendMax && NEED_RATES.includes(this.nextPage());
    if (needsRate && !this.rates.isFresh(coin)) {
      this.rates.renewRates();
      return this.refuse(REFUSALS.rate);
    }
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

  private canPay(wallet: Wallet): boolean {
    const toAddress = this.toAddress();
    return (
      this.coin()?.split(',').includes(wallet.coin) !== false &&
      (!toAddress || this.recipientCheck.canPay(wallet, toAddress))
    );
  }

  /** Answers the payment, or nothing when the user closes the modal. */
  protected closeModal(payment?: TypedPayment): void {
    void this.overlay!.dismiss(payment);
  }

  private sendMax(): void {
    if (this.wallet) {
      const status: Partial<CachedStatus> = this.wallet.cachedStatus ?? {};
      const { availableBalanceSat: available, pendingAmount } = status;
      if (available === undefined) return this.refuse(REFUSALS.balance);
      const coins = this.txFormat.satToUnit(available, this.entry.currentCoin());
      const amount = this.entry.unit().isFiat
        ? this.entry.toFiat(coins)?.toFixed(2)
        : (plainAmount(`${coins}`) ?? '0');
      if (!amount) return this.refuse(REFUSALS.rate);
      if (!available) return this.refuse(SHORTAGES[pendingAmount ? 'unconfirmed' : 'locked']);
      this.entry.expression.set(amount);
    }
    this.finish({ useSendMax: true });
  }

  /** Tells why an amount can't be taken. */
  private refuse(reason: { title: string; msg: string }): void {
    const title = this.translate.instant(reason.title);
    const msg = this.translate.instant(reason.msg);
    void this.errorSheet.tell(msg, title);
  }

  private pay(useSendMax: boolean): void {
    const payment: TypedPayment = {
      recipientType: this.recipientType(),
      toAddress: this.toAddress(),
      name: this.name(),
      email: this.email(),
      color: this.color(),
      description: this.description(),
      amount: `${this.entry.amountSat()}`,
      coin: this.entry.currentCoin(),
      useSendMax,
    };
    if (!this.useAsModal()) return this.push('ConfirmPage', payment);
    const { id, isFiat } = this.entry.unit();
    this.closeModal(
      isFiat ? { ...payment, fiatAmount: this.entry.value(), fiatCode: id } : payment,
    );
  }

  private push<N extends 'ConfirmPage' | NextPage>(name: N, ...params: PageArguments<N>): void {
    if (this.isHandingOver) return;
    this.isHandingOver = true;
    void this.stack!.push(name, ...params).finally(() => (this.isHandingOver = false));
  }

  /** Tells the user why not, or what the card costs on top. */
  private isFitForCard(card: CardConfig, skipActivationFeeAlert: boolean): boolean {
    if (!this.validateGiftCardAmount(card)) return false;
    const fee = getActivationFee(this.entry.value(), card);
    if (!fee || skipActivationFeeAlert) return true;
    this.alertActivationFeeIncluded(card, fee);
    return false;
  }

  private validateGiftCardAmount({ currency, minAmount, maxAmount }: CardConfig): boolean {
    const amount = this.entry.value();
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
    // East Asian keyboards also have wide digits and marks, and a mark must not get lost.
    const key = event.key.normalize('NFKC').replace('。', '.');
    if (event.ctrlKey || event.metaKey) {
      if (key.toLowerCase() === 'v') this.processClipboard();
    } else if (/^[\d.,]$/.test(key)) {
      this.entry.pushDigit(key.replace(',', '.'));
    } else if (/^[-+*/]$/.test(key)) {
      this.entry.pushOperator(key);
    } else if (key === 'Backspace') {
      event.preventDefault();
      this.entry.removeDigit();
    } else if (key === 'Enter' && !this.isOnControl(event)) {
      event.preventDefault();
      // It may be on the tab that led here, which a second press would tap.
      focusedElement()?.blur();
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
    const text = this.desktopShell.readFromClipboard();
    const value = evaluate(text, true);
    if (value === undefined && /\d/.test(text)) return this.refuse(REFUSALS.unclear);
    const amount = plainAmount(`${value}`);
    if (amount) this.entry.expression.set(toClearText(amount));
  }

  /** Whether something is bought or topped up. On phones, the clock then stands on black. */
  private isForPurchase(): boolean {
    return this.platform.isPhoneShell && !!(this.cardName() || this.id() || this.toWalletId());
  }

  private readonly disableKeys = (): void => {
    this.disableHardwareKeyboard = true;
  };
}
