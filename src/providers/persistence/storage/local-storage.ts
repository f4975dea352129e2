import { Database } from '../../../platform/database/database';
import { BrowserKeyVault } from '../../../platform/key-vault/browser-key-vault';
import { DesktopKeyVault } from '../../../platform/key-vault/desktop-key-vault';
import { becomeOnlyTab } from '../../../platform/tabs/only-tab';
import type { Logger } from '../../logger/logger';
import { isCredentialKey } from '../keys';
import { StorageBackend } from './storage-backend';

/**
 * The store of the desktop and browser builds. Most values are items of localStorage. It holds 5 MB
 * and forgets the last seconds when the browser is killed, so what must not get lost and what grows
 * without limit lies in the database.
 */
export class LocalStorage extends StorageBackend {
  private readonly items = findItems();
  private isOnlyTab = false;

  constructor(
    logger: Logger,
    private readonly database = new Database(),
  ) {
    const browserVault = new BrowserKeyVault(database);
    const secrets = window.desktop?.secrets;
    super(logger, secrets ? new DesktopKeyVault(secrets, browserVault) : browserVault);
  }

  protected async init(): Promise<void> {
    if (!isSecureContext) throw new Error('Fernwick can keep wallets safe on an https page only.');
    if (!this.isOnlyTab) await becomeOnlyTab();
    this.isOnlyTab = true;
    await this.database.open();
    // Asks the browser to spare the wallets when the disk runs low. Not every web view can be asked.
    if ('storage' in navigator) void navigator.storage.persist();
  }

  protected async read(key: string): Promise<string | undefined> {
    const text = isInDatabase(key) ? await this.database.get<string>(key) : undefined;
    if (text === undefined) return this.items.getItem(key) ?? undefined;
    this.items.removeItem(key);
    return text;
  }

  protected async write(key: string, text: string): Promise<void> {
    if (!isInDatabase(key)) return this.items.setItem(key, text);
    await this.database.set(key, text);
    // It may hold the value in the clear, from the time before the database.
    this.items.removeItem(key);
  }

  protected async erase(key: string): Promise<void> {
    this.items.removeItem(key);
    if (isInDatabase(key)) await this.database.remove(key);
  }
}

/** Killing the browser must neither end a lock-out nor lose money that is on its way. */
const LASTING =
  /^(dataKey$|lockStatus$|(txsHistory|addressbook|joiningKey|coinbaseTxs|shapeShift)-)/;

function isInDatabase(key: string): boolean {
  return LASTING.test(key) || isCredentialKey(key);
}

function findItems(): Storage {
  try {
    if (window.localStorage) return window.localStorage;
  } catch {
    // Blocked by the browser's settings.
  }
  throw new Error('localstorage not available');
}
