import { Directive, computed, inject, signal } from '@angular/core';
import type { CoinCode, SendMaxInfo, Txp, TxpRequest } from 'wallet-client';
import { decimalText } from '../../../models/decimals';
import { translatable } from '../../../models/translatable';
import type { Wallet } from '../../../models/wallet';
import { FeeProvider } from '../../../providers/fee/fee.provider';
import { ReplaceParametersProvider } from '../../../providers/replace-parameters/replace-parameters.provider';
import { UTXO_COINS } from '../../../providers/wallet/coins';
import type { ChosenFee } from '../choose-fee-level/choose-fee-level.page';
import { CoinName } from '../coin-name';
import type { PaymentRecord } from './payment-record';
import { PaymentPage } from './payment-page';

/** What a merchant's fee rate is compared with. */
const REFERENCE_LEVELS: Record<CoinCode, string> = {
  btc: 'urgent',
  bch: 'normal',
  eth: 'urgent',
  nvx: 'urgent',
};

/** How many times the reference a merchant may ask for without a warning. */
const HIGHEST_MERCHANT_FEE = 5;

const EXCLUDED = translatable({
  belowFee:
    'A total of {{amountBelowFeeStr}} {{coin}} were excluded. These funds come from UTXOs smaller than the network fee provided.',
  aboveMaxSize:
    'A total of {{amountAboveMaxSizeStr}} {{coin}} were excluded. The maximum size allowed for a transaction was exceeded.',
});

/**
 * Decides what a payment costs. The wallet service makes a dry run of it, whose fee the screen shows:
 * only what has one can be approved.
 */
@Directive()
export abstract class FeeDecision extends PaymentPage {
  /** Absent until the page is shown, and for an address that can't be paid. */
  readonly tx = signal<PaymentRecord | undefined>(undefined);
  /** What the payment costs from the chosen wallet. Without it nothing can be approved. */
  readonly dryRun = computed(() => this.wallet && this.tx()?.txp[this.wallet.id]);

  /** A rate that the user has typed is in force. */
  readonly usingCustomFee = signal(false);
  /** The merchant prescribes the rate. */
  readonly usingMerchantFee = signal(false);
  /** Once that was compared with the usual one. */
  readonly merchantFeeLabel = signal('');

  protected readonly feeProvider = inject(FeeProvider);
  protected readonly replaceParameters = inject(ReplaceParametersProvider);
  /** The call of `updateTx` that counts. What earlier ones find out comes too late. */
  private latestUpdate?: object;

  protected async chooseFeeLevel(): Promise<void> {
    const { coin, network, feeLevel, feeRate } = this.tx()!;
    if (coin === 'bch' || this.usingMerchantFee()) return;
    const customFeePerKB = this.usingCustomFee() ? feeRate : undefined;
    const params = { coin, network, feeLevel, customFeePerKB };
    const { data } = await this.overlays.openModal('ChooseFeeLevelPage', params).closed;
    if (data) await this.onFeeModalDismiss(data);
  }

  private async onFeeModalDismiss({ newFeeLevel, customFeePerKB }: ChosenFee): Promise<void> {
    const tx = this.tx()!;
    const before = { ...tx };
    const dryRunBefore = this.dryRun();
    const usedCustomFee = this.usingCustomFee();
    this.usingCustomFee.set(newFeeLevel === 'custom');
    // Without a dry run, the last try has failed.
    if (newFeeLevel === tx.feeLevel && !this.usingCustomFee() && dryRunBefore) return;
    tx.feeLevel = newFeeLevel;
    tx.feeLevelName = this.feeProvider.getFeeOpts()[newFeeLevel];
    if (customFeePerKB) tx.feeRate = Number(customFeePerKB);
    try {
      await this.updateTx(tx, this.wallet, { clearCache: true });
    } catch (error) {
      if (dryRunBefore) {
        // It can still be made as it was.
        Object.assign(tx, before);
        this.usingCustomFee.set(usedCustomFee);
      }
      this.showErrorInfoSheet(error);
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
      if (!isOutdated()) throw error;
    } finally {
      if (!isOutdated()) this.endUpdate();
    }
  }

  override ngOnDestroy(): void {
    super.ngOnDestroy();
    if (this.latestUpdate) this.endUpdate();
  }

  private endUpdate(): void {
    this.latestUpdate = undefined;
    this.onGoingProcess.clear();
  }

  /** Lets the wallet service build the payment as the record has it now. */
  protected async getTxp(tx: PaymentRecord, wallet: Wallet, dryRun: boolean): Promise<Txp> {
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
      ...this.toRequest(tx),
      dryRun,
      from: await this.walletProvider.getAddress(wallet),
    };
    return this.walletProvider.createTx(wallet, request);
  }

  private toRequest(tx: PaymentRecord): TxpRequest {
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
      ...(tx.recipientType === 'wallet' && { customData: { toWalletName: tx.name ?? null } }),
    };
  }

  protected showDryRun(tx: PaymentRecord, txp: Txp, terms: string): void {
    const { amount, fee, walletId } = txp;
    const feeTooHigh = this.isHighFee(amount, fee);
    if (feeTooHigh) this.showHighFeeSheet();
    const feeRatePerStr = this.getFeeRate(amount, fee).toFixed(2) + '%';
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
      });
    } catch (cause) {
      this.logger.warn('Error getting SendMax information:', cause);
      throw new Error(this.translate.instant('Error getting SendMax information'), { cause });
    }
  }

  /** Tells that the fee comes off the balance, and what can't be sent. */
  private showSendMaxWarning(wallet: Wallet, info: SendMaxInfo): void {
    const coin = wallet.coin.toUpperCase();
    const sheet = this.sheets.createInfoSheet('miner-fee-notice', {
      coinName: CoinName[coin],
      fee: this.toCoins(wallet, info.fee),
      coin,
      msg: this.verifyExcludedUtxos(wallet, info),
    });
    void sheet.present();
  }

  private verifyExcludedUtxos(wallet: Wallet, info: SendMaxInfo): string {
    const excluded = [
      info.utxosBelowFee > 0 && EXCLUDED.belowFee,
      info.utxosAboveMaxSize > 0 && EXCLUDED.aboveMaxSize,
    ];
    const params = {
      coin: wallet.coin.toUpperCase(),
      amountBelowFeeStr: this.toCoins(wallet, info.amountBelowFee),
      amountAboveMaxSizeStr: this.toCoins(wallet, info.amountAboveMaxSize),
    };
    return excluded
      .filter((text) => text !== false)
      .map((text) => this.replaceParameters.replace(this.translate.instant(text), params))
      .join('\n');
  }

  private toCoins({ coin }: Wallet, units: number): string {
    const { unitToSatoshi, unitDecimals } = this.config.getCoinOpts()[coin];
    return decimalText(units / unitToSatoshi, 0, unitDecimals)!;
  }
}

/** What the fee of a payment depends on. */
function termsOf({ amount, feeLevel, feeRate, sendMaxInfo }: PaymentRecord): string {
  return JSON.stringify([amount, feeLevel, feeRate, sendMaxInfo]);
}
