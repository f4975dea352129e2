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

/** By extended public key and path: each address is derived again to check a payment and to sign it. */
const publicKeys = new Map<string, Uint8Array>();
/** A few MB. */
const publicKeyLimit = 10_000;

/**
 * The compressed public key at a path such as m/0/5 below an extended public key. It does what HDKey
 * does, in less than half the time.
 */
export function publicKeyAt(xPubKey: string, path: string): Uint8Array {
  // A copy, as what a caller does with it must not change an address.
  return remember(publicKeys, publicKeyLimit, xPubKey + path, () =>
    derivePublicKey(xPubKey, path),
  ).slice();
}

function derivePublicKey(xPubKey: string, path: string): Uint8Array {
  const [branchPath, index] = splitPath(path);
  const branch = remember(branches, branchLimit, xPubKey + branchPath, () =>
    deriveBranch(xPubKey, branchPath),
  );
  // Nothing here is secret, so the faster multiplication serves.
  return branch.point.add(Point.BASE.multiplyUnsafe(stepTo(branch, index))).toBytes();
}

function deriveBranch(xPubKey: string, path: string): Branch {
  const { publicKey, chainCode } = readExtendedKey(xPubKey).derive(path);
  if (!publicKey || !chainCode) throw new errors.ERROR('An extended public key is malformed');
  return { publicKey, chainCode, point: Point.fromBytes(publicKey) };
}

/** Begins anew when the limit is reached. */
function remember<T>(known: Map<string, T>, limit: number, name: string, make: () => T): T {
  const earlier = known.get(name);
  if (earlier) return earlier;
  const value = make();
  if (known.size >= limit) known.clear();
  known.set(name, value);
  return value;
}

/** The branch of an address and its place there: m/0 and 5 for m/0/5. */
export function splitPath(path: string): [branch: string, index: number] {
  const [, branch, index] = /^(m(?:\/\d+)*)\/(\d{1,10})$/.exec(path) ?? [];
  if (!branch || Number(index) >= 2 ** 31) {
    throw new errors.ERROR('An address has a malformed path');
  }
  return [branch, Number(index)];
}

/**
 * What BIP 32 adds to the key of a branch for the one at `index`: to the private key as it stands, to
 * the public key as a point. Throws for the one in 2^127 that it calls invalid.
 */
export function stepTo(
  { publicKey, chainCode }: Pick<Branch, 'publicKey' | 'chainCode'>,
  index: number,
): bigint {
  const position = new Uint8Array(4);
  new DataView(position.buffer).setUint32(0, index);
  const hash = hmac(sha512, chainCode, concatBytes(publicKey, position));
  return Point.Fn.fromBytes(hash.subarray(0, 32));
}
