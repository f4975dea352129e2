import { addr } from 'micro-eth-signer';
import { accountPath } from '../paths';
import type { CoinCode, NetworkName } from '../wire';
import { readEthereumUri } from './payment-uri';

/** What the app asks across coins. */
export const Core = {
  Validation: {
    /** ETH only. Its addresses are the same on both networks. */
    validateAddress(chain: string, _network: NetworkName, text: string): boolean {
      return chain === 'ETH' && isEthereumAddress(text);
    },

    validateUri(chain: string, text: string): boolean {
      try {
        return chain === 'ETH' && !!readEthereumUri(text);
      } catch {
        return false;
      }
    },
  },
  readEthereumUri,
  Deriver: {
    /** The path of a coin's first account. */
    pathFor(coin: string, network: NetworkName): string {
      return accountPath({ coin: coin.toLowerCase() as CoinCode, network });
    },
  },
};

/** In one case, or with the right checksum in the case of its letters. */
function isEthereumAddress(text: unknown): boolean {
  return typeof text === 'string' && addr.isValid(text);
}
