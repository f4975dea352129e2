import type { FilesystemPlugin } from '@capacitor/filesystem';
import { isPlatform } from '@ionic/angular';
import type { DiskPlugin } from './disk';

/** Typed here, as the plugin's own enumerations would load it at once. */
const DIRECTORY = 'LIBRARY' as import('@capacitor/filesystem').Directory;
/**
 * The directory that an iPhone leaves out of its backups. On Android, which backs up neither, it is
 * the same one.
 */
const NO_BACKUP = 'LIBRARY_NO_CLOUD' as import('@capacitor/filesystem').Directory;
const ENCODING = 'utf8' as import('@capacitor/filesystem').Encoding;
const NOT_FOUND = 'OS-PLUG-FILE-0008';

/** Files of histories: they hold memos in the clear, and can be fetched again. */
const HISTORY = /^txsHistory-/;

/** The files in the app's private, persistent directory on a phone. */
export class DataFiles {
  constructor(
    private readonly plugin: FilesystemPlugin,
    private readonly disk: Pick<DiskPlugin, 'flush'>,
  ) {}

  static async open(): Promise<DataFiles> {
    const { Filesystem } = await import('@capacitor/filesystem');
    const { Disk } = await import('./disk');
    const files = new DataFiles(Filesystem, Disk);
    // The wallets open even so, and the next start tries again.
    if (isPlatform('ios')) await files.leaveHistoriesOutOfBackups().catch(() => undefined);
    return files;
  }

  /** Earlier versions stored them with all else, where the backups of an iPhone take them. */
  async leaveHistoriesOutOfBackups(): Promise<void> {
    // Fails if it is there.
    await this.plugin
      .mkdir({ path: '', directory: NO_BACKUP, recursive: true })
      .catch(() => undefined);
    const moved = await this.list(NO_BACKUP);
    for (const name of await this.list(DIRECTORY)) {
      if (!HISTORY.test(name)) continue;
      const from = { directory: DIRECTORY, path: name };
      if (moved.includes(name)) await this.plugin.deleteFile(from);
      else await this.rename(name, name, DIRECTORY);
    }
  }

  /** Gives nothing if there is no such file, and an empty text if only an empty one is left. */
  async read(name: string): Promise<string | undefined> {
    const text = await this.readFile(name);
    if (text) return text;
    const earlier = await this.readFile(old(name));
    // The next write would else put the empty file in the place of the earlier one, which is whole.
    if (earlier && text === '') await this.delete(name);
    return earlier ?? text;
  }

  /**
   * Replaces the whole file or, if the app is killed or the power fails meanwhile, nothing of it. A
   * single rename would not do, as the phone deletes the file in its way first. The earlier content
   * stays until the next write, but that of secrets goes at once.
   */
  async write(name: string, text: string, isSecret = false): Promise<void> {
    const path = `${name}=new`;
    const folder = await this.writeFile(path, text, isSecret).catch(async (error) => {
      // On a full disk, what there is of it would take the room from all else.
      await this.delete(path).catch(() => undefined);
      throw error;
    });
    await this.unlessMissing(name, this.rename(name, old(name)));
    await this.rename(path, name);
    if (!isSecret) return;
    await this.disk.flush({ uri: folder });
    await this.delete(old(name));
  }

  async remove(name: string): Promise<void> {
    // In this order, or the old content would come back if the app is killed in between.
    await this.delete(old(name));
    await this.delete(name);
  }

  /** Ends when the file is on the disk. Gives the address of its folder. */
  private async writeFile(path: string, text: string, readsBack: boolean): Promise<string> {
    const directory = directoryOf(path);
    const options = { path, data: text, directory, encoding: ENCODING };
    const { uri } = await this.plugin.writeFile(options);
    await this.disk.flush({ uri });
    if (readsBack && (await this.readFile(path)) !== text)
      throw new Error('The phone has not kept the file as it was written');
    return uri.slice(0, uri.lastIndexOf('/'));
  }

  private async readFile(path: string): Promise<string | undefined> {
    const options = { path, directory: directoryOf(path), encoding: ENCODING };
    const file = await this.unlessMissing(path, this.plugin.readFile(options));
    return file?.data as string | undefined;
  }

  private rename(from: string, to: string, directory = directoryOf(from)): Promise<void> {
    return this.plugin.rename({ from, to, directory, toDirectory: directoryOf(to) });
  }

  private async delete(path: string): Promise<void> {
    await this.unlessMissing(path, this.plugin.deleteFile({ path, directory: directoryOf(path) }));
  }

  private unlessMissing<T>(path: string, step: Promise<T>): Promise<T | undefined> {
    return step.catch(async (error: { code?: string }) => {
      // Not every phone gives that as the reason.
      if (error.code === NOT_FOUND || !(await this.exists(path))) return undefined;
      throw error;
    });
  }

  private async exists(path: string): Promise<boolean> {
    return (await this.list(directoryOf(path))).includes(path);
  }

  private async list(directory: typeof DIRECTORY): Promise<string[]> {
    const { files } = await this.plugin.readdir({ path: '', directory });
    return files.map(({ name }) => name);
  }
}

function directoryOf(name: string): typeof DIRECTORY {
  return HISTORY.test(name) ? NO_BACKUP : DIRECTORY;
}

/** Holds the earlier content while a new one takes its place. */
function old(name: string): string {
  return `${name}=old`;
}
