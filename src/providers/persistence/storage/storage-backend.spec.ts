import { MemoryStorage, openVault } from '../testing';
import { Seal } from './seal';
import { KeyAlreadyExistsError } from './storage-backend';

describe('StorageBackend', () => {
  let storage: MemoryStorage;

  beforeEach(() => {
    vi.spyOn(console, 'debug').mockReturnValue();
    storage = new MemoryStorage();
  });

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
    await storage.set('survey', value);
    expect(storage.texts.get('survey')).toBe(text);
    expect(await storage.get('survey')).toEqual(readBack);

    await storage.set('keys', value);
    expect(storage.texts.get('keys')).toMatch(/^sealed:/);
    expect(await storage.get('keys')).toEqual(readBack);
  });

  it('keeps the old value when asked to store nothing', async () => {
    await storage.set('survey', 1);
    await expect(storage.set('survey', null)).rejects.toThrow(TypeError);
    await expect(storage.create('feedback', undefined)).rejects.toThrow(TypeError);
    expect(await storage.get('survey')).toBe(1);
  });

  it('creates a value only where there is none', async () => {
    await storage.set('profile', '');
    const [first, second] = await Promise.allSettled([
      storage.create('profile', { id: 1 }),
      storage.create('profile', { id: 2 }),
    ]);
    expect(first.status).toBe('fulfilled');
    expect(second).toMatchObject({ reason: new KeyAlreadyExistsError() });
    expect(await storage.get('profile')).toEqual({ id: 1 });

    await storage.set('survey', false);
    await expect(storage.create('survey', true)).rejects.toThrow('Key already exists');
  });

  it('stores what the record held when it was handed over', async () => {
    const record = { wallets: ['a'] };
    const written = storage.set('profile', record);
    record.wallets.push('b');
    await written;
    expect(await storage.get('profile')).toEqual({ wallets: ['a'] });
  });

  it('reads secrets stored in the clear, and seals them when written again', async () => {
    storage.texts.set('keys', '[{"id":"k"}]');
    const keys = await storage.get('keys');
    expect(keys).toEqual([{ id: 'k' }]);
    await storage.set('keys', keys);
    expect(storage.texts.get('keys')).not.toContain('id');
  });

  it('seals a token of the exchange as soon as it is read', async () => {
    const key = 'coinbaseToken-livenet';
    storage.texts.set(key, 'token');
    expect(await storage.get(key)).toBe('token');
    expect(storage.texts.get(key)).toMatch(/^sealed:/);
    expect(await storage.get(key)).toBe('token');
  });

  it('opens no text that was sealed for another key', async () => {
    await storage.set('keys', 'secret');
    storage.texts.set('profile', storage.texts.get('keys')!);
    await expect(storage.get('profile')).rejects.toThrow('missing or damaged');
  });
});

describe('Seal', () => {
  it('makes no new data key when the old one is lost', async () => {
    const write = vi.fn();
    const keptText = { read: () => Promise.resolve('kept'), write };
    for (const find of [() => Promise.resolve(undefined), () => Promise.reject(new Error())])
      await expect(Seal.open({ ...openVault, find }, keptText)).rejects.toThrow(
        'missing or damaged',
      );
    expect(write).not.toHaveBeenCalled();
  });
});
