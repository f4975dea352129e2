import { secp256k1 } from '@noble/curves/secp256k1.js';
import { hmac } from '@noble/hashes/hmac.js';
import { sha512 } from '@noble/hashes/sha2.js';
import { concatBytes } from '@noble/hashes/utils.js';
import { HDKey } from '@scure/bip32';
import { errors } from '../errors';
import type { NetworkName } from '../wire';

const { Point } = secp256k1;

/** First bytes of extended keys, which give "xpub", "xprv", "tpub" and "tprv". */
const extendedKeyVersions: Record<NetworkName, { private: number; public: number }> = {
  livenet: { private: 0x0488ade4, public: 0x0488b21e },
  testnet: { private: 0x04358394, public: 0x043587cf },
};

/** Reads an extended key of either network. Throws on anything else. */
export function readExtendedKey(text: string): HDKey {
  const network = text.startsWith('t') ? 'testnet' : 'livenet';
  return HDKey.fromExtendedKey(text, extendedKeyVersions[network]);
}

/** The extended public key of `key` in the form of the network: "xpub..." or "tpub...". */
export function publicTextOf(key: HDKey, network: NetworkName): string {
  const { depth, index, parentFingerprint, chainCode, publicKey } = key;
  if (!chainCode || !publicKey) throw new errors.MISSING_PRIVATE_KEY();
  const versions = extendedKeyVersions[network];
  const publicHalf = { versions, depth, index, parentFingerprint, chainCode, publicKey };
  return new HDKey(publicHalf).publicExtendedKey;
}

/** All addresses of a branch share its key, so that only the last step is left for each. */
interface Branch {
  publicKey: Uint8Array;
  chainCode: Uint8Array;
  point: InstanceType<typeof Point>;
}

const branches = new Map<string, Branch>();
/** More than the wallets of any device have. It bounds the memory of a service. */
const branchLimit = 5000;

/**
 * The compressed public key at a path such as m/0/5 below an extended public key. It does what HDKey
 * does, in less than half the time.
 */
export function publicKeyAt(xPubKey: string, path: string): Uint8Array {
  const [, branchPath, index] = /^(m(?:\/\d+)*)\/(\d{1,10})$/.exec(path) ?? [];
  const number = Number(index);
  if (!branchPath || number >= 2 ** 31) throw new errors.ERROR('An address has a malformed path');

  const { publicKey, chainCode, point } = branchAt(xPubKey, branchPath);
  const position = new Uint8Array(4);
  new DataView(position.buffer).setUint32(0, number);
  const hash = hmac(sha512, chainCode, concatBytes(publicKey, position));
  // Nothing here is secret, so the faster multiplication serves.
  const step = Point.BASE.multiplyUnsafe(Point.Fn.fromBytes(hash.subarray(0, 32)));
  return point.add(step).toBytes();
}

function branchAt(xPubKey: string, path: string): Branch {
  const name = xPubKey + path;
  const known = branches.get(name);
  if (known) return known;

  const { publicKey, chainCode } = readExtendedKey(xPubKey).derive(path);
  if (!publicKey || !chainCode) throw new errors.ERROR('An extended public key is malformed');
  const branch = { publicKey, chainCode, point: Point.fromBytes(publicKey) };
  if (branches.size >= branchLimit) branches.clear();
  branches.set(name, branch);
  return branch;
}
