/*
 * Asks the wallet provider how much a wallet can send when it sends everything, and words what has
 * to stay behind. A caller first awaits `getInfo`, which settles the fee rate and then requests
 * the inputs, and can hand the result to `textsOfExcluded`. The two share no state, so the wallet
 * must be the same in both calls.
 */
import { Injectable, inject } from '@angular/core';
import type { PayProDetails, SendMaxInfo } from 'wallet-client';
import { coins } from 'wallet-client/coins';
import { coinText } from '../../models/amounts';
import { translatable } from '../../models/translatable';
import type { Wallet } from '../../models/wallet';
import { ConfigProvider } from '../../providers/config/config.provider';
import { FeeProvider } from '../../providers/fee/fee.provider';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { ReplaceParametersProvider } from '../../providers/replace-parameters/replace-parameters.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';

/**
 * The names in double braces must match the keys of `params` in `textsOfExcluded`.
 */
const EXCLUDED = translatable({
  belowFee:
    'A total of {{amountBelowFeeStr}} {{coin}} were excluded. These funds come from UTXOs smaller than the network fee provided.',
  aboveMaxSize:
    'A total of {{amountAboveMaxSizeStr}} {{coin}} were excluded. The maximum size allowed for a transaction was exceeded.',
});

/** Finds out what a wallet can send if it is to send all. */
@Injectable({ providedIn: 'root' })
export class SendMax {
  private readonly config = inject(ConfigProvider);
  private readonly fees = inject(FeeProvider);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly replaceParameters = inject(ReplaceParametersProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly walletProvider = inject(WalletProvider);

  /**
   * At the fee level that the user has chosen for all payments.
   * @param leastFeePerKb that a merchant asks for.
   * @param payee counts for eth, whose fee depends on it, and on the data that it gets.
   */
  async getInfo(
    wallet: Wallet,
    leastFeePerKb = 0,
    payee?: Pick<PayProDetails, 'toAddress' | 'data'>,
  ): Promise<SendMaxInfo> {
    const level = this.fees.getCurrentFeeLevel();
    const rate = await this.fees.getFeeRate(wallet.coin, wallet.network, level);
    // The higher rate wins: with 5000 asked for and a level rate of 3000, 5000 is used. If no rate
    // is known and nothing is asked for, `feePerKb` stays undefined instead of becoming 0.
    const feePerKb = leastFeePerKb > (rate ?? 0) ? leastFeePerKb : rate;
    // Set once the rate is there, and not cleared here, even on failure: that is left to the
    // caller.
    this.onGoingProcess.set('retrievingInputs');
    return this.walletProvider.getSendMaxInfo(wallet, {
      feePerKb,
      excludeUnconfirmedUtxos: !this.config.get().wallet.spendUnconfirmed,
      returnInputs: true,
      ...payee,
    });
  }

  /** Tells what stays behind all the same, if anything. */
  textsOfExcluded(
    { coin }: Wallet,
    {
      utxosBelowFee = 0,
      amountBelowFee = 0,
      utxosAboveMaxSize = 0,
      amountAboveMaxSize = 0,
    }: Partial<SendMaxInfo>,
  ): string[] {
    const toCoins = (units: number) => coinText(units, coin, 0, coins[coin].shownDigits)!;
    // The counts decide, not the amounts: 3 UTXOs below the fee and 0 above the size give one
    // text, and two zeros give an empty list.
    const excluded = [
      utxosBelowFee > 0 && EXCLUDED.belowFee,
      utxosAboveMaxSize > 0 && EXCLUDED.aboveMaxSize,
    ];
    const params = {
      coin: coin.toUpperCase(),
      amountBelowFeeStr: toCoins(amountBelowFee),
      amountAboveMaxSizeStr: toCoins(amountAboveMaxSize),
    };
    // Translated before the amounts go in, as the lookup needs the text with its placeholders
    // intact.
    return excluded
      .filter((text) => text !== false)
      .map((text) => this.replaceParameters.replace(this.translate.instant(text), params));
  }
}
