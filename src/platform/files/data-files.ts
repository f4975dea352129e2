import type { FilesystemPlugin } from '@capacitor/filesystem';

/** Typed here, as the plugin's own enumerations would load it at once. */
const DIRECTORY = 'LIBRARY' as import('@capacitor/filesystem').Directory;
const ENCODING = 'utf8' as import('@capacitor/filesystem').Encoding;
const NOT_FOUND = 'OS-PLUG-FILE-0008';

/** The files in the app's private, persistent directory on a phone. */
export class DataFiles {
  constructor(private readonly plugin: FilesystemPlugin) {}

  static async open(): Promise<DataFiles> {
    const { Filesystem } = await import('@capacitor/filesystem');
    return new DataFiles(Filesystem);
  }

  /** Gives nothing if there is no such file. */
  async read(name: string): Promise<string | undefined> {
    return (await this.readFile(name)) ?? (await this.readFile(old(name)));
  }

  /**
   * Replaces the whole file or, if the app is killed meanwhile, nothing of it. A single rename would
   * not do, as the phone deletes the file in its way first.
   */
  async write(name: string, text: string): Promise<void> {
    const path = `${name}=new`;
    await this.plugin.writeFile({ path, data: text, directory: DIRECTORY, encoding: ENCODING });
    await this.unlessMissing(name, this.rename(name, old(name)));
    await this.rename(path, name);
    await this.delete(old(name));
  }

  async remove(name: string): Promise<void> {
    // In this order, or the old content would come back if the app is killed in between.
    await this.delete(old(name));
    await this.delete(name);
  }

  private async readFile(path: string): Promise<string | undefined> {
    const options = { path, directory: DIRECTORY, encoding: ENCODING };
    const file = await this.unlessMissing(path, this.plugin.readFile(options));
    return file?.data as string | undefined;
  }

  private rename(from: string, to: string): Promise<void> {
    return this.plugin.rename({ from, to, directory: DIRECTORY, toDirectory: DIRECTORY });
  }

  private async delete(path: string): Promise<void> {
    await this.unlessMissing(path, this.plugin.deleteFile({ path, directory: DIRECTORY }));
  }

  private unlessMissing<T>(path: string, step: Promise<T>): Promise<T | undefined> {
    return step.catch(async (error: { code?: string }) => {
      // Not every phone gives that as the reason.
      if (error.code === NOT_FOUND || !(await this.exists(path))) return undefined;
      throw error;
    });
  }

  private async exists(path: string): Promise<boolean> {
    const { files } = await this.plugin.readdir({ path: '', directory: DIRECTORY });
    return files.some(({ name }) => name === path);
  }
}

/** Holds the earlier content while a new one takes its place. */
function old(name: string): string {
  return `${name}=old`;
}
