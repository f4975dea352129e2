import { Core } from './core';

const address = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';

it.each([
  [address, true],
  [address.toLowerCase(), true],
  [address.replace('EfF', 'efF'), false],
  [address.slice(2), false],
  [address + '0', false],
  ['1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', false],
  [undefined as unknown as string, false],
])('knows whether %s is an address', (text, expected) => {
  expect(Core.Validation.validateAddress('ETH', 'livenet', text)).toBe(expected);
});

it.each([
  ['', true],
  ['?value=1000000000000000000', true],
  ['?amount=0.5&gasPrice=20&gas=21000&gasLimit=21000', true],
  ['?value=2.5e18', false],
  ['?label=Shop', false],
  ['/transfer?address=0x1', false],
  ['@3', false],
])('knows whether a link may end in "%s"', (end, expected) => {
  expect(Core.Validation.validateUri('ETH', 'ethereum:' + address + end)).toBe(expected);
  expect(Core.Validation.validateUri('ETH', address + end)).toBe(false);
});

it.each([
  ['btc', "m/44'/0'/0'", "m/44'/1'/0'"],
  ['nvx', "m/44'/0'/0'", "m/44'/1'/0'"],
  ['bch', "m/44'/145'/0'", "m/44'/1'/0'"],
  ['eth', "m/44'/60'/0'", "m/44'/1'/0'"],
])('gives the path of %s', (coin, livenet, testnet) => {
  expect(Core.Deriver.pathFor(coin, 'livenet')).toBe(livenet);
  expect(Core.Deriver.pathFor(coin, 'testnet')).toBe(testnet);
});
