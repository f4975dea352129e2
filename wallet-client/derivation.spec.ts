/*
 * Checks private and public derivation against published vectors, against `HDKey` itself, and
 * against hashes that BIP 32 rules out. `deriveAccount` is tested from the master key down to an
 * account, in both its compliant and its early form. Below the account, `privateKeysOf` and
 * `publicKeyAt` get the same path, so the two halves must agree on every key. One test replaces
 * results of `hmac`, as no known input leads to such hashes.
 */
import { secp256k1 } from '@noble/curves/secp256k1.js';
import { hmac } from '@noble/hashes/hmac.js';
import { hexToBytes } from '@noble/hashes/utils.js';
import { HDKey } from '@scure/bip32';
import { publicKeyAt } from './addresses/public-keys';
import { deriveAccount, privateKeysOf } from './derivation';

// With `spy`, the real `hmac` keeps running until a test queues a result for it.
vi.mock('@noble/hashes/hmac.js', { spy: true });

const seed3 =
  '4b381541583be4423346c643850da4b320e46a87ae3d2a4e6da11eba819cd4ac' +
  'ba45d239319ac14f863b8d5ab5a0d0c64d2e8a1e7d1457df2e5a3c51c73235be';
const seed4 = '3ddd5602285899a946114506157c7997e5444528f3003f6134712147db19b678';

describe('the vectors of BIP 32', () => {
  it.each([
    [
      '000102030405060708090a0b0c0d0e0f',
      "m/0'",
      'xprv9uHRZZhk6KAJC1avXpDAp4MDc3sQKNxDiPvvkX8Br5ngLNv1TxvUxt4cV1rGL5hj6KCesnDYUhd7oWgT11eZG7XnxHrnYeSvkzY7d2bhkJ7',
    ],
    [
      '000102030405060708090a0b0c0d0e0f',
      "m/0'/1/2'/2/1000000000",
      'xprvA41z7zogVVwxVSgdKUHDy1SKmdb533PjDz7J6N6mV6uS3ze1ai8FHa8kmHScGpWmj4WggLyQjgPie1rFSruoUihUZREPSL39UNdE3BBDu76',
    ],
    [
      seed3,
      "m/0'",
      'xprv9uPDJpEQgRQfDcW7BkF7eTya6RPxXeJCqCJGHuCJ4GiRVLzkTXBAJMu2qaMWPrS7AANYqdq6vcBcBUdJCVVFceUvJFjaPdGZ2y9WACViL4L',
    ],
    [
      seed4,
      "m/0'/1'",
      'xprv9xJocDuwtYCMNAo3Zw76WENQeAS6WGXQ55RCy7tDJ8oALr4FWkuVoHJeHVAcAqiZLE7Je3vZJHxspZdFHfnBEjHqU5hG1Jaj32dVoS6XLT1',
    ],
  ])('%s %s', (seed, path, xPrivKey) => {
    const master = HDKey.fromMasterSeed(hexToBytes(seed));
    expect(deriveAccount(master, path).privateExtendedKey).toBe(xPrivKey);
  });
});

// The early rule differs only when the parent's private key has a zero first byte. The first seed
// has no such parent on its path, so both ways must meet in the same key.
it('derives early keys otherwise only where a private key begins with zeros', () => {
  const usual = HDKey.fromMasterSeed(hexToBytes('000102030405060708090a0b0c0d0e0f'));
  expect(deriveAccount(usual, "m/44'/0'/0'", false).privateExtendedKey).toBe(
    deriveAccount(usual, "m/44'/0'/0'").privateExtendedKey,
  );

  // The vectors with leading zeros: in the master key, and in that of m/0'.
  const first = HDKey.fromMasterSeed(hexToBytes(seed3));
  // Makes sure that the seed reaches the special branch: without this zero byte, `deriveAccount`
  // would fall back to the usual child derivation.
  expect(first.privateKey?.[0]).toBe(0);
  const early = deriveAccount(first, "m/0'", false);
  expect(early.privateExtendedKey).not.toBe(deriveAccount(first, "m/0'").privateExtendedKey);
  // The early child is built field by field instead of by `deriveChild`, so its link to the parent
  // needs a check of its own.
  expect(early.parentFingerprint).toBe(first.fingerprint);
});

// Paths here have no hardened steps, since `publicKeyAt` starts from the public half alone. The
// account itself may be hardened.
describe('the keys below an account', () => {
  it.each([
    [
      "m/0'",
      'xprv9uHRZZhk6KAJC1avXpDAp4MDc3sQKNxDiPvvkX8Br5ngLNv1TxvUxt4cV1rGL5hj6KCesnDYUhd7oWgT11eZG7XnxHrnYeSvkzY7d2bhkJ7',
      'm/1',
      'xprv9wTYmMFdV23N2TdNG573QoEsfRrWKQgWeibmLntzniatZvR9BmLnvSxqu53Kw1UmYPxLgboyZQaXwTCg8MSY3H2EU4pWcQDnRnrVA1xe8fs',
    ],
    [
      "m/0'/1/2'",
      'xprv9z4pot5VBttmtdRTWfWQmoH1taj2axGVzFqSb8C9xaxKymcFzXBDptWmT7FwuEzG3ryjH4ktypQSAewRiNMjANTtpgP4mLTj34bhnZX7UiM',
      'm/2/1000000000',
      'xprvA41z7zogVVwxVSgdKUHDy1SKmdb533PjDz7J6N6mV6uS3ze1ai8FHa8kmHScGpWmj4WggLyQjgPie1rFSruoUihUZREPSL39UNdE3BBDu76',
    ],
    [
      "m/0/2147483647'",
      'xprv9wSp6B7kry3Vj9m1zSnLvN3xH8RdsPP1Mh7fAaR7aRLcQMKTR2vidYEeEg2mUCTAwCd6vnxVrcjfy2kRgVsFawNzmjuHc2YmYRmagcEPdU9',
      'm/1',
      'xprv9zFnWC6h2cLgpmSA46vutJzBcfJ8yaJGg8cX1e5StJh45BBciYTRXSd25UEPVuesF9yog62tGAQtHjXajPPdbRCHuWS6T8XA2ECKADdw4Ef',
    ],
  ])('are those of the vectors: %s', (_, parent, path, child) => {
    const account = HDKey.fromExtendedKey(parent);
    const { privateKey, publicKey } = HDKey.fromExtendedKey(child);
    expect(privateKeysOf(account)(path)).toEqual(privateKey);
    expect(publicKeyAt(account.publicExtendedKey, path)).toEqual(publicKey);
  });

  it('are those of the reference for any account', () => {
    for (let i = 0; i < 20; i++) {
      const account = HDKey.fromMasterSeed(crypto.getRandomValues(new Uint8Array(32)));
      // One function serves all four paths, so later ones reuse the branches m/0 and m/1 that it
      // has kept. A mistake in that reuse would show as a wrong key.
      const privateKeyAt = privateKeysOf(account);
      // 2147483647 is 2^31 - 1, the highest index that isn't hardened.
      for (const path of ['m/0/0', 'm/1/0', `m/0/${i}`, 'm/1/2147483647']) {
        const { privateKey, publicKey } = account.derive(path);
        expect(privateKeyAt(path)).toEqual(privateKey);
        expect(publicKeyAt(account.publicExtendedKey, path)).toEqual(publicKey);
      }
    }
  });

  it('are refused where BIP 32 has none', () => {
    const { Fn } = secp256k1.Point;
    const branch = HDKey.fromMasterSeed(hexToBytes(seed4));
    // Added to the branch's private key, this step gives zero modulo the order, and zero is no
    // private key.
    const opposite = Fn.toBytes(Fn.neg(Fn.fromBytes(branch.privateKey!)));
    // The other two steps are too large: a step must be below the order, so the order itself is
    // the smallest one refused, and 32 bytes of 255 the largest.
    const order = hexToBytes(Fn.ORDER.toString(16));
    for (const step of [opposite, order, new Uint8Array(32).fill(255)]) {
      // Laid out as HMAC-SHA512 gives it: 32 bytes of step, then 32 of chain code.
      const hash = Uint8Array.of(...step, ...branch.chainCode!);
      // Queued twice, once for the private and once for the public derivation below.
      vi.mocked(hmac).mockReturnValueOnce(hash).mockReturnValueOnce(hash);
      expect(() => privateKeysOf(branch)('m/9')).toThrow();
      expect(() => publicKeyAt(branch.publicExtendedKey, 'm/9')).toThrow();
    }
    // With the queue used up, the real hash is back. The same branch and path now give a key, so
    // the refusals came from the hashes alone.
    expect(privateKeysOf(branch)('m/9')).toEqual(branch.derive('m/9').privateKey);
  });

  it('are none without the private key of the account', () => {
    const account = HDKey.fromMasterSeed(hexToBytes(seed4));
    const publicHalf = HDKey.fromExtendedKey(account.publicExtendedKey);
    // The branch m/0 can be derived from a public key, so the refusal has to come from the check
    // in `privateKeysOf`, and only once a path is asked for.
    expect(() => privateKeysOf(publicHalf)('m/0/0')).toThrow(
      expect.objectContaining({ code: 'MISSING_PRIVATE_KEY' }),
    );
  });
});
