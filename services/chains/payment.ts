import { coins } from '../../wallet-client/coins';
import type { CoinCode, NetworkName } from '../../wallet-client/wire';
import type { FaucetRequest } from './routes';

/** Reads ADDRESS AMOUNT COIN, as people type them: 0.5 btc, 2 eth-testnet. */
export function readPayment(words: readonly string[]): FaucetRequest {
  const [address, amount, name] = words;
  if (words.length !== 3) {
    throw new Error(
      'Usage: npm run pay -- ADDRESS AMOUNT COIN\n' +
        'COIN is btc, bch, nvx or eth, or one of them with -testnet. AMOUNT is in whole coins: 0.5',
    );
  }
  const [, coin, test] = /^(btc|bch|nvx|eth)(-testnet)?$/i.exec(name) ?? [];
  if (!coin) {
    throw new Error(
      'The coin comes last: btc, bch, nvx or eth, or one of them with -testnet, such as eth-testnet.',
    );
  }
  const code = coin.toLowerCase() as CoinCode;
  const network: NetworkName = test ? 'testnet' : 'livenet';
  return { coin: code, network, address, amount: toBaseUnits(amount, code) };
}

function toBaseUnits(amount: string, coin: CoinCode): string {
  const { unitDigits } = coins[coin];
  const [, whole, fraction = ''] = /^(\d+)(?:\.(\d+))?$/.exec(amount) ?? [];
  if (!whole || !/[1-9]/.test(amount)) {
    throw new Error('The amount has to be a number above 0, with a point before the fraction: 0.5');
  }
  if (fraction.length > unitDigits) {
    throw new Error(`${coin.toUpperCase()} has no more than ${unitDigits} digits after the point.`);
  }
  return String(BigInt(whole + fraction.padEnd(unitDigits, '0')));
}
