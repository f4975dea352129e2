/*
 * Puts damaged texts in place of the stored records, one at a time, and checks that the app still
 * starts. The tests share one device and one wallet; the storage as it was after setup is laid
 * back before each damage, so that none builds on another. The records come from `Keys`, so a key
 * added there is tried here too.
 */
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { DamageProvider } from '../damage/damage.provider';
import { KeyProvider } from '../key/key.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { WalletSource } from '../profile/wallet-source.provider';
import { Keys, type StorageKey } from './keys';
import { PersistenceProvider } from './persistence.provider';

let services: LocalServices;
let device: TestDevice;
let keyId: string;
/** Of each record, that of this wallet, this key or this network. */
let records: StorageKey[];
/** What the device holds while all is well. */
let sound: Map<string, string>;

beforeAll(async () => {
  services = await LocalServices.start();
  device = await TestDevice.start();
  const wallet = await device.createWallet({ coin: 'btc', name: 'Savings' });
  ({ keyId } = wallet);
  await device.get(ProfileProvider).setWalletOrder(wallet.id, 1);
  await device.get(ProfileProvider).toggleHideBalanceFlag(wallet.id);
  await device.restart();
  // A copy, since `restartWith` clears the map of the device, and would empty this one with it.
  sound = new Map(device.storage.texts);
  records = Object.values(Keys).map((key) => {
    if (typeof key !== 'function') return key;
    // Nothing tells which id a function wants, so each is tried, and the first whose text is
    // stored wins. Otherwise the network is taken, as in `coinbaseToken-livenet`.
    const variants = [wallet.id, keyId, 'livenet'].map((id) =>
      (key as (id: string) => StorageKey)(id),
    );
    return variants.find(({ text }) => sound.has(text)) ?? variants[2];
  });
});
// Without `void`, the spy would be returned, and Vitest calls a returned function as a cleanup.
beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());
afterAll(async () => {
  device.stop();
  await services.leave();
});

async function restartWith(name: string, text: string): Promise<void> {
  const { texts } = device.storage;
  texts.clear();
  for (const entry of sound) texts.set(...entry);
  texts.set(name, text);
  await device.restart();
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value));

it.each(['', 'null', '{"cut":["of', '7', '[7]', '{"7":7}', 'sealed:7'])(
  'starts with %j in place of any record, names it, and keeps it',
  async (damage) => {
    for (const key of records) {
      await restartWith(key.text, damage);
      const { profile } = device.get(ProfileProvider);
      const names = device
        .get(ProfileProvider)
        .getWallets()
        .map(({ name }) => name);
      // Without the list, the service is asked for the wallets.
      if (key === Keys.PROFILE) expect(profile.lostKeys).toEqual([keyId]);
      else expect(names, key.text).toEqual(['Savings']);
      if (key !== Keys.KEYS) expect(device.get(KeyProvider).getKey(keyId)).toBeDefined();

      // Reads even a record that nothing has asked for since the start, before the titles are
      // looked at.
      await device.get(PersistenceProvider)['read'](key);
      const isTold = device
        .get(DamageProvider)
        .titles()
        .includes(key.title ?? '');
      // Being an object, `{"7":7}` passes for a record, and only the profile needs more than that.
      const isOther = damage !== '{"7":7}' || key === Keys.PROFILE;
      if (key.form === 'record' && key.title) expect(isTold, key.text).toBe(isOther);
      // A damaged key stays in the list, beside those that can be read.
      if (!isTold || (key === Keys.KEYS && damage === '[7]')) continue;
      // Writing a good value over the damage must leave the damaged text behind as a copy.
      await device.storage.set(key, key.form === 'list' ? [] : {});
      const copies = await device.storage.copiesOf(key);
      expect(copies.map(textOf), key.text).toEqual(damage ? [damage] : []);
    }
  },
);

it('brings the wallets of a lost list back', async () => {
  await restartWith('profile', '');
  const profiles = device.get(ProfileProvider);
  const search = vi.spyOn(device.get(WalletSource), 'findAgain');
  // Only the first search fails. The second runs for real, so a failure must leave the lost keys
  // to be searched for again.
  search.mockRejectedValueOnce(new Error('offline'));
  await expect(profiles.findLostWallets()).rejects.toThrow('offline');
  expect(await profiles.findLostWallets()).toHaveLength(1);
  // Shows that the wallets were stored, and not just held in memory.
  await device.restart();
  const [wallet] = device.get(ProfileProvider).getWallets();
  expect(wallet).toMatchObject({ name: 'Savings', keyId, needsBackup: false });
  expect(device.get(ProfileProvider).profile.lostKeys).toEqual([]);
}, 120_000);
