import type { Wallet } from '../../models/wallet';

const changes = new WeakMap<Wallet, number>();

/**
 * Tells what happened to a wallet so far. What was asked before something else happened is stale
 * when it arrives.
 */
export function changesOf(wallet: Wallet): number {
  return changes.get(wallet) ?? 0;
}

/** The next fetch of the status or of the history asks the service again. */
export function invalidateCache(wallet: Wallet): void {
  changes.set(wallet, changesOf(wallet) + 1);
  if (wallet.cachedStatus) wallet.cachedStatus.isValid = false;
  if (wallet.completeHistory) wallet.completeHistoryIsValid = false;
}
