import type { Wallet } from '../../models/wallet';

/** What wallets are worth together. Nothing if none of them has a value, or the first no status. */
export function sumOf(wallets: readonly Wallet[]): { amount: number; isoCode: string } | undefined {
  if (!wallets[0]?.cachedStatus) return undefined;
  let amount = 0;
  let isoCode: string | undefined;
  for (const { cachedStatus } of wallets) {
    const text = cachedStatus?.totalBalanceAlternative;
    // Without a rate, it is 0. An empty wallet has "0.00".
    if (!text || text === '0') continue;
    amount += Number(text.replaceAll(',', ''));
    isoCode = cachedStatus.alternativeIsoCode;
  }
  return isoCode ? { amount, isoCode } : undefined;
}
