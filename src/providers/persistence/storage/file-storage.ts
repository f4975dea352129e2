import { DataFiles } from '../../../platform/files/data-files';
import type { KeyVault } from '../../../platform/key-vault/key-vault';
import type { Logger } from '../../logger/logger';
import { StorageBackend } from './storage-backend';

/** The store of the phone build: one file for each key. */
export class FileStorage extends StorageBackend {
  protected override readonly losesTexts = true;
  private files!: DataFiles;

  constructor(
    logger: Logger,
    vault: KeyVault,
    private readonly openFiles = () => DataFiles.open(),
  ) {
    super(logger, vault);
  }

  protected async init(): Promise<void> {
    this.files = await this.openFiles().catch((error) => {
      this.logger.error('Could not init file system:', error);
      throw error;
    });
  }

  protected async read(key: string): Promise<string | undefined> {
    return this.files.read(fileName(key)).catch((error) => {
      this.logger.error('Problem parsing input file.', error);
      throw error;
    });
  }

  protected async write(key: string, text: string, isSecret?: boolean): Promise<void> {
    await this.files.write(fileName(key), text, isSecret).catch((error) => {
      this.logger.error('Failed file write:', error);
      throw error;
    });
    this.logger.debug('Successful file write...');
  }

  protected erase(key: string): Promise<void> {
    return this.files.remove(fileName(key));
  }
}

/**
 * Keys may hold ids from outside: none of them may lead to another file. Nor does a name hold a
 * percent sign, as phones read paths as addresses.
 */
function fileName(key: string): string {
  // eslint-disable-next-line no-control-regex
  return key.replace(/[=%/\\\x00-\x1f\x7f]/g, (sign) => encodeURIComponent(sign).replace('%', '='));
}
