import { secp256k1 } from '@noble/curves/secp256k1.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { hash160 } from '@scure/btc-signer/utils.js';
import { encodeAddress, outputScript } from './addresses/codec';
import type { Connection } from './connection';
import { errors } from './errors';
import { paperPublicKey, readPaperKey } from './private-keys';
import {
  checkSpentOutputs,
  joinTransaction,
  orderInputs,
  signingDigests,
  type SignedTransaction,
} from './transactions/bitcoin';
import type { CoinCode } from './wire';

/** What a paper wallet holds. Its one key stands for one address, by the form of its public key. */
export async function fetchPaperFunds(connection: Connection, keyText: string, coin: CoinCode) {
  const key = readPaperKey(keyText, 'livenet');
  const publicKey = paperPublicKey(key);
  const address = encodeAddress(coin, 'livenet', { type: 'pkh', hash: hash160(publicKey) });
  const funds = await connection.ask('getAddressFunds', { coin, network: 'livenet', address });
  return { ...funds, key, publicKey, script: outputScript(coin, 'livenet', address) };
}

/** The signed transaction of all that a paper wallet holds, less the fee. */
export async function sweepPaperWallet(
  connection: Connection,
  keyText: string,
  coin: CoinCode,
  toAddress: string,
  fee: bigint,
): Promise<SignedTransaction> {
  const funds = await fetchPaperFunds(connection, keyText, coin);
  const { key, publicKey, script, utxos, previousTxs } = funds;
  const spent = utxos.map(({ txid, vout, amount }) => ({
    txid,
    vout,
    amount: BigInt(amount),
    script,
  }));
  checkSpentOutputs(spent, previousTxs);
  const amount = spent.reduce((total, output) => total + output.amount, 0n) - fee;
  // Nobody is shown this fee, which the service names, so it must not take most of the money.
  if (amount <= fee) throw new errors.INSUFFICIENT_FUNDS_FOR_FEE();

  const lock = { script, publicKeys: [publicKey] };
  const transaction = {
    cash: coin === 'bch',
    inputs: orderInputs(spent).map((output) => ({ ...output, lock })),
    outputs: [{ script: outputScript(coin, 'livenet', toAddress), amount }],
  };
  const signatures = signingDigests(transaction).map((digest) => {
    const signature = secp256k1.sign(digest, key.privateKey, { prehash: false });
    return new Map([[bytesToHex(publicKey), signature]]);
  });
  return joinTransaction(transaction, signatures);
}
