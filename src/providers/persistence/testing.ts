import { Injectable } from '@angular/core';
import type { KeyVault } from '../../platform/key-vault/key-vault';
import { Logger } from '../logger/logger';
import type { StorageKey } from './keys';
import { PersistenceProvider } from './persistence.provider';
import { SucceedingStorage } from './storage/succeeding-storage';

export const openVault: KeyVault = {
  keep: (key) => Promise.resolve(key.join()),
  find: (kept) => Promise.resolve(Uint8Array.from(kept.split(','), Number)),
};

export class MemoryStorage extends SucceedingStorage {
  protected readonly items = {
    getItem: (key: string) => this.earlierTexts.get(key) ?? null,
    removeItem: (key: string) => void this.earlierTexts.delete(key),
  };

  protected override readonly losesTexts = true;
  /** After as many writes, the app is dead. */
  writesToLive = Infinity;
  /** Ends with the app. */
  readonly death: Promise<void>;
  private die!: () => void;

  /**
   * @param texts are what lies in the store: those of credential keys are sealed.
   * @param earlierTexts are what earlier versions have stored.
   */
  constructor(
    logger = new Logger(),
    readonly texts = new Map<string, string>(),
    readonly earlierTexts = new Map<string, string>(),
  ) {
    super(logger, openVault);
    this.death = new Promise((resolve) => (this.die = resolve));
  }

  /** What was kept of damaged values when others took their place. */
  copiesOf({ text, isSealed }: StorageKey): Promise<unknown[]> {
    const names = [...this.texts.keys()].filter((name) => name.startsWith(`${text}.damaged-`));
    return Promise.all(names.map((text) => this.get({ text, isSealed })));
  }

  protected init = () => Promise.resolve();
  protected getText = (key: string) => Promise.resolve(this.texts.get(key));
  protected setText = (key: string, text: string) => this.change(() => this.texts.set(key, text));
  protected removeText = (key: string) => this.change(() => this.texts.delete(key));

  private change(change: () => unknown): Promise<void> {
    if (--this.writesToLive >= 0) return Promise.resolve(void change());
    this.die();
    return new Promise(() => undefined);
  }
}

/** Stands in for the real one in unit tests, which have no database. Needs no `load`. */
@Injectable()
export class MemoryPersistence extends PersistenceProvider {
  override storage = new MemoryStorage();

  override load(): void {
    // Loaded from the start.
  }
}
