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
import { mostInputs } from './transactions/fees';
import { sum } from './transactions/proposal';
import type { CoinCode } from './wire';

/** What a paper wallet holds. Its one key stands for one address, by the form of its public key. */
export async function fetchPaperFunds(connection: Connection, keyText: string, coin: CoinCode) {
  const key = readPaperKey(keyText, 'livenet');
  const publicKey = paperPublicKey(key);
  const address = encodeAddress(coin, 'livenet', { type: 'pkh', hash: hash160(publicKey) });
  const funds = await connection.ask('getAddressFunds', { coin, network: 'livenet', address });
  return { ...funds, key, publicKey, script: outputScript(coin, 'livenet', address) };
}

interface Sweep extends SignedTransaction {
  /** What arrives. */
  amount: bigint;
  /** What has to wait for the next sweep, as nodes take no larger transaction. */
  utxosAboveMaxSize: number;
  amountAboveMaxSize: bigint;
}

/** The signed transaction of all that a paper wallet holds, or the most that fits, less the fee. */
export async function sweepPaperWallet(
  connection: Connection,
  keyText: string,
  coin: CoinCode,
  toAddress: string,
  fee: bigint,
): Promise<Sweep> {
  const funds = await fetchPaperFunds(connection, keyText, coin);
  const { key, publicKey, script, utxos, previousTxs } = funds;
  const held = utxos
    .map(({ txid, vout, amount }) => ({ txid, vout, amount: BigInt(amount), script }))
    .sort((a, b) => Number(b.amount - a.amount));
  checkSpentOutputs(held, previousTxs);
  const receiver = { script: outputScript(coin, 'livenet', toAddress) };
  const payer = { addressType: 'P2PKH', m: 1, n: 1, publicKeySize: publicKey.length } as const;
  const most = mostInputs(payer, [receiver]);
  const [spent, left] = [held.slice(0, most), held.slice(most)];
  const amount = sum(spent) - fee;
  // Nobody is shown this fee, which the service names, so it must not take most of the money.
  if (amount <= fee) throw new errors.INSUFFICIENT_FUNDS_FOR_FEE();

  const lock = { script, publicKeys: [publicKey] };
  const transaction = {
    cash: coin === 'bch',
    inputs: orderInputs(spent).map((output) => ({ ...output, lock })),
    outputs: [{ ...receiver, amount }],
  };
  const signatures = signingDigests(transaction).map((digest) => {
    const signature = secp256k1.sign(digest, key.privateKey, { prehash: false });
    return new Map([[bytesToHex(publicKey), signature]]);
  });
  return {
    ...joinTransaction(transaction, signatures),
    amount,
    utxosAboveMaxSize: left.length,
    amountAboveMaxSize: sum(left),
  };
}
