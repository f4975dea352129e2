/*
 * Prepares a swap between two wallets and pays for it. On entering, `prepare` first settles an
 * earlier payment for the same two wallets; otherwise it reads the market, checks the amount, gets
 * an offer and creates the transaction, which it leaves in `prepared`. `confirmTx` asks the user
 * and hands that transaction to `Payments`, with callbacks that store the swap and refuse an
 * expired offer. It ends in the finish modal, back on the page, or in an error that closes it.
 * `isAtWork` keeps the two from overlapping.
 */
import { Component, DestroyRef, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonButton, IonItem, IonLabel, IonList, IonListHeader, IonSpinner } from '@ionic/angular';
import type { CoinCode, SendMaxInfo, Txp } from 'wallet-client';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { isCancelled } from '../../../../models/cancelled';
import { decimalText, plainAmount, toNumber } from '../../../../models/decimals';
import { translatable } from '../../../../models/translatable';
import type { Wallet } from '../../../../models/wallet';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import { HttpError } from '../../../../platform/http/http';
import { ActionSheetProvider } from '../../../../providers/action-sheet/action-sheet.provider';
import { ConfigProvider } from '../../../../providers/config/config.provider';
import { FeeProvider } from '../../../../providers/fee/fee.provider';
import { Logger } from '../../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../../providers/on-going-process/on-going-process.provider';
import { Payments } from '../../../../providers/payments/payments.provider';
import { Worth } from '../../../../providers/payments/worth';
import { PlatformProvider } from '../../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { ProfileProvider } from '../../../../providers/profile/profile.provider';
import { ReplaceParametersProvider } from '../../../../providers/replace-parameters/replace-parameters.provider';
import {
  type MarketInfo,
  ShapeshiftProvider,
  type ShiftOffer,
  type ShiftRecord,
  type ShiftStatus,
} from '../../../../providers/shapeshift/shapeshift.provider';
import { TranslateProvider } from '../../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../../providers/twc-error/twc-error.provider';
import { TxFormatProvider } from '../../../../providers/tx-format/tx-format.provider';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { PAGE_FRAME } from '../../../page-frame';
import { ExpiryCountdown } from '../../../payment/expiry-countdown';
import { memoFor } from '../../../payment/invoice-payment';
import { getFeeRate, isHighFee } from '../../../payment/miner-fee';
import { type MadePayment, PaymentFinish } from '../../../payment/payment-finish';
import { PaymentScreen } from '../../../payment/payment-screen';
import { SendMax } from '../../../payment/send-max';
import { ApprovalFooter } from '../../../slide-to-accept/approval-footer.component';
import { toStatus } from '../shift-status';

/** Amounts of a proposal that was made, in base units. */
interface Prepared {
  createdTx: Txp;
  shapeInfo: ShiftOffer;
  /**
   * Counted in units of the receiving coin, while `createdTx` counts in those of the paying one.
   */
  withdrawal: number;
}

/** The service tells a time in seconds or, above this, in milliseconds. */
const MOST_SECONDS = 1e11;
/** In ms. The list of swaps asks again. */
const STATUS_TIMEOUT = 5000;

/** The last look at a swap, and the payment to the service that starts it. */
@Component({
  selector: 'page-shapeshift-confirm',
  imports: [
    ApprovalFooter,
    IonButton,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    IonSpinner,
    PAGE_FRAME,
    TranslatePipe,
  ],
  templateUrl: './shapeshift-confirm.page.html',
})
export class ShapeshiftConfirmPage {
  readonly id = input.required<string>();
  readonly toWalletId = input.required<string>();
  /** In coins. Null when all is to be sent. */
  readonly amount = input.required<number | null>();
  readonly useSendMax = input.required<boolean>();

  private readonly profile = inject(ProfileProvider);
  /**
   * Undefined if the profile has no such wallet; `prepare` refuses to go on then.
   */
  readonly fromWallet = computed(() => this.profile.getWallet(this.id()));
  readonly toWallet = computed(() => this.profile.getWallet(this.toWalletId()));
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
    // Both wallets exist here, because `prepare` checks them before it sets `prepared`.
    const [from, to] = [this.fromWallet()!.coin, this.toWallet()!.coin];
    return {
      amountStr: this.txFormat.formatAmountStr(from, amount)!,
      feeStr: this.txFormat.formatAmountStr(from, fee)!,
      feeRatePerStr: `${getFeeRate(amount, fee).toFixed(2)}%`,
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

  private readonly footer = viewChild(ApprovalFooter);
  /**
   * Gets the signal and not the footer itself, which does not exist before the view is made.
   */
  private readonly screen = new PaymentScreen(this.footer);
  protected readonly hideSlideButton = this.screen.hideSlideButton;
  /**
   * Gets a function, because a required input can't be read yet while the class is being built.
   */
  private readonly countDown = new ExpiryCountdown(() => this.fromWallet());
  protected readonly paymentExpired = this.countDown.expired;
  protected readonly remainingTimeStr = this.countDown.remaining;
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;

  private readonly config = inject(ConfigProvider);
  private readonly fees = inject(FeeProvider);
  private readonly finish = inject(PaymentFinish);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly page = inject(DestroyRef);
  private readonly payments = inject(Payments);
  private readonly popup = inject(PopupProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly sendMax = inject(SendMax);
  private readonly shapeshift = inject(ShapeshiftProvider);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly walletProvider = inject(WalletProvider);
  private readonly worth = inject(Worth);

  /**
   * Set by `createShift` and needed again after the payment, to ask for the swap's status.
   */
  private accessToken = '';
  /**
   * Coins paid out for one coin paid in. `prepare` sets it before `checkAmount` multiplies by it.
   */
  private rate = 0;
  /** A second tap must not pay twice, nor a look at another tab ask for a second offer. */
  private isAtWork = false;

  constructor() {
    this.page.onDestroy(() => this.countDown.stop());
    this.logger.info('Loaded: ShapeshiftConfirmPage');
  }

  ionViewWillEnter(): void {
    this.screen.enter();
  }

  ionViewWillLeave(): void {
    this.screen.leave();
  }

  async ionViewDidEnter(): Promise<void> {
    if (this.isAtWork) return;
    this.isAtWork = true;
    // Takes the old offer away while a new one is fetched, so that `confirmTx` can't pay to an
    // address from an earlier visit.
    this.prepared.set(undefined);
    await this.prepare();
    this.isAtWork = false;
  }

  async cancel(): Promise<void> {
    await this.stack.popToRoot({ animated: false });
  }

  // What is to be paid

  private async prepare(): Promise<void> {
    const [from, to] = [this.fromWallet(), this.toWallet()];
    let title: string | undefined;
    try {
      if (!from || !to) throw new Error(this.translate.instant('No wallet found'));
      // Comes before any request for an offer: if a payment for these wallets was already made, it
      // is told instead of starting another.
      const earlier = await this.payments.settle(this.purpose());
      if (earlier) {
        // The list of swaps has it.
        await this.openFinishModal({ isEarlier: true, txp: earlier.txp });
        return;
      }
      const market = await this.ask<MarketInfo>((done) =>
        this.shapeshift.getMarketInfo(this.getCoinPair(), done),
      );
      // The user may have left during the request. Going on would show alerts and ask for an offer
      // that nobody waits for.
      if (this.page.destroyed) return;
      this.rate = toNumber(market.rate);
      this.withdrawalFee.set(plain(market.minerFee));
      // Undefined means that the user chose the amount; the steps below branch on this.
      const sendMax = this.useSendMax() ? await this.getSendMaxInfo(from) : undefined;
      const amount = sendMax
        ? await this.limitSendMax(from, sendMax, market)
        : this.checkAmount(from, market);

      this.onGoingProcess.set('connectingShapeshift');
      const shapeInfo = await this.createShift(from, to, amount);
      // The offer's address is turned into the form that the paying wallet uses.
      const toAddress = this.getNewAddressFormat(shapeInfo.deposit, from.coin);
      // Set only now: failures up to here are shown under the plain "Error", later ones under this
      // title.
      title = this.translate.instant('Could not create transaction');
      const expires = expiryOf(shapeInfo);
      const createdTx = await this.createTx(from, { toAddress, amount, expires }, sendMax);
      const withdrawal = this.toUnits(to.coin, shapeInfo.withdrawalAmount);
      this.onGoingProcess.clear();
      // Comes after all the steps that can refuse the swap, since this is what opens the way to
      // confirming.
      this.prepared.set({ createdTx, shapeInfo, withdrawal });
      if (isHighFee(createdTx.amount, createdTx.fee)) {
        // Not awaited, so the fiat amounts are filled in while the sheet is open.
        void this.sheets.createInfoSheet('miner-fee').present();
      }
      await this.setFiatTotalAmount(from.coin, to.coin);
    } catch (error) {
      await this.showErrorAndBack(this.twcError.msg(error), title);
    }
  }

  /** Takes only what the service swaps, and what is worth its fee. */
  private checkAmount({ coin }: Wallet, { minimum, maxLimit, minerFee }: MarketInfo): number {
    // Null belongs to sending all, which takes the other branch in `prepare`, so there is a number
    // here.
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
    // Compares in the payout coin, since the service takes its fee there. Rounding removes the
    // noise of floating point: 0.1 at a rate of 3 gives 0.30000000000000004, which becomes 0.3 and
    // is refused if the fee is 0.3.
    if (Number((amount * this.rate).toFixed(8)) <= toNumber(minerFee)) {
      throw this.refusal(translatable('Not enough funds for fee {{shiftFee}}'), {
        shiftFee: plain(minerFee),
      });
    }
    // The limits are compared in coins, but the result is in base units: 0.02 BTC gives 2,000,000.
    return this.toUnits(coin, amount);
  }

  private async getSendMaxInfo(wallet: Wallet): Promise<SendMaxInfo> {
    this.onGoingProcess.set('calculatingSendMax');
    let info: SendMaxInfo;
    try {
      info = await this.sendMax.getInfo(wallet);
    } catch (cause) {
      // The log keeps the cause, while the user gets a general text.
      this.logger.error('ShapeShift: could not get SendMax info', cause);
      throw new Error(this.translate.instant('Error getting SendMax information'), { cause });
    } finally {
      this.onGoingProcess.clear();
    }
    this.logger.debug('Send max info', info);
    // An amount of 0 means that the fee would use up all there is.
    if (!info.amount) throw new Error(this.translate.instant('Not enough funds for fee'));
    return info;
  }

  /** Tells what can't be sent. */
  private async limitSendMax(
    wallet: Wallet,
    info: SendMaxInfo,
    { minimum, maxLimit }: MarketInfo,
  ): Promise<number> {
    const { coin } = wallet;
    const most = this.toUnits(coin, maxLimit);
    // A wallet above the limit swaps just the limit: with 3 BTC to send and a limit of 1 BTC, the
    // result is 100,000,000.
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
    const fee = this.fill(
      translatable('{{fee}} {{coin}} will be deducted for bitcoin networking fees.'),
      { fee: plain(this.txFormat.satToUnit(info.fee, coin)), coin: this.coins().from },
    );
    const excluded = this.sendMax.textsOfExcluded(wallet, info);
    // Awaited before the offer is requested, so that reading this does not use up the offer's
    // time.
    await this.popup.showAlert(null, [fee, ...excluded].join('\n'));
    return info.amount;
  }

  /** Gets an address to pay to, for as long as the countdown runs. */
  private async createShift(from: Wallet, to: Wallet, amount: number): Promise<ShiftOffer> {
    // The token comes first, because the request for an offer has to carry it.
    const { accessToken } = await this.ask<{ accessToken: string }>(
      (done) => this.shapeshift.init(done),
      this.translate.instant('Connect to ShapeShift Account'),
    );
    this.accessToken = accessToken;
    // The payout goes to the receiving wallet, and the return address belongs to the paying one.
    // `depositAmount` is in coins again.
    const data = {
      withdrawal: await this.getAddress(to),
      returnAddress: await this.getAddress(from),
      pair: this.getCoinPair(),
      token: accessToken,
      depositAmount: this.txFormat.satToUnit(amount, from.coin),
    };
    const shapeInfo = await this.ask<ShiftOffer>((done) => this.shapeshift.sendamount(data, done));
    // The pair and the amount may be missing from the answer and then count as agreed. The payout
    // address has no such default: without it the offer is refused.
    const { withdrawal, pair = data.pair, depositAmount = data.depositAmount } = shapeInfo;
    // Coins sent on a wrong offer would go to another address or buy another coin. Case does not
    // matter in the pair, and the amount may come as text: "BTC_BCH" and "0.02" match "btc_bch"
    // and 0.02.
    const isAsked =
      withdrawal === data.withdrawal &&
      pair.toLowerCase() === data.pair &&
      Number(depositAmount) === data.depositAmount;
    if (!isAsked) {
      throw new Error(this.translate.instant('The offer differs from what was asked for.'));
    }
    // The countdown starts only for an offer that has passed the check.
    this.countDown.paymentTimeControl(expiryOf(shapeInfo));
    return shapeInfo;
  }

  private async createTx(
    wallet: Wallet,
    { toAddress, amount, expires }: { toAddress: string; amount: number; expires: number },
    sendMax?: SendMaxInfo,
  ): Promise<Txp> {
    const message = memoFor(wallet, this.getTitle());
    try {
      // Sending all reuses the inputs and the fee found before, because a newly estimated fee
      // could push the total above what the wallet has. Otherwise the current fee level decides.
      return await this.walletProvider.createTx(wallet, {
        outputs: [{ toAddress, amount, message }],
        message,
        excludeUnconfirmedUtxos: !this.config.get().wallet.spendUnconfirmed,
        // `Payments` heeds the time: those who sign later don't see the offer.
        customData: { shapeShift: toAddress, service: 'shapeshift', expires },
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
    // A coin without a rate counts as 0, which is also what the signal starts with.
    const toFiat = async (coin: CoinCode, units: number) =>
      Number((await this.txFormat.toFiat(coin, units, this.currencyIsoCode)) ?? 0);
    // The payout is valued by the receiving coin's rate, the amount and the fee by the paying
    // coin's.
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
    // Saying no changes nothing: the offer stays, and the user can slide again.
    if (!(await this.askToConfirm())) {
      this.stayHere();
      return;
    }
    // Built before the payment, because `keep` has to store it before the coins can move.
    const shift = this.toShift(prepared.shapeInfo);
    const payment = await this.payments.make({
      wallet: this.fromWallet()!,
      purpose: this.purpose(),
      needsKey: true,
      // Uses the transaction from `prepare`, so what is paid is exactly what the page showed.
      create: () => Promise.resolve(prepared.createdTx),
      // An app that is ended meanwhile must still know where the coins went.
      keep: () => this.save(shift),
      // The offer can run out while the user types a password, so one check at the start would not
      // do.
      requireOpen: () => this.requireOffer(),
      // An earlier offer has another address, which may be closed by now.
      fits: ({ id }) => id === prepared.createdTx.id,
    });
    if (payment.end === 'made') {
      this.onGoingProcess.set('connectingShapeshift');
      // Comes after the payment and can't undo it: failures in here are swallowed or logged.
      await this.saveShapeshiftData(shift);
      this.onGoingProcess.clear();
      await this.openFinishModal(payment);
      return;
    }
    const reason = this.twcError.msg(payment.reason);
    // Only a payment that surely was not made takes its swap off the list. With "unknown" the
    // coins may be on their way, and the entry is what tells the user where to.
    if (payment.end === 'not made') await this.update(shift, { remove: true });
    // A user who gave up, for instance at the password, sees no error and can confirm the same
    // offer again.
    if (isCancelled(payment.reason)) {
      this.stayHere();
      return;
    }
    // In these two cases the reason itself matters to the user: the coins may have been sent, or a
    // new offer is needed.
    if (payment.end === 'unknown' || this.paymentExpired()) {
      await this.showErrorAndBack(reason);
      return;
    }
    // Other reasons go to the log, and the user gets a general text.
    this.logger.error(reason);
    await this.showErrorAndBack(this.translate.instant('Could not send transaction'));
  }

  private requireOffer(): void {
    if (!this.countDown.hasExpired()) return;
    // Throwing is how `Payments` learns that it must not go on.
    throw new Error(this.translate.instant('This offer has expired. Please try again.'));
  }

  /** One swap between two wallets at a time: nobody means to pay twice by trying again. */
  private purpose(): string {
    // The amount is left out on purpose: 0.02 and 0.03 between the same wallets are one purpose,
    // while the opposite direction is another.
    return `swap ${this.id()} to ${this.toWalletId()}`;
  }

  private askToConfirm(): Promise<boolean> {
    const { from: fromCoin, to: toCoin } = this.coins();
    const title = translatable('Confirm to shift {{fromCoin}} to {{toCoin}}');
    return this.popup.showConfirm(
      this.fill(title, { fromCoin, toCoin }),
      this.warningOf(this.prepared()!),
      this.translate.instant('OK'),
      this.translate.instant('Cancel'),
      this.page,
    );
  }

  /** Names both amounts if the offer is a bad one, or if nobody can tell. Empty otherwise. */
  private warningOf({ createdTx, withdrawal }: Prepared): string {
    const payout = this.worth.of(this.toWallet()!.coin, withdrawal, this.currencyIsoCode);
    const { coin, amount } = createdTx;
    const price = { value: payout ?? 0, currency: this.currencyIsoCode };
    const excess = this.worth.excess(coin, amount, price);
    // Without a comparison the user is warned too: silence needs both a known excess and one that
    // is no loss.
    if (excess !== undefined && !this.worth.isLoss(excess)) return '';
    const { amountStr, withdrawalStr } = this.texts()!;
    // Undefined without a rate; `withWorth` then names the coins alone.
    const value = this.worth.of(coin, amount, this.currencyIsoCode);
    return this.fill(
      excess === undefined
        ? translatable('You give {{given}} and get {{got}}. There is no current rate to compare.')
        : translatable('This is a bad offer: you give {{given}} and get {{got}}.'),
      { given: this.withWorth(amountStr, value), got: this.withWorth(withdrawalStr, payout) },
    );
  }

  private async saveShapeshiftData(shift: ShiftRecord): Promise<void> {
    // Whichever ends first wins: an answer, a failure turned into undefined, or the timeout. The
    // finish modal thus waits 5 seconds at most for the status.
    const status = await Promise.race([
      this.ask<ShiftStatus>((done) =>
        this.shapeshift.getStatus(shift.address, this.accessToken, done),
      ).catch(() => undefined),
      new Promise<undefined>((resolve) => setTimeout(resolve, STATUS_TIMEOUT)),
    ]);
    // The news is spread last, so it replaces the starting status. Without news the stored entry
    // stays as it was.
    if (status) await this.update({ ...shift, ...toStatus(status) });
  }

  private toShift({ deposit, withdrawal }: ShiftOffer): ShiftRecord {
    // Describes a swap before its payment, hence "no_deposits" and the empty transaction fields.
    // The date is cut to whole seconds: 1,773,576,000,789 becomes 1,773,576,000,000.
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
    return new Promise((resolve, reject) =>
      this.shapeshift.saveShapeshift(shift, opts, (error) => {
        // The rejection matters to `keep`: a swap that can't be stored must not be paid.
        if (error) return reject(new Error('Could not save the shift', { cause: error }));
        if (!opts) this.logger.debug(`Saved shift with status: ${shift.status}`);
        resolve();
      }),
    );
  }

  /** The list of swaps comes by any news that is lost here. */
  private async update(...news: Parameters<typeof this.save>): Promise<void> {
    // Logs a failure instead of passing it on, unlike `keep`: the payment's end is already settled
    // when this runs.
    await this.save(...news).catch((error) => this.logger.error(error));
  }

  private async openFinishModal(payment: Pick<MadePayment, 'isEarlier' | 'txp'>): Promise<void> {
    // A pending proposal still waits for other signatures, so it must not be called sent.
    const isLeft = payment.txp?.status === 'pending';
    const finishText = isLeft ? this.translate.instant('Proposal created') : 'Transaction Sent';
    const isGone = await this.finish.tellEnd(this.screen, this.purpose(), payment, { finishText });
    if (isGone) return;
    // Goes to the root first, so that the way back from the list does not lead to this finished
    // swap.
    await this.stack.popToRoot({ animated: false });
    await this.stack.push('ShapeshiftPage', {}, { animated: false });
  }

  // Addresses

  /** The wallet's address, in the form that the service knows. */
  private async getAddress(wallet: Wallet): Promise<string> {
    try {
      const address = await this.walletProvider.getAddress(wallet);
      // Converted for the service; `prepare` turns the deposit address the other way.
      return this.getLegacyAddressFormat(address, wallet.coin);
    } catch (cause) {
      throw new Error('Could not get address', { cause });
    }
  }

  /** The address in the form of Bitcoin. */
  private getLegacyAddressFormat(address: string, coin: CoinCode): string {
    return coin === 'btc' ? address : this.txFormat.toLegacyAddress(address);
  }

  private getNewAddressFormat(address: string, coin: CoinCode): string {
    // Bitcoin addresses pass unchanged both here and in the method above; only the other coin has
    // two forms.
    return coin === 'btc' ? address : this.txFormat.toCashAddress(address);
  }

  // Texts

  private getTitle(): string {
    return `${this.coins().from} to ${this.coins().to}`;
  }

  /** "btc_bch" */
  private getCoinPair(): string {
    // Lower case matters: `createShift` compares the offer's pair with this text.
    return `${this.coins().from}_${this.coins().to}`.toLowerCase();
  }

  /** "0.01 BTC (400.00 USD)", or the coins alone without a rate. */
  protected withWorth(coins: string, value?: number): string {
    // A worth of 0 is left out as well, since it says no more than a missing one.
    return value ? `${coins} (${this.formatFiat(value)})` : coins;
  }

  protected formatFiat(value: number): string {
    return `${decimalText(value, 2, 2)} ${this.currencyIsoCode}`;
  }

  private fill(text: string, params: Record<string, string>): string {
    // Translates before filling in: the dictionary knows the text with its placeholders, not with
    // the values.
    return this.replaceParameters.replace(this.translate.instant(text), params);
  }

  private refusal(text: string, params: Record<string, string>): Error {
    // Returns the error and leaves the `throw` to the caller, where the compiler can see that the
    // path ends.
    return new Error(this.fill(text, params));
  }

  private toUnits(coin: CoinCode, amount: number | string): number {
    // Accepts text too, since the service's limits and payouts may come as such.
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
        // An answer counts only without an error. When both are missing, the promise still has to
        // settle, which the `missing` text takes care of.
        if (!error && answer) return resolve(answer);
        // `parseError` gets an HTTP error as it is, and anything else wrapped in an object under
        // `error`.
        const failure = error instanceof HttpError ? error : { error };
        reject(new Error(error ? this.shapeshift.parseError(failure) : missing));
      }),
    );
  }

  /** Lets the user confirm the swap again. */
  private stayHere(): void {
    // Undoes what `confirmTx` did at its start. Without the last step the guard would ignore every
    // further slide.
    this.screen.end();
    this.hideSlideButton.set(false);
    this.isAtWork = false;
  }

  private async showErrorAndBack(message: string, title?: string): Promise<void> {
    this.screen.end();
    this.hideSlideButton.set(false);
    this.logger.error(message);
    // After the page is gone, the log entry is all that remains: an alert would appear over some
    // other page.
    if (this.page.destroyed) return;
    await this.popup.showAlert(title ?? this.translate.instant('Error'), message);
    // The guard takes over the result of closing, so while it is true, further taps on this page
    // do nothing.
    this.isAtWork = await this.screen.close();
  }
}

/** In ms. */
function expiryOf({ expiration }: ShiftOffer): number {
  const time = toNumber(expiration);
  // 1,773,576,000 is below the limit, so it is in seconds and gets multiplied by 1000;
  // 1,773,576,000,000 is above it and stays.
  return time > MOST_SECONDS ? time : time * 1000;
}

/** "0.0000005" */
function plain(coins: number | string): string {
  // JavaScript writes 0.0000005 as "5e-7", which is not fit for a message. What `plainAmount`
  // can't turn into an amount becomes "0".
  return plainAmount(`${coins}`) ?? '0';
}
