/*
 * Encrypts a key with AES-GCM under a wrapping key held in the database, and gives back base 64
 * text. Finding the key again takes both that text and the database entry.
 */
import { base64 } from '@scure/base';
import type { Database } from '../database/database';
import type { KeyVault } from './key-vault';

const WRAPPING_KEY = 'wrappingKey';
const IV_LENGTH = 12;

/** Wraps the key by one that the browser uses, but never shows: no script can read it. */
export class BrowserKeyVault implements KeyVault {
  constructor(private readonly database: Database) {}

  async keep(key: Uint8Array<ArrayBuffer>): Promise<string> {
    const algorithm = { name: 'AES-GCM', length: 256 };
    const wrappingKey = await crypto.subtle.generateKey(algorithm, false, ['encrypt', 'decrypt']);
    // Stored before any text is given out, so a failure here leaves no text without its wrapping
    // key.
    await this.database.set(WRAPPING_KEY, wrappingKey);

    const iv = crypto.getRandomValues(new Uint8Array(IV_LENGTH));
    const wrapped = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, wrappingKey, key);
    // The IV goes in front, where find cuts it off again: a key of 32 bytes gives 12 + 32 + 16
    // (tag) = 60 bytes.
    return base64.encode(new Uint8Array([...iv, ...new Uint8Array(wrapped)]));
  }

  async find(kept: string): Promise<Uint8Array | undefined> {
    const wrappingKey = await this.database.get<CryptoKey>(WRAPPING_KEY);
    if (!wrappingKey) return undefined;
    const bytes = new Uint8Array(base64.decode(kept));
    const algorithm = { name: 'AES-GCM', iv: bytes.subarray(0, IV_LENGTH) };
    // Rejects if the text was altered or belongs to another wrapping key, as GCM checks its tag.
    const key = await crypto.subtle.decrypt(algorithm, wrappingKey, bytes.subarray(IV_LENGTH));
    return new Uint8Array(key);
  }
}
