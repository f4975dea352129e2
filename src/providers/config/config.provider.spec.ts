/*
 * Exercises the loading, repairing, merging and saving of the settings against a store that the
 * tests fill directly. Raw values go in through the persistence layer, `load` turns them into the
 * record in memory, and `set` replaces that record and starts a write. Loading therefore comes
 * before `get` and `set`, and `whenSaved` before a look at what a write left behind.
 */
import { TestBed } from '@angular/core/testing';
import { DamageProvider } from '../damage/damage.provider';
import { Logger } from '../logger/logger';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import type { MemoryPersistence } from '../persistence/testing';
import { PopupProvider } from '../popup/popup.provider';
import { ConfigProvider } from './config.provider';

describe('ConfigProvider', () => {
  let config: ConfigProvider;
  let persistence: PersistenceProvider;

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    config = TestBed.inject(ConfigProvider);
    persistence = TestBed.inject(PersistenceProvider);
  });

  const storage = () => (persistence as MemoryPersistence).storage;

  // Writes past `config.set`, so a test can store damaged text or a partial record. The result is
  // the very object held in memory until the next `set`.
  const load = async (stored: unknown) => {
    await persistence.storeConfig(stored);
    await config.load();
    return config.get();
  };

  it('starts with the defaults', async () => {
    await config.load();
    expect(config.get()).toEqual(config.getDefaults());
    expect(config.get()).not.toBe(config.getDefaults());
    expect(await load({})).toEqual(config.getDefaults());
  });

  // Loading fills in only some of the gaps: `log`, for one, stays absent, and `wallet` gets no
  // `requiredVelkers`. The unit "bit" becomes the default one, while the chosen `feeLevel` stays.
  it('brings an older record up to date', async () => {
    const settings = { unitCode: 'bit', unitName: 'bits', feeLevel: 'economy' };
    const record = await load({
      wallet: { settings },
      tws: { url: 'https://old' },
      twsFor: { w: 'https://own' },
      showIntegration: { coinbase: true, giftcards: null },
      desktopNotificationsEnabled: false,
      emailNotifications: { enabled: true },
    });
    const { tws, trader, lock, confirmedTxsNotifications } = config.getDefaults();
    expect(record).toEqual({
      wallet: {
        settings: {
          unitCode: 'btc',
          unitName: 'BTC',
          unitToSatoshi: 100_000_000,
          unitDecimals: 8,
          feeLevel: 'economy',
        },
      },
      tws,
      twsFor: { w: 'https://own' },
      showIntegration: { coinbase: true, giftcards: true },
      pushNotificationsEnabled: true,
      desktopNotificationsEnabled: false,
      emailNotifications: { enabled: true },
      lock,
      confirmedTxsNotifications,
      trader,
    });

    // Even an empty change merges the record over the defaults, which supplies `log`.
    config.set({});
    expect(config.get().log.weight).toBe(3);
  });

  const RECORD = '{"limits":{},"lock":{"method":"pin","value":"9753"}}';

  it('restores the last whole record of a damaged text', async () => {
    // The cut falls right after `"method":`, so the text holds `{"limits"` twice, at 0 and at 30.
    // Parsing from the last one yields the whole record.
    const record = await load(`${RECORD.slice(0, 30)}${RECORD}`);
    expect(record.lock.value).toBe('9753');
    const warnings = TestBed.inject(Logger).get(2);
    expect(warnings.map(({ msg }) => msg)).toEqual([
      'Bad config found. ',
      'Config restored from string',
    ]);
  });

  // The first and third texts lack `{"limits"`, and the second lacks its closing brace, so all
  // three end as defaults with a null method. In the last, only `wallet` is dropped, as a section
  // must be a record, and the lock survives.
  it.each([
    ['{"lock":{"value":"9753"', null],
    [RECORD.slice(0, -1), null],
    ['0', null],
    [{ wallet: 5, lock: { method: 'pin' } }, 'pin'],
  ])('takes over what is left of %j, and keeps the PIN to itself', async (stored, method) => {
    const { lock, wallet } = await load(stored);
    expect(lock.method).toBe(method);
    expect(wallet).toEqual(config.getDefaults().wallet);
    expect(TestBed.inject(DamageProvider).titles()).toEqual(['Settings, with the lock of the app']);
    expect(JSON.stringify(TestBed.inject(Logger).get())).not.toContain('9753');

    config.set({});
    await config.whenSaved();
    // The write after `set` replaces the damaged record, so its original must be kept as a copy.
    expect(await storage().copiesOf(Keys.CONFIG)).toEqual([stored]);
  });

  it('stores nothing before it is loaded', () => {
    expect(() => config.set({})).toThrow('not loaded');
  });

  it('merges what is set into a new record', async () => {
    const before = await load({
      wallet: { settings: { unitCode: 'btc' } },
      other: { kept: [1, 2] },
    });
    config.set({ wallet: { settings: { feeLevel: 'urgent' } }, emailFor: { w: 'a@x' } });
    // Has to be JSON text: parsing makes `__proto__` an ordinary key, whereas an object literal
    // would set the prototype.
    config.set('{"emailFor":null,"__proto__":{"polluted":true},"other":{"kept":[3]}}');
    expect(config.get()).toMatchObject({
      wallet: { requiredVelkers: 2, settings: { feeLevel: 'urgent', defaultLanguage: '' } },
      emailFor: null,
      other: { kept: [3] },
    });
    expect(before).not.toHaveProperty('emailFor');
    expect({}).not.toHaveProperty('polluted');
    expect(() => config.set('{')).toThrow(SyntaxError);

    const current = config.get();
    await config.load();
    expect(config.get()).toEqual(current);
    // The stored record had no `limits`. Merging over the defaults puts it first, and restoring a
    // damaged text searches for that beginning.
    expect(Object.keys(config.get())[0]).toBe('limits');
  });

  it('stores what is set during a write in one more', async () => {
    await config.load();
    const store = vi.spyOn(persistence, 'storeConfig');
    for (let i = 1; i <= 100; i++) config.set({ lastNotificationsFor: { wallet: `${i}` } });
    await config.whenSaved();
    // The first `set` writes 1 at once, the second queues a write, and the other 98 join it. It
    // reads the record when it starts, and so stores 100.
    expect(store).toHaveBeenCalledTimes(2);
    await config.load();
    expect(config.get()).toMatchObject({ lastNotificationsFor: { wallet: '100' } });
  });

  it('tells the user, and who waits, that the record could not be stored', async () => {
    const showAlert = vi.spyOn(TestBed.inject(PopupProvider), 'showAlert');
    showAlert.mockReturnValue(new Promise(() => undefined)); // The user reads on.
    await config.load();
    vi.spyOn(storage(), 'set').mockRejectedValue(new Error('disk full'));
    config.set({ lastNotificationsFor: { wallet: '1' } }, { inBackground: true });
    await expect(config.whenSaved()).rejects.toThrow('disk full');
    expect(showAlert).not.toHaveBeenCalled();
    config.set({ log: { weight: 4 } });
    config.set({ log: { weight: 5 } });
    expect(config.get().log.weight).toBe(5);
    await expect(config.whenSaved()).rejects.toThrow('disk full');
    // Both writes fail, as the queued one runs even after a failure, yet one alert is expected
    // while the first is still open.
    expect(showAlert).toHaveBeenCalledExactlyOnceWith('Could not save the changes', 'disk full');
  });
});
