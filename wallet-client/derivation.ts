import { secp256k1 } from '@noble/curves/secp256k1.js';
import { hmac } from '@noble/hashes/hmac.js';
import { sha512 } from '@noble/hashes/sha2.js';
import { concatBytes } from '@noble/hashes/utils.js';
import { HDKey } from '@scure/bip32';

const firstHardened = 2 ** 31;
const { Fn } = secp256k1.Point;

/**
 * The private key at a path such as m/44'/0'/0'. Keys that aren't `compliant` come from early wallets,
 * which left out the leading zeros of a private key when they derived from it. About one wallet in 85
 * stands elsewhere because of that.
 */
export function deriveAccount(master: HDKey, path: string, compliant = true): HDKey {
  if (compliant) return master.derive(path);
  const steps = Array.from(path.matchAll(/\/(\d+)'/g), ([, index]) => Number(index));
  return steps.reduce((key, index) => deriveShortened(key, index + firstHardened), master);
}

function deriveShortened(parent: HDKey, index: number): HDKey {
  const { privateKey, chainCode } = parent;
  if (!privateKey || !chainCode || privateKey[0] !== 0) return parent.deriveChild(index);

  const shortened = privateKey.slice(privateKey.findIndex((byte) => byte !== 0));
  const position = new Uint8Array(4);
  new DataView(position.buffer).setUint32(0, index);
  const hash = hmac(sha512, chainCode, concatBytes(Uint8Array.of(0), shortened, position));
  const sum = Fn.create(Fn.fromBytes(privateKey) + Fn.fromBytes(hash.subarray(0, 32)));
  return new HDKey({
    versions: parent.versions,
    depth: parent.depth + 1,
    index,
    parentFingerprint: parent.fingerprint,
    chainCode: hash.slice(32),
    privateKey: Fn.toBytes(sum),
  });
}
