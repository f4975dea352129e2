/*
 * Checks what Core answers about Ethereum addresses, payment links and account paths. The link
 * table is the core of it: each ending is put behind several spellings of the scheme, and the
 * yes-or-no check has to agree with the reader that returns the details or throws.
 */
import { Core } from './core';

const address = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';

// The case of the letters carries a checksum, so changing one E to e breaks it, while an address
// all in lower case has none to break.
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

// An undefined request means that reading throws; an empty one means a valid link without a usable
// amount. 2.014e18 has three decimals, so 18 - 3 = 15 zeros follow 2014. 1.5e0 would need -1 zeros
// and gives no amount.
it.each([
  ['', {}],
  ['?value=1000000000000000000', { amount: '1000000000000000000' }],
  ['?value=1e18', { amount: '1000000000000000000' }],
  ['@1?value=2.014e18&label=Caf%C3%A9', { amount: '2014000000000000000', isMainnet: true }],
  ['?amount=7&gasPrice=2e9&gas=21000&gasLimit=21000', { amount: '7', gasPrice: '2000000000' }],
  ['?value=0&amount=7', { amount: '0' }],
  ['?value=1.50e1', { amount: '15' }],
  ['?value=.5e1', { amount: '5' }],
  // Too little to be paid, or no number: people are asked.
  ['?amount=1.5', {}],
  ['?value=1.5e0', {}],
  ['?value=-1', {}],
  ['?value=1e999999999', {}],
  ['?data=0x01', undefined],
  ['?req-value=1', undefined],
  ['?label=%', undefined],
  ['/transfer?address=0x1', undefined],
  ['@3', undefined],
  ['@11', undefined],
])('reads a link that ends in "%s"', (end, request) => {
  for (const start of ['ethereum:', 'ethereum://', 'ethereum:pay-', 'ETHEREUM:']) {
    const text = start + address + end;
    expect(Core.Validation.validateUri('ETH', text)).toBe(!!request);
    const read = () => Core.readEthereumUri(text);
    if (request) expect(read()).toEqual({ address, isMainnet: false, ...request });
    else expect(read).toThrow('payment link');
  }
  expect(Core.Validation.validateUri('ETH', address + end)).toBe(false);
});

// On testnet the four coins share one path, so only livenet tells them apart.
it.each([
  ['btc', "m/44'/0'/0'", "m/44'/1'/0'"],
  ['nvx', "m/44'/0'/0'", "m/44'/1'/0'"],
  ['bch', "m/44'/145'/0'", "m/44'/1'/0'"],
  ['eth', "m/44'/60'/0'", "m/44'/1'/0'"],
])('gives the path of %s', (coin, livenet, testnet) => {
  expect(Core.Deriver.pathFor(coin, 'livenet')).toBe(livenet);
  expect(Core.Deriver.pathFor(coin, 'testnet')).toBe(testnet);
});
