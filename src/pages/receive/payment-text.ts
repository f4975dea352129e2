import { movePoint } from '../../models/decimals';
import type { Wallet } from '../../models/wallet';
import { getProtoAddress } from '../../providers/wallet/coins';

/** As many as a coin has: those of Ethereum. */
const DECIMALS = 18;

/**
 * Asks for a payment in a way that other wallets read: by the address as people see it, and the amount
 * in coins, in plain digits.
 */
export function paymentText(
  { coin, network }: Pick<Wallet, 'coin' | 'network'>,
  address: string,
  amount: string,
): string {
  const link = coin === 'bch' ? address : getProtoAddress(coin, network, address);
  return coin === 'eth'
    ? `${link}?value=${movePoint(amount, DECIMALS)}`
    : `${link}?amount=${amount}`;
}

/** Writes a typed amount in plain digits: "1.50" as "1.5", "1e-7" as "0.0000001". */
export function plainAmount(text: string): string | undefined {
  const units = movePoint(text, DECIMALS) ?? 0n;
  if (units <= 0n) return undefined;
  const digits = String(units).padStart(DECIMALS + 1, '0');
  return `${digits.slice(0, -DECIMALS)}.${digits.slice(-DECIMALS)}`.replace(/\.?0+$/, '');
}
