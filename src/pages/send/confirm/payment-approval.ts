import { Directive, computed, inject } from '@angular/core';
import type { Txp } from 'wallet-client';
import { decimalText } from '../../../models/decimals';
import type { Wallet } from '../../../models/wallet';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { TxFormatProvider } from '../../../providers/tx-format/tx-format.provider';
import { FeeDecision } from './fee-decision';
import type { DryRun, PaymentRecord } from './payment-record';

/** A payment that is worth more USD is confirmed once more, unless a password protects the key. */
const CONFIRM_LIMIT_USD = 20;

/** Makes the payment that is shown: once, at no higher fee, and not after its time. */
@Directive()
export abstract class PaymentApproval extends FeeDecision {
  readonly canApprove = computed(() => !!this.dryRun() && !this.paymentExpired());

  protected readonly popup = inject(PopupProvider);
  protected readonly txFormat = inject(TxFormatProvider);

  /** A second tap must not pay twice. */
  private isApproving = false;

  /** Makes the payment that is shown. */
  async approve(): Promise<void> {
    const tx = this.tx();
    const { wallet } = this;
    const dryRun = this.dryRun();
    if (!tx || !wallet || !dryRun || this.isApproving) return;
    this.isApproving = true;
    this.hideSlideButton.set(true);
    // It stays true once the payment is made: the page is on its way out then.
    this.isApproving = await this.pay(tx, wallet, dryRun);
  }

  /** Gives true if the payment was made. Failures are told. */
  private async pay(tx: PaymentRecord, wallet: Wallet, shown: DryRun): Promise<boolean> {
    let txp: Txp;
    try {
      this.refuseIfExpired();
      this.onGoingProcess.set('creatingTx');
      if (await this.wasPaid()) return true;
      txp = await this.getTxp(tx, wallet, false);
      this.refuseHigherFee(tx, txp, shown);
      if (!(await this.confirmTx(tx, txp, wallet))) {
        this.endAttempt();
        this.hideSlideButton.set(false);
        return false;
      }
      this.refuseIfExpired();
    } catch (error) {
      this.showErrorInfoSheet(error);
      return false;
    }
    return this.publishAndSign(txp, wallet);
  }

  private refuseIfExpired(): void {
    // Its timer may have stood still while the phone slept.
    this.countDown.setExpirationTime();
    if (!this.paymentExpired()) return;
    throw new Error(this.translate.instant('This bitcoin payment request has expired.'));
  }

  /** Rates and funds change while people think. */
  private refuseHigherFee(tx: PaymentRecord, txp: Txp, shown: DryRun): void {
    if (txp.fee <= shown.fee) return;
    this.showDryRun(tx, txp, shown.terms);
    throw new Error(
      this.translate.instant('The miner fee has risen. Please check the payment and try again.'),
    );
  }

  /** Asks once more, if much is at stake and nothing else will be asked. */
  private async confirmTx(tx: PaymentRecord, txp: Txp, wallet: Wallet): Promise<boolean> {
    if (wallet.isPrivKeyEncrypted) return true;
    const { coin, name } = wallet;
    const value = await this.txFormat.formatToUSD(coin, txp.amount);
    if (value && Number(value) <= CONFIRM_LIMIT_USD) return true;

    const { unitToSatoshi } = this.config.getCoinOpts()[coin];
    const message = this.replaceParameters.replace(
      this.translate.instant('Sending {{amount}} {{unit}} from your {{name}} wallet'),
      {
        amount: decimalText(Number(tx.amount) / unitToSatoshi, 8, 8)!,
        unit: coin.toUpperCase(),
        name,
      },
    );
    return this.popup.showConfirm(
      null,
      message,
      this.translate.instant('Confirm'),
      this.translate.instant('Cancel'),
    );
  }
}
