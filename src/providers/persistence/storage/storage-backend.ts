import { KeyQueues } from '../../../models/key-queues';
import type { KeyVault } from '../../../platform/key-vault/key-vault';
import type { Logger } from '../../logger/logger';
import { isCredentialKey, isExchangeToken } from '../keys';
import { Seal } from './seal';

/** Where the text lies by which the vault finds the key that seals all others. */
const DATA_KEY = 'dataKey';

export class KeyAlreadyExistsError extends Error {
  constructor() {
    super('Key already exists');
  }
}

/**
 * Stores values as texts: each under its key, in one piece, those of credential keys sealed. The
 * builds differ in where the texts lie.
 */
export abstract class StorageBackend {
  private readonly queues = new KeyQueues();
  private opening?: Promise<void>;
  private seal?: Seal;

  constructor(
    protected readonly logger: Logger,
    private readonly vault: KeyVault,
  ) {}

  /** What a value reads back as is told by `parseResult`. */
  get(key: string): Promise<unknown> {
    return this.step(key, () => this.readValue(key));
  }

  async set(key: string, value: unknown): Promise<void> {
    // Turned into text at once: the caller may change the record while the write waits.
    const text = encode(value);
    await this.step(key, () => this.writeText(key, text));
  }

  async remove(key: string): Promise<void> {
    await this.step(key, () => this.erase(key));
    this.logger.debug(`Storage Key: ${key} removed`);
  }

  /** Fails with `KeyAlreadyExistsError` if the key holds a value. */
  async create(key: string, value: unknown): Promise<void> {
    const text = encode(value);
    await this.step(key, async () => {
      if ((await this.readValue(key)) !== undefined) throw new KeyAlreadyExistsError();
      await this.writeText(key, text);
    });
  }

  /** Comes before the first step and, if it failed, again before the next. */
  protected abstract init(): Promise<void>;
  protected abstract read(key: string): Promise<string | undefined>;
  protected abstract write(key: string, text: string): Promise<void>;
  protected abstract erase(key: string): Promise<void>;

  private step<T>(key: string, step: () => Promise<T>): Promise<T> {
    // Once open, a write is on its way when the call returns, and outlives a page that is closed.
    if (this.seal) return this.queues.run(key, step);
    this.opening ??= this.open().finally(() => (this.opening = undefined));
    const opening = this.opening;
    return this.queues.run(key, () => opening.then(step));
  }

  private async open(): Promise<void> {
    await this.init();
    this.seal = await Seal.open(this.vault, {
      read: () => this.read(DATA_KEY),
      write: (text) => this.write(DATA_KEY, text),
    });
  }

  private async readValue(key: string): Promise<unknown> {
    const text = await this.read(key);
    if (!text) return undefined;
    if (!isCredentialKey(key)) return parseResult(text);
    const value = this.seal!.unseal(key, text);
    // Other secrets that were stored in the clear are sealed when they are written next.
    if (value === text && isExchangeToken(key)) {
      await this.writeText(key, value).catch((error) =>
        this.logger.error('Could not seal a token of the exchange:', error),
      );
    }
    return parseResult(value);
  }

  private writeText(key: string, text: string): Promise<void> {
    return this.write(key, isCredentialKey(key) ? this.seal!.seal(key, text) : text);
  }
}

/** Texts are stored as they are: a record and its JSON text leave the same behind. */
function encode(value: unknown): string {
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
