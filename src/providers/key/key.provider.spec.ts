import { TestBed } from '@angular/core/testing';
import type { Key } from 'wallet-client';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PopupProvider } from '../popup/popup.provider';
import { TwcProvider } from '../twc/twc.provider';
import { KeyProvider } from './key.provider';

describe('KeyProvider', () => {
  let keys: KeyProvider;
  let persistence: PersistenceProvider;
  let createKey: () => Key;
  /** What the user answers to each question in turn. */
  let answers: unknown[];
  let titles: string[];

  beforeEach(async () => {
    for (const method of ['debug', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
    answers = [];
    titles = [];
    const ask = (title: string) => {
      titles.push(title);
      return Promise.resolve(answers.shift());
    };
    const popup = { showPrompt: ask, showConfirm: ask };
    TestBed.configureTestingModule({ providers: [{ provide: PopupProvider, useValue: popup }] });
    keys = TestBed.inject(KeyProvider);
    persistence = TestBed.inject(PersistenceProvider);
    await keys.load();
    createKey = () => TestBed.inject(TwcProvider).getKey().create();
  });

  const stored = async () => (await persistence.getKeys<Key[]>())?.map(({ id }) => id);

  it('keeps keys in order, one with a new password in its old place', async () => {
    const [a, b, c] = [createKey(), createKey(), createKey()];
    await Promise.all([keys.addKey(a), keys.addKey(b), keys.addKeys([a, c])]);
    b.encrypt('secret');
    await keys.addKey(b);
    expect(keys.isPrivKeyEncrypted(b.id)).toBe(true);
    expect(await stored()).toEqual([a.id, b.id, c.id]);

    await keys.removeKey('read-only');
    await keys.removeKey(a.id);
    await expect(keys.removeKey(a.id)).rejects.toThrow(`No matches for key id: ${a.id}`);
    await keys.load();
    expect(keys.keys.map(({ id }) => id)).toEqual([b.id, c.id]);
    expect(keys.get(b.id, 'secret').mnemonic).toBeDefined();
    expect(() => keys.get(b.id, 'wrong')).toThrow();
  });

  it('writes a change again whose write failed', async () => {
    const key = createKey();
    vi.spyOn(persistence, 'setKeys').mockRejectedValueOnce(new Error('full'));
    await expect(keys.addKey(key)).rejects.toThrow('full');
    await keys.storeKeysIfDirty();
    expect(await stored()).toEqual([key.id]);
  });

  it('reads what earlier versions stored, and tells nothing of what it cannot read', async () => {
    const key = createKey();
    await persistence.setKeys(JSON.stringify(JSON.stringify([key.toObj()])));
    await keys.load();
    expect(keys.getKey(key.id)?.mnemonic).toBe(key.mnemonic);

    await persistence.setKeys(`[{"mnemonic":"${key.mnemonic}`);
    await expect(keys.load()).rejects.toThrow(/^Could not parse the stored keys$/);
  });

  it.each([
    ['encrypt', [''], 'No password', false],
    ['encrypt', ['a', 'b'], 'Password mismatch', false],
    ['encrypt', ['a', null], 'Password mismatch', false],
    ['encrypt', ['a', 'a'], undefined, true],
    ['decrypt', [null], 'No password', true],
    ['decrypt', ['wrong'], 'Wrong password', true],
    ['decrypt', ['right'], undefined, false],
    ['handleEncryptedWallet', [null], 'PASSWORD_CANCELLED', true],
    ['handleEncryptedWallet', [''], 'NO_PASSWORD', true],
    ['handleEncryptedWallet', ['wrong'], 'WRONG_PASSWORD', true],
    ['handleEncryptedWallet', ['right'], undefined, true],
  ] as const)('does %s with the answers %j: %s', async (operation, given, failure, isEncrypted) => {
    const key = createKey();
    if (operation !== 'encrypt') key.encrypt('right');
    await keys.addKey(key);
    answers = [...given];
    const failed = await keys[operation](key.id).then(
      () => undefined,
      (error: Error) => error.message,
    );
    expect(failed).toBe(failure);
    expect(answers).toEqual([]);
    expect(keys.isPrivKeyEncrypted(key.id)).toBe(isEncrypted);
  });

  it('asks once for wallets that are made side by side', async () => {
    const key = createKey();
    key.encrypt('right');
    await keys.addKey(key);
    const ask = () => Promise.all([1, 2].map(() => keys.handleEncryptedWallet(key.id)));
    answers = [null, 'right'];
    await expect(ask()).rejects.toThrow('PASSWORD_CANCELLED');
    expect(await ask()).toEqual(['right', 'right']);
  });

  it.each([
    ['cancelled, repeated wrongly, then right', [null, false, 'a', 'b', 'a', 'a'], true],
    ['cancelled for good', ['', true], false],
  ])('offers a new key a password: %s', async (_case, given, isEncrypted) => {
    const key = createKey();
    answers = [true, ...given];
    await keys.askToEncryptKey(key);
    expect(answers).toEqual([]);
    expect(key.isPrivKeyEncrypted()).toBe(isEncrypted);
  });

  it('asks again whether to go without a password', async () => {
    const key = createKey();
    answers = [false, false, 'a', 'a'];
    await keys.askToEncryptKey(key);
    expect(titles[1]).toBe('Are you sure?');
    expect(key.isPrivKeyEncrypted()).toBe(true);
  });

  it('asks and signs nothing without a key', async () => {
    expect(await keys.handleEncryptedWallet()).toBeUndefined();
    expect(keys.sign(undefined, 'm', {} as never)).toBeUndefined();
    expect([keys.isPrivKeyEncrypted(), keys.isDeletedSeed()]).toEqual([false, true]);
    expect(titles).toEqual([]);
  });
});
