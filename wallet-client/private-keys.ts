import { secp256k1 } from '@noble/curves/secp256k1.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { concatBytes } from '@noble/hashes/utils.js';
import { createBase58check } from '@scure/base';
import { coins } from './coins';
import { errors } from './errors';
import type { NetworkName } from './wire';

/** A private key as paper wallets carry it. Its address depends on the form of its public key. */
export interface PaperKey {
  privateKey: Uint8Array;
  isCompressed: boolean;
}

export const base58check = createBase58check(sha256);

/** Reads a text such as "5K...", "L..." or "K...". Throws on anything else. */
export function readPaperKey(text: string, network: NetworkName): PaperKey {
  try {
    const bytes = base58check.decode(text);
    const privateKey = bytes.slice(1, 33);
    const isCompressed = bytes.length === 34 && bytes[33] === 1;
    const isComplete = isCompressed || bytes.length === 33;
    const isKnown = bytes[0] === coins.btc[network].base58?.wif;
    if (isComplete && isKnown && secp256k1.utils.isValidSecretKey(privateKey)) {
      return { privateKey, isCompressed };
    }
  } catch {
    // Refused below, without the text.
  }
  throw new errors.ERROR('Invalid private key');
}

export function paperKeyText({ privateKey, isCompressed }: PaperKey, network: NetworkName): string {
  const prefix = Uint8Array.of(coins.btc[network].base58?.wif ?? 0);
  return base58check.encode(
    concatBytes(prefix, privateKey, isCompressed ? Uint8Array.of(1) : Uint8Array.of()),
  );
}

export function paperPublicKey({ privateKey, isCompressed }: PaperKey): Uint8Array {
  return secp256k1.getPublicKey(privateKey, isCompressed);
}
