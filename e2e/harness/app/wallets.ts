import { withSignalFields } from 'src/models/signal-fields';
import type { Wallet } from 'src/models/wallet';

interface WalletView {
  name: string;
  balanceHidden: boolean;
  cachedStatus: { readonly totalBalanceStr: string } | undefined;
}

function createWallet(walletId: string, name: string): Wallet & WalletView {
  const view: WalletView = { name, balanceHidden: false, cachedStatus: undefined };
  return withSignalFields({ credentials: { walletId }, isComplete: () => true }, view);
}

export const WALLETS = [createWallet('savings', 'Savings'), createWallet('travel', 'Travel')];
