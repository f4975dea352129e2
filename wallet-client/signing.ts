import { secp256k1 } from '@noble/curves/secp256k1.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import type { OperationName } from './wire';

/** A random private key, in hex. */
export function newPrivateKey(): string {
  return bytesToHex(secp256k1.utils.randomSecretKey());
}

/** The compressed public key, in hex. */
export function publicKeyOf(privateKey: string): string {
  return bytesToHex(secp256k1.getPublicKey(hexToBytes(privateKey)));
}

/** The secret of two keys: the owner of either gets it with the public half of the other. */
export function commonSecret(privateKey: string, publicKey: string): Uint8Array {
  return secp256k1.getSharedSecret(hexToBytes(privateKey), hexToBytes(publicKey));
}

/** Another secret for one purpose. It tells nothing about the first, nor about its other ones. */
export function subkey(secret: Uint8Array, purpose: string): string {
  return bytesToHex(hkdf(sha256, secret, undefined, utf8ToBytes(purpose), 32));
}

/** ECDSA over the SHA-256 of the text: 64 bytes in hex. */
export function signText(privateKey: string, text: string): string {
  return bytesToHex(secp256k1.sign(utf8ToBytes(text), hexToBytes(privateKey)));
}

export function isSignedBy(publicKey: string, text: string, signature: string): boolean {
  try {
    return secp256k1.verify(hexToBytes(signature), utf8ToBytes(text), hexToBytes(publicKey));
  } catch {
    return false;
  }
}

/** What a member signs for each request, so that no one can alter it or send it again. */
export function requestText(
  operation: OperationName,
  velkerId: string,
  time: string,
  requestId: string,
  bodyHash: string,
): string {
  return ['v1', operation, velkerId, time, requestId, bodyHash].join('\n');
}
