import { withSignalFields } from 'src/models/signal-fields';
import type { Wallet } from 'src/models/wallet';

function createWallet(walletId: string, name: string, complete = true): Wallet {
  const view: Partial<Wallet> = { name, balanceHidden: false, cachedStatus: undefined };
  return withSignalFields(
    { credentials: { walletId }, isComplete: () => complete },
    view,
  ) as Wallet;
}

export const WALLETS = [
  createWallet('savings', 'Savings'),
  createWallet('travel', 'Travel'),
  createWallet('club', 'Club', false),
];
