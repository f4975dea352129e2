import type { AddressType } from '../wire';
import type { Output } from './bitcoin';

const LONGEST_SIGNATURE = 72;
const PUBLIC_KEY = 33;

/** The most bytes that a transaction of btc, nvx or bch takes once it is signed. */
export function estimateSize(
  wallet: { addressType: AddressType; m: number; n: number },
  inputCount: number,
  outputs: readonly Pick<Output, 'script'>[],
): number {
  const paid = outputs.reduce((size, { script }) => size + 8 + withLength(script.length), 0);
  const spent = inputCount * (32 + 4 + withLength(unlockSize(wallet)) + 4);
  return 4 + countSize(inputCount) + spent + countSize(outputs.length) + paid + 4;
}

function unlockSize({ addressType, m, n }: { addressType: AddressType; m: number; n: number }) {
  if (addressType === 'P2PKH') return 1 + LONGEST_SIGNATURE + 1 + PUBLIC_KEY;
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
