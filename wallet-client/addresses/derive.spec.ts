/*
 * Derives addresses from a well-known phrase and compares them with fixed results and with what
 * the key and script libraries compute themselves. The private master key stays on the side of the
 * test: the wallets under test get extended public keys only, as text.
 */
import { HDKey } from '@scure/bip32';
import { mnemonicToSeedSync } from '@scure/bip39';
import { sortedMultisig } from '@scure/btc-signer';
import { accountPath } from '../paths';
import type { CoinCode, NetworkName } from '../wire';
import { deriveAddress } from './derive';
import { publicKeyAt, publicTextOf, readExtendedKey } from './public-keys';

// The phrase of eleven times "abandon" and "about", whose addresses any wallet shows.
const master = HDKey.fromMasterSeed(mnemonicToSeedSync('abandon '.repeat(11) + 'about'));

/**
 * The root paths have hardened steps, which need the private key, so they are derived here before
 * the public text is taken. With one member the address is that of a key, and m has no effect on
 * it.
 */
function walletAt(coin: CoinCode, network: NetworkName, rootPath: string) {
  const xPubKey = publicTextOf(master.derive(rootPath), network);
  return { coin, network, m: 1, publicKeyRing: [{ xPubKey }] };
}

// Coin and root path vary separately: the two livenet rows of bch differ in the path alone, and so
// in the key and address.
it.each<[CoinCode, NetworkName, string, string, string]>([
  ['btc', 'livenet', "m/44'/0'/0'", 'm/0/0', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'],
  ['btc', 'livenet', "m/44'/0'/0'", 'm/0/1', '1Ak8PffB2meyfYnbXZR9EGfLfFZVpzJvQP'],
  ['btc', 'livenet', "m/44'/0'/1'", 'm/0/0', '15qucUWKf95Fo58FdCBhUTSAtsm22HHE2Q'],
  ['nvx', 'livenet', "m/44'/0'/0'", 'm/0/0', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'],
  ['btc', 'testnet', "m/44'/1'/0'", 'm/0/0', 'mkpZhYtJu2r87Js3pDiWJDmPte2NRZ8bJV'],
  ['bch', 'livenet', "m/44'/145'/0'", 'm/0/0', 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6'],
  ['bch', 'livenet', "m/44'/0'/0'", 'm/0/0', 'qrvcdmgpk73zyfd8pmdl9wnuld36zh9n4gms8s0u59'],
  ['bch', 'testnet', "m/44'/1'/0'", 'm/0/0', 'qqaz6s295ncfs53m86qj0uw6sl8u2kuw0ymst35fx4'],
  ['eth', 'livenet', "m/44'/60'/0'", 'm/0/0', '0x9858EfFD232B4033E47d90003D41EC34EcaEda94'],
])('%s %s %s %s', (coin, network, rootPath, path, address) => {
  expect(deriveAddress(walletAt(coin, network, rootPath), path).address).toBe(address);
});

// The reference derives with the private key, publicKeyAt from the public text alone. 2147483647,
// or 2^31 - 1, is the highest index that works without hardening.
it('derives the same public keys as the reference', () => {
  const account = master.derive(accountPath({ coin: 'btc', network: 'livenet' }));
  for (const path of ['m/0/7', 'm/1/2147483647', 'm/2147483647/0/3']) {
    expect(publicKeyAt(account.publicExtendedKey, path)).toEqual(account.derive(path).publicKey);
  }
});

// Addresses need m, then 0 or 1, then an index of at most six digits. 1999999999 would be a valid
// index for a key, but is refused here for its length.
it.each(["m/0'/1", 'm', 'm/0/2147483648', 'm/0/-1', '0/1', 'm/1/1999999999', 'm/1/5/7'])(
  'refuses the path %s',
  (path) => {
    expect(() => deriveAddress(walletAt('btc', 'livenet', "m/44'/0'/0'"), path)).toThrow(
      expect.objectContaining({ code: 'ERROR' }),
    );
  },
);

// The keys are sorted after derivation, at each path anew, so the order of the ring can't reach
// the script. No address type is given: three members lead to P2SH.
it('gives all members the same shared address, whatever their order', () => {
  const keys = ["m/48'/0'/0'", "m/48'/0'/1'", "m/48'/0'/2'"].map((path) => ({
    xPubKey: publicTextOf(master.derive(path), 'livenet'),
  }));
  const wallet = { coin: 'btc', network: 'livenet', m: 2 } as const;
  const mine = deriveAddress({ ...wallet, publicKeyRing: keys }, 'm/0/0');
  const theirs = deriveAddress({ ...wallet, publicKeyRing: keys.toReversed() }, 'm/0/0');
  expect(theirs).toEqual(mine);
  // The library builds the same 2-of-3 script on its own, which checks the hand-made one byte for
  // byte through its hash.
  expect(mine.address).toBe(sortedMultisig(2, mine.publicKeys).address);
});

// The master's own text starts with xpub, the one for testnet with tpub. Reading the latter has to
// give back the same key.
it('reads both forms of extended keys', () => {
  const text = publicTextOf(master, 'testnet');
  expect(text).toMatch(/^tpub/);
  expect(readExtendedKey(text).publicKey).toEqual(master.publicKey);
});
