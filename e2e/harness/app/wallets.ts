/*
 * Makes wallets from a name and a few facts, and holds the three that the app's pages share.
 */
import { withSignalFields } from 'src/models/signal-fields';
import type { Wallet } from 'src/models/wallet';

export function createWallet(name: string, facts: object = {}): Wallet {
  // Facts are spread last, so they win over these defaults: a cachedStatus passed in replaces
  // undefined.
  const view = { name, balanceHidden: false, cachedStatus: undefined, ...facts };
  const wallet = {
    credentials: { walletId: name.toLowerCase(), m: 1, n: 1 },
    coin: 'nvx',
    network: 'livenet',
    isComplete: () => true,
  };
  return withSignalFields(wallet, view) as unknown as Wallet;
}

export const WALLETS = [
  createWallet('Savings'),
  createWallet('Travel'),
  createWallet('Club', { isComplete: () => false }),
];
