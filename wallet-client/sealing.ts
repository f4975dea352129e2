import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { bytesToUtf8, managedNonce } from '@noble/ciphers/utils.js';
import { hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import { errors } from './errors';
import { commonSecret, subkey } from './signing';
import type { SealedText } from './wire';

const cipher = managedNonce(xchacha20poly1305);

/** The key of the texts that all members read: names, memos, notes. */
export function sharedKeyOf(walletPrivKey: string): string {
  return subkey(hexToBytes(walletPrivKey), 'shared texts');
}

/** The key is 32 bytes in hex. */
export function sealText(key: string, text: string): SealedText {
  return base64.encode(cipher(hexToBytes(key)).encrypt(utf8ToBytes(text)));
}

/** Throws when the text was sealed with another key or was altered. */
export function openText(key: string, sealed: SealedText): string {
  try {
    return bytesToUtf8(cipher(hexToBytes(key)).decrypt(base64.decode(sealed)));
  } catch {
    throw new errors.SERVER_COMPROMISED('A sealed text could not be opened');
  }
}

/**
 * What a member leaves at the service for itself, for the day its phrase is restored. The nonce follows
 * from what the record proves, so whoever seals the same again sees whether it does. In records of
 * earlier versions it is random: they prove nothing. Those versions read all records.
 */
export function sealPersonal(
  requestPrivKey: string,
  walletPrivKey: string,
  proven: string,
): string {
  const purpose = ['personal nonce', walletPrivKey, proven].join('\n');
  const nonce = hexToBytes(subkey(hexToBytes(requestPrivKey), purpose));
  const sealing = managedNonce(xchacha20poly1305, (length = 0) => nonce.slice(0, length));
  const key = hexToBytes(personalKeyOf(requestPrivKey));
  return base64.encode(sealing(key).encrypt(utf8ToBytes(walletPrivKey)));
}

/**
 * Gives the wallet's private key. Undefined if the member has left none: whoever registers someone
 * else can leave any text.
 */
export function openPersonal(
  requestPrivKey: string,
  personal: string | undefined,
): string | undefined {
  if (!personal) return undefined;
  try {
    return openText(personalKeyOf(requestPrivKey), personal);
  } catch {
    return undefined;
  }
}

/**
 * Seals what one member hands to another. Only these two have it, so opening a text proves that one of
 * them has sealed it. Undefined for a public key that is none, which anyone may have registered.
 */
export function handingKeyOf(requestPrivKey: string, requestPubKey: string): string | undefined {
  try {
    return subkey(commonSecret(requestPrivKey, requestPubKey), 'handed key');
  } catch {
    return undefined;
  }
}

/** Coins and wallets on one account share it. */
export function personalKeyOf(requestPrivKey: string): string {
  return subkey(hexToBytes(requestPrivKey), 'personal record');
}
