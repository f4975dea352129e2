import { secp256k1 } from '@noble/curves/secp256k1.js';
import { OutScript } from '@scure/btc-signer';
import { RawOldTx, RawOutput, Script, VarBytes } from '@scure/btc-signer/script.js';
import { equalBytes, hash160, sha256x2 } from '@scure/btc-signer/utils.js';
import { ChainError } from './chain';

export interface RawTransaction {
  version: number;
  inputs: { txid: Uint8Array; index: number; finalScriptSig: Uint8Array; sequence: number }[];
  outputs: { amount: bigint; script: Uint8Array }[];
  lockTime: number;
}

/** An output that an input spends. */
export interface SpentOutput {
  script: Uint8Array;
  amount: bigint;
}

const SIGN_ALL = 0x01;
const SIGN_ALL_CASH = 0x41;
const LARGEST_SCRIPT = 520;

/**
 * Refuses an input that may not spend the output. It can spend those that pay to a key (P2PKH) or
 * to an m-of-n script (P2SH), by signatures over the whole transaction.
 */
export function checkInput(
  transaction: RawTransaction,
  index: number,
  output: SpentOutput,
  cash: boolean,
): void {
  const items = readItems(transaction.inputs[index].finalScriptSig);
  const target = OutScript.decode(output.script);
  const isSigned = (signature: Uint8Array, publicKey: Uint8Array, script: Uint8Array) => {
    if (signature.at(-1) !== (cash ? SIGN_ALL_CASH : SIGN_ALL)) {
      throw new ChainError(`input ${index}: the signature is of another kind or chain`);
    }
    const digest = signedDigest(transaction, index, { ...output, script }, cash);
    return isSignature(signature.subarray(0, -1), digest, publicKey);
  };

  if (target.type === 'pkh') {
    const [signature, publicKey] = items;
    if (items.length !== 2 || !equalBytes(hash160(publicKey), target.hash)) {
      throw new ChainError(`input ${index}: expected a signature and the key of the address`);
    }
    if (!isSigned(signature, publicKey, output.script)) {
      throw new ChainError(`input ${index}: the signature is wrong`);
    }
    return;
  }

  const script = items.at(-1);
  if (target.type !== 'sh' || !script || !equalBytes(hash160(script), target.hash)) {
    throw new ChainError(`input ${index}: expected the script of the address`);
  }
  const lock = readLock(script);
  if (!lock || script.length > LARGEST_SCRIPT) {
    throw new ChainError(`input ${index}: only m-of-n scripts can be spent`);
  }
  // The check of m-of-n takes one item too many, which has to be empty.
  const [empty, ...signatures] = items.slice(0, -1);
  if (empty?.length !== 0 || signatures.length !== lock.m) {
    throw new ChainError(`input ${index}: expected an empty item and ${lock.m} signatures`);
  }
  // Signatures stand in the order of their keys.
  let next = 0;
  for (const signature of signatures) {
    while (next < lock.pubkeys.length && !isSigned(signature, lock.pubkeys[next], script)) next++;
    if (next === lock.pubkeys.length) {
      throw new ChainError(`input ${index}: a signature is wrong or out of order`);
    }
    next++;
  }
}

/** What a signature of an input signs. */
export function signedDigest(
  transaction: RawTransaction,
  index: number,
  output: SpentOutput,
  cash: boolean,
): Uint8Array {
  return cash
    ? cashDigest(transaction, index, output)
    : legacyDigest(transaction, index, output.script);
}

function legacyDigest(transaction: RawTransaction, index: number, script: Uint8Array): Uint8Array {
  const inputs = transaction.inputs.map((input, other) => ({
    ...input,
    finalScriptSig: other === index ? script : new Uint8Array(),
  }));
  return sha256x2(Buffer.concat([RawOldTx.encode({ ...transaction, inputs }), uint32(SIGN_ALL)]));
}

/** Covers the amount too, and no signature of another chain fits it. */
function cashDigest(transaction: RawTransaction, index: number, output: SpentOutput): Uint8Array {
  const { version, inputs, outputs, lockTime } = transaction;
  const outpoints = inputs.map((input) =>
    Buffer.concat([Buffer.from(input.txid).reverse(), uint32(input.index)]),
  );
  const amount = Buffer.alloc(8);
  amount.writeBigUInt64LE(output.amount);
  return sha256x2(
    Buffer.concat([
      uint32(version),
      sha256x2(Buffer.concat(outpoints)),
      sha256x2(Buffer.concat(inputs.map(({ sequence }) => uint32(sequence)))),
      outpoints[index],
      VarBytes.encode(output.script),
      amount,
      uint32(inputs[index].sequence),
      sha256x2(Buffer.concat(outputs.map((each) => RawOutput.encode(each)))),
      uint32(lockTime),
      uint32(SIGN_ALL_CASH),
    ]),
  );
}

/** Takes the one strict form of a signature only, with the lower of its two values of s. */
function isSignature(signature: Uint8Array, digest: Uint8Array, publicKey: Uint8Array): boolean {
  try {
    return secp256k1.verify(signature, digest, publicKey, {
      prehash: false,
      format: 'der',
      lowS: true,
    });
  } catch {
    return false;
  }
}

/** Undefined for any other script than m-of-n. */
function readLock(script: Uint8Array): { m: number; pubkeys: Uint8Array[] } | undefined {
  try {
    const lock = OutScript.decode(script);
    return lock.type === 'ms' ? lock : undefined;
  } catch {
    return undefined;
  }
}

/** The items that an input script pushes: it may do nothing else, in the shortest form only. */
function readItems(script: Uint8Array): Uint8Array[] {
  try {
    const items = Script.decode(script);
    if (equalBytes(Script.encode(items), script)) {
      return items.map((item) => {
        if (item === 0) return new Uint8Array();
        if (item instanceof Uint8Array) return item;
        throw new Error('not a push');
      });
    }
  } catch {
    // Told below.
  }
  throw new ChainError('an input script does more than to push items, or in a longer form');
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value >>> 0);
  return bytes;
}
