/*
 * Checks which address a wallet shows to be paid at, and when a new one is made, with the device's
 * store and the service failing in turn. Each test starts with a new wallet that has no address
 * yet, so the service's list, newest first, shows exactly how many were used up. Spies on the
 * store, the address check and the popup stand between `WalletProvider` and the device.
 */
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { AddressProvider } from '../address/address.provider';
import { PersistenceProvider, type StoredAddress } from '../persistence/persistence.provider';
import { WalletProvider } from './wallet.provider';

let services: LocalServices;
let device: TestDevice;
let wallets: WalletProvider;
let wallet: Wallet;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
  wallets = device.get(WalletProvider);
  wallet = await device.createWallet({ coin: 'bch' });
});
afterEach(async () => {
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

it('keeps an address until a new one is asked for', async () => {
  const first = await wallets.getAddress(wallet);
  expect(await wallets.getAddress(wallet)).toBe(first);
  const second = await wallets.getAddress(wallet, true);
  // Expiring clears the stored address, so the next call makes a new one without being forced.
  await wallets.expireAddress(wallet.id);
  const third = await wallets.getAddress(wallet);
  const addresses = (await wallets.getMainAddresses(wallet)).map(({ address }) => address);
  expect(addresses).toEqual([third, second, first]);
});

it('uses up one address however often the device can not store it', async () => {
  const store = vi.spyOn(device.get(PersistenceProvider), 'storeLastAddress');
  store.mockRejectedValue(new Error('The disk is full'));
  await expect(wallets.getAddress(wallet)).rejects.toThrow('The disk is full');
  // Even a forced call takes the address that could not be stored before, instead of asking the
  // service for another.
  await expect(wallets.getAddress(wallet, true)).rejects.toThrow('The disk is full');
  store.mockRestore();
  const first = await wallets.getAddress(wallet);
  const second = await wallets.getAddress(wallet, true);
  const addresses = (await wallets.getMainAddresses(wallet)).map(({ address }) => address);
  // Four calls used two addresses: the first three share one, and the last makes the second.
  expect(addresses).toEqual([second, first]);
});

it('gives a newer address than another velker has got meanwhile', async () => {
  const store = vi.spyOn(device.get(PersistenceProvider), 'storeLastAddress');
  store.mockRejectedValueOnce(new Error('The disk is full'));
  await expect(wallets.getAddress(wallet)).rejects.toThrow('The disk is full');
  const [unstored] = await wallets.getMainAddresses(wallet);
  // Expiring also forgets the address that waits to be stored. Otherwise the next call would give
  // that one again.
  await wallets.expireAddress(wallet.id);
  expect(await wallets.getAddress(wallet)).not.toBe(unstored.address);
});

it('gives no address from the store that the wallet does not own', async () => {
  const own = await wallets.getAddress(wallet);
  const other = await device.createWallet({ coin: 'bch' });
  const foreign = await wallets.getAddress(other);
  const persistence = device.get(PersistenceProvider);
  const { path } = (await persistence.getLastAddress(wallet.id)) as StoredAddress;
  const error = vi.spyOn(console, 'error').mockReturnValue();
  // The last ones are of earlier versions.
  const entries = [
    { address: foreign, path },
    { address: own, path: 'x' },
    foreign,
    'CTH8H8Zj6DSnXFBKQeDG28ogAS92iS16Bp',
  ];
  // Starts with two addresses, and each bad entry must add a new one: the size is 3 after the
  // first entry and 6 after the fourth.
  const given = new Set([own, foreign]);
  for (const [index, entry] of entries.entries()) {
    await persistence.storeLastAddress(wallet.id, entry as StoredAddress);
    given.add(await wallets.getAddress(wallet));
    expect(given.size).toBe(index + 3);
  }
  // Just the two entries with a path are logged. A plain string is looked up in the service's list
  // and dropped silently if it isn't there.
  expect(error).toHaveBeenCalledTimes(2);

  await persistence.storeLastAddress(wallet.id, own as never);
  // No address can be made now, so the plain string must be found in the list. It is then stored
  // again with its path.
  await services.fail({ path: 'createAddress', status: 500 });
  expect(await wallets.getAddress(wallet)).toBe(own);
  await services.fail({ path: 'getMainAddresses', status: 500 });
  // With the list failing too, the answer can only come from the entry that was stored with its
  // path.
  expect(await wallets.getAddress(wallet)).toBe(own);
});

it('makes no address for a wallet that may get lost', async () => {
  const address = await wallets.getAddress(wallet);
  wallet.needsBackup = true;
  // The current address stays available without a backup; only making another is refused.
  expect(await wallets.getAddress(wallet)).toBe(address);
  await expect(wallets.getAddress(wallet, true)).rejects.toThrow('Wallet needs backup');

  // One of two members has joined, so the wallet is incomplete.
  const shared = await device.createWallet({ coin: 'bch', m: 2, n: 2 });
  await expect(wallets.getAddress(shared)).rejects.toThrow('Wallet is not complete');
});

it('stores no address that is none', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(device.get(AddressProvider), 'isValid').mockReturnValueOnce(false);
  // The pattern covers the whole message: an invalid address is reported without the prefix that a
  // failed request gets below.
  await expect(wallets.getAddress(wallet)).rejects.toThrow(/^INVALID_ADDRESS$/);
  expect(await device.get(PersistenceProvider).getLastAddress(wallet.id)).toBeUndefined();
  await services.fail({ path: 'createAddress', status: 500, times: 1 });
  await expect(wallets.getAddress(wallet)).rejects.toThrow(/^Could not create address: /);
});

it('tells once who asks for one that there are no more addresses, and gives the newest', async () => {
  const others = [wallet, await device.createWallet({ coin: 'btc' })];
  const newest = await Promise.all(
    others.map(async (wallet) => {
      // Nineteen addresses here and one more below make twenty, after which the service gives out
      // no more until one is paid to.
      for (let i = 1; i < 20; i++) await wallets.getAddress(wallet, true);
      return wallets.getAddress(wallet, true);
    }),
  );
  // The user does not answer yet.
  const showAlert = vi.spyOn(device.user, 'showAlert').mockReturnValue(new Promise(() => {}));
  await wallets.expireAddress(wallet.id);
  // Nobody asked for a new address here, so the newest is given without an alert.
  expect(await wallets.getAddress(wallet)).toBe(newest[0]);
  expect(showAlert).not.toHaveBeenCalled();
  // Both wallets reach the limit while the first alert is still open, and they share the flag that
  // holds back a second one.
  const given = await Promise.all(others.map((wallet) => wallets.getAddress(wallet, true)));
  expect(given).toEqual(newest);
  const text = 'Empty addresses limit reached. New addresses cannot be generated.';
  expect(showAlert.mock.calls).toEqual([[null, text]]);
});
