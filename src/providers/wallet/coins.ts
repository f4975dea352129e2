import type { CoinCode, NetworkName } from 'wallet-client';

/** The coins of the app. */
export const Coin = { BTC: 'btc', NVX: 'nvx', BCH: 'bch', ETH: 'eth' } as const;

/** The coins whose wallets hold unspent outputs, where others have an account. */
export const UTXO_COINS: Partial<Record<string, CoinCode>> = { BTC: 'btc', NVX: 'nvx', BCH: 'bch' };

/** The scheme of a coin's payment links. */
export function getProtocolHandler(coin: CoinCode, network: NetworkName): string {
  if (coin === 'bch') return network === 'testnet' ? 'bchtest' : 'bitcoincash';
  return { btc: 'bitcoin', nvx: 'norvane', eth: 'ethereum' }[coin];
}

/** An address as a payment link. */
export function getProtoAddress(coin: CoinCode, network: NetworkName, address: string): string {
  return `${getProtocolHandler(coin, network)}:${address}`;
}

/** An address as people see and copy it: those of Bitcoin Cash carry their scheme. */
export function getAddressView(coin: CoinCode, network: NetworkName, address: string): string {
  return coin === 'bch' ? getProtoAddress(coin, network, address) : address;
}
