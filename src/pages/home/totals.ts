import type { Wallet } from '../../models/wallet';

/**
 * What wallets are worth together: NaN as long as one with coins has no value. Nothing if none has any,
 * or the first has no status.
 */
export function sumOf(wallets: readonly Wallet[]): { amount: number; isoCode: string } | undefined {
  // The field is there from the start, but empty until the service has answered.
  if (!wallets[0]?.cachedStatus?.wallet) return undefined;
  let amount = 0;
  let isoCode: string | undefined;
  for (const { cachedStatus, network } of wallets) {
    const text = cachedStatus?.totalBalanceAlternative;
    // Nobody pays for test coins.
    const isReal = network === 'livenet';
    // There is none without a rate. An empty wallet has "0.00".
    if (!text && isReal && cachedStatus?.totalBalanceSat) amount = NaN;
    if (!text) continue;
    if (isReal) amount += Number(text.replaceAll(',', ''));
    isoCode = cachedStatus.alternativeIsoCode;
  }
  return isoCode ? { amount, isoCode } : undefined;
}
