import type { CoinCode, NetworkName } from 'wallet-client';
import { coinCodes, coins } from 'wallet-client/coins';

/** The coins of the app, by their codes in capitals. */
export const Coin = byCapitals(coinCodes);

/** The coins whose wallets hold unspent outputs, where others have an account. */
export const UTXO_COINS = byCapitals(coinCodes.filter((coin) => coins[coin].livenet.base58));

/** "Bitcoin (BTC)" */
export function getCoinLabel(coin: CoinCode): string {
  return `${coins[coin].name} (${coin.toUpperCase()})`;
}

/** The scheme of a coin's payment links. */
export function getProtocolHandler(coin: CoinCode, network: NetworkName): string {
  return coins[coin][network].scheme;
}

/** An address as a payment link. */
export function getProtoAddress(coin: CoinCode, network: NetworkName, address: string): string {
  return `${getProtocolHandler(coin, network)}:${address}`;
}

/** An address as people see and copy it: those of Bitcoin Cash carry their scheme. */
export function getAddressView(coin: CoinCode, network: NetworkName, address: string): string {
  return coin === 'bch' ? getProtoAddress(coin, network, address) : address;
}

function byCapitals(codes: CoinCode[]): Partial<Record<string, CoinCode>> {
  return Object.fromEntries(codes.map((code) => [code.toUpperCase(), code]));
}
