/*
 * Checks how values move from an earlier plain store into the one that took its place, and that
 * neither a crash nor a full disk loses them on the way. The tests fill the earlier texts, use the
 * store, then restart it with copies of both sides. Items passed to the restart play those that
 * come back although they were removed.
 */
import { Logger } from '../../logger/logger';
import { Keys } from '../keys';
import { MemoryStorage } from '../testing';

const SECRET = '[{"id":"k","mnemonic":"abandon"}]';

describe('SucceedingStorage', () => {
  let storage: MemoryStorage;

  beforeEach(() => {
    storage = new MemoryStorage();
  });

  /** The next run. What the browser has not removed yet is there again. */
  function restart(...returning: [string, string][]): MemoryStorage {
    // Copies the map, so that a write of the dead run which is still under way cannot reach the
    // new one.
    const next = new MemoryStorage(new Logger(), new Map(storage.texts));
    for (const [key, text] of [...storage.earlierTexts, ...returning]) {
      next.earlierTexts.set(key, text);
    }
    // Replaces the shared variable as well: another restart goes on from this run.
    return (storage = next);
  }

  it('seals a secret of earlier versions once it is read, whenever the app is killed', async () => {
    for (let writes = 0; writes < 6; writes++) {
      storage = new MemoryStorage();
      storage.earlierTexts.set('keys', SECRET);
      storage.writesToLive = writes;
      // A store that dies may leave the read pending forever, hence the race. The order is data
      // key, sealed text, digest, then removal of the item, so a readable text exists after each
      // of them.
      await Promise.race([storage.get(Keys.KEYS), storage.death]);
      const next = restart();
      expect(await next.get(Keys.KEYS)).toEqual(JSON.parse(SECRET));
      expect(next.texts.get('keys')).toMatch(/^sealed:/);
    }
  });

  it.each([
    ['has no room', () => Promise.reject(new Error('full'))],
    ['does not keep what is written', () => Promise.resolve()],
  ])('leaves a secret where it is when the store %s', async (_case, write) => {
    vi.spyOn(console, 'error').mockReturnValue();
    storage.earlierTexts.set('keys', SECRET);
    // Opens the store while writing still works, as a new data key has to be kept first.
    await storage.get(Keys.CONFIG);
    // In the second case the write seems to succeed. Only reading the text back shows that it is
    // absent, and the plain item must stay until then.
    storage['setText'] = write;
    expect(await storage.get(Keys.KEYS)).toEqual(JSON.parse(SECRET));
    expect(storage.earlierTexts.get('keys')).toBe(SECRET);
  });

  it('knows what it took over, also once that was removed', async () => {
    storage.earlierTexts.set('keys', SECRET).set('profileOld', SECRET).set('survey', 'true');
    for (const key of [Keys.KEYS, Keys.PROFILE_OLD, Keys.SURVEY]) await storage.get(key);
    await storage.set(Keys.KEYS, ['new']);
    // Removal leaves no text here, so the digest alone can tell a returning item from a new one.
    for (const key of [Keys.PROFILE_OLD, Keys.SURVEY]) await storage.remove(key);

    const next = restart(['keys', SECRET], ['profileOld', SECRET], ['survey', 'true']);
    expect(await next.get(Keys.KEYS)).toEqual(['new']);
    expect(await next.getEarlier(Keys.KEYS)).toBeUndefined();
    expect(await next.get(Keys.PROFILE_OLD)).toBeUndefined();
    expect(await next.get(Keys.SURVEY)).toBeUndefined();
    expect(next.earlierTexts.size).toBe(0);
  });

  it('joins what an earlier version has made since', async () => {
    await storage.set(Keys.CONFIG, { aliasFor: { a: 'A' }, lock: 'pin' });
    await storage.set(Keys.KEYS, ['here']);
    await storage.set(Keys.SURVEY, true);
    const next = restart(
      ['config', '{"aliasFor":{"a":"a","b":"B"},"lock":null}'],
      ['keys', SECRET],
      ['survey', 'false'],
    );
    // What is here wins: A stays over a, and pin over null, while b is added from the earlier
    // side.
    const joined = { aliasFor: { a: 'A', b: 'B' }, lock: 'pin' };
    expect(await next.get(Keys.CONFIG)).toEqual(joined);
    expect(await next.get(Keys.SURVEY)).toBe(true);
    // Config and survey were joined and then forgotten. Keys are left out of that, so their item
    // waits for whoever joins them.
    expect([...next.earlierTexts.keys()]).toEqual(['keys']);

    // The profile joins these.
    await next.set(Keys.KEYS, ['here', 'too']);
    expect(await next.get(Keys.KEYS)).toEqual(['here', 'too']);
    // Setting a key that already had a text does not count as taking over its item.
    expect(await next.getEarlier(Keys.KEYS)).toEqual(JSON.parse(SECRET));
    await next.forgetEarlier(Keys.KEYS);
    const last = restart(['keys', SECRET]);
    expect(await last.get(Keys.CONFIG)).toEqual(joined);
    expect(await last.getEarlier(Keys.KEYS)).toBeUndefined();
  });

  it('loses no value that is set while it joins', async () => {
    await storage.set(Keys.CONFIG, { lock: 'none' });
    const next = restart(['config', '{"aliasFor":{}}']);
    const joining = next.get(Keys.CONFIG);
    await Promise.all([joining, next.set(Keys.CONFIG, { lock: 'pin' })]);
    // The join writes inside its own step, and the set waits behind it. Queued after the set, the
    // joined text would bring back "none".
    expect(await joining).toEqual({ aliasFor: {}, lock: 'none' });
    expect(await next.get(Keys.CONFIG)).toEqual({ lock: 'pin' });
  });

  it('joins once, though there is no room to note that', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    await storage.set(Keys.KEYS, ['here']);
    const next = restart(['keys', SECRET]);
    await next.get(Keys.KEYS);
    // The digest cannot be stored now, but the item is removed all the same, so nothing is left to
    // join again.
    next['setText'] = () => Promise.reject(new Error('full'));
    await next.forgetEarlier(Keys.KEYS);
    expect(await next.getEarlier(Keys.KEYS)).toBeUndefined();
  });
});
