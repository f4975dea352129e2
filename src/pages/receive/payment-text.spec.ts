/*
 * Pins down the exact request text for each listed coin and network.
 */
import type { CoinCode, NetworkName } from 'wallet-client';
import { paymentText } from './payment-text';

// Ether is asked for in wei, so 0.07 becomes 7 followed by 16 zeros, and 1000 must not turn into
// 1e+21.
it.each<[CoinCode, NetworkName, string, string]>([
  ['btc', 'livenet', '0.0000001', 'bitcoin:ADDRESS?amount=0.0000001'],
  ['btc', 'testnet', '1', 'bitcoin:ADDRESS?amount=1'],
  ['nvx', 'livenet', '1.5', 'norvane:ADDRESS?amount=1.5'],
  ['bch', 'livenet', '1.25', 'ADDRESS?amount=1.25'],
  ['eth', 'livenet', '0.07', 'ethereum:ADDRESS?value=70000000000000000'],
  ['eth', 'livenet', '1000', 'ethereum:ADDRESS?value=1000000000000000000000'],
])('asks for money in %s on %s', (coin, network, amount, text) => {
  expect(paymentText({ coin, network }, 'ADDRESS', amount)).toBe(text);
});
