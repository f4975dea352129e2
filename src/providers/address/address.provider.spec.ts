/*
 * Checks how a text is read as an address, and how a derivation path is read. The first table
 * compares two answers that may differ: which coins and networks fit, and whether the text is
 * valid as it stands. The last table needs no loaded libraries and puts one path through four
 * methods.
 */
import { TestBed } from '@angular/core/testing';
import { DerivationPathHelperProvider } from '../derivation-path-helper/derivation-path-helper.provider';
import { TwcProvider } from '../twc/twc.provider';
import { AddressProvider } from './address.provider';

const btc = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const bch = 'qqyx49mu0kkn9ftfj6hje6g2wfer34yfnq5tahq3q6';
const eth = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';

describe('AddressProvider', () => {
  beforeEach(async () => {
    await TestBed.inject(TwcProvider).load();
  });

  it.each([
    [btc, 'btc livenet, nvx livenet', true],
    [`bitcoin://${btc}?amount=1`, 'btc livenet', true],
    [`norvane:${btc}`, 'nvx livenet', true],
    [`NORVANE:${btc}?label=bitcoin`, 'nvx livenet', true],
    [`bitcoin:${btc}?label=norvane`, 'btc livenet', true],
    [`bitcoin:${eth}`, '', false],
    [`bitcoincash:${btc}`, '', false],
    ['mkpZhYtJu2r87Js3pDiWJDmPte2NRZ8bJV', 'btc testnet, nvx testnet', true],
    [bch, 'bch livenet', true],
    [`bitcoincash:${bch}?amount=1`, 'bch livenet', true],
    ['qqaz6s295ncfs53m86qj0uw6sl8u2kuw0ymst35fx4', 'bch testnet', true],
    [eth, 'eth livenet', true],
    [`eth:${eth}`, 'eth livenet', false],
    [`ethereum:pay-${eth}@1?value=1e18`, 'eth livenet', true],
    [`ethereum:${eth}@3`, '', false],
    ['nonsense', '', false],
  ])('knows %s', (text, found, isValid) => {
    const addresses = TestBed.inject(AddressProvider);
    const fits = addresses.getCoinsAndNetworks(text);
    expect(fits.map(({ coin, network }) => `${coin} ${network}`).join(', ')).toBe(found);
    expect(addresses.isValid(text)).toBe(isValid);
  });

  it('takes the network of an Ethereum address as given, unless a link names the main one', () => {
    const addresses = TestBed.inject(AddressProvider);
    const networkOf = (text: string) => addresses.getCoinsAndNetworks(text, 'testnet')[0].network;
    expect([eth, `ethereum:${eth}@1`].map(networkOf)).toEqual(['testnet', 'livenet']);
    // A scheme is made of letters only, so the digit keeps this prefix in place and just the query
    // is cut off.
    expect(addresses.extractAddress('b1tcoin:abc?amount=1')).toBe('b1tcoin:abc');
  });
});

// The third step gives the account, so `12'` is 12, and `m/45'` without one counts as 0. Coin type
// `1'` suits all four coins, `60'` only eth.
it.each([
  ["m/44'/0'/0'", 'BIP44', 'livenet', 0, 'btc nvx bch eth'],
  ["m/44'/1'/3'", 'BIP44', 'testnet', 3, 'btc nvx bch eth'],
  ["m/44'/60'/12'", 'BIP44', 'livenet', 12, 'eth'],
  ["m/48'/145'/0'", 'BIP48', 'livenet', 0, 'bch'],
  ["m/45'", 'BIP45', 'livenet', 0, 'btc nvx bch eth'],
  ["m/45'/2'/0'", 'BIP45', 'livenet', 0, ''],
  ["m/44'/2'/0", 'BIP44', undefined, undefined, ''],
  ['', undefined, undefined, undefined, ''],
])('reads the path %s', (path, strategy, network, account, coins) => {
  const paths = TestBed.inject(DerivationPathHelperProvider);
  expect(paths.getDerivationStrategy(path)).toBe(strategy);
  expect(paths.getNetworkName(path)).toBe(network);
  expect(paths.getAccount(path)).toBe(account);
  const valid = (['btc', 'nvx', 'bch', 'eth'] as const).filter((coin) =>
    paths.isValidDerivationPathCoin(path, coin),
  );
  expect(valid.join(' ')).toBe(coins);
});
