import { secp256k1 } from '@noble/curves/secp256k1.js';
import { hmac } from '@noble/hashes/hmac.js';
import { sha512 } from '@noble/hashes/sha2.js';
import { concatBytes } from '@noble/hashes/utils.js';
import { HDKey } from '@scure/bip32';
import { splitPath, stepTo } from './addresses/public-keys';
import { errors } from './errors';

export const firstHardened = 2 ** 31;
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

/**
 * The private key as it is derived today and, where early wallets derived another one, also that.
 */
export function deriveAccounts(master: HDKey, path: string): HDKey[] {
  let account = master;
  let isApart = false;
  for (const step of path.split('/').slice(1)) {
    isApart ||= account.privateKey?.[0] === 0;
    account = account.derive(`m/${step}`);
  }
  return isApart ? [account, deriveAccount(master, path, false)] : [account];
}

/** Whether early wallets stand elsewhere at a path. It is the same for all accounts beside that one. */
export function isEarlyApart(master: HDKey, path: string): boolean {
  const steps = path.split('/');
  return steps.slice(1).some((_, depth) => {
    const parent = master.derive(steps.slice(0, depth + 1).join('/'));
    return parent.privateKey?.[0] === 0;
  });
}

/**
 * Gives the private keys below an account, at paths such as m/0/5. It does what HDKey does, but derives
 * each branch once, and no public key that nobody reads.
 */
export function privateKeysOf(account: HDKey): (path: string) => Uint8Array {
  const branches = new Map<string, HDKey>();
  return (path) => {
    const [branchPath, index] = splitPath(path);
    const branch = branches.get(branchPath) ?? account.derive(branchPath);
    branches.set(branchPath, branch);

    const { privateKey, publicKey, chainCode } = branch;
    if (!privateKey || !publicKey || !chainCode) throw new errors.MISSING_PRIVATE_KEY();
    const sum = Fn.create(Fn.fromBytes(privateKey) + stepTo({ publicKey, chainCode }, index));
    if (sum === 0n) throw new errors.ERROR('There is no key at this path');
    return Fn.toBytes(sum);
  };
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
