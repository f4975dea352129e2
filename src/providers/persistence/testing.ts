import { Injectable } from '@angular/core';
import type { KeyVault } from '../../platform/key-vault/key-vault';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from './persistence.provider';
import { StorageBackend } from './storage/storage-backend';

export const openVault: KeyVault = {
  keep: (key) => Promise.resolve(key.join()),
  find: (kept) => Promise.resolve(Uint8Array.from(kept.split(','), Number)),
};

export class MemoryStorage extends StorageBackend {
  /** What lies in the store: the values of credential keys are sealed. */
  readonly texts = new Map<string, string>();

  constructor(logger = new Logger()) {
    super(logger, openVault);
  }

  protected init = () => Promise.resolve();
  protected read = (key: string) => Promise.resolve(this.texts.get(key));
  protected write = (key: string, text: string) => Promise.resolve(void this.texts.set(key, text));
  protected erase = (key: string) => Promise.resolve(void this.texts.delete(key));
}

/** Stands in for the real one in unit tests, which have no database. Needs no `load`. */
@Injectable()
export class MemoryPersistence extends PersistenceProvider {
  override storage = new MemoryStorage();

  override load(): void {
    // Loaded from the start.
  }
}
