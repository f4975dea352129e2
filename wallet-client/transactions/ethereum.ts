import { secp256k1 } from '@noble/curves/secp256k1.js';
import { keccak_256 } from '@noble/hashes/sha3.js';
import { Transaction } from 'micro-eth-signer';
import type { NetworkName } from '../wire';
import type { SignedTransaction } from './bitcoin';

export interface EthereumPayment {
  network: NetworkName;
  from: string;
  to: string;
  amount: bigint;
  nonce: number;
  gasPrice: bigint;
  gasLimit: number;
  /** Call data in hex. */
  data?: string;
}

/** Part of what is signed, so that a transaction is valid on one network only. */
const ETHEREUM_CHAIN_IDS: Readonly<Record<NetworkName, bigint>> = {
  livenet: 1n,
  testnet: 11155111n,
};

export function ethereumDigest(payment: EthereumPayment): Uint8Array {
  return keccak_256(unsigned(payment).toBytes({ includeSignature: false }));
}

/** Joins a payment and its signature into the transaction that a node takes. */
export function joinEthereum(payment: EthereumPayment, signature: Uint8Array): SignedTransaction {
  const { r, s } = secp256k1.Signature.fromBytes(signature);
  const { raw } = unsigned(payment);
  // The network reads the sender from the signature, which fits two keys; this bit names one.
  const signed = [0, 1]
    .map((yParity) => new Transaction('legacy', { ...raw, r, s, yParity }, { strict: false }))
    .find(({ sender }) => sender.toLowerCase() === payment.from.toLowerCase());
  if (!signed) throw new Error('signed by another key than the sender');
  return { raw: signed.toHex(), txid: signed.hash };
}

function unsigned({ network, to, amount, nonce, gasPrice, gasLimit, data = '' }: EthereumPayment) {
  return Transaction.prepare(
    {
      type: 'legacy',
      chainId: ETHEREUM_CHAIN_IDS[network],
      to,
      value: amount,
      nonce: BigInt(nonce),
      gasPrice,
      gasLimit: BigInt(gasLimit),
      data,
    },
    // Its limits are meant for typed-in values.
    false,
  );
}
