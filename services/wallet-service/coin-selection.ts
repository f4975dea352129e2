import { sumOf, type Utxo } from './funds';

export interface Selection {
  inputs: Utxo[];
  fee: bigint;
  /** Nothing when the rest is too small to be an output: then it is part of the fee. */
  change: bigint;
}

/**
 * Chooses what pays `amount` and its fee, with few inputs and little change. Undefined when the
 * outputs don't suffice. `feeOf` gives the fee by the number of inputs, with or without change.
 *
 * All that is exposed is among the inputs: the network then takes either this payment or the one that
 * a merchant has kept.
 */
export function selectInputs(
  utxos: readonly Utxo[],
  amount: bigint,
  feeOf: (inputCount: number, withChange: boolean) => bigint,
  dust: bigint,
): Selection | undefined {
  const sorted = utxos.toSorted(
    (a, b) => Number(b.exposed) - Number(a.exposed) || Number(b.amount - a.amount),
  );
  let total = 0n;
  for (const [i, utxo] of sorted.entries()) {
    const target = amount + feeOf(i + 1, false);
    total += utxo.amount;
    if (total < target || sorted[i + 1]?.exposed) continue;
    // Any of the rest may stand in for the last one; the smallest that does leaves the least change.
    const missing = target - (total - utxo.amount);
    const last = sorted.slice(i).findLast((other) => other.amount >= missing)!;
    const inputs = utxo.exposed ? sorted.slice(0, i + 1) : [...sorted.slice(0, i), last];
    return settle(inputs, amount, feeOf, dust);
  }
  return undefined;
}

/** Splits what the inputs hold above `amount` into fee and change. */
export function settle(
  inputs: Utxo[],
  amount: bigint,
  feeOf: (inputCount: number, withChange: boolean) => bigint,
  dust: bigint,
): Selection {
  const rest = sumOf(inputs) - amount;
  const change = rest - feeOf(inputs.length, true);
  return change >= dust
    ? { inputs, fee: rest - change, change }
    : { inputs, fee: rest, change: 0n };
}
