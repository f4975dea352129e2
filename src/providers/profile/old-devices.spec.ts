/*
 * Puts stores in the forms of earlier versions under a test device, starts it, and checks that
 * wallets and keys survive while deleted ones stay away. The wallets are made once and shared by
 * the tests. `MemoryStorage` plays the disk: `leave` puts texts of an earlier version there, a
 * start takes them over, and a second `leave` stands for a step back to that version. `expectAll`
 * then compares what the device holds with what was made.
 */
import { TestDevice, TestUser } from '../../testing/device';
import {
  COINS,
  FORMS,
  type Made,
  idsOf,
  leave,
  lock,
  secondForm,
  setStage,
} from '../../testing/earlier-forms';
import { DamageProvider } from '../damage/damage.provider';
import { KeyProvider } from '../key/key.provider';
import { Keys } from '../persistence/keys';
import { MemoryStorage } from '../persistence/testing';
import { ProfileProvider } from './profile.provider';

const PASSWORD = 'secret';

const stage = setStage();
/** Of all coins, and what was made after a step back. */
let made: Made[];
let later: Made[];
let locked: { made: Made[]; later: Made[] };

// `locked` is derived from the other two, so both must be made before it.
beforeAll(async () => {
  made = await stage.make(...COINS);
  later = await stage.make('btc');
  locked = { made: lock(made, PASSWORD), later: lock(later, PASSWORD) };
});

/** Every wallet is there, and its key opens. */
function expectAll(device: TestDevice, made: Made[]): void {
  const { credentials } = device.get(ProfileProvider).profile;
  // The whole lists are compared, so a wallet too many or one joined twice fails as well. An empty
  // `made` demands that no wallet is left.
  expect(credentials.map(({ walletId }) => walletId).sort()).toEqual(idsOf(made));
  const keys = device.get(KeyProvider);
  const secrets = new Map(
    made.map(({ credentials: { walletId }, key }) => [walletId, key.xPrivKey]),
  );
  for (const { keyId, walletId } of credentials) {
    expect(keys.get(keyId!, PASSWORD).xPrivKey).toBe(secrets.get(walletId));
  }
}

it('joins what can be read of an earlier version, and keeps and names the rest', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const storage = new MemoryStorage();
  leave(storage, FORMS['the second form'](made));
  const device = await stage.start(storage);

  const { profile, keys } = secondForm(later);
  const [wallet] = profile.credentials;
  // Without `m` the entry can not be read as a wallet, yet its name can still be shown to the
  // user.
  const cutOff = { ...wallet, walletId: 'w', walletName: 'Cut off', m: undefined };
  const damaged = { id: 'damaged', mnemonic: 'abandon' };
  const credentials = [null, cutOff, ...profile.credentials];
  leave(storage, { profile: { credentials }, keys: [damaged, null, ...keys] });
  await device.restart();
  expect(device.get(DamageProvider).titles()).toEqual(['Keys', 'Wallets', '“Cut off”']);
  // The checks below follow another start, so they see what was stored and not just what the run
  // before held in memory.
  await device.restart();
  expectAll(device, [...made, ...later]);
  expect(device.get(ProfileProvider).profile.unreadable).toMatchObject([null, { walletId: 'w' }]);
  // The copy holds the key list just as it was left, the whole keys included.
  expect(await device.storage.copiesOf(Keys.KEYS)).toEqual([[damaged, null, ...keys]]);
  expect(storage.earlierTexts.size).toBe(0);
});

it('leaves a store of today as it is, and asks nothing', async () => {
  const storage = new MemoryStorage();
  const device = await stage.start(storage);
  for (const coin of ['btc', 'eth'] as const) await device.createWallet({ coin });
  const { texts } = storage;
  // The strings are read out before the restart, since a write would replace them in this same
  // map.
  const before = [texts.get('keys'), texts.get('profile'), device.user.prompts];
  await device.restart();
  // Each write seals anew.
  expect([texts.get('keys'), texts.get('profile'), device.user.prompts]).toEqual(before);
});

/** Starts the app, which ends after so many writes. Tells whether it wanted to write more. */
async function startKilled(storage: MemoryStorage, writes: number): Promise<boolean> {
  storage.writesToLive = writes;
  // Whichever comes first decides: a start that runs to its end gives false, the death of the
  // storage gives true. A start cut off by that death need not settle.
  const isDone = TestDevice.start(new TestUser(), storage).then((device) => device.stop());
  return Promise.race([isDone.then(() => false), storage.death.then(() => true)]);
}

/** The same on a disk that is full after so many writes. */
async function startWithoutRoom(storage: MemoryStorage, writes: number): Promise<boolean> {
  vi.spyOn(console, 'error').mockReturnValue();
  // Kept before it is replaced, as the replacement hands on to it. It is called without its
  // object, so it must work without `this`.
  const write = storage['setText'];
  // With 2, `left` goes 1, 0, -1: two writes pass and the third is refused. A value below zero
  // thus tells that a write was wanted in vain.
  let left = writes;
  storage['setText'] = (key, text) =>
    --left < 0 ? Promise.reject(new Error('There is no room')) : write(key, text);
  const device = await TestDevice.start(new TestUser(), storage).catch(() => undefined);
  device?.stop();
  return left < 0;
}

describe.each(Object.entries(FORMS))('a device with wallets in %s', (_form, toTexts) => {
  // Functions, because this table is built before `beforeAll` has filled the variables.
  it.each([
    ['open', () => ({ made, later })],
    ['locked', () => locked],
  ])(
    '%s, pays every coin after an update, a step back and another update',
    async (_, getStored) => {
      const storage = new MemoryStorage();
      const stored = getStored();
      const texts = toTexts(stored.made);
      leave(storage, { ...texts, [`backup-${made[0].credentials.walletId}`]: 1 });
      const owner = new TestUser();
      owner.password = PASSWORD;
      const device = await stage.start(storage, owner);
      const areKeysTyped = () => {
        const { profile } = device.get(ProfileProvider);
        return profile.credentials.map(({ keyId }) => profile.isKeyTyped(keyId!));
      };
      expect(areKeysTyped()).toEqual(made.map(() => true));
      // Looks only for the keys of `texts`, so the backup entry added above is not counted.
      const left = () => Object.keys(texts).filter((key) => storage.earlierTexts.has(key));
      await vi.waitFor(() => expect(left()).toEqual([]));

      // The step back: the earlier version leaves its own store with another wallet. The first
      // restart joins it, the second runs on the result.
      leave(storage, toTexts(stored.later));
      await device.restart();
      await device.restart();
      expect(await stage.payFromAll(device)).toEqual(idsOf([...made, ...later]));
      expect(areKeysTyped()).toEqual([...made, ...later].map(() => true));
      await vi.waitFor(() => expect(left()).toEqual([]));
    },
    120_000,
  );

  it('keeps deleted wallets away, though what was taken over comes back', async () => {
    const storage = new MemoryStorage();
    const texts = toTexts(made);
    leave(storage, texts);
    const device = await stage.start(storage);
    const profiles = device.get(ProfileProvider);
    // Copied to an array first, so that the loop does not depend on the groups that it deletes.
    for (const keyId of [...profiles.walletsGroups.keys()]) {
      const wallets = profiles.getWalletsFromGroup({ keyId, showHidden: true });
      await profiles.deleteWalletGroup(keyId, wallets);
    }
    leave(storage, texts);
    await device.restart();
    expectAll(device, []);
    expect(device.get(KeyProvider).keys).toEqual([]);
    expect(storage.earlierTexts.size).toBe(0);
  });

  it('gets a key back that is missing here', async () => {
    const storage = new MemoryStorage();
    leave(storage, { ...FORMS['the second form'](made), keys: [] });
    const device = await stage.start(storage);
    // The wallets are known already and only their keys are new, so skipping known wallets
    // altogether would leave them without keys.
    leave(storage, toTexts(made));
    await device.restart();
    expectAll(device, made);
  });

  it.each([
    ['the app is killed', startKilled],
    ['there is no more room', startWithoutRoom],
  ])(
    'keeps every key, whenever %s in an update',
    async (_case, startHindered) => {
      const two = made.filter(({ credentials: { coin } }) => coin === 'btc' || coin === 'bch');
      // Tries 0 writes, then 1, 2 and so on, until neither update is hindered any more. That way
      // the break falls after each possible number of writes.
      for (let writes = 0, isHindered = true; isHindered; writes++) {
        isHindered = false;
        let storage = new MemoryStorage();
        leave(storage, toTexts(two));
        for (const wallets of [two, [...two, ...later]]) {
          // The start stands first in the condition: the other way round, a hindered first update
          // would skip the second one.
          isHindered = (await startHindered(storage, writes)) || isHindered;
          const { texts, earlierTexts } = storage;
          // Goes on with copies of what reached the disk, in a storage without the limit and out
          // of reach of the hindered run.
          storage = new MemoryStorage(undefined, new Map(texts), new Map(earlierTexts));
          expectAll(await stage.start(storage), wallets);
          leave(storage, toTexts(later));
        }
      }
    },
    120_000,
  );
});
