import type { AddressType } from '../wire';
import type { Output } from './bitcoin';

/** Bytes of a transaction that nodes still pass on. */
export const LARGEST_TRANSACTION = 100_000;

const LONGEST_SIGNATURE = 72;
const PUBLIC_KEY = 33;

/** Whose funds are spent; wallets fit. */
interface Payer {
  addressType: AddressType;
  m: number;
  n: number;
  /** Old paper wallets have longer ones. */
  publicKeySize?: number;
}

/** The most bytes that a transaction of btc, nvx or bch takes once it is signed. */
export function estimateSize(
  payer: Payer,
  inputCount: number,
  outputs: readonly Pick<Output, 'script'>[],
): number {
  const paid = outputs.reduce((size, { script }) => size + 8 + withLength(script.length), 0);
  const spent = inputCount * (32 + 4 + withLength(unlockSize(payer)) + 4);
  return 4 + countSize(inputCount) + spent + countSize(outputs.length) + paid + 4;
}

/** How many inputs fit into one transaction. */
export function mostInputs(payer: Payer, outputs: readonly Pick<Output, 'script'>[]): number {
  const empty = estimateSize(payer, 0, outputs);
  const inputSize = estimateSize(payer, 1, outputs) - empty;
  // The count of many inputs takes two bytes more.
  return Math.floor((LARGEST_TRANSACTION - empty - 2) / inputSize);
}

function unlockSize({ addressType, m, n, publicKeySize = PUBLIC_KEY }: Payer): number {
  if (addressType === 'P2PKH') return 1 + LONGEST_SIGNATURE + 1 + publicKeySize;
  const script = 1 + n * (1 + PUBLIC_KEY) + 1 + 1;
  const scriptPush = script <= 75 ? 1 : script <= 255 ? 2 : 3;
  return 1 + m * (1 + LONGEST_SIGNATURE) + scriptPush + script;
}

function withLength(size: number): number {
  return countSize(size) + size;
}

function countSize(count: number): number {
  return count < 0xfd ? 1 : 3;
}

/** `feePerKb` is for 1000 bytes. */
export function feeOf(size: number, feePerKb: bigint): bigint {
  return (BigInt(size) * feePerKb + 999n) / 1000n;
}
