import { base64 } from '@scure/base';

/** No PIN begins like this, as its letters stand on no keypad. */
const SCHEME = 'pbkdf2-sha256';
/** Stored with each verifier, so it can be raised at any time. */
const ITERATIONS = 600_000;
const SALT_BYTES = 16;
const KEY_BYTES = 32;

/** Makes the text by which an entry can be tested, and from which the PIN can't be read. */
export async function createVerifier(pin: string): Promise<string> {
  const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES));
  const key = await deriveKey(pin, salt, ITERATIONS);
  return [SCHEME, ITERATIONS, base64.encode(salt), base64.encode(key)].join('$');
}

/** Earlier versions stored the PIN itself. */
export function isVerifier(stored: string): boolean {
  return stored.startsWith(`${SCHEME}$`);
}

/** Whether this is the PIN that was stored, be it as a verifier or as itself. */
export async function isPin(entry: string, stored: string): Promise<boolean> {
  if (!isVerifier(stored)) return stored !== '' && entry === stored;
  const [, iterations, salt, key] = stored.split('$');
  const expected = base64.decode(key);
  const derived = await deriveKey(entry, new Uint8Array(base64.decode(salt)), Number(iterations));
  // All bytes, always: how long it takes tells nothing.
  const difference = derived.reduce((bits, byte, index) => bits | (byte ^ expected[index]), 0);
  return difference === 0;
}

async function deriveKey(
  pin: string,
  salt: Uint8Array<ArrayBuffer>,
  iterations: number,
): Promise<Uint8Array> {
  const secret = new TextEncoder().encode(pin);
  const key = await crypto.subtle.importKey('raw', secret, 'PBKDF2', false, ['deriveBits']);
  const algorithm = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations };
  return new Uint8Array(await crypto.subtle.deriveBits(algorithm, key, KEY_BYTES * 8));
}
