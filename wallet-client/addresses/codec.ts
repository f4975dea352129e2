import { Address, OutScript } from '@scure/btc-signer';
import { addr } from 'micro-eth-signer';
import { coins } from '../coins';
import { errors } from '../errors';
import type { CoinCode, NetworkName } from '../wire';
import { decodeCashAddress, encodeCashAddress } from './cash-address';

/** What an address of btc, bch or nvx pays to: a `pkh`, a `sh`, on btc also a witness program. */
export type AddressTarget = ReturnType<ReturnType<typeof Address>['decode']>;

const schemeOf = (network: NetworkName) => coins.bch[network].scheme;

/** Without scheme; the cash form for bch. */
export function encodeAddress(coin: CoinCode, network: NetworkName, target: AddressTarget): string {
  if (coin !== 'bch') return base58Codec(coin, network).encode(target);
  if (target.type !== 'pkh' && target.type !== 'sh') throw new errors.INVALID_ADDRESS();
  return encodeCashAddress({
    prefix: schemeOf(network),
    type: target.type === 'sh' ? 1 : 0,
    hash: target.hash,
  });
}

/** Takes bch addresses with and without scheme. Throws what is no address of this coin and network. */
export function decodeAddress(
  coin: CoinCode,
  network: NetworkName,
  address: string,
): AddressTarget {
  if (coin === 'bch') {
    const { type, hash } = decodeCashAddress(address, [schemeOf(network)]);
    // Larger hashes and other types are reserved.
    if (type > 1 || hash.length !== 20) throw new errors.INVALID_ADDRESS();
    return { type: type === 1 ? 'sh' : 'pkh', hash };
  }
  try {
    return base58Codec(coin, network).decode(address);
  } catch {
    // The codec's own message would name the text, which may be anything that was pasted.
    throw new errors.INVALID_ADDRESS();
  }
}

/** The output script that pays to an address. */
export function outputScript(coin: CoinCode, network: NetworkName, address: string): Uint8Array {
  return OutScript.encode(decodeAddress(coin, network, address));
}

/** An address of any of the four coins. */
export function isAddress(coin: CoinCode, network: NetworkName, text: string): boolean {
  if (coin === 'eth') return addr.isValid(text);
  try {
    decodeAddress(coin, network, text);
    return true;
  } catch {
    return false;
  }
}

function base58Codec(coin: CoinCode, network: NetworkName) {
  const { base58, bech32 = '' } = coins[coin][network];
  if (!base58) throw new errors.INVALID_ADDRESS();
  return Address({ ...base58, bech32 });
}
