/*
 * Checks the rules that hold wherever the texts lie: how values turn into texts and back, when a
 * key counts as empty or damaged, and how secrets are sealed. The tests go through the public
 * calls and look at the raw texts in memory, or plant some there. The last part covers opening the
 * seal, where a wrong decision would lock out everything sealed before.
 */
import { Keys } from '../keys';
import { MemoryStorage, openVault } from '../testing';
import { Seal } from './seal';
import { KeyAlreadyExistsError } from './storage-backend';

describe('StorageBackend', () => {
  let storage: MemoryStorage;

  beforeEach(() => {
    storage = new MemoryStorage();
  });

  // Each row holds the value, its text and what comes back. The type is not stored: the string 123
  // returns as a number, while 0 parses to something falsy and so returns as its text.
  it.each([
    [{ a: 1 }, '{"a":1}', { a: 1 }],
    ['{"a":1}', '{"a":1}', { a: 1 }],
    [true, 'true', true],
    [false, 'false', 'false'],
    [0, '0', '0'],
    [5, '5', 5],
    ['abc', 'abc', 'abc'],
    ['123', '123', 123],
    ['', '', undefined],
    [new Date(0), '"1970-01-01T00:00:00.000Z"', '1970-01-01T00:00:00.000Z'],
  ])('stores %j as %s', async (value, text, readBack) => {
    await storage.set(Keys.SURVEY, value);
    expect(storage.texts.get('survey')).toBe(text);
    expect(await storage.get(Keys.SURVEY)).toEqual(readBack);

    await storage.set(Keys.HEARD, value);
    // Only the mark is compared, as each sealing draws a new nonce and gives another text.
    expect(storage.texts.get('heard')).toMatch(/^sealed:/);
    expect(await storage.get(Keys.HEARD)).toEqual(readBack);
  });

  it('keeps the old value when asked to store nothing', async () => {
    await storage.set(Keys.SURVEY, 1);
    await expect(storage.set(Keys.SURVEY, null)).rejects.toThrow(TypeError);
    await expect(storage.create(Keys.FEEDBACK, undefined)).rejects.toThrow(TypeError);
    expect(await storage.get(Keys.SURVEY)).toBe(1);
  });

  it('creates a value only where there is none', async () => {
    // An empty text reads back as undefined, so it does not stand in the way of a creation.
    await storage.set(Keys.PROFILE, '');
    // Check and write form one step in the queue of the key, so the second call already sees the
    // record of the first.
    const [first, second] = await Promise.allSettled([
      storage.create(Keys.PROFILE, { id: 1 }),
      storage.create(Keys.PROFILE, { id: 2 }),
    ]);
    expect(first.status).toBe('fulfilled');
    expect(second).toMatchObject({ reason: new KeyAlreadyExistsError() });
    expect(await storage.get(Keys.PROFILE)).toEqual({ id: 1 });

    // Reads back as the text "false", which is not undefined: the key counts as taken.
    await storage.set(Keys.SURVEY, false);
    await expect(storage.create(Keys.SURVEY, true)).rejects.toThrow('Key already exists');
  });

  it('stores what the record held when it was handed over', async () => {
    const record = { wallets: ['a'] };
    const written = storage.set(Keys.PROFILE, record);
    record.wallets.push('b');
    await written;
    expect(await storage.get(Keys.PROFILE)).toEqual({ wallets: ['a'] });
  });

  it('seals what earlier versions stored in the clear as soon as it is read', async () => {
    storage.texts.set('keys', '[{"id":"k"}]');
    expect(await storage.get(Keys.KEYS)).toEqual([{ id: 'k' }]);
    expect(storage.texts.get('keys')).toMatch(/^sealed:/);
    expect(await storage.get(Keys.KEYS)).toEqual([{ id: 'k' }]);
  });

  it('opens no text that was sealed for another key', async () => {
    await storage.set(Keys.KEYS, '["secret"]');
    // The text itself is intact, but the key name is authenticated with it, so decryption under
    // another name fails and counts as damage.
    storage.texts.set('appIdentity-livenet', storage.texts.get('keys')!);
    expect(await storage.get(Keys.APP_IDENTITY('livenet'))).toBeUndefined();
    expect(storage.isDamaged(Keys.APP_IDENTITY('livenet'))).toBe(true);
  });
});

describe('Seal', () => {
  it('makes no new data key when the old one is lost', async () => {
    const write = vi.fn();
    const isNeeded = () => Promise.resolve(true);
    const keptText = { read: () => Promise.resolve('kept'), write, isNeeded };
    const find = () => Promise.resolve(undefined);
    await expect(Seal.open({ ...openVault, find }, keptText)).rejects.toThrow('missing or damaged');
    // An empty kept text is treated like a missing one. With sealed texts around, both must fail
    // before a new data key is written.
    for (const kept of [undefined, ''])
      await expect(
        Seal.open(openVault, { ...keptText, read: () => Promise.resolve(kept) }),
      ).rejects.toThrow('missing or damaged');
    expect(write).not.toHaveBeenCalled();
  });

  it('does not call a key lost that the device only refuses for now', async () => {
    const storage = new MemoryStorage();
    await storage.set(Keys.KEYS, ['secret']);
    const restarted = new MemoryStorage(undefined, storage.texts);
    // Rejects once, then the real function answers again. The failed opening is not kept, so the
    // second read succeeds without a restart.
    vi.spyOn(openVault, 'find').mockRejectedValueOnce(new Error('The keychain is locked'));
    await expect(restarted.get(Keys.KEYS)).rejects.toThrow('Do not delete the app');
    expect(await restarted.get(Keys.KEYS)).toEqual(['secret']);
  });
});
