import type { CoinbaseTx, Money } from '../../../providers/coinbase/records';

/** Whether coins come to the user, also on their way from the exchange to a wallet. */
export function isPurchase({ type, to }: CoinbaseTx): boolean {
  return type === 'buy' || (type === 'send' && !!to);
}

/** Whether coins leave the user, also on their way from a wallet to the exchange. */
export function isSale({ type, from }: CoinbaseTx): boolean {
  return type === 'sell' || (type === 'send' && !!from);
}

/** As the exchange wrote it, but with a minus for sales alone. */
export function signedAmount(tx: CoinbaseTx, { amount, currency }: Money = tx.amount): string {
  return `${isSale(tx) ? '-' : ''}${amount.replace('-', '')} ${currency}`;
}
