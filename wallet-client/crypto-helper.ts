import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { bytesToUtf8, managedNonce } from '@noble/ciphers/utils.js';
import { pbkdf2 } from '@noble/hashes/pbkdf2.js';
import { scrypt } from '@noble/hashes/scrypt.js';
import { sha256 as sha256Of, sha512 } from '@noble/hashes/sha2.js';
import { bytesToHex, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { base64 } from '@scure/base';
import { errors } from './errors';

const cipher = managedNonce(xchacha20poly1305);

/** How a password becomes a key. `cost` counts rounds for pbkdf2, and is N for scrypt. */
interface Hardening {
  kdf: 'pbkdf2' | 'scrypt';
  cost: number;
}

/** JSON text of ASCII characters, so that it survives files, mails and the clipboard. */
interface Envelope extends Hardening {
  v: 1;
  salt: string;
  data: string;
}

/** Backups that ask for more would freeze the app that opens them. */
const highestCost = { pbkdf2: 1_000_000, scrypt: 2 ** 17 };

/** 32 MB and about half a second on a phone. */
const keyHardening: Hardening = { kdf: 'scrypt', cost: 2 ** 15 };

/** Seals a text with a password; `iter` rounds make the key. */
export function encrypt(password: string, text: string, { iter = 10_000 } = {}): string {
  return sealAll(password, [text], { kdf: 'pbkdf2', cost: iter })[0];
}

/** Opens what `encrypt` or `encryptSecrets` made. Throws on a wrong password and a damaged text. */
export function decrypt(password: string, envelope: string): string {
  return decryptAll(password, [envelope])[0];
}

/** Lower-case hex of the text's digest. */
export function sha256(text: string): string {
  return bytesToHex(sha256Of(utf8ToBytes(text)));
}

/** Seals what stays on the device, where the password is all that guards it. Slow once for all. */
export function encryptSecrets(password: string, texts: string[]): string[] {
  return sealAll(password, texts, keyHardening);
}

export function decryptAll(password: string, envelopes: string[]): string[] {
  const keys = new Map<string, Uint8Array>();
  return envelopes.map((text) => {
    const { kdf, cost, salt, data } = readEnvelope(text);
    const name = [kdf, cost, salt].join();
    const key = keys.get(name) ?? hardenPassword(password, base64.decode(salt), { kdf, cost });
    keys.set(name, key);
    try {
      return bytesToUtf8(cipher(key).decrypt(base64.decode(data)));
    } catch {
      throw new errors.WRONG_PASSWORD();
    }
  });
}

function sealAll(password: string, texts: string[], { kdf, cost }: Hardening): string[] {
  const salt = randomBytes(16);
  const key = hardenPassword(password, salt, { kdf, cost });
  return texts.map((text) => {
    const data = base64.encode(cipher(key).encrypt(utf8ToBytes(text)));
    const envelope: Envelope = { v: 1, kdf, cost, salt: base64.encode(salt), data };
    return JSON.stringify(envelope);
  });
}

function hardenPassword(password: string, salt: Uint8Array, { kdf, cost }: Hardening): Uint8Array {
  // Keyboards differ in how they compose accented letters.
  const typed = password.normalize('NFKC');
  if (kdf === 'scrypt') return scrypt(typed, salt, { N: cost, r: 8, p: 1, dkLen: 32 });
  return pbkdf2(sha512, typed, salt, { c: cost, dkLen: 32 });
}

function readEnvelope(text: string): Envelope {
  try {
    // Blanks are no part of an envelope, but mail programs wrap long lines.
    const envelope = JSON.parse(text.replace(/\s/g, '')) as Envelope;
    const { v, kdf, cost, salt, data } = envelope;
    base64.decode(salt);
    base64.decode(data);
    const isBearable = Number.isInteger(cost) && cost >= 1 && cost <= highestCost[kdf];
    if (v === 1 && isBearable) return envelope;
  } catch {
    // Not JSON, or not of our making.
  }
  throw new errors.ERROR('The encrypted text is damaged');
}
