import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { isRecord, merge } from '../../../models/merge';
import { Keys, type StorageKey } from '../keys';
import { StorageBackend, encode } from './storage-backend';

/** The profile joins these by wallet and key. */
const JOINED_BY_PROFILE = [Keys.PROFILE.text, Keys.KEYS.text];

/**
 * A store that took the place of another one, where earlier versions kept all values in the clear. Who
 * goes back to such a version finds nothing there, and begins anew: what comes of that is joined with
 * what is here. A value that was taken over may lie there again after a crash, and is known by its digest.
 */
export abstract class SucceedingStorage extends StorageBackend {
  protected abstract readonly items: Pick<Storage, 'getItem' | 'removeItem'>;

  protected abstract getText(key: string): Promise<string | undefined>;
  protected abstract setText(key: string, text: string): Promise<void>;
  protected abstract removeText(key: string): Promise<void>;

  protected override async readValue(key: StorageKey): Promise<unknown> {
    const value = await super.readValue(key);
    const earlier = JOINED_BY_PROFILE.includes(key.text) ? undefined : await this.getEarlier(key);
    if (earlier === undefined) return value;
    const joined =
      isRecord(value) && isRecord(earlier) ? merge(earlier, value) : (value ?? earlier);
    try {
      await this.replaceText(key, encode(joined));
      await this.forgetEarlier(key);
    } catch (error) {
      this.logger.error(`Could not join "${key.text}":`, error);
    }
    return joined;
  }

  /** What an earlier version has stored although there is a value here. Comes after `get`. */
  async getEarlier({ text: key }: StorageKey): Promise<unknown> {
    const item = this.items.getItem(key);
    if (!item || !(await this.getText(key)) || (await this.isLeftover(key, item))) return undefined;
    try {
      return JSON.parse(item) as unknown;
    } catch {
      return item;
    }
  }

  /** Copies an item that can't be read: someone may know how to. */
  async copyEarlier({ text: key, isSealed }: StorageKey): Promise<void> {
    const item = this.items.getItem(key);
    if (item) await this.set({ text: `${key}.damaged-${Date.now()}`, isSealed }, item);
  }

  async forgetEarlier({ text: key }: StorageKey): Promise<void> {
    const item = this.items.getItem(key);
    if (item === null) return;
    // Removed on a full disk as well: what was joined would come back with each start, even if it
    // is deleted by then.
    await this.remember(key, item).catch((error) =>
      this.logger.error(`Could not note that "${key}" was taken over:`, error),
    );
    this.items.removeItem(key);
  }

  protected async read(key: string): Promise<string | undefined> {
    const text = await this.getText(key);
    const item = this.items.getItem(key);
    if (!item) return text;
    if (await this.isLeftover(key, item)) this.items.removeItem(key);
    else if (!text) return item;
    return text;
  }

  protected async write(key: string, text: string): Promise<void> {
    const hasItem = this.items.getItem(key) !== null;
    const earlierText = hasItem ? this.getText(key) : undefined;
    await this.setText(key, text);
    // Beside another value, the item is yet to be joined.
    if (!hasItem || (await earlierText)) return;
    if ((await this.getText(key)) !== text) throw new Error(`"${key}" was not kept as written`);
    await this.forgetEarlier({ text: key, isSealed: false });
  }

  protected async erase(key: string): Promise<void> {
    const item = this.items.getItem(key);
    // The digest is kept first, or the item would come to light if the app ends in between.
    if (item !== null) await this.remember(key, item);
    await this.removeText(key);
    this.items.removeItem(key);
  }

  private async isLeftover(key: string, item: string): Promise<boolean> {
    const name = `takenOver-${key}`;
    const digest = await this.getText(name);
    if (digest) return this.seal?.unseal(name, digest) === digestOf(item);
    // An empty text stood for a value that was removed.
    return (await this.getText(key)) === '';
  }

  /** Sealed, as whoever knows the settings could find out the PIN in them by trying. */
  private remember(key: string, item: string): Promise<void> {
    const name = `takenOver-${key}`;
    return this.setText(name, this.seal!.seal(name, digestOf(item)));
  }
}

function digestOf(text: string): string {
  return bytesToHex(sha256(utf8ToBytes(text)));
}
