/*
 * Tests `WalletDeletion.run` on test devices that talk to local services, with further devices in
 * the part of the other velkers of a shared wallet. `run` resolves to true once the wallets are
 * deleted, and to false if they or their key had to stay. The tests compare that answer with the
 * keys on the device, the alerts to the user and what the service knows of the wallet. `device` is
 * new for each test; further ones are stopped by the test that starts them.
 */
import type { Wallet } from '../../../models/wallet';
import { KeyProvider } from '../../../providers/key/key.provider';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { TestDevice } from '../../../testing/device';
import { LocalServices } from '../../../testing/local-services';
import { WalletDeletion } from './wallet-deletion';

let services: LocalServices;
let device: TestDevice;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
});
afterEach(() => device.stop());
afterAll(() => services.leave());

const run = (wallet: Wallet) => device.get(WalletDeletion).run(wallet.keyId, [wallet]);

it('tells that a key could not be removed from storage, and removes it at the next try', async () => {
  const wallet = await device.createWallet({ coin: 'btc' });
  const persistence = device.get(PersistenceProvider);
  // Fails once, so the second try meets a storage that works.
  vi.spyOn(persistence, 'setKeys').mockRejectedValueOnce(new Error('Disk full'));

  expect(await run(wallet)).toBe(false);
  expect(device.user.alerts).toEqual(['Error']);
  // The key is still stored although the deletion began, hence the answer false and the second
  // try.
  expect(await persistence.getKeys()).toHaveLength(1);
  expect(await run(wallet)).toBe(true);
  expect(await persistence.getKeys()).toEqual([]);
});

it.each([
  ['keeps a key on which a shared wallet relies', 2],
  ['frees the seat of a key that it deletes', 3],
])('%s, though the answer to the joining got lost', async (_case, n) => {
  const own = await device.createWallet({ coin: 'nvx' });
  const other = await TestDevice.start();
  const shared = await other.createWallet({ coin: 'btc', m: 2, n });
  const secret = (await other.get(WalletProvider).fetchStatus(shared)).wallet.secret!;
  const join = (keyId?: string) =>
    device.get(ProfileProvider).joinWallet(!!keyId, { secret, keyId });
  // With `afterWork` the service seats the velker and then answers 502, so the device takes the
  // joining for failed while the seat is taken.
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  await expect(join(own.keyId)).rejects.toThrow('Could not join');
  await device.restart();

  // With n = 2 the lost joining took the last seat, so the shared wallet is complete and relies on
  // this key. With n = 3 a seat is still open, and the key may go.
  const isNeeded = n === 2;
  expect(await run(device.get(ProfileProvider).getWallet(own.id)!)).toBe(!isNeeded);
  expect(device.user.alerts).toEqual(isNeeded ? ['Warning!'] : []);
  // Joins without a key id, as the old key is gone by now.
  if (!isNeeded) await join();
  const { credentials, keyId } = device.get(ProfileProvider).getWallet(shared.id)!;
  expect(device.get(KeyProvider).getKey(keyId)!.owns(credentials)).toBe(true);
  const { wallet } = await other.get(WalletProvider).fetchStatus(shared, { force: true });
  // Two in both cases. With n = 3 these are the creator and the velker that has just joined; had
  // the old seat not been freed, there would be three.
  expect(wallet.velkers).toHaveLength(2);
  other.stop();
});

describe('of a shared wallet that seems to be incomplete', () => {
  let wallet: Wallet;
  let secret: string;
  const hasKey = () => !!device.get(KeyProvider).getKey(wallet.keyId);

  beforeEach(async () => {
    // Two seats, one of them taken by this device, so a single joining completes the wallet.
    wallet = await device.createWallet({ coin: 'btc', m: 2, n: 2 });
    secret = (await device.get(WalletProvider).fetchStatus(wallet)).wallet.secret!;
  });

  it('keeps wallet and key if the last velker has joined meanwhile', async () => {
    const other = await TestDevice.start();
    // This device is not told, so it still takes its wallet for incomplete when `run` begins.
    await other.get(ProfileProvider).joinWallet(false, { secret });
    expect(await run(wallet)).toBe(false);
    // `run` has brought the wallet up to date, which is how a caller can tell this case from a
    // failure.
    expect(wallet.isComplete()).toBe(true);
    expect(hasKey()).toBe(true);
    expect(device.user.alerts).toEqual([]);
    other.stop();
  });

  it('leaves no other wallet of the key then', async () => {
    const { keyId } = wallet;
    const waiting = await device.createWallet({ coin: 'nvx', m: 2, n: 3, keyId });
    const other = await TestDevice.start();
    await other.get(ProfileProvider).joinWallet(false, { secret });
    // `waiting` comes first in the list, yet it must not be left before `wallet` turns out to be
    // complete.
    expect(await device.get(WalletDeletion).run(keyId, [waiting, wallet])).toBe(false);
    const status = await device.get(WalletProvider).fetchStatus(waiting, { force: true });
    // Asked of the service itself. Had its creator deleted it there, the status would be "ended".
    expect(status.wallet.status).toBe('pending');
    other.stop();
  });

  it('keeps them as long as the service can not be asked', async () => {
    // The service does its work but the answer is lost, so the device can't know whether the
    // velker is out and has to keep the key.
    await services.fail({ path: 'leaveWallet', status: 502, afterWork: true, times: 1 });
    expect(await run(wallet)).toBe(false);
    expect(device.user.alerts).toEqual(['Error']);
    expect(hasKey()).toBe(true);
    // Its work was done, so it answers now that there is no such velker.
    expect(await run(wallet)).toBe(true);
    expect(hasKey()).toBe(false);
  });

  it('asks before it deletes the key of a wallet that the service has lost', async () => {
    await services.loseWallets();
    // Refuses the first time. After that the spy falls back to the device's own answer, which
    // agrees.
    const confirm = vi.spyOn(device.user, 'showConfirm').mockResolvedValueOnce(false);
    expect(await run(wallet)).toBe(false);
    expect(hasKey()).toBe(true);
    expect(await run(wallet)).toBe(true);
    expect(hasKey()).toBe(false);
    // The refusal is not remembered and the consent is not assumed: each try asks anew.
    expect(confirm).toHaveBeenCalledTimes(2);
  });

  it('lets a velker that has left come back with the same key', async () => {
    const other = await TestDevice.start();
    const { keyId } = await other.createWallet({ coin: 'nvx' });
    const shared = await device.createWallet({ coin: 'btc', m: 2, n: 3 });
    const invitation = (await device.get(WalletProvider).fetchStatus(shared)).wallet.secret!;
    const join = () => other.get(ProfileProvider).joinWallet(true, { keyId, secret: invitation });
    // Joins with an existing key and leaves again. The key stays, since the other wallet still
    // uses it.
    expect(await other.get(WalletDeletion).run(keyId, [await join()])).toBe(true);
    // The second joining uses account 1 of the same key.
    expect((await join()).credentials.account).toBe(1);
    const { wallet } = await device.get(WalletProvider).fetchStatus(shared, { force: true });
    // The creator and the velker that came back. The seat of the first joining is free again, else
    // there would be three.
    expect(wallet.velkers).toHaveLength(2);
    other.stop();
  });

  it('tells the other velkers once its creator has deleted it, and refuses new ones', async () => {
    const shared = await device.createWallet({ coin: 'nvx', m: 2, n: 3 });
    const invitation = (await device.get(WalletProvider).fetchStatus(shared)).wallet.secret!;
    const other = await TestDevice.start();
    const joined = await other.get(ProfileProvider).joinWallet(false, { secret: invitation });
    // The device that created the wallet deletes it while another velker is still in it.
    expect(await run(shared)).toBe(true);
    const { status } = (await other.get(WalletProvider).fetchStatus(joined, { force: true }))
      .wallet;
    expect(status).toBe('ended');
    // The end of the wallet at the service does not take the key from the other velker's device.
    expect(other.get(KeyProvider).getKey(joined.keyId)).toBeDefined();
    const late = await TestDevice.start();
    // The invitation was made before the deletion, and a seat was still free, but it leads to no
    // wallet any more.
    await expect(
      late.get(ProfileProvider).joinWallet(false, { secret: invitation }),
    ).rejects.toThrow('Wallet not found');
    other.stop();
    late.stop();
  });
});
