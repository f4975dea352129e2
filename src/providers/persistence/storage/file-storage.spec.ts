/*
 * Runs the file store on an in-memory phone that can stop at a chosen step or lose what was not
 * flushed, and checks which value the next start reads. The phone outlives the stores: each start
 * builds a new one over the same files, so the leftovers of one run meet the next. Plugin calls
 * and flushes share one countdown, which makes the place of a crash repeatable. Some tests swap a
 * single function or the error code instead, to imitate a full disk or an odd device.
 */
import type { FilesystemPlugin } from '@capacitor/filesystem';
import { DataFiles } from '../../../platform/files/data-files';
import { Logger } from '../../logger/logger';
import { Keys } from '../keys';
import { openVault } from '../testing';
import { FileStorage } from './file-storage';

/** Works as the plugins on a phone, and dies at a chosen step. */
class Phone {
  readonly files = new Map<string, string>();
  /** What a power cut would empty. */
  private readonly unflushed = new Set<string>();
  /**
   * How many steps still take effect: with 2, the third one hangs. Infinity stays Infinity when
   * counted down, so a fresh start does not die by itself.
   */
  stepsToLive = Infinity;
  codeOfMissing = 'OS-PLUG-FILE-0008';

  readonly plugin = {
    readdir: () => this.step(() => ({ files: [...this.files.keys()].map((name) => ({ name })) })),
    readFile: ({ path }: { path: string }) => this.step(() => ({ data: this.find(path) })),
    // Marks the path before the first step, so a kill at any point leaves it unflushed. The text
    // comes in two steps: a kill in between leaves the first 7 of the 14 characters of
    // {"text":"new"}.
    writeFile: async ({ path, data }: { path: string; data: string }) => {
      this.unflushed.add(path);
      await this.step(() => this.files.set(path, data.slice(0, data.length / 2)));
      await this.step(() => this.files.set(path, data));
      return { uri: `file:///${path}` };
    },
    deleteFile: ({ path }: { path: string }) =>
      this.step(() => void (this.find(path), this.files.delete(path))),
    // Not atomic: the target goes in a step of its own, and a kill right after it leaves the
    // source alone. The unflushed mark moves along, as a new name does not bring the content to
    // the disk.
    rename: async ({ from, to }: { from: string; to: string }) => {
      const text = await this.step(() => this.find(from));
      await this.step(() => this.files.delete(to));
      await this.step(() => this.files.delete(from) && this.files.set(to, text));
      if (this.unflushed.delete(from)) this.unflushed.add(to);
    },
  } as unknown as FilesystemPlugin;

  readonly disk = {
    flush: ({ uri }: { uri: string }) =>
      this.step(() => void this.unflushed.delete(uri.replace('file:///', ''))),
  };

  /** A new run of the app. */
  start(): FileStorage {
    this.stepsToLive = Infinity;
    const files = new DataFiles(this.plugin, this.disk);
    return new FileStorage(new Logger(), openVault, () => Promise.resolve(files));
  }

  cutPower(): void {
    // Paths that were renamed or deleted since are passed over, or the cut would create empty
    // files.
    for (const path of this.unflushed) if (this.files.has(path)) this.files.set(path, '');
  }

  private find(path: string): string {
    const text = this.files.get(path);
    if (text === undefined) throw Object.assign(new Error(), { code: this.codeOfMissing });
    return text;
  }

  /**
   * Beyond the limit the promise never settles: a killed app sees no error, so no catch or cleanup
   * in the store may run either.
   */
  private async step<T>(action: () => T): Promise<T> {
    await Promise.resolve();
    if (--this.stepsToLive < 0) return new Promise(() => undefined);
    return action();
  }
}

describe('FileStorage', () => {
  let phone: Phone;

  beforeEach(() => {
    phone = new Phone();
  });

  it.each([
    [Keys.FEEDBACK, 'the app is killed', false],
    [Keys.FEEDBACK, 'the power fails', true],
    [Keys.QUENRO_ACCOUNTS_V2('livenet'), 'the power fails', true],
  ])('keeps a whole $text, whenever %s', async (key, _when, isPowerCut) => {
    const found = new Set<unknown>();
    for (let steps = 0; steps < 30; steps++) {
      const storage = phone.start();
      await storage.set(key, { text: 'old' });
      phone.stepsToLive = steps;
      void storage.set(key, { text: 'new' });
      // The write may hang for good, so it is not awaited. Its steps are microtasks, and the timer
      // fires only when those have run out: by then the write is done or dead.
      await new Promise((resolve) => setTimeout(resolve));
      if (isPowerCut) phone.cutPower();
      found.add(((await phone.start().get(key)) as { text?: string } | undefined)?.text);
    }
    // Undefined in the set would mean that a torn or empty text was read. Both values must turn
    // up, so the kills have to fall on either side of the moment when the new text takes over.
    expect(found).toEqual(new Set(['old', 'new']));
  });

  it('falls back on the earlier content of a file that is empty, but keeps none of secrets', async () => {
    const storage = phone.start();
    const [plain, secret] = [Keys.FEEDBACK, Keys.QUENRO_ACCOUNTS_V2('livenet')];
    for (const text of ['first', 'second']) {
      for (const key of [plain, secret]) await storage.set(key, { text });
    }
    // No key can claim this name, since an equals sign in a key becomes =3D in its file name.
    expect([...phone.files.keys()].filter((name) => name.includes('='))).toEqual(['feedback=old']);

    phone.files.set(plain.text, '').set(secret.text, '');
    expect(await storage.get(plain)).toEqual({ text: 'first' });
    expect(await storage.get(secret)).toBeUndefined();
    expect(storage.isDamaged(secret)).toBe(true);
  });

  it('leaves nothing on a full disk that takes the room from others', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const storage = phone.start();
    await storage.set(Keys.FEEDBACK, { text: 'old' });
    phone.disk.flush = () => Promise.reject(new Error('no space'));
    await expect(storage.set(Keys.FEEDBACK, { text: 'new' })).rejects.toThrow('no space');
    expect([...phone.files.keys()]).not.toContain('feedback=new');
    expect(await storage.get(Keys.FEEDBACK)).toEqual({ text: 'old' });
  });

  it('ends with the last value asked for', async () => {
    const storage = phone.start();
    await Promise.all(
      [1, 2, 3].map((value) => storage.set(Keys.HIDDEN_FEATURES, 'x'.repeat(value))),
    );
    // Writes of one key wait for each other in its queue, so the order of the calls decides.
    // Strings are stored without JSON quotes.
    expect(phone.files.get('hiddenFeatures')).toBe('xxx');
    await storage.remove(Keys.HIDDEN_FEATURES);
    expect(await storage.get(Keys.HIDDEN_FEATURES)).toBeUndefined();
    // Must resolve although the plugin fails to delete a path that is not there.
    await storage.remove(Keys.HIDDEN_FEATURES);
  });

  it('tells a missing file from one that can not be read, whatever the phone says', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    phone.codeOfMissing = 'OS-PLUG-FILE-0013';
    const storage = phone.start();
    await storage.set(Keys.HIDDEN_FEATURES, 'kept');
    expect(await storage.get(Keys.HIDDEN_FEATURES)).toBe('kept');
    expect(await storage.get(Keys.SURVEY)).toBeUndefined();
    // This error has no code at all, and the file exists: giving undefined here would pass a kept
    // value off as absent.
    phone.plugin.readFile = () => Promise.reject(new Error('no space'));
    await expect(storage.get(Keys.HIDDEN_FEATURES)).rejects.toThrow('no space');
  });

  it('leads no key from outside to another file', async () => {
    await phone.start().set(Keys.SERVER_MESSAGE_DISMISSED('../a\\b\n%'), 'dismissed');
    // The slash becomes %2F and then =2F, so the two dots are left as plain characters inside one
    // name.
    expect([...phone.files.keys()]).toContain('serverMessageDismissed-..=2Fa=5Cb=0A=25');
  });

  it('tries again to open the files', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const files = new DataFiles(phone.plugin, phone.disk);
    const open = vi.fn().mockRejectedValueOnce(new Error('locked')).mockResolvedValue(files);
    const storage = new FileStorage(new Logger(), openVault, open as () => Promise<DataFiles>);
    // The failed opening is dropped once it settles, so the next call opens anew instead of
    // meeting the same rejection.
    await expect(storage.get(Keys.SURVEY)).rejects.toThrow('locked');
    await storage.set(Keys.SURVEY, true);
    expect(await storage.get(Keys.SURVEY)).toBe(true);
  });
});
