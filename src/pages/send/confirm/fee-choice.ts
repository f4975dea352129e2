import { inject, signal } from '@angular/core';
import type { CoinCode, SendMaxInfo, Txp, TxpRequest } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { coinText } from '../../../models/amounts';
import type { Wallet } from '../../../models/wallet';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { FeeProvider } from '../../../providers/fee/fee.provider';
import { Logger } from '../../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { TranslateProvider } from '../../../providers/translate/translate.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { UTXO_COINS } from '../../../providers/wallet/coins';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { getFeeRate, isHighFee } from '../../payment/miner-fee';
import { SendMax } from '../../payment/send-max';
import type { ChosenFee } from '../choose-fee-level/choose-fee-level.page';
import type { PaymentRecord } from './payment-record';

/** What a merchant's fee rate is compared with. */
const REFERENCE_LEVELS: Record<CoinCode, string> = {
  btc: 'urgent',
  bch: 'normal',
  eth: 'urgent',
  nvx: 'urgent',
};

/** How many times the reference a merchant may ask for without a warning. */
const HIGHEST_MERCHANT_FEE = 5;

/**
 * What a payment costs: by a level, a typed rate or that of a merchant. The wallet service makes a dry
 * run of it, whose fee the screen shows: only what has one can be approved.
 */
export class FeeChoice {
  /** A rate that the user has typed is in force. */
  readonly usingCustomFee = signal(false);
  /** The merchant prescribes the rate. */
  readonly usingMerchantFee = signal(false);
  /** Once that was compared with the usual one. */
  readonly merchantFeeLabel = signal('');

  private readonly feeProvider = inject(FeeProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly sendMax = inject(SendMax);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly walletProvider = inject(WalletProvider);

  /** The call of `updateTx` that counts. What earlier ones find out comes too late. */
  private latestUpdate?: object;

  /** Drops the answers that are still on their way. */
  stop(): void {
    if (this.latestUpdate) this.endUpdate();
  }

  /**
   * Whether there is no fee to choose: payments of Bitcoin Cash get through at any fee, and
   * merchants prescribe theirs.
   */
  isFixed({ coin }: PaymentRecord): boolean {
    return coin === 'bch' || this.usingMerchantFee();
  }

  useDefaultLevel(tx: PaymentRecord): void {
    if (this.usingMerchantFee()) return;
    tx.feeLevel = tx.coin === 'bch' ? 'normal' : this.feeProvider.getCurrentFeeLevel();
    tx.feeLevelName = this.feeProvider.getFeeOpts()[tx.feeLevel];
  }

  /** Lets the user choose a level or type a rate. Fails if the payment can't be made by it. */
  async choose(tx: PaymentRecord, wallet: Wallet | undefined): Promise<void> {
    const { coin, network, feeLevel, feeRate } = tx;
    const customFeePerKB = this.usingCustomFee() ? feeRate : undefined;
    const params = { coin, network, feeLevel, customFeePerKB };
    const { data } = await this.overlays.openModal('ChooseFeeLevelPage', params).closed;
    if (data) await this.onFeeModalDismiss(tx, wallet, data);
  }

  private async onFeeModalDismiss(
    tx: PaymentRecord,
    wallet: Wallet | undefined,
    { newFeeLevel, customFeePerKB }: ChosenFee,
  ): Promise<void> {
    const before = { ...tx };
    const dryRunBefore = wallet && tx.txp[wallet.id];
    const usedCustomFee = this.usingCustomFee();
    this.usingCustomFee.set(newFeeLevel === 'custom');
    // Without a dry run, the last try has failed.
    if (newFeeLevel === tx.feeLevel && !this.usingCustomFee() && dryRunBefore) return;
    tx.feeLevel = newFeeLevel;
    tx.feeLevelName = this.feeProvider.getFeeOpts()[newFeeLevel];
    if (customFeePerKB) tx.feeRate = Number(customFeePerKB);
    try {
      await this.updateTx(tx, wallet, { clearCache: true });
    } catch (error) {
      if (dryRunBefore) {
        // The payment can still be made at the fee of before.
        Object.assign(tx, before);
        this.usingCustomFee.set(usedCustomFee);
      }
      throw error;
    }
  }

  /**
   * Brings the dry run of this wallet up to date. An earlier one serves on if nothing has changed,
   * but none outlives a failure.
   * @param opts.clearCache drops those of the other wallets too.
   */
  async updateTx(
    tx: PaymentRecord,
    wallet: Wallet | undefined,
    opts: { clearCache?: boolean } = {},
  ): Promise<void> {
    if (opts.clearCache) tx.txp = {};
    if (!wallet) return;
    const update = (this.latestUpdate = {});
    const isOutdated = () => update !== this.latestUpdate;
    // Taken out, so that nobody approves a fee that is being decided.
    const { [wallet.id]: held, ...others } = tx.txp;
    tx.txp = others;
    tx.sendMaxInfo = undefined;
    if (tx.sendMax) tx.amount = '0';

    this.onGoingProcess.set('calculatingFee');
    try {
      const rate = await this.fetchRate(tx, wallet);
      if (isOutdated()) return;
      this.applyRate(tx, rate);
      if (tx.sendMax) {
        const info = await this.getSendMaxInfo(tx, wallet);
        if (isOutdated()) return;
        if (info.amount <= 0) {
          throw new Error(this.translate.instant('Not enough funds for fee'));
        }
        tx.sendMaxInfo = info;
        tx.amount = info.exact.amount;
        this.showSendMaxWarning(wallet, info);
      }
      const terms = termsOf(tx);
      if (held?.terms === terms) {
        tx.txp = { ...tx.txp, [wallet.id]: held };
        return;
      }
      const txp = await this.getTxp(tx, wallet, true);
      if (!isOutdated()) this.showDryRun(tx, txp, terms);
    } catch (error) {
      if (isOutdated()) return;
      const { FEE_TOO_LOW } = this.twc.getErrors();
      const isOldPrice = error instanceof FEE_TOO_LOW && this.usingMerchantFee() && !tx.paypro;
      if (!isOldPrice) throw error;
      // A link may be older than what the network charges now. No merchant waits for its price.
      this.usingMerchantFee.set(false);
      this.merchantFeeLabel.set('');
      this.useDefaultLevel(tx);
      await this.updateTx(tx, wallet, opts);
    } finally {
      if (!isOutdated()) this.endUpdate();
    }
  }

  private endUpdate(): void {
    this.latestUpdate = undefined;
    this.onGoingProcess.clear();
  }

  /** Lets the wallet service build the payment as the record has it now. */
  async getTxp(tx: PaymentRecord, wallet: Wallet, dryRun: boolean): Promise<Txp> {
    if (tx.description && !wallet.credentials.sharedEncryptingKey) {
      throw new Error(
        this.translate.instant(
          'Could not add message to imported wallet without shared encrypting key',
        ),
      );
    }
    const isExact = Number(tx.amount) <= Number.MAX_SAFE_INTEGER;
    if (!isExact && UTXO_COINS[tx.coin.toUpperCase()]) {
      throw new Error(this.translate.instant('Amount too big'));
    }
    const request = {
      ...this.toRequest(tx, wallet),
      dryRun,
      // With unknown velkers it gives none to receive with. It can pay: only its true velkers' keys fit.
      from: wallet.areMembersKnown() ? await this.walletProvider.getAddress(wallet) : undefined,
    };
    return this.walletProvider.createTx(wallet, request);
  }

  private toRequest(tx: PaymentRecord, { n }: Wallet): TxpRequest {
    const { sendMaxInfo, description: message } = tx;
    const usesRate = this.usingCustomFee() || this.usingMerchantFee();
    const fee = usesRate ? { feePerKb: tx.feeRate } : { feeLevel: tx.feeLevel };
    return {
      outputs: (tx.recipients ?? [tx]).map(({ toAddress, amount }) => ({
        toAddress,
        amount: amount!,
        message,
      })),
      ...(sendMaxInfo ? { inputs: sendMaxInfo.inputs, fee: sendMaxInfo.exact.fee } : fee),
      message,
      payProUrl: tx.payProUrl,
      excludeUnconfirmedUtxos: !tx.spendUnconfirmed,
      data: tx.data,
      // Kept out of shared wallets, as other velkers would read the name.
      ...(tx.recipientType === 'wallet' &&
        n === 1 && { customData: { toWalletName: tx.name ?? null } }),
    };
  }

  showDryRun(tx: PaymentRecord, txp: Txp, terms: string): void {
    const { amount, fee, walletId } = txp;
    const feeTooHigh = isHighFee(amount, fee);
    if (feeTooHigh) this.showHighFeeSheet();
    const feeRatePerStr = getFeeRate(amount, fee).toFixed(2) + '%';
    tx.txp = { ...tx.txp, [walletId]: { ...txp, terms, feeTooHigh, feeRatePerStr } };
    if (tx.paypro) tx.paypro = { ...tx.paypro, host: new URL(tx.paypro.payProUrl).host };
  }

  private async fetchRate(tx: PaymentRecord, { coin }: Wallet): Promise<number | undefined> {
    const level = this.usingMerchantFee() ? REFERENCE_LEVELS[coin] : tx.feeLevel!;
    try {
      return await this.feeProvider.getFeeRate(coin, tx.network, level);
    } catch (cause) {
      this.logger.warn('Error getting fee rate:', cause);
      throw new Error(this.translate.instant('Error getting fee rate'), { cause });
    }
  }

  private applyRate(tx: PaymentRecord, rate: number | undefined): void {
    if (this.usingMerchantFee()) {
      const isHigh = tx.feeRate! > HIGHEST_MERCHANT_FEE * rate!;
      if (isHigh && tx.network !== 'testnet') this.showHighFeeSheet();
      this.merchantFeeLabel.set(this.translate.instant('This payment requires a miner fee of:'));
    } else if (this.usingCustomFee()) {
      tx.feeLevelName = this.translate.instant('Custom');
    } else {
      tx.feeLevelName = this.feeProvider.getFeeOpts()[tx.feeLevel!];
      tx.feeRate = rate;
    }
  }

  private async getSendMaxInfo(tx: PaymentRecord, wallet: Wallet): Promise<SendMaxInfo> {
    this.onGoingProcess.set('retrievingInputs');
    try {
      return await this.walletProvider.getSendMaxInfo(wallet, {
        feePerKb: tx.feeRate,
        excludeUnconfirmedUtxos: !tx.spendUnconfirmed,
        returnInputs: true,
        toAddress: tx.toAddress,
        data: tx.data,
      });
    } catch (cause) {
      this.logger.warn('Error getting SendMax information:', cause);
      throw new Error(this.translate.instant('Error getting SendMax information'), { cause });
    }
  }

  private showHighFeeSheet(): void {
    void this.sheets.createInfoSheet('miner-fee').present();
  }

  /** Tells that the fee comes off the balance, and what can't be sent. */
  private showSendMaxWarning(wallet: Wallet, info: SendMaxInfo): void {
    const coin = wallet.coin.toUpperCase();
    const sheet = this.sheets.createInfoSheet('miner-fee-notice', {
      coinName: coins[wallet.coin].name,
      fee: coinText(info.fee, wallet.coin, 0, coins[wallet.coin].shownDigits)!,
      coin,
      msg: this.sendMax.textsOfExcluded(wallet, info).join('\n'),
    });
    void sheet.present();
  }
}

/** What the fee of a payment depends on. */
function termsOf({ amount, feeLevel, feeRate, sendMaxInfo }: PaymentRecord): string {
  return JSON.stringify([amount, feeLevel, feeRate, sendMaxInfo]);
}
