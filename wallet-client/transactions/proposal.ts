import { secp256k1 } from '@noble/curves/secp256k1.js';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import type { HDKey } from '@scure/bip32';
import { outputScript } from '../addresses/codec';
import { type AddressSource, deriveAddress } from '../addresses/derive';
import { publicKeyAt } from '../addresses/public-keys';
import { privateKeysOf } from '../derivation';
import { errors } from '../errors';
import type { WireProposal, WireProposalRequest } from '../wire';
import {
  checkSpentOutputs,
  type InputSignatures,
  joinTransaction,
  type Lock,
  orderInputs,
  orderOutputs,
  type SignedTransaction,
  signingDigests,
} from './bitcoin';
import { ethereumDigest, type EthereumPayment, joinEthereum } from './ethereum';

/** What a proposal pays and from which funds. */
export type ProposedPayment = Pick<
  WireProposal,
  'coin' | 'network' | 'outputs' | 'fee' | 'inputs' | 'change' | 'eth'
>;

/** The transaction of a proposal before it is signed: the same for every member and the service. */
export interface ProposalTransaction {
  /** One entry an input, a single one for eth. The path leads from a member's account to its key. */
  toSign: { path: string; digest: Uint8Array }[];
  join(signatures: InputSignatures[]): SignedTransaction;
}

/** 64 bytes in hex for each entry of `toSign`. */
export interface MemberSignatures {
  xPubKey: string;
  signatures: readonly string[];
}

/** `wallet` owns the inputs and the change, whatever addresses the payment names for them. */
export function buildProposal(
  wallet: AddressSource,
  payment: ProposedPayment,
): ProposalTransaction {
  return payment.coin === 'eth' ? buildEthereum(wallet, payment) : buildBitcoin(wallet, payment);
}

function buildBitcoin(wallet: AddressSource, payment: ProposedPayment): ProposalTransaction {
  const { coin, network, change } = payment;
  const inputs = orderInputs(payment.inputs).map((input) => ({
    ...input,
    amount: BigInt(input.amount),
    lock: lockOf(wallet, input.path),
  }));
  const receivers = payment.outputs.map(({ toAddress, amount }) => ({
    address: toAddress,
    amount,
  }));
  if (change) {
    receivers.push({ address: deriveAddress(wallet, change.path).address, amount: change.amount });
  }
  const outputs = receivers.map(({ address, amount }) => ({
    script: outputScript(coin, network, address),
    amount: BigInt(amount),
  }));
  if (sum(inputs) !== sum(outputs) + BigInt(payment.fee)) {
    throw new errors.COULD_NOT_BUILD_TRANSACTION('The inputs differ from outputs and fee');
  }
  const transaction = { cash: coin === 'bch', inputs, outputs: orderOutputs(outputs) };
  const digests = signingDigests(transaction);
  return {
    toSign: inputs.map(({ path }, index) => ({ path, digest: digests[index] })),
    join: (signatures) => joinTransaction(transaction, signatures),
  };
}

/** Refuses inputs that aren't the wallet's, or hold another amount than they should. */
export function checkInputs(
  wallet: AddressSource,
  { coin, network, inputs, previousTxs }: ProposedPayment & Pick<WireProposal, 'previousTxs'>,
): void {
  if (coin === 'eth') return;
  const spent = inputs.map(({ txid, vout, amount, path }) => ({
    txid,
    vout,
    amount: BigInt(amount),
    script: outputScript(coin, network, deriveAddress(wallet, path).address),
  }));
  checkSpentOutputs(spent, previousTxs);
}

function lockOf(wallet: AddressSource, path: string): Lock {
  const { address, publicKeys, script } = deriveAddress(wallet, path);
  if (script) return { script, publicKeys, m: wallet.m };
  return { script: outputScript(wallet.coin, wallet.network, address), publicKeys };
}

export function sum(parts: readonly { amount: bigint }[]): bigint {
  return parts.reduce((total, { amount }) => total + amount, 0n);
}

function buildEthereum(wallet: AddressSource, payment: ProposedPayment): ProposalTransaction {
  const { network, outputs, fee, eth } = payment;
  if (!eth || outputs.length !== 1) {
    throw new errors.COULD_NOT_BUILD_TRANSACTION('An eth payment has one recipient');
  }
  const gasPrice = BigInt(eth.gasPrice);
  if (gasPrice * BigInt(eth.gasLimit) !== BigInt(fee)) {
    throw new errors.COULD_NOT_BUILD_TRANSACTION('The fee differs from the price of the gas');
  }
  const transaction: EthereumPayment = {
    network,
    from: deriveAddress(wallet, ETHEREUM_PATH).address,
    to: outputs[0].toAddress,
    amount: BigInt(outputs[0].amount),
    nonce: eth.nonce,
    gasPrice,
    gasLimit: eth.gasLimit,
    data: eth.data,
  };
  return {
    toSign: [{ path: ETHEREUM_PATH, digest: ethereumDigest(transaction) }],
    join: ([signatures]) => joinEthereum(transaction, [...signatures.values()][0]),
  };
}

/** An eth wallet has one address. */
export const ETHEREUM_PATH = 'm/0/0';

/** Signs as the member with this account key. The same payment gives the same signatures. */
export function signProposal({ toSign }: ProposalTransaction, account: HDKey): string[] {
  const privateKeyAt = privateKeysOf(account);
  return toSign.map(({ path, digest }) =>
    bytesToHex(secp256k1.sign(digest, privateKeyAt(path), { prehash: false })),
  );
}

/** Whether a member signed all of the transaction, with signatures that nodes take (low S). */
export function areSignaturesValid(
  { toSign }: ProposalTransaction,
  { xPubKey, signatures }: MemberSignatures,
): boolean {
  if (signatures.length !== toSign.length) return false;
  return toSign.every(({ path, digest }, index) => {
    const signature = signatures[index];
    if (!/^[0-9a-f]{128}$/.test(signature)) return false;
    return secp256k1.verify(hexToBytes(signature), digest, publicKeyAt(xPubKey, path), {
      prehash: false,
    });
  });
}

/** The transaction for the network, from the valid signatures of m members. */
export function joinProposal(
  transaction: ProposalTransaction,
  members: readonly MemberSignatures[],
): SignedTransaction {
  return transaction.join(
    transaction.toSign.map(
      ({ path }, index) =>
        new Map(
          members.map(({ xPubKey, signatures }) => [
            bytesToHex(publicKeyAt(xPubKey, path)),
            hexToBytes(signatures[index]),
          ]),
        ),
    ),
  );
}

/** What a proposal was made from, to plan the same payment anew. */
export function requestOf(
  proposal: Pick<WireProposal, Exclude<keyof WireProposalRequest, 'data' | 'dryRun'> | 'eth'>,
): WireProposalRequest {
  const { outputs, message, payProUrl, customData, excludeUnconfirmedUtxos, eth } = proposal;
  const { feeLevel, feePerKb, inputs, fee } = proposal;
  // Whoever sends all there is names the fee itself.
  const isFeeGiven = feeLevel === undefined && feePerKb === undefined;
  return {
    ...{ outputs, message, payProUrl, customData, excludeUnconfirmedUtxos, data: eth?.data },
    ...(isFeeGiven ? { inputs, fee } : { feeLevel, feePerKb }),
  };
}

/**
 * What the creator of a proposal signs with its request key, so that the service can't show the
 * other members anything else.
 */
export function proposalText(proposal: WireProposal): string {
  const { id, walletId, coin, network, creatorId, createdOn } = proposal;
  const { outputs, fee, inputs, change, eth, message, payProUrl, customData } = proposal;
  return JSON.stringify([
    'proposal',
    [id, walletId, coin, network, creatorId, createdOn],
    outputs.map((output) => [output.toAddress, output.amount, output.message]),
    fee,
    inputs.map(({ txid, vout, amount, path }) => [txid, vout, amount, path]),
    change && [change.address, change.path, change.amount],
    eth && [eth.nonce, eth.gasPrice, eth.gasLimit, eth.data],
    [message, payProUrl, customData],
  ]);
}
