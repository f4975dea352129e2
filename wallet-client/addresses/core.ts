import { addr } from 'micro-eth-signer';
import { accountPath } from '../paths';
import type { CoinCode, NetworkName } from '../wire';

/** The parameters of a payment link that the app can read. */
const uriPattern =
  /^ethereum:\/{0,2}(0x[0-9a-f]{40})(?:[?&](?:value|amount|gas|gasPrice|gasLimit)=\d+(?:[.,]\d+)?)*$/i;

/** What the app asks across coins. */
export const Core = {
  Validation: {
    /** ETH only. Its addresses are the same on both networks. */
    validateAddress(chain: string, _network: NetworkName, text: string): boolean {
      return chain === 'ETH' && isEthereumAddress(text);
    },

    validateUri(chain: string, text: string): boolean {
      return chain === 'ETH' && isEthereumAddress(uriPattern.exec(text)?.[1]);
    },
  },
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
