import type { Wallet } from '../../models/wallet';

/** How often something has happened to each wallet. */
const changes = new WeakMap<Wallet, number>();

/**
 * Called before the service is asked about a wallet. The function that it gives tells, once the answer
 * is there, whether something has happened meanwhile: the answer may then be of before that. `isValid`
 * can't tell, as it may have been false already.
 */
export function watchForChanges(wallet: Wallet): () => boolean {
  const before = changes.get(wallet);
  return () => changes.get(wallet) !== before;
}

/** Something has happened: the next fetch of the status or of the history asks the service again. */
export function invalidateCache(wallet: Wallet): void {
  changes.set(wallet, (changes.get(wallet) ?? 0) + 1);
  if (wallet.cachedStatus) wallet.cachedStatus.isValid = false;
  if (wallet.completeHistory) wallet.completeHistoryIsValid = false;
}
