import type { FilesystemPlugin } from '@capacitor/filesystem';
import { DataFiles } from './data-files';

interface Place {
  path: string;
  directory: string;
}

/** Of an iPhone, whose backups take all but one directory. */
class Files {
  readonly texts = new Map<string, string>();
  readonly plugin = {
    mkdir: () => Promise.resolve(),
    readdir: ({ directory }: Place) => {
      // The slash matters: without it, LIBRARY would also match the files in LIBRARY_NO_CLOUD.
      const places = [...this.texts.keys()].filter((place) => place.startsWith(`${directory}/`));
      const files = places.map((place) => ({ name: place.slice(directory.length + 1) }));
      return Promise.resolve({ files });
    },
    readFile: (place: Place) => step(() => ({ data: this.take(place, false) })),
    writeFile: ({ data, path, directory }: Place & { data: string }) =>
      step(() => {
        this.texts.set(`${directory}/${path}`, data);
        return { uri: `file:///${directory}/${path}` };
      }),
    deleteFile: (place: Place) => step(() => void this.take(place)),
    rename: ({ from, to, directory, toDirectory }: Record<string, string>) =>
      step(() => {
        // The source is taken before the target is set, so a missing source throws and leaves the
        // target as it was. An existing target is overwritten.
        this.texts.set(`${toDirectory}/${to}`, this.take({ path: from, directory }));
      }),
  } as unknown as FilesystemPlugin;

  private take({ path, directory }: Place, removes = true): string {
    const text = this.texts.get(`${directory}/${path}`);
    if (text === undefined) throw Object.assign(new Error(), { code: 'OS-PLUG-FILE-0008' });
    if (removes) this.texts.delete(`${directory}/${path}`);
    return text;
  }
}

/**
 * Acts one microtask after the call, as a plugin answers later, and turns a throw into a rejected
 * promise.
 */
async function step<T>(action: () => T): Promise<T> {
  await Promise.resolve();
  return action();
}

it('keeps histories out of the backups of an iPhone, and nothing else', async () => {
  const { texts, plugin } = new Files();
  for (const [name, text] of [
    ['keys', 'sealed'],
    ['txsHistory-a', 'memos'],
    ['txsHistory-a.1=old', 'older memos'],
    ['txsHistory-b', 'outdated'],
  ]) {
    texts.set(`LIBRARY/${name}`, text);
  }
  // The app was closed between two steps of an earlier start.
  texts.set('LIBRARY_NO_CLOUD/txsHistory-b', 'newer');
  const files = new DataFiles(plugin, { flush: () => Promise.resolve() });
  await files.leaveHistoriesOutOfBackups();
  await files.write('txsHistory-c', 'new memos');
  await files.write('profile', 'wallets');

  const names = [...texts.keys()].filter((place) => place.startsWith('LIBRARY/'));
  expect(names.sort()).toEqual(['LIBRARY/keys', 'LIBRARY/profile']);
  expect(await files.read('txsHistory-a')).toBe('memos');
  // Stored as "txsHistory-a.1=old", yet found by the part before the "=".
  expect(await files.read('txsHistory-a.1')).toBe('older memos');
  // Both directories held this history: the text already moved must win over the outdated one.
  expect(await files.read('txsHistory-b')).toBe('newer');
  expect(await files.read('txsHistory-c')).toBe('new memos');
  await files.remove('txsHistory-a');
  expect(await files.read('txsHistory-a')).toBeUndefined();
});
