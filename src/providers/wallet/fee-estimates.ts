import { Injectable, inject } from '@angular/core';
import type { Utxo } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { FeeProvider } from '../fee/fee.provider';
import { answerOf } from '../twc/answer-of';

/** What a wallet's small outputs cost to spend. Amounts are in base units. */
export interface LowUtxos {
  allUtxos: Utxo[];
  lowUtxos: Utxo[];
  totalLow: number;
  /** The fee takes too much of what the wallet holds. */
  warning: boolean;
  /** To move all that the wallet holds. */
  minFee: number;
}

/** An output is low when its fee would take more than this part of it. */
const LOW_AMOUNT_RATIO = 0.15;
const TOTAL_LOW_WARNING_RATIO = 0.3;

/** Tells amounts that are hardly worth their fee. */
@Injectable({ providedIn: 'root' })
export class FeeEstimates {
  private readonly fee = inject(FeeProvider);

  async getLowAmount(wallet: Wallet): Promise<number> {
    return (await this.getMinFee(wallet)) / LOW_AMOUNT_RATIO;
  }

  /** If no more is said, of a payment that takes one of the wallet's outputs, and gives change. */
  async getMinFee(wallet: Wallet, nbInputs = 1, nbOutputs = 2): Promise<number> {
    const { coin, network } = wallet;
    const feePerKb = await this.fee.getFeeRate(coin, network, 'normal');
    return this.getEstimatedTxSize(wallet, nbInputs, nbOutputs) * Math.round(feePerKb! / 1000);
  }

  /** Bytes of a transaction. */
  getEstimatedTxSize(wallet: Wallet, nbInputs = 1, nbOutputs = 2): number {
    const overhead = 4 + 4 + 9 + 9;
    const inputs = nbInputs * this.getEstimatedSizeForSingleInput(wallet);
    return Math.round((overhead + inputs + 34 * nbOutputs) * 1.02);
  }

  getEstimatedSizeForSingleInput({ credentials, m, n }: Wallet): number {
    return credentials.addressType === 'P2PKH' ? 147 : m * 72 + n * 36 + 44;
  }

  async getLowUtxos(wallet: Wallet): Promise<LowUtxos> {
    const { coin } = wallet;
    const allUtxos = await answerOf<Utxo[]>((done) => wallet.getUtxos({ coin }, done));
    if (!allUtxos.length) throw new Error('No UTXOs');

    const minFee = await this.getMoveFee(wallet, allUtxos.length);
    const lowAmount = await this.getLowAmount(wallet);
    const lowUtxos = allUtxos.filter(({ satoshis }) => satoshis < lowAmount);
    return {
      allUtxos,
      lowUtxos,
      totalLow: sumOf(lowUtxos),
      warning: isDear(minFee, sumOf(allUtxos)),
      minFee,
    };
  }

  /** The warning of `getLowUtxos`. A status tells enough for it, without thousands of outputs. */
  async getLowUtxosWarning(wallet: Wallet): Promise<boolean> {
    const { utxoCount, totalAmount = 0 } = wallet.cachedStatus?.balance ?? {};
    if (utxoCount === undefined) return (await this.getLowUtxos(wallet)).warning;
    if (!utxoCount) throw new Error('No UTXOs');
    return isDear(await this.getMoveFee(wallet, utxoCount), totalAmount);
  }

  /** Of a payment of the whole balance: it takes all outputs of the wallet, and makes one. */
  private getMoveFee(wallet: Wallet, utxoCount: number): Promise<number> {
    return this.getMinFee(wallet, utxoCount, 1);
  }
}

function isDear(fee: number, total: number): boolean {
  return fee / total > TOTAL_LOW_WARNING_RATIO;
}

function sumOf(utxos: Utxo[]): number {
  return utxos.reduce((sum, { satoshis }) => sum + satoshis, 0);
}
