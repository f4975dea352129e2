import { coins } from './coins';
import type { CoinCode, NetworkName } from './wire';

export interface AccountOptions {
  coin: CoinCode;
  network: NetworkName;
  account?: number;
  /** Members of the wallet: shared wallets have a purpose of their own. */
  n?: number;
}

/** How a key departs from today's paths, for wallets made before them. */
export interface LegacyPaths {
  /** Shared wallets stand under purpose 44'. */
  use44forMultisig?: boolean;
  /** Bitcoin Cash wallets stand under the coin type of Bitcoin. */
  use0forBCH?: boolean;
  /** Every wallet stands at m/45'. */
  BIP45?: boolean;
}

/** Where earlier versions put wallets. Any key of the phrase can sign there. */
export const EARLIER_PATHS: readonly LegacyPaths[] = [
  { use0forBCH: true },
  { use44forMultisig: true },
  { use0forBCH: true, use44forMultisig: true },
  { BIP45: true },
];

/** The path of an account, for example m/44'/0'/0'. */
export function accountPath(
  { coin, network, account = 0, n = 1 }: AccountOptions,
  legacy: LegacyPaths = {},
): string {
  if (legacy.BIP45) return "m/45'";
  const purpose = n > 1 && !legacy.use44forMultisig ? 48 : 44;
  const usesBitcoinType = legacy.use0forBCH && coin === 'bch' && network === 'livenet';
  const coinType = usesBitcoinType ? coins.btc.livenet.coinType : coins[coin][network].coinType;
  return `m/${purpose}'/${coinType}'/${account}'`;
}

/** BIP44, BIP45 or BIP48, by the purpose of the path. */
export function derivationStrategyOf(rootPath: string): string {
  return 'BIP' + (/^m\/(\d+)'/.exec(rootPath)?.[1] ?? '44');
}

/** Path of an address below its account: m/0/i receives, m/1/i takes change. */
export function addressPath(index: number, isChange = false): string {
  return `m/${isChange ? 1 : 0}/${index}`;
}
