import { hexToBytes } from '@noble/hashes/utils.js';
import { HDKey } from '@scure/bip32';
import { deriveAccount } from './derivation';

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

it('derives early keys otherwise only where a private key begins with zeros', () => {
  const usual = HDKey.fromMasterSeed(hexToBytes('000102030405060708090a0b0c0d0e0f'));
  expect(deriveAccount(usual, "m/44'/0'/0'", false).privateExtendedKey).toBe(
    deriveAccount(usual, "m/44'/0'/0'").privateExtendedKey,
  );

  // The vectors with leading zeros: in the master key, and in that of m/0'.
  const first = HDKey.fromMasterSeed(hexToBytes(seed3));
  expect(first.privateKey?.[0]).toBe(0);
  const early = deriveAccount(first, "m/0'", false);
  expect(early.privateExtendedKey).not.toBe(deriveAccount(first, "m/0'").privateExtendedKey);
  expect(early.parentFingerprint).toBe(first.fingerprint);
});
