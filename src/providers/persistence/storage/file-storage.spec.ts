import type { FilesystemPlugin } from '@capacitor/filesystem';
import { DataFiles } from '../../../platform/files/data-files';
import { Logger } from '../../logger/logger';
import { openVault } from '../testing';
import { FileStorage } from './file-storage';

/** Works as the plugin on a phone, and dies at a chosen step. */
class Phone {
  readonly files = new Map<string, string>();
  stepsToLive = Infinity;
  codeOfMissing = 'OS-PLUG-FILE-0008';

  readonly plugin = {
    readdir: () => this.step(() => ({ files: [...this.files.keys()].map((name) => ({ name })) })),
    readFile: ({ path }: { path: string }) => this.step(() => ({ data: this.find(path) })),
    writeFile: async ({ path, data }: { path: string; data: string }) => {
      await this.step(() => this.files.set(path, data.slice(0, data.length / 2)));
      await this.step(() => this.files.set(path, data));
    },
    deleteFile: ({ path }: { path: string }) =>
      this.step(() => void (this.find(path), this.files.delete(path))),
    rename: async ({ from, to }: { from: string; to: string }) => {
      const text = await this.step(() => this.find(from));
      await this.step(() => this.files.delete(to));
      await this.step(() => this.files.delete(from) && this.files.set(to, text));
    },
  } as unknown as FilesystemPlugin;

  /** A new run of the app. */
  start(): FileStorage {
    this.stepsToLive = Infinity;
    const files = new DataFiles(this.plugin);
    return new FileStorage(new Logger(), openVault, () => Promise.resolve(files));
  }

  private find(path: string): string {
    const text = this.files.get(path);
    if (text === undefined) throw Object.assign(new Error(), { code: this.codeOfMissing });
    return text;
  }

  private async step<T>(action: () => T): Promise<T> {
    await Promise.resolve();
    if (--this.stepsToLive < 0) return new Promise(() => undefined);
    return action();
  }
}

describe('FileStorage', () => {
  let phone: Phone;

  beforeEach(() => {
    vi.spyOn(console, 'debug').mockReturnValue();
    phone = new Phone();
  });

  it('keeps a whole value, whenever the app is killed', async () => {
    const found = new Set<unknown>();
    for (let steps = 0; steps < 20; steps++) {
      const storage = phone.start();
      await storage.set('feedback', { text: 'old' });
      phone.stepsToLive = steps;
      void storage.set('feedback', { text: 'new' });
      await new Promise((resolve) => setTimeout(resolve));
      found.add(await phone.start().get('feedback'));
    }
    expect([...found].every((value) => (value as { text?: string }).text)).toBe(true);
    expect(new Set([...found].map((value) => JSON.stringify(value))).size).toBe(2);
  });

  it('ends with the last value asked for', async () => {
    const storage = phone.start();
    await Promise.all([1, 2, 3].map((value) => storage.set('feedback', 'x'.repeat(value))));
    expect(phone.files.get('feedback')).toBe('xxx');
    await storage.remove('feedback');
    expect(await storage.get('feedback')).toBeUndefined();
    await storage.remove('feedback');
  });

  it('tells a missing file from one that can not be read, whatever the phone says', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    phone.codeOfMissing = 'OS-PLUG-FILE-0013';
    const storage = phone.start();
    await storage.set('feedback', 'kept');
    expect(await storage.get('feedback')).toBe('kept');
    expect(await storage.get('survey')).toBeUndefined();
    phone.plugin.readFile = () => Promise.reject(new Error('no space'));
    await expect(storage.get('feedback')).rejects.toThrow('no space');
  });

  it('leads no key from outside to another file', async () => {
    await phone.start().set('serverMessageDismissed-../a\\b\n%', 'dismissed');
    expect([...phone.files.keys()]).toContain('serverMessageDismissed-..=2Fa=5Cb=0A=25');
  });

  it('tries again to open the files', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const files = new DataFiles(phone.plugin);
    const open = vi.fn().mockRejectedValueOnce(new Error('locked')).mockResolvedValue(files);
    const storage = new FileStorage(new Logger(), openVault, open as () => Promise<DataFiles>);
    await expect(storage.get('survey')).rejects.toThrow('locked');
    await storage.set('survey', true);
    expect(await storage.get('survey')).toBe(true);
  });
});
