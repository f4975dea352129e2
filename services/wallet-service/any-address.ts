import { isAddress } from '../../wallet-client/addresses/codec';
import { errors } from '../../wallet-client/errors';
import type { OpenOperations } from '../../wallet-client/wire';
import { type Chain, ChainError } from '../chains/chain';
import type { Service } from './service';

/** Funds of an address that may belong to no wallet, such as that of a paper wallet. */
export function getAddressFunds(
  service: Service,
  { coin, network, address }: OpenOperations['getAddressFunds']['request'],
): OpenOperations['getAddressFunds']['answer'] {
  if (!isAddress(coin, network, address)) throw new errors.INVALID_ADDRESS();
  const chain = service.chains.of(coin, network);
  // Chains store addresses without the scheme that one of bch may have.
  const bare = address.slice(address.indexOf(':') + 1);
  const unspent = chain.unspent([bare]);
  return {
    amount: String(chain.account(bare).balance),
    utxos: unspent.map(({ txid, vout, amount, height }) => ({
      txid,
      vout,
      amount: String(amount),
      address: bare,
      confirmations: height === undefined ? 0 : chain.height - height + 1,
    })),
    previousTxs: rawTransactions(
      chain,
      unspent.map(({ txid }) => txid),
    ),
  };
}

/** Signers read the value of each input from them, as signatures don't cover all values. */
export function rawTransactions(chain: Chain, txids: readonly string[]): string[] {
  return Array.from(new Set(txids), (txid) => chain.transaction(txid)!.raw);
}

export function broadcastRawTx(
  service: Service,
  { coin, network, rawTx }: OpenOperations['broadcastRawTx']['request'],
): OpenOperations['broadcastRawTx']['answer'] {
  return { txid: broadcast(service.chains.of(coin, network), rawTx) };
}

export function broadcast(chain: Chain, rawTx: string): string {
  try {
    return chain.broadcast(rawTx);
  } catch (error) {
    if (!(error instanceof ChainError)) throw error;
    throw new errors.ERROR(`The network refused the transaction: ${error.message}`);
  }
}
