import { secp256k1 } from '@noble/curves/secp256k1.js';
import { ripemd160 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { createBase58check } from '@scure/base';

export interface SigwellIdentity {
  priv: string;
  pub: string;
  /** The identity number, derived from the public key. */
  sin: string;
}

/** The Sigwell scheme: signs requests to services that know the app by its public key. */
export function generateSin(): SigwellIdentity {
  const priv = bytesToHex(secp256k1.utils.randomSecretKey());
  const pub = getPublicKeyFromPrivateKey(priv);
  return { priv, pub, sin: getSinFromPublicKey(pub) };
}

export function getPublicKeyFromPrivateKey(priv: string): string {
  try {
    return bytesToHex(secp256k1.getPublicKey(hexToBytes(priv)));
  } catch {
    // Without its cause, which may quote the key.
    throw new Error('The private key is not valid');
  }
}

export function getSinFromPublicKey(pub: string): string {
  const key = secp256k1.Point.fromHex(pub).toBytes();
  return createBase58check(sha256).encode(ripemd160(sha256(key)));
}

export function sign(text: string, priv: string): string {
  return bytesToHex(secp256k1.sign(utf8ToBytes(text), hexToBytes(priv), { format: 'der' }));
}
