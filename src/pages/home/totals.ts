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

/** As people who speak the language write it: "$1,234.50", "1.234,50 €". */
export function toPriceFormat(amount: number, currency: string, language: string): string {
  const locale = `${language}-${language.toUpperCase()}`;
  if (/^[a-z]{3}$/i.test(currency)) {
    return new Intl.NumberFormat(locale, { style: 'currency', currency }).format(amount);
  }
  // Price lists also hold coins such as USDC, which are no currency to the formatter.
  const decimals = { minimumFractionDigits: 2, maximumFractionDigits: 2 };
  return `${new Intl.NumberFormat(locale, decimals).format(amount)} ${currency}`;
}
