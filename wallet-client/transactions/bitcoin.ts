import { secp256k1 } from '@noble/curves/secp256k1.js';
import { bytesToHex, concatBytes, hexToBytes } from '@noble/hashes/utils.js';
import {
  BTCArray,
  CompactSize,
  RawInput,
  RawOldTx,
  RawOutput,
  RawTx,
  Script,
  VarBytes,
} from '@scure/btc-signer/script.js';
import { compareBytes, equalBytes, sha256x2 } from '@scure/btc-signer/utils.js';
import { errors } from '../errors';

/** What it takes to spend an output. */
export interface Lock {
  /** What a signature covers: the output's own script, or the m-of-n script whose hash it pays. */
  script: Uint8Array;
  /** One key, or those of an m-of-n script in the order of the script. */
  publicKeys: Uint8Array[];
  /** Signatures needed by an m-of-n script. */
  m?: number;
}

export interface Input {
  txid: string;
  vout: number;
  amount: bigint;
  lock: Lock;
}

export interface Output {
  script: Uint8Array;
  amount: bigint;
}

/** A transaction of btc, nvx or bch that isn't signed yet, in the order of BIP 69. */
export interface Transaction {
  /** Bitcoin Cash has a digest of its own, so that no signature is valid on another chain. */
  cash: boolean;
  inputs: Input[];
  outputs: Output[];
}

export interface SignedTransaction {
  raw: string;
  txid: string;
}

const VERSION = 2;
const SEQUENCE = 0xffffffff;
const LOCK_TIME = 0;
const SIGN_ALL = 0x01;
const SIGN_ALL_CASH = 0x41;

/** The order of BIP 69, in which places tell nothing about who paid whom. */
export function orderInputs<T extends Pick<Input, 'txid' | 'vout'>>(inputs: readonly T[]): T[] {
  return inputs.toSorted(
    (a, b) => compareBytes(hexToBytes(a.txid), hexToBytes(b.txid)) || a.vout - b.vout,
  );
}

/** The same for outputs: by amount, then by script. */
export function orderOutputs(outputs: readonly Output[]): Output[] {
  return outputs.toSorted(
    (a, b) => Number(a.amount - b.amount) || compareBytes(a.script, b.script),
  );
}

/** What the signatures of each input sign. */
export function signingDigests(transaction: Transaction): Uint8Array[] {
  return transaction.cash ? cashDigests(transaction) : legacyDigests(transaction);
}

/**
 * Each input signs the transaction with its own script and with none for the others. These are encoded
 * once, as a payment may have hundreds.
 */
function legacyDigests({ inputs, outputs }: Transaction): Uint8Array[] {
  const bare = inputs.map((input) => RawInput.encode(rawInput(input, NO_SCRIPT)));
  const start = concatBytes(littleEndian(VERSION, 4), CompactSize.encode(BigInt(inputs.length)));
  const end = concatBytes(
    BTCArray(RawOutput).encode(outputs),
    littleEndian(LOCK_TIME, 4),
    littleEndian(SIGN_ALL, 4),
  );
  return inputs.map((input, index) => {
    const signed = RawInput.encode(rawInput(input, input.lock.script));
    return sha256x2(start, ...bare.with(index, signed), end);
  });
}

/** The digest of BIP 143, which Bitcoin Cash uses for every script. */
function cashDigests({ inputs, outputs }: Transaction): Uint8Array[] {
  const sequence = littleEndian(SEQUENCE, 4);
  const outpoints = inputs.map(({ txid, vout }) =>
    concatBytes(hexToBytes(txid).reverse(), littleEndian(vout, 4)),
  );
  const hashOfOutpoints = sha256x2(...outpoints);
  const hashOfSequences = sha256x2(...inputs.map(() => sequence));
  const hashOfOutputs = sha256x2(...outputs.map((output) => RawOutput.encode(output)));
  return inputs.map((input, index) =>
    sha256x2(
      littleEndian(VERSION, 4),
      hashOfOutpoints,
      hashOfSequences,
      outpoints[index],
      VarBytes.encode(input.lock.script),
      littleEndian(input.amount, 8),
      sequence,
      hashOfOutputs,
      littleEndian(LOCK_TIME, 4),
      littleEndian(SIGN_ALL_CASH, 4),
    ),
  );
}

/** The signatures of one input, each of 64 bytes, by the public key in hex that made it. */
export type InputSignatures = ReadonlyMap<string, Uint8Array>;

/** Joins signatures into the transaction that a node takes. */
export function joinTransaction(
  transaction: Transaction,
  signatures: readonly InputSignatures[],
): SignedTransaction {
  const flag = transaction.cash ? SIGN_ALL_CASH : SIGN_ALL;
  const raw = encodeTransaction(transaction, ({ lock }, index) => {
    const given = lock.publicKeys
      .map((key) => signatures[index].get(bytesToHex(key)))
      .filter((signature) => signature !== undefined)
      .slice(0, lock.m ?? 1)
      .map((signature) => concatBytes(toDer(signature), Uint8Array.of(flag)));
    if (lock.m === undefined) return Script.encode([...given, lock.publicKeys[0]]);
    // The network's check takes one item more than it uses: the leading zero.
    return Script.encode([0, ...given, lock.script]);
  });
  return { raw: bytesToHex(raw), txid: transactionId(raw) };
}

/** Reads a transaction of any wallet. Its id leaves out the witnesses. */
export function readTransaction(raw: string): { txid: string; outputs: Output[] } {
  const { version, inputs, outputs, lockTime } = RawTx.decode(hexToBytes(raw));
  return { txid: transactionId(RawOldTx.encode({ version, inputs, outputs, lockTime })), outputs };
}

/**
 * Refuses outputs that aren't what the transactions which made them say. The signatures of btc and
 * nvx don't cover the amounts: a service that names smaller ones would turn the rest into fee. That of
 * a bch input covers its own amount only: a payment signed twice, with another input belittled each
 * time, gives valid signatures for both.
 */
export function checkSpentOutputs(
  spent: readonly (Output & Pick<Input, 'txid' | 'vout'>)[],
  previousTxs: readonly string[],
): void {
  const before = new Map(
    previousTxs.map(readTransaction).map(({ txid, outputs }) => [txid, outputs]),
  );
  for (const { txid, vout, amount, script } of spent) {
    const output = before.get(txid)?.[vout];
    if (output?.amount !== amount || !equalBytes(output.script, script)) {
      throw new errors.COULD_NOT_BUILD_TRANSACTION('An input differs from the payment it came by');
    }
  }
}

const NO_SCRIPT = new Uint8Array();

function encodeTransaction(
  { inputs, outputs }: Transaction,
  scriptOf: (input: Input, index: number) => Uint8Array,
): Uint8Array {
  return RawOldTx.encode({
    version: VERSION,
    inputs: inputs.map((input, index) => rawInput(input, scriptOf(input, index))),
    outputs,
    lockTime: LOCK_TIME,
  });
}

function rawInput({ txid, vout }: Input, finalScriptSig: Uint8Array) {
  return { txid: hexToBytes(txid), index: vout, finalScriptSig, sequence: SEQUENCE };
}

function transactionId(raw: Uint8Array): string {
  return bytesToHex(sha256x2(raw).reverse());
}

function toDer(signature: Uint8Array): Uint8Array {
  return secp256k1.Signature.fromBytes(signature).toBytes('der');
}

function littleEndian(value: number | bigint, length: number): Uint8Array {
  let rest = BigInt(value);
  return Uint8Array.from({ length }, () => {
    const byte = Number(rest & 0xffn);
    rest >>= 8n;
    return byte;
  });
}
