import { KeyQueues } from '../../../models/key-queues';
import { isRecord } from '../../../models/merge';
import type { KeyVault } from '../../../platform/key-vault/key-vault';
import type { Logger } from '../../logger/logger';
import { Keys, type StorageKey } from '../keys';
import { Seal, isSealed } from './seal';

/** Where the text lies by which the vault finds the key that seals all others. */
const DATA_KEY = 'dataKey';

export class KeyAlreadyExistsError extends Error {
  constructor() {
    super('Key already exists');
  }
}

/**
 * Stores values as texts: each under its key, in one piece, and sealed if the key says so. The builds
 * differ in where the texts lie.
 */
export abstract class StorageBackend {
  /** Whether an empty text is what a power cut has left of another. Else it stands for nothing. */
  protected readonly losesTexts: boolean = false;

  private readonly queues = new KeyQueues();
  /** Whether what lies in the store can be read, of all keys that were looked at. */
  private readonly soundness = new Map<string, boolean>();
  private opening?: Promise<void>;
  /** There once the store is open. */
  protected seal?: Seal;

  constructor(
    protected readonly logger: Logger,
    private readonly vault: KeyVault,
  ) {}

  /** What a value reads back as is told by `parseResult`. A damaged one reads back as nothing. */
  get(key: StorageKey): Promise<unknown> {
    return this.step(key, () => this.readValue(key));
  }

  async set(key: StorageKey, value: unknown): Promise<void> {
    // Turned into text at once: the caller may change the record while the write waits.
    const text = encode(value);
    await this.step(key, () => this.replaceText(key, text));
  }

  async remove(key: StorageKey): Promise<void> {
    await this.step(key, () => this.erase(key.text));
    this.soundness.delete(key.text);
    this.logger.debug(`Storage Key: ${key.text} removed`);
  }

  /** Fails with `KeyAlreadyExistsError` if the key holds a value. */
  async create(key: StorageKey, value: unknown): Promise<void> {
    const text = encode(value);
    await this.step(key, async () => {
      if ((await this.readValue(key)) !== undefined) throw new KeyAlreadyExistsError();
      await this.replaceText(key, text);
    });
  }

  /** True until another value is stored. */
  isDamaged(key: StorageKey): boolean {
    return this.soundness.get(key.text) === false;
  }

  /** For damage that only who reads the value can see. */
  noteDamage(key: StorageKey): void {
    this.soundness.set(key.text, false);
  }

  /** Comes before the first step and, if it failed, again before the next. */
  protected abstract init(): Promise<void>;
  protected abstract read(key: string): Promise<string | undefined>;
  protected abstract write(key: string, text: string, isSecret?: boolean): Promise<void>;
  protected abstract erase(key: string): Promise<void>;

  private step<T>(key: StorageKey, step: () => Promise<T>): Promise<T> {
    // Once open, a write is on its way when the call returns, and outlives a page that is closed.
    if (this.seal) return this.queues.run(key.text, step);
    this.opening ??= this.open().finally(() => (this.opening = undefined));
    const opening = this.opening;
    return this.queues.run(key.text, () => opening.then(step));
  }

  private async open(): Promise<void> {
    await this.init();
    this.seal = await Seal.open(this.vault, {
      read: () => this.read(DATA_KEY),
      write: (text) => this.write(DATA_KEY, text, true),
      isNeeded: async () => {
        const keys = [Keys.CONFIG, Keys.PROFILE, Keys.KEYS];
        const texts = await Promise.all(keys.map(({ text }) => this.read(text)));
        return texts.some((text) => text !== undefined && isSealed(text));
      },
    });
  }

  protected async readValue(key: StorageKey): Promise<unknown> {
    const text = await this.read(key.text);
    const open = text && (await this.openText(key, text));
    const value = open ? parseAs(key.form, open) : undefined;
    const isLost = text ? open === undefined : text === '' && this.losesTexts;
    const isSound = !isLost && (value === undefined || hasForm(value, key.form));
    // What only its reader finds damaged stays so until another value is there.
    this.soundness.set(key.text, isSound && !this.isDamaged(key));
    if (isSound) return value;
    this.logger.error(`The stored "${key.text}" can't be read`);
    return undefined;
  }

  /** Gives nothing if the text can't be unsealed. */
  private async openText(key: StorageKey, text: string): Promise<string | undefined> {
    if (!key.isSealed) return text;
    const open = this.seal!.unseal(key.text, text);
    // Earlier versions stored it in the clear.
    if (open === text) {
      await this.writeText(key, open).catch((error) =>
        this.logger.error(`Could not seal "${key.text}":`, error),
      );
    }
    return open;
  }

  /** Begins inside the call, unless it has to look first at what is there. */
  protected replaceText(key: StorageKey, text: string): Promise<void> {
    if (!key.title || this.soundness.get(key.text)) return this.writeText(key, text);
    return this.keepDamaged(key).then(() => this.writeText(key, text));
  }

  /** Before another text takes its place: someone may know how to read it. */
  private async keepDamaged(key: StorageKey): Promise<void> {
    if (!this.soundness.has(key.text)) await this.readValue(key);
    const text = this.isDamaged(key) && (await this.read(key.text));
    const copy = { text: `${key.text}.damaged-${Date.now()}`, isSealed: key.isSealed };
    if (text) await this.writeText(copy, (await this.openText(key, text)) ?? text);
    this.soundness.set(key.text, true);
  }

  private writeText({ text: key, isSealed }: StorageKey, text: string): Promise<void> {
    return this.write(key, isSealed ? this.seal!.seal(key, text) : text, isSealed);
  }
}

/** Texts are stored as they are: a record and its JSON text leave the same behind. */
export function encode(value: unknown): string {
  if (value === null || value === undefined) throw new TypeError('There is no value to store');
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/** False, 0 and null read back as their texts, and an empty text as nothing. */
function parseResult(text: string): unknown {
  try {
    return JSON.parse(text) || text;
  } catch {
    return text || undefined;
  }
}

/** Early versions stored the text of some records as the text of a text. */
function parseAs(form: StorageKey['form'], text: string): unknown {
  const value = parseResult(text);
  return form && typeof value === 'string' ? parseResult(value) : value;
}

function hasForm(value: unknown, form: StorageKey['form']): boolean {
  if (form === 'record') return isRecord(value);
  if (form === 'list') return Array.isArray(value);
  if (form === 'map') return typeof value === 'object';
  return form !== 'number' || Number.isFinite(Number(value));
}
