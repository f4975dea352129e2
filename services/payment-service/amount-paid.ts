/*
 * Decodes a raw transaction in hex and sums what it pays to one address, in the coin's smallest
 * unit. Ether has one recipient; for other coins, outputs are matched by their script.
 */
import { hex } from '@scure/base';
import { RawOldTx } from '@scure/btc-signer/script.js';
import { Transaction } from 'micro-eth-signer';
import { outputScript } from '../../wallet-client/addresses/codec';
import type { CoinCode, NetworkName } from '../../wallet-client/wire';
import type { RawTransaction } from '../chains/spending';

/** What a transaction pays to an address. Nothing, if it can't be read. */
export function amountPaid(
  coin: CoinCode,
  network: NetworkName,
  address: string,
  raw: string,
): bigint {
  try {
    if (coin === 'eth') {
      const { to, value } = Transaction.fromHex(raw).raw;
      return to.toLowerCase() === address.toLowerCase() ? value : 0n;
    }
    const script = hex.encode(outputScript(coin, network, address));
    const { outputs } = RawOldTx.decode(hex.decode(raw)) as RawTransaction;
    // Several outputs may pay the same address: 600 and 400 make 1000.
    return outputs
      .filter((output) => hex.encode(output.script) === script)
      .reduce((sum, { amount }) => sum + amount, 0n);
  } catch {
    return 0n;
  }
}
