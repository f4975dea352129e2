import type { CoinCode, NetworkName } from 'wallet-client';
import type { Wallet } from '../../models/wallet';

/** Which wallets are wanted. A field that is not set leaves none out, but for `showHidden`. */
export interface WalletFilter {
  /** Heeded by `getWalletsFromGroup` only. */
  keyId?: string;
  coin?: CoinCode;
  network?: NetworkName;
  n?: number;
  m?: number;
  /** All velkers have joined. */
  onlyComplete?: boolean;
  /** More than this is available, in base units. */
  minAmount?: number;
  hasFunds?: boolean;
  showHidden?: boolean;
  canAddNewAccount?: boolean;
}

export function isWanted(wallet: Wallet, filter: WalletFilter): boolean {
  const { keyId, coin, network, n, m, minAmount } = filter;
  return (
    (!keyId || wallet.keyId === keyId) &&
    (!coin || wallet.coin === coin) &&
    (!network || wallet.network === network) &&
    (!n || wallet.n === n) &&
    (!m || wallet.m === m) &&
    (!filter.onlyComplete || wallet.isComplete()) &&
    (!minAmount || mayHaveMoreThan(minAmount, wallet)) &&
    (!filter.hasFunds || mayHaveMoreThan(0, wallet)) &&
    (filter.showHidden || !wallet.hidden) &&
    (!filter.canAddNewAccount || wallet.canAddNewAccount)
  );
}

/** True as long as the service has not been heard. */
function mayHaveMoreThan(amount: number, { cachedStatus }: Wallet): boolean {
  const { availableBalanceSat, balance, isValid } = cachedStatus ?? {};
  // Nor does the balance tell anything while the service looks for funds.
  if (availableBalanceSat === undefined) return true;
  // What was unconfirmed then may be confirmed by now.
  const available = isValid === false ? balance?.availableAmount : availableBalanceSat;
  return available === undefined || available > amount;
}
