import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';
import {
  IonBackButton,
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonItem,
  IonLabel,
  IonList,
  IonListHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import type { CoinCode, SendMaxInfo, Txp } from 'wallet-client';
import { isCancelled } from '../../../../models/cancelled';
import { decimalText, toNumber } from '../../../../models/decimals';
import { translatable } from '../../../../models/translatable';
import { UnsettledPayment } from '../../../../models/unsettled-payment';
import type { Wallet } from '../../../../models/wallet';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { HttpError } from '../../../../platform/http/http';
import { FeeProvider } from '../../../../providers/fee/fee.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { ReplaceParametersProvider } from '../../../../providers/replace-parameters/replace-parameters.provider';
import {
  type MarketInfo,
  ShapeshiftProvider,
  type ShiftOffer,
  type ShiftRecord,
  type ShiftStatus,
} from '../../../../providers/shapeshift/shapeshift.provider';
import { TxFormatProvider } from '../../../../providers/tx-format/tx-format.provider';
import { FINISH_MODAL } from '../../../finish/finish-modal';
import { plainAmount } from '../../../receive/payment-text';
import { PaymentPage } from '../../../send/confirm/payment-page';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';
import { toStatus } from '../shift-status';

/** Amounts of a proposal that was made, in base units. */
interface Prepared {
  createdTx: Txp;
  shapeInfo: ShiftOffer;
  withdrawal: number;
}

/** The service tells a time in seconds or, above this, in milliseconds. */
const MOST_SECONDS = 1e11;
/** In ms. The list of swaps asks again. */
const STATUS_TIMEOUT = 5000;

const EXCLUDED = translatable({
  belowFee:
    'A total of {{fee}} {{coin}} were excluded. These funds come from UTXOs smaller than the network fee provided.',
  aboveMaxSize:
    'A total of {{fee}} {{coin}} were excluded. The maximum size allowed for a transaction was exceeded.',
});

/** The last look at a swap, and the payment to the service that starts it. */
@Component({
  selector: 'page-shapeshift-confirm',
  imports: [
    ApprovalFooter,
    IonBackButton,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './shapeshift-confirm.page.html',
})
export class ShapeshiftConfirmPage extends PaymentPage {
  readonly id = input.required<string>();
  readonly toWalletId = input.required<string>();
  /** In coins. Null when all is to be sent. */
  readonly amount = input.required<number | null>();
  readonly useSendMax = input.required<boolean>();

  readonly fromWallet = computed(() => this.profileProvider.getWallet(this.id()));
  readonly toWallet = computed(() => this.profileProvider.getWallet(this.toWalletId()));
  protected readonly coins = computed(() => ({
    from: this.fromWallet()?.coin.toUpperCase() ?? '',
    to: this.toWallet()?.coin.toUpperCase() ?? '',
  }));

  /** Nothing until the payment can be confirmed. */
  readonly prepared = signal<Prepared | undefined>(undefined);
  protected readonly texts = computed(() => {
    const prepared = this.prepared();
    if (!prepared) return undefined;
    const { createdTx, withdrawal } = prepared;
    const { amount, fee } = createdTx;
    const [from, to] = [this.fromWallet()!.coin, this.toWallet()!.coin];
    return {
      amountStr: this.txFormat.formatAmountStr(from, amount)!,
      feeStr: this.txFormat.formatAmountStr(from, fee)!,
      feeRatePerStr: `${this.getFeeRate(amount, fee).toFixed(2)}%`,
      totalAmountStr: this.txFormat.formatAmountStr(from, amount + fee)!,
      withdrawalStr: this.txFormat.formatAmountStr(to, withdrawal)!,
    };
  });
  /** In US dollars. 0 without rates. */
  protected readonly fiat = signal({
    fiatAmount: 0,
    fiatFee: 0,
    fiatTotalAmount: 0,
    fiatWithdrawal: 0,
  });
  protected readonly currencyIsoCode = 'USD';
  /** What the service takes for the payout, in coins. */
  protected readonly withdrawalFee = signal('');

  private readonly fees = inject(FeeProvider);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly shapeshift = inject(ShapeshiftProvider);
  private readonly txFormat = inject(TxFormatProvider);

  private accessToken = '';
  private rate = 0;
  /** A second tap must not pay twice, nor a look at another tab ask for a second offer. */
  private isAtWork = false;

  constructor() {
    super();
    this.logger.info('Loaded: ShapeshiftConfirmPage');
  }

  async ionViewDidEnter(): Promise<void> {
    if (this.isAtWork) return;
    this.isAtWork = true;
    this.prepared.set(undefined);
    await this.prepare();
    this.isAtWork = false;
  }

  /** Both wallets were chosen before. */
  override onWalletSelect(): void {}

  async cancel(): Promise<void> {
    await this.stack.popToRoot({ animated: false });
  }

  // What is to be paid

  private async prepare(): Promise<void> {
    const [from, to] = [this.fromWallet(), this.toWallet()];
    let title: string | undefined;
    try {
      if (!from || !to) throw new Error(this.translate.instant('No wallet found'));
      const market = await this.ask<MarketInfo>((done) =>
        this.shapeshift.getMarketInfo(this.getCoinPair(), done),
      );
      if (this.page.destroyed) return;
      this.rate = toNumber(market.rate);
      this.withdrawalFee.set(plain(market.minerFee));
      const sendMax = this.useSendMax() ? await this.getSendMaxInfo(from) : undefined;
      const amount = sendMax
        ? await this.limitSendMax(from, sendMax, market)
        : this.checkAmount(from, market);

      this.onGoingProcess.set('connectingShapeshift');
      const shapeInfo = await this.createShift(from, to, amount);
      const toAddress = this.getNewAddressFormat(shapeInfo.deposit, from.coin);
      title = this.translate.instant('Could not create transaction');
      const createdTx = await this.createTx(from, toAddress, amount, sendMax);
      const withdrawal = this.toUnits(to.coin, shapeInfo.withdrawalAmount);
      this.onGoingProcess.clear();
      this.prepared.set({ createdTx, shapeInfo, withdrawal });
      await this.setFiatTotalAmount(from.coin, to.coin);
    } catch (error) {
      await this.showErrorAndBack((error as Error).message, title);
    }
  }

  /** Takes only what the service swaps, and what is worth its fee. */
  private checkAmount({ coin }: Wallet, { minimum, maxLimit, minerFee }: MarketInfo): number {
    const amount = this.amount()!;
    if (amount > toNumber(maxLimit)) {
      throw this.refusal(translatable('Maximum amount allowed is {{max}}'), {
        max: plain(maxLimit),
      });
    }
    if (amount < toNumber(minimum)) {
      throw this.refusal(translatable('Minimum amount required is {{min}}'), {
        min: plain(minimum),
      });
    }
    if (Number((amount * this.rate).toFixed(8)) <= toNumber(minerFee)) {
      throw this.refusal(translatable('Not enough funds for fee {{shiftFee}}'), {
        shiftFee: plain(minerFee),
      });
    }
    return this.toUnits(coin, amount);
  }

  private async getSendMaxInfo(wallet: Wallet): Promise<SendMaxInfo> {
    this.onGoingProcess.set('calculatingSendMax');
    let info: SendMaxInfo;
    try {
      const { coin } = wallet;
      const network = this.shapeshift.getNetwork();
      const feePerKb = await this.fees.getFeeRate(coin, network, this.fees.getCurrentFeeLevel());
      this.onGoingProcess.set('retrievingInputs');
      info = await this.walletProvider.getSendMaxInfo(wallet, {
        feePerKb,
        excludeUnconfirmedUtxos: !this.config.get().wallet.spendUnconfirmed,
        returnInputs: true,
      });
    } catch (cause) {
      this.logger.error('ShapeShift: could not get SendMax info', cause);
      throw new Error(this.translate.instant('Error getting SendMax information'), { cause });
    } finally {
      this.onGoingProcess.clear();
    }
    this.logger.debug('Send max info', info);
    if (!info.amount) throw new Error(this.translate.instant('Not enough funds for fee'));
    return info;
  }

  /** Tells what can't be sent. */
  private async limitSendMax(
    { coin }: Wallet,
    info: SendMaxInfo,
    { minimum, maxLimit }: MarketInfo,
  ): Promise<number> {
    const most = this.toUnits(coin, maxLimit);
    if (info.amount > most) {
      await this.popup.showAlert(
        this.translate.instant('ShapeShift max limit reached'),
        `Maximum amount allowed is ${plain(maxLimit)}`,
      );
      return most;
    }
    if (info.amount < this.toUnits(coin, minimum)) {
      throw this.refusal(translatable('ShapeShift requires a minimum value of {{min}}'), {
        min: plain(minimum),
      });
    }
    const tell = (text: string, units: number) =>
      this.fill(text, {
        fee: plain(this.txFormat.satToUnit(units, coin)),
        coin: this.coins().from,
      });
    const texts = [
      tell(
        translatable('{{fee}} {{coin}} will be deducted for bitcoin networking fees.'),
        info.fee,
      ),
    ];
    if (info.utxosBelowFee > 0) texts.push(tell(EXCLUDED.belowFee, info.amountBelowFee));
    if (info.utxosAboveMaxSize > 0)
      texts.push(tell(EXCLUDED.aboveMaxSize, info.amountAboveMaxSize));
    await this.popup.showAlert(null, texts.join('\n'));
    return info.amount;
  }

  /** Gets an address to pay to, for as long as the countdown runs. */
  private async createShift(from: Wallet, to: Wallet, amount: number): Promise<ShiftOffer> {
    const { accessToken } = await this.ask<{ accessToken: string }>(
      (done) => this.shapeshift.init(done),
      this.translate.instant('Connect to ShapeShift Account'),
    );
    this.accessToken = accessToken;
    const data = {
      withdrawal: await this.getAddress(to),
      returnAddress: await this.getAddress(from),
      pair: this.getCoinPair(),
      token: accessToken,
      depositAmount: this.txFormat.satToUnit(amount, from.coin),
    };
    const shapeInfo = await this.ask<ShiftOffer>((done) => this.shapeshift.sendamount(data, done));
    const expiration = toNumber(shapeInfo.expiration);
    this.countDown.paymentTimeControl(expiration > MOST_SECONDS ? expiration : expiration * 1000);
    return shapeInfo;
  }

  private async createTx(
    wallet: Wallet,
    toAddress: string,
    amount: number,
    sendMax?: SendMaxInfo,
  ): Promise<Txp> {
    const message = this.memoFor(wallet, this.getTitle());
    try {
      return await this.walletProvider.createTx(wallet, {
        outputs: [{ toAddress, amount, message }],
        message,
        excludeUnconfirmedUtxos: !this.config.get().wallet.spendUnconfirmed,
        customData: { shapeShift: toAddress, service: 'shapeshift' },
        ...(sendMax
          ? { inputs: sendMax.inputs, fee: sendMax.fee }
          : { feeLevel: this.fees.getCurrentFeeLevel() }),
      });
    } catch (cause) {
      throw new Error(this.twcError.msg(cause), { cause });
    }
  }

  private async setFiatTotalAmount(from: CoinCode, to: CoinCode): Promise<void> {
    const { createdTx, withdrawal } = this.prepared()!;
    const toFiat = async (coin: CoinCode, units: number) =>
      Number((await this.txFormat.toFiat(coin, units, this.currencyIsoCode)) ?? 0);
    const fiatWithdrawal = await toFiat(to, withdrawal);
    const fiatAmount = await toFiat(from, createdTx.amount);
    const fiatFee = await toFiat(from, createdTx.fee);
    const fiatTotalAmount = fiatAmount + fiatFee;
    this.fiat.set({ fiatAmount, fiatFee, fiatTotalAmount, fiatWithdrawal });
  }

  // The payment

  /** Asks once more, pays, and keeps the swap. */
  async confirmTx(): Promise<void> {
    if (this.isAtWork) return;
    // It stays true once the payment is made: the page is on its way out then.
    this.isAtWork = true;
    const prepared = this.prepared();
    if (!prepared) {
      await this.showErrorAndBack(this.translate.instant('Transaction has not been created'));
      return;
    }
    this.hideSlideButton.set(true);
    if (!(await this.askToConfirm())) {
      this.endAttempt();
      this.hideSlideButton.set(false);
      this.isAtWork = false;
      return;
    }
    // Its timer may have stood still while the phone slept.
    this.countDown.setExpirationTime();
    if (this.paymentExpired()) {
      const text = this.translate.instant('This offer has expired. Please try again.');
      await this.showErrorAndBack(text);
      return;
    }
    const shift = this.toShift(prepared.shapeInfo);
    // Kept first: an app that is ended meanwhile must still know where the coins went.
    await this.save(shift);
    try {
      await this.pay(prepared.createdTx);
    } catch (error) {
      if (!(error instanceof UnsettledPayment)) await this.save(shift, { remove: true });
      this.logger.error(this.twcError.msg(error));
      await this.showErrorAndBack(
        error instanceof UnsettledPayment
          ? this.translate.instant(
              'The payment may have been sent. Please look at your wallet before you try again.',
            )
          : this.translate.instant('Could not send transaction'),
      );
      return;
    }
    this.onGoingProcess.set('connectingShapeshift');
    await this.saveShapeshiftData(shift);
    this.onGoingProcess.clear();
    await this.openFinishModal();
  }

  private askToConfirm(): Promise<boolean> {
    const { from: fromCoin, to: toCoin } = this.coins();
    const title = translatable('Confirm to shift {{fromCoin}} to {{toCoin}}');
    return this.popup.showConfirm(
      this.fill(title, { fromCoin, toCoin }),
      '',
      this.translate.instant('OK'),
      this.translate.instant('Cancel'),
    );
  }

  /** Fails with an `UnsettledPayment` while nobody knows whether the coins were sent. */
  private async pay(txp: Txp): Promise<void> {
    const wallet = this.fromWallet()!;
    if (!wallet.canSign) throw new Error('No signing proposal: No private key');
    try {
      await this.walletProvider.publishAndSign(wallet, txp);
    } catch (error) {
      if (isCancelled(error)) throw error;
      // Maybe only the answer got lost. If not, the payment must not lock the funds.
      const refusal = await this.walletProvider.removeTx(wallet, txp);
      const { TX_ALREADY_BROADCASTED, TX_NOT_FOUND } = this.twc.getErrors();
      if (refusal instanceof TX_ALREADY_BROADCASTED) return;
      const isGone = !refusal || refusal instanceof TX_NOT_FOUND;
      if (!isGone && error instanceof UnsettledPayment) throw error;
      throw new Error(this.twcError.msg(error), { cause: error });
    }
  }

  private async saveShapeshiftData(shift: ShiftRecord): Promise<void> {
    const status = await Promise.race([
      this.ask<ShiftStatus>((done) =>
        this.shapeshift.getStatus(shift.address, this.accessToken, done),
      ).catch(() => undefined),
      new Promise<undefined>((resolve) => setTimeout(resolve, STATUS_TIMEOUT)),
    ]);
    if (status) await this.save({ ...shift, ...toStatus(status) });
  }

  private toShift({ deposit, withdrawal }: ShiftOffer): ShiftRecord {
    return {
      address: deposit,
      withdrawal,
      date: Math.floor(Date.now() / 1000) * 1000,
      amount: this.texts()!.amountStr,
      rate: `${plain(this.rate)} ${this.coins().to} per ${this.coins().from}`,
      title: this.getTitle(),
      status: 'no_deposits',
      transaction: null,
      incomingCoin: null,
      incomingType: null,
      outgoingCoin: null,
      outgoingType: null,
    };
  }

  private save(shift: ShiftRecord, opts?: { remove: boolean }): Promise<void> {
    return new Promise((resolve) =>
      this.shapeshift.saveShapeshift(shift, opts, (error) => {
        if (error) this.logger.error('Could not save the shift:', error);
        else if (!opts) this.logger.debug(`Saved shift with status: ${shift.status}`);
        resolve();
      }),
    );
  }

  protected override async openFinishModal(): Promise<void> {
    const params = { finishText: 'Transaction Sent' };
    await this.overlays.openModal('FinishModalPage', params, FINISH_MODAL).closed;
    await this.stack.popToRoot({ animated: false });
    await this.stack.push('ShapeshiftPage', {}, { animated: false });
  }

  // Addresses

  /** As the service knows it. */
  private async getAddress(wallet: Wallet): Promise<string> {
    try {
      const address = await this.walletProvider.getAddress(wallet);
      return this.getLegacyAddressFormat(address, wallet.coin);
    } catch (cause) {
      throw new Error('Could not get address', { cause });
    }
  }

  /** That of Bitcoin. */
  private getLegacyAddressFormat(address: string, coin: CoinCode): string {
    return coin === 'btc' ? address : this.txFormat.toLegacyAddress(address);
  }

  private getNewAddressFormat(address: string, coin: CoinCode): string {
    return coin === 'btc' ? address : this.txFormat.toCashAddress(address);
  }

  // Texts

  private getTitle(): string {
    return `${this.coins().from} to ${this.coins().to}`;
  }

  /** "btc_bch" */
  private getCoinPair(): string {
    return `${this.coins().from}_${this.coins().to}`.toLowerCase();
  }

  protected formatFiat(value: number): string {
    return `${decimalText(value, 2, 2)} ${this.currencyIsoCode}`;
  }

  private fill(text: string, params: Record<string, string>): string {
    return this.replaceParameters.replace(this.translate.instant(text), params);
  }

  private refusal(text: string, params: Record<string, string>): Error {
    return new Error(this.fill(text, params));
  }

  private toUnits(coin: CoinCode, amount: number | string): number {
    return Number(this.txFormat.unitToSat(amount, coin));
  }

  /** @param missing is told when there is neither an answer nor an error. */
  private ask<T>(
    request: (done: (error?: unknown, answer?: T) => void) => void,
    missing = this.translate.instant(
      'ShapeShift is not available at this moment. Please, try again later.',
    ),
  ): Promise<T> {
    return new Promise((resolve, reject) =>
      request((error, answer) => {
        if (!error && answer) return resolve(answer);
        const failure = error instanceof HttpError ? error : { error };
        reject(new Error(error ? this.shapeshift.parseError(failure) : missing));
      }),
    );
  }

  private async showErrorAndBack(message: string, title?: string): Promise<void> {
    this.endAttempt();
    this.hideSlideButton.set(false);
    this.logger.error(message);
    if (this.page.destroyed) return;
    await this.popup.showAlert(title ?? this.translate.instant('Error'), message);
    await this.stack.pop();
  }
}

/** "0.0000005" */
function plain(coins: number | string): string {
  return plainAmount(`${coins}`) ?? '0';
}
