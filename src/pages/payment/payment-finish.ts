import { Injectable, inject } from '@angular/core';
import { wait } from '../../models/wait';
import type { Wallet } from '../../models/wallet';
import { ClipboardProvider } from '../../providers/clipboard/clipboard.provider';
import { ConfigProvider } from '../../providers/config/config.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { NavigationProvider } from '../../providers/navigation/navigation.provider';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import type { OpenOverlay } from '../../providers/overlay/overlay';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import {
  type MadeTxp,
  type PaymentEnd,
  Payments,
} from '../../providers/payments/payments.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { TxFormatProvider } from '../../providers/tx-format/tx-format.provider';
import { TxConfirmNotificationProvider } from '../../providers/tx-confirm-notification/tx-confirm-notification.provider';
import { FINISH_MODAL } from '../finish/finish-modal';
import type { PageParams } from '../registry';
import type { WalletTabsChild } from '../wallet-tabs/wallet-tabs-child';
import type { PaymentScreen } from './payment-screen';

export type MadePayment = Extract<PaymentEnd, { end: 'made' }>;

interface FinishTexts {
  finishText?: string;
  finishComment?: string;
}

/** Tells of a payment that was made, and goes on in the wallet that has paid. */
@Injectable({ providedIn: 'root' })
export class PaymentFinish {
  private readonly clipboard = inject(ClipboardProvider);
  private readonly config = inject(ConfigProvider);
  private readonly events = inject(EventsProvider);
  private readonly navigation = inject(NavigationProvider);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly payments = inject(Payments);
  private readonly profile = inject(ProfileProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly txConfirmNotification = inject(TxConfirmNotificationProvider);
  private readonly txFormat = inject(TxFormatProvider);

  async open(
    page: Pick<WalletTabsChild, 'close' | 'isWithinWalletTabs'>,
    screen: PaymentScreen,
    chosen: Wallet,
    payment: MadePayment,
  ): Promise<void> {
    // An earlier try may have paid from another wallet.
    const wallet = this.profile.getWallet(payment.txp?.walletId ?? '') ?? chosen;
    this.awaitConfirmation(wallet, payment);
    this.onGoingProcess.clear();
    const texts = this.textsOf(wallet, payment);
    const named = await this.nameUnseen(screen, payment, texts);
    // The page in sight may be for the same payment: who approves it has to hear that it is made.
    if (await screen.isInSight()) await this.tell(payment.purpose, named);
    else await this.overlays.openModal('FinishModalPage', named, FINISH_MODAL).opened;
    this.clipboard.clearClipboardIfValidData([
      'PayPro',
      'BitcoinUri',
      'BitcoinCashUri',
      'InvoiceUri',
    ]);
    // Another payment may have begun above this one.
    if (await screen.leaveUnseen()) return;
    if (page.isWithinWalletTabs()) {
      await page.close();
    } else {
      await this.navigation.root.setRoot('TabsPage');
      await wait(1000);
    }
    this.events.publish('OpenWallet', wallet);
  }

  /**
   * Tells how a payment ended, before its page leads on to what was paid for. If that page is out of
   * sight, it goes instead, and this gives true.
   */
  async tellEnd(
    screen: PaymentScreen,
    purpose: string,
    { isEarlier, txp }: Pick<MadePayment, 'isEarlier' | 'txp'>,
    texts: FinishTexts,
  ): Promise<boolean> {
    const toTell = isEarlier ? this.textsOfEarlier(txp) : texts;
    const modal = await this.tell(purpose, await this.nameUnseen(screen, { txp }, toTell));
    await modal.closed;
    return screen.leaveUnseen();
  }

  /** Until people can read that it was made, the next try has to find it: the app may end before. */
  async tell(
    purpose: string,
    params: PageParams<'FinishModalPage'>,
  ): Promise<Pick<OpenOverlay, 'closed'>> {
    const modal = this.overlays.openModal('FinishModalPage', params, FINISH_MODAL);
    await modal.opened;
    await this.payments.noteTold(purpose);
    return modal;
  }

  /** Has the wallet service tell when the network has confirmed the payment. */
  awaitConfirmation(wallet: Wallet, { txp }: MadePayment): void {
    if (!txp?.txid || !this.config.get().confirmedTxsNotifications.enabled) return;
    // Nobody asked for this one, and a failure is logged.
    this.txConfirmNotification.subscribe(wallet, { txid: txp.txid }).catch(() => undefined);
  }

  /** Names the amount if another page is in sight by now: people would take that one for paid. */
  private async nameUnseen(
    screen: PaymentScreen,
    { txp }: Pick<MadePayment, 'txp'>,
    texts: FinishTexts,
  ): Promise<FinishTexts> {
    if (!txp || (await screen.isInSight())) return texts;
    const amount = this.amountOf(txp);
    const { finishComment = '' } = texts;
    if (finishComment.startsWith(amount)) return texts;
    return { ...texts, finishComment: finishComment ? `${amount}: ${finishComment}` : amount };
  }

  private textsOf(
    { canSign }: Wallet,
    { txp, isEarlier, isPayerUnknown }: MadePayment,
  ): FinishTexts {
    if (isPayerUnknown) {
      return {
        finishText: this.translate.instant('Already Paid'),
        finishComment: this.translate.instant(
          'This invoice is paid. Your wallet shows whether the payment came from it.',
        ),
      };
    }
    const again = isEarlier ? this.textsOfEarlier(txp) : {};
    if (txp?.status !== 'pending') return again;
    if (canSign) return { ...again, finishText: this.translate.instant('Proposal created') };
    return {
      finishText: this.translate.instant('Payment Published'),
      finishComment: this.translate.instant(
        'You could sign the transaction later in your wallet details',
      ),
    };
  }

  /**
   * What people are told whose earlier try had got through. They may be trying again, or mean
   * another payment, maybe of another amount.
   */
  textsOfEarlier(txp?: MadeTxp): { finishText: string; finishComment: string } {
    const text = this.translate.instant(
      'It had got through before, so nothing was paid a second time.',
    );
    const isLeft = txp?.status === 'pending';
    return {
      finishText: this.translate.instant(isLeft ? 'Proposal created' : 'Already Paid'),
      finishComment: txp ? `${this.amountOf(txp)}: ${text}` : text,
    };
  }

  /** "0.15 BTC (1,234.50 USD)", without the rest as long as there is no rate. */
  private amountOf({ coin, amount }: MadeTxp): string {
    const value = this.txFormat.formatAlternativeStr(coin, amount);
    return `${this.txFormat.formatAmountStr(coin, amount)}${value ? ` (${value})` : ''}`;
  }
}
