/** Percent of all that is spent. A fee above it is too high. */
const FEE_TOO_HIGH_LIMIT_PER = 15;

/** The share of the fee in all that is spent, in percent. */
export function getFeeRate(amount: number, fee: number): number {
  return (fee / (amount + fee)) * 100;
}

export function isHighFee(amount: number, fee: number): boolean {
  return getFeeRate(amount, fee) > FEE_TOO_HIGH_LIMIT_PER;
}
