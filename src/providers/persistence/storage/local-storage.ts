import { Database } from '../../../platform/database/database';
import { BrowserKeyVault } from '../../../platform/key-vault/browser-key-vault';
import { DesktopKeyVault } from '../../../platform/key-vault/desktop-key-vault';
import { Obstacle } from '../../../models/obstacle';
import { translatable } from '../../../models/translatable';
import { becomeOnlyTab } from '../../../platform/tabs/only-tab';
import type { Logger } from '../../logger/logger';
import { SucceedingStorage } from './succeeding-storage';

/**
 * The store of the desktop and browser builds: the database. Earlier versions kept most values in
 * localStorage, which forgets the last minute when the browser is killed.
 */
export class LocalStorage extends SucceedingStorage {
  protected readonly items = findItems();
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
    if (!isSecureContext) {
      throw new Obstacle(translatable('Fernwick can keep wallets safe on an https page only.'));
    }
    if (!this.isOnlyTab) await becomeOnlyTab();
    this.isOnlyTab = true;
    await this.database.open().catch(failToOpen);
    // Asks the browser to spare the wallets when the disk runs low. Not every web view can be asked.
    if ('storage' in navigator) void navigator.storage.persist();
  }

  protected getText(key: string): Promise<string | undefined> {
    return this.database.get<string>(key);
  }

  protected setText(key: string, text: string): Promise<void> {
    return this.database.set(key, text);
  }

  protected removeText(key: string): Promise<void> {
    return this.database.remove(key);
  }
}

function findItems(): Storage {
  try {
    if (window.localStorage) return window.localStorage;
  } catch {
    // Blocked by the browser's settings.
  }
  return failToOpen();
}

function failToOpen(cause?: unknown): never {
  throw new Obstacle(
    translatable(
      'The app cannot open its storage. Free some space on the disk, and let the browser keep data of this page. Then open the app again.',
    ),
    { cause },
  );
}
