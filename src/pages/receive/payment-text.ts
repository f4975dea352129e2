import { toUnits } from '../../models/amounts';
import type { Wallet } from '../../models/wallet';
import { getProtoAddress } from '../../providers/wallet/coins';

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
  return coin === 'eth' ? `${link}?value=${toUnits(amount, coin)}` : `${link}?amount=${amount}`;
}
