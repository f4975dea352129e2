import type { CoinCode } from 'wallet-client';
import type { Wallet } from '../models/wallet';
import { RateProvider } from '../providers/rate/rate.provider';
import { WalletProvider } from '../providers/wallet/wallet.provider';
import type { TestDevice } from './device';
import type { LocalServices } from './local-services';

/** Amounts in base units. */
export type Funds = [coin: CoinCode, ...amounts: (number | string)[]];

/** A new wallet that holds as much, and whose rates are known. */
export async function fundWallet(
  device: TestDevice,
  services: LocalServices,
  ...[coin, ...amounts]: Funds
): Promise<Wallet> {
  const wallet = await device.createWallet({ coin });
  const wallets = device.get(WalletProvider);
  const address = await wallets.getAddress(wallet);
  for (const amount of amounts) await services.fund(coin, address, amount);
  await services.mine(coin);
  await wallets.fetchStatus(wallet, { force: true });
  await device.get(RateProvider).whenRatesAvailable(coin);
  return wallet;
}

/** All that is left in a wallet, to the last base unit. */
export async function holdingsOf(
  device: TestDevice,
  services: LocalServices,
  wallet: Wallet,
): Promise<bigint> {
  const { balance } = await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  const funds = balance.byAddress.map(({ address }) => services.fundsOf(wallet.coin, address));
  return (await Promise.all(funds)).reduce((sum, amount) => sum + amount, 0n);
}
