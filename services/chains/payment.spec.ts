import { readPayment } from './payment';

it.each([
  ['0.5', 'btc', 'btc', 'livenet', '50000000'],
  ['21', 'NVX', 'nvx', 'livenet', '210000000'],
  ['1.000000000000000001', 'eth-testnet', 'eth', 'testnet', '1000000000000000001'],
])('reads %s %s', (typed, name, coin, network, amount) => {
  expect(readPayment(['address', typed, name])).toEqual({
    coin,
    network,
    address: 'address',
    amount,
  });
});

it.each([
  [[], 'Usage'],
  [['address', '1'], 'Usage'],
  [['address', '1', 'doge'], 'The coin comes last'],
  [['address', '0.00', 'btc'], 'a number above 0'],
  [['address', '1e3', 'btc'], 'a number above 0'],
  [['address', '1,5', 'btc'], 'a number above 0'],
  [['address', '-1', 'btc'], 'a number above 0'],
  [['address', '0.00000001', 'nvx'], 'no more than 7 digits'],
])('refuses %j', (words, message) => {
  expect(() => readPayment(words)).toThrow(message);
});
