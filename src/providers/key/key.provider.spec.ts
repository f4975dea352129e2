/*
 * Runs the key store through adding, locking, opening, removing and reloading keys, and compares
 * its list in memory with what persistence holds. Only the popup is replaced here: each prompt or
 * confirmation takes the next entry of `answers` and leaves its title in `titles`. A test
 * therefore has to queue its answers in the order in which the provider asks, and before the call
 * that asks. Failing writes are made by letting `setKeys` reject, or resolve without storing,
 * once.
 */
import { TestBed } from '@angular/core/testing';
import type { Key } from 'wallet-client';
import { DamageProvider } from '../damage/damage.provider';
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
    answers = [];
    titles = [];
    // An empty queue answers `undefined`, which the provider takes for no password or for a no.
    const ask = (title: string) => {
      titles.push(title);
      return Promise.resolve(answers.shift());
    };
    const popup = { showPrompt: ask, showConfirm: ask };
    TestBed.configureTestingModule({ providers: [{ provide: PopupProvider, useValue: popup }] });
    keys = TestBed.inject(KeyProvider);
    persistence = TestBed.inject(PersistenceProvider);
    // This also loads `TwcProvider`, from which `createKey` gets its keys.
    await keys.load();
    createKey = () => TestBed.inject(TwcProvider).getKey().create();
  });

  // Reads persistence and not the provider's list, so it shows what was really written.
  const stored = async () => (await persistence.getKeys<Key[]>())?.map(({ id }) => id);

  it('keeps keys in order, each as it came first, until it gets another password', async () => {
    const [a, b, c] = [createKey(), createKey(), createKey()];
    // Each call changes the list before its first wait, so the order is a, b, c although none
    // waits for another. The second a matches the first and is skipped.
    await Promise.all([keys.addKey(a), keys.addKey(b), keys.addKeys([a, c])]);
    const { mnemonic, ...bare } = a.toObj();
    // The record lacks the phrase but matches a stored key, which must not lose its own phrase to
    // it.
    await keys.addKey(bare);
    expect(keys.get(a.id).mnemonic).toBe(mnemonic);
    answers = ['secret', 'secret'];
    await keys.encrypt(b.id);
    expect(await stored()).toEqual([a.id, b.id, c.id]);

    await keys.removeKey('read-only');
    await keys.removeKey(a.id);
    await expect(keys.removeKey(a.id)).rejects.toThrow(/^No matches for key id$/);
    await keys.load();
    expect(keys.keys.map(({ id }) => id)).toEqual([b.id, c.id]);
    expect(keys.get(b.id, 'secret').mnemonic).toBeDefined();
    expect(() => keys.get(b.id, 'wrong')).toThrow();
  });

  it('writes a change again whose write failed', async () => {
    const key = createKey();
    vi.spyOn(persistence, 'setKeys').mockRejectedValueOnce(new Error('full'));
    await expect(keys.addKey(key)).rejects.toThrow('full');
    // The failed write left the key in the list and the store marked dirty, so this writes it
    // without another change.
    await keys.storeKeysIfDirty();
    expect(await stored()).toEqual([key.id]);

    vi.spyOn(persistence, 'setKeys').mockRejectedValueOnce(new Error('full'));
    answers = ['secret', 'secret'];
    await expect(keys.encrypt(key.id)).rejects.toThrow('full');
    // `replace` puts the former keys back when the write fails, so the key is open in memory too.
    expect(keys.isPrivKeyEncrypted(key.id)).toBe(false);
  });

  it('counts no keys as stored that do not read back', async () => {
    // Resolves without storing anything, so only reading back can reveal the loss.
    vi.spyOn(persistence, 'setKeys').mockResolvedValueOnce();
    const key = createKey();
    await expect(keys.addKey(key)).rejects.toThrow('not kept as they were written');
    await keys.storeKeysIfDirty();
    expect(await stored()).toEqual([key.id]);
  });

  it('reads what earlier versions stored', async () => {
    const key = createKey();
    // One layer of JSON more than `store` writes.
    await persistence.setKeys(JSON.stringify(JSON.stringify([key.toObj()])));
    await keys.load();
    expect(keys.getKey(key.id)?.mnemonic).toBe(key.mnemonic);
  });

  it('loads all keys but a damaged one, which stays until it comes back or is removed', async () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    const [whole, lost, other] = [createKey(), createKey(), createKey()].map((key) => key.toObj());
    const [damagedLost, damagedOther] = [lost, other].map((key) => ({ ...key, xPrivKey: 5 }));
    // The null is dropped before any reading and leaves no trace. The records with a number for
    // `xPrivKey` are kept aside as unreadable.
    await persistence.setKeys([null, damagedLost, whole, damagedOther]);
    await keys.load();
    expect(keys.keys.map(({ id }) => id)).toEqual([whole.id]);
    expect(TestBed.inject(DamageProvider).titles()).toEqual(['Keys']);
    expect(JSON.stringify(error.mock.calls)).not.toContain(lost.mnemonic);

    // The whole key displaces the damaged record with its id. Readable keys are written first, so
    // the other damaged one moves to the end.
    await keys.addKey(lost);
    expect(await persistence.getKeys()).toEqual([whole, lost, damagedOther]);
    // This id is only among the unreadable records, where `getKey` doesn't look but `holds` does.
    await keys.removeKey(other.id);
    expect(await stored()).toEqual([whole.id, lost.id]);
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
    // Nothing left over means that every given answer was asked for. One question too many would
    // not show here.
    expect(answers).toEqual([]);
    expect(keys.isPrivKeyEncrypted(key.id)).toBe(isEncrypted);
  });

  it('gives a phrase that is stored under two ids one password, and takes that from both', async () => {
    const [key, other] = [createKey(), createKey()];
    const options = { useLegacyCoinType: true };
    // The same phrase with another way to derive gets an id of its own, so locking one alone would
    // leave the phrase readable under the other.
    const twin = TestBed.inject(TwcProvider).getKey().fromMnemonic(key.mnemonic!, options);
    await keys.addKeys([key, twin, other]);
    const locked = () => keys.keys.filter((key) => key.isPrivKeyEncrypted()).map(({ id }) => id);
    answers = ['secret', 'secret'];
    await keys.encrypt(key.id);
    expect(JSON.stringify(await persistence.getKeys())).not.toContain(key.mnemonic);
    expect(locked()).toEqual([key.id, twin.id]);

    // Two answers lock `other`, the third opens `twin`. The password fits `other` as well, but its
    // secrets differ, so it stays locked.
    answers = ['secret', 'secret', 'secret'];
    await keys.encrypt(other.id);
    await keys.decrypt(twin.id);
    expect(locked()).toEqual([other.id]);
  });

  it('locks a phrase with each passphrase, and opens no key that the phrase alone does not tell', async () => {
    const key = createKey();
    const options = { passphrase: 'more' };
    const hidden = TestBed.inject(TwcProvider).getKey().fromMnemonic(key.mnemonic!, options);
    await keys.addKeys([key, hidden]);
    const isLocked = () => [key, hidden].map(({ id }) => keys.isPrivKeyEncrypted(id));
    // Two for each of the two `encrypt` calls and one for each `decrypt` make six.
    answers = Array(6).fill('secret');
    await keys.encrypt(key.id);
    expect(isLocked()).toEqual([true, true]);
    // The phrase doesn't tell the passphrase, so `hidden` stays locked although the password fits
    // it.
    await keys.decrypt(key.id);
    expect(isLocked()).toEqual([false, true]);
    await keys.encrypt(key.id);
    // The other way round, the phrase that `hidden` shows is all that `key` needs, so both open.
    await keys.decrypt(hidden.id);
    expect(isLocked()).toEqual([false, false]);
    expect(keys.get(hidden.id)).toEqual(hidden.get());
  });

  it('asks once for wallets that are made side by side', async () => {
    const key = createKey();
    key.encrypt('right');
    await keys.addKey(key);
    const ask = () => Promise.all([1, 2].map(() => keys.handleEncryptedWallet(key.id)));
    // Two answers serve four calls: each pair shares one question. The cancelled one is forgotten
    // once it fails, so the second pair asks anew.
    answers = [null, 'right'];
    await expect(ask()).rejects.toThrow('PASSWORD_CANCELLED');
    expect(await ask()).toEqual(['right', 'right']);
  });

  it.each([
    ['cancelled, repeated wrongly, then right', [null, false, 'a', 'b', 'a', 'a'], true],
    ['cancelled for good', ['', true], false],
  ])('offers a new key a password: %s', async (_case, given, isEncrypted) => {
    const key = createKey();
    await keys.addKey(key);
    // The leading `true` accepts the offer. After a cancelled prompt the next answer is for the
    // warning: `false` goes back to the prompt, `true` ends without a password.
    answers = [true, ...given];
    await keys.askToEncryptKey(key);
    expect(answers).toEqual([]);
    expect(keys.isPrivKeyEncrypted(key.id)).toBe(isEncrypted);
  });

  it.each([
    ['old', 'kept', [true]],
    ['old', 'kept, as the user gives up', [false, null]],
    ['new', 'replaced', [false, 'new', 'new']],
  ])('has the password "%s" after it was %s', async (password, _case, given) => {
    const key = createKey();
    // Only this one is locked and stored. `key` keeps its secrets in the open, like a key just
    // typed, which is what allows a new password without the old one.
    const locked = TestBed.inject(TwcProvider).getKey().fromObj(key);
    locked.encrypt('old');
    await keys.addKey(locked);
    answers = [...given];
    await keys.askToEncryptKey(key);
    expect(answers).toEqual([]);
    await keys.load();
    expect(keys.isPrivKeyEncrypted(key.id)).toBe(true);
    expect(keys.get(key.id, password).mnemonic).toBe(key.mnemonic);
  });

  it('asks again whether to go without a password', async () => {
    const key = createKey();
    await keys.addKey(key);
    // Declines the offer, goes back at the warning, then gives the password twice.
    answers = [false, false, 'a', 'a'];
    await keys.askToEncryptKey(key);
    expect(titles[1]).toBe('Are you sure?');
    expect(keys.isPrivKeyEncrypted(key.id)).toBe(true);
  });

  it('asks and signs nothing without a key', async () => {
    expect(await keys.handleEncryptedWallet()).toBeUndefined();
    // The empty proposal is never read, as without an id there is no signer to pass it to.
    expect(keys.sign(undefined, 'm', {} as never)).toBeUndefined();
    expect([keys.isPrivKeyEncrypted(), keys.isDeletedSeed()]).toEqual([false, true]);
    expect(titles).toEqual([]);
  });
});
