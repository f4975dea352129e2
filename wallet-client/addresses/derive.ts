import { concatBytes } from '@noble/hashes/utils.js';
import { compareBytes, hash160 } from '@scure/btc-signer/utils.js';
import { addr } from 'micro-eth-signer';
import { errors } from '../errors';
import type { AddressType, CoinCode, NetworkName } from '../wire';
import { encodeAddress } from './codec';
import { publicKeyAt } from './public-keys';

/** What addresses are made from; credentials fit. */
export interface AddressSource {
  coin: CoinCode;
  network: NetworkName;
  /** Signatures that a shared wallet asks for. */
  m: number;
  /** All members, in any order. */
  publicKeyRing: readonly { xPubKey: string }[];
  /** Without it, only wallets with several members have scripts. */
  addressType?: AddressType;
}

export interface DerivedAddress {
  /** Without scheme; the cash form for bch. */
  address: string;
  path: string;
  /** One a member, in the order of the script. */
  publicKeys: Uint8Array[];
  /** The script that a P2SH address stands for. */
  script?: Uint8Array;
}

/** Where a search through a phrase's addresses gets to. Funds elsewhere could be held to ransom. */
const addressPaths = /^m\/[01]\/\d{1,6}$/;

/** The address at a path below the account, such as m/0/5. */
export function deriveAddress(source: AddressSource, path: string): DerivedAddress {
  if (!addressPaths.test(path)) throw new errors.ERROR('An address has a malformed path');
  const { coin, network, publicKeyRing } = source;
  const publicKeys = publicKeyRing
    .map(({ xPubKey }) => publicKeyAt(xPubKey, path))
    .sort(compareBytes);
  if (coin === 'eth') return { address: addr.fromPublicKey(publicKeys[0]), path, publicKeys };

  const type = source.addressType ?? addressTypeOf(publicKeys.length);
  if (type === 'P2PKH') {
    const hash = hash160(publicKeys[0]);
    return { address: encodeAddress(coin, network, { type: 'pkh', hash }), path, publicKeys };
  }
  const script = multisigScript(source.m, publicKeys);
  const address = encodeAddress(coin, network, { type: 'sh', hash: hash160(script) });
  return { address, path, publicKeys, script };
}

/** Of new wallets, and of records that name none. */
export function addressTypeOf(memberCount: number): AddressType {
  return memberCount > 1 ? 'P2SH' : 'P2PKH';
}

/** OP_m, the keys, OP_n, OP_CHECKMULTISIG. */
function multisigScript(m: number, publicKeys: Uint8Array[]): Uint8Array {
  const pushes = publicKeys.map((key) => concatBytes(Uint8Array.of(key.length), key));
  return concatBytes(
    Uint8Array.of(0x50 + m),
    ...pushes,
    Uint8Array.of(0x50 + publicKeys.length, 0xae),
  );
}
