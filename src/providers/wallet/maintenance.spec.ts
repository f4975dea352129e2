/*
 * Runs the upkeep of wallets against local services: preferences, scans, registering again,
 * fingerprint checks, secrets and duplicates of shared wallets. The services are shared by all
 * tests, while each test gets a device of its own and reaches the code through its
 * `WalletProvider`. Failures are brought about either at the service, with `services.fail`, or by
 * a spy on one wallet. The tests then look at what the service has stored, at the state of the
 * wallet, or at which calls were made.
 */
import type { CoinCode, NetworkName, Status } from 'wallet-client';
import type { CreateWalletOpts } from '../../models/create-wallet-opts';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Outbox } from '../outbox/outbox.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TouchIdProvider } from '../touchid/touchid.provider';
import { answerOf } from '../twc/answer-of';
import { WalletRefresh } from '../wallet-refresh/wallet-refresh.provider';
import { WalletProvider } from './wallet.provider';

let services: LocalServices;
let device: TestDevice;
let wallets: WalletProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  device = await TestDevice.start();
  wallets = device.get(WalletProvider);
});
afterEach(() => device.stop());
afterAll(() => services.leave());

/**
 * The wallets are made at the same time, but come back in the order of the options, so that tests
 * can take them apart by position.
 */
const create = (...options: CreateWalletOpts[]) =>
  Promise.all(options.map((opts) => device.createWallet(opts)));

// The scheme is part of every protocol address, but only the bch rows expect it in the view as
// well.
it.each<[CoinCode, NetworkName, string, string]>([
  ['btc', 'testnet', 'bitcoin', 'A'],
  ['bch', 'testnet', 'bchtest', 'bchtest:A'],
  ['bch', 'livenet', 'bitcoincash', 'bitcoincash:A'],
  ['nvx', 'livenet', 'norvane', 'A'],
  ['eth', 'livenet', 'ethereum', 'A'],
])('shows addresses of %s, %s', (coin, network, scheme, view) => {
  expect(wallets.getProtocolHandler(coin, network)).toBe(scheme);
  expect(wallets.getProtoAddress(coin, network, 'A')).toBe(`${scheme}:A`);
  expect(wallets.getAddressView(coin, network, 'A')).toBe(view);
});

it('tells the service how to write about every wallet, though one fails', async () => {
  // The one that fails stands in the middle, so that wallets before and after it show that the
  // others are still served.
  const list = await create({ coin: 'btc' }, { coin: 'eth' }, { coin: 'nvx' });
  const [first, second, third] = list;
  device.get(ConfigProvider).set({ emailNotifications: { email: 'ann@example.org' } });
  const savePreferences = vi
    .spyOn(second, 'savePreferences')
    .mockImplementation((_preferences, done) => done(new Error('Full')));
  await expect(wallets.updateRemotePreferences()).rejects.toThrow('Full');
  expect(device.user.alerts).toEqual(['Could not save preferences on the server: Full']);
  // Forced, so that the answer comes from the service and not from a status fetched before.
  const preferencesOf = async (wallet: Wallet) =>
    (await wallets.fetchStatus(wallet, { force: true })).preferences;
  const saved = { email: 'ann@example.org', language: 'en', unit: 'btc' };
  expect(await preferencesOf(first)).toEqual(saved);
  expect(await preferencesOf(third)).toEqual(saved);
  expect(await preferencesOf(second)).toEqual({});

  savePreferences.mockRestore();
  // With the spy gone, a second run delivers what failed in the first.
  await wallets.updateRemotePreferences();
  expect(await preferencesOf(second)).toEqual(saved);
});

it('marks a wallet as scanning only if the service scans it', async () => {
  const [wallet, incomplete] = await create({ coin: 'btc' }, { coin: 'btc', name: 'Ours', n: 2 });
  await services.fail({ path: 'startScan', status: 503, times: 1 });
  // Not awaited yet: the flag has to be set before the service answers, and taken back when it
  // refuses.
  const scanning = wallets.startScan(wallet);
  expect(wallet.scanning).toBe(true);
  await expect(scanning).rejects.toThrow('503');
  expect(wallet.scanning).toBe(false);

  await wallets.startScan(wallet);
  expect(wallet.scanning).toBe(true);
  // However long the service takes.
  while (wallet.scanning) await wallets.fetchStatus(wallet, { force: true });
  // This wallet has one of its two velkers, and is refused by name.
  await expect(wallets.startScan(incomplete)).rejects.toThrow('Wallet incomplete: Ours');
});

it('shows what a search has found in a hidden wallet, and then hears no more of it', async () => {
  const [wallet] = await create({ coin: 'btc' });
  const profiles = device.get(ProfileProvider);
  // The instance is not used here. Getting it creates it, and it then works on its own.
  device.get(WalletRefresh);
  await services.fund('btc', await wallets.getAddress(wallet), 5000);
  await profiles.toggleHideWalletFlag(wallet.id);
  wallet.setNotificationsInterval(1);
  // The other wallets have told it, maybe long ago.
  await services.announce('Hello', 'All is well');
  device.get(ConfigProvider).set({ lastNotificationsFor: { [wallet.id]: '0' } });
  const heard: string[] = [];
  wallet.on('notification', ({ type }) => heard.push(type));
  const pause = vi.spyOn(wallet, 'pauseNotifications');
  await wallets.startScan(wallet);
  await vi.waitFor(() => expect(wallet.cachedStatus?.totalBalanceSat).toBe(5000));
  expect(wallet.scanning).toBe(false);
  expect(pause).toHaveBeenCalledOnce();
  expect(heard).not.toContain('CustomMessage');
});

it('hears no more of a hidden wallet once it was searched, though a second search failed', async () => {
  const [wallet] = await create({ coin: 'btc' });
  await device.get(ProfileProvider).toggleHideWalletFlag(wallet.id);
  await wallets.startScan(wallet);
  // Asks the service directly instead of through `fetchStatus`, so that the search ends without
  // the app learning of it. Otherwise the pause would come before the spy below is set.
  await vi.waitFor(async () => {
    const status = await answerOf<Status>((done) => wallet.getStatus({}, done));
    expect(status.wallet.scanStatus).toBe('success');
  });
  vi.spyOn(wallet, 'startScan').mockImplementation((_, done) => done(new Error('Offline')));
  await expect(wallets.startScan(wallet)).rejects.toThrow('Offline');
  const pause = vi.spyOn(wallet, 'pauseNotifications');
  // The second search never began, so this status tells of the end of the first one, and the pause
  // is still due.
  await wallets.fetchStatus(wallet, { force: true });
  expect(pause).toHaveBeenCalledOnce();
});

it('asks for no news of a hidden wallet that is deleted as its search begins', async () => {
  const [wallet] = await create({ coin: 'btc' });
  const profiles = device.get(ProfileProvider);
  await profiles.toggleHideWalletFlag(wallet.id);
  // Bound before the spy replaces it, so that the real request is still made.
  const startScan = wallet.startScan.bind(wallet);
  vi.spyOn(wallet, 'startScan').mockImplementation((options, done) =>
    startScan(options, (error) => {
      // The answer is held back until the wallet is deleted, so `startScan` goes on with a wallet
      // that is gone.
      void profiles.deleteWalletGroup(wallet.keyId, [wallet]).then(() => done(error));
    }),
  );
  const initialize = vi.spyOn(wallet, 'initialize');
  await wallets.startScan(wallet);
  expect(initialize).not.toHaveBeenCalled();
});

it('registers a wallet again', async () => {
  const [wallet] = await create({ coin: 'btc' });
  // Set by hand, since the service still knows this wallet. `recreate` takes the mark away whether
  // or not the request succeeds.
  wallet.notAuthorized = true;
  await wallets.recreate(wallet);
  expect(wallet.notAuthorized).toBe(false);
});

it('lets a service search again once a wallet comes back from another one', async () => {
  // Only the id is kept: after the restart, the wallet has to be taken from the profile again.
  const [{ id }] = await create({ coin: 'btc' });
  const config = device.get(ConfigProvider);
  // This search is noted for the first address. The outbox names it by wallet id and base URL, so
  // a changed URL makes it a new matter, though the same server answers.
  await wallets.recreate(device.get(ProfileProvider).getWallet(id)!);
  // Another address of the same service.
  config.set({ twsFor: { [id]: 'http://127.0.0.1:3232/./tws/api' } });
  // The restarted device has to find the new address in what is stored.
  await config.whenSaved();
  await device.restart();

  // Searches are added to the outbox when `Maintenance` is created, so this comes before the
  // outbox starts.
  device.get(WalletProvider);
  const scan = vi.spyOn(device.get(ProfileProvider).getWallet(id)!, 'startScan');
  device.get(Outbox).start();
  await vi.waitFor(() => expect(scan).toHaveBeenCalledOnce(), 10_000);
});

it('asks for a fingerprint before it does without', async () => {
  const [first, second] = await create({ coin: 'btc' }, { coin: 'bch' });
  await wallets.setTouchId([first, second], true);
  const { touchIdFor } = device.get(ConfigProvider).get();
  expect(touchIdFor).toEqual({ [first.id]: true, [second.id]: true });

  // `setTouchId` makes this check before it touches the config, so a refusal leaves both entries
  // as they were.
  vi.spyOn(device.get(TouchIdProvider), 'checkWallet').mockRejectedValue(new Error('no'));
  await expect(wallets.setTouchId([first], false)).rejects.toThrow('no');
  expect(device.get(ConfigProvider).get().touchIdFor).toEqual(touchIdFor);
});

it('hands out no secrets without the finger that any wallet made with them asks for', async () => {
  const [guarded] = await create({ coin: 'btc' });
  // Shares the key by its id, while the next wallet is made from the same words. Only the first
  // one asks for a finger, but the secrets of any of them open it too.
  const [other] = await create({ coin: 'nvx', keyId: guarded.keyId });
  const { mnemonic } = device.get(KeyProvider).get(guarded.keyId);
  const [early] = await create({ coin: 'bch', mnemonic, useLegacyCoinType: true });
  await wallets.setTouchId([guarded], true);
  const touchId = device.get(TouchIdProvider);
  vi.spyOn(touchId, 'isAvailable').mockResolvedValue(true);
  vi.spyOn(touchId, 'check').mockRejectedValue(new Error('not recognised'));
  await expect(wallets.prepareSecrets(guarded.keyId)).rejects.toThrow('not recognised');
  await expect(wallets.getKeys(other)).rejects.toThrow('not recognised');
  await expect(wallets.getKeys(early)).rejects.toThrow('not recognised');
  device.user.password = 'secret';
  // A key with a password must be unlocked before it can be compared with the credentials of
  // guarded wallets. The check still has to come before anything is handed out.
  await device.get(KeyProvider).encrypt(early.keyId);
  await expect(wallets.getKeys(early)).rejects.toThrow('not recognised');
  await expect(wallets.getMnemonicAndPassword(other)).rejects.toThrow('not recognised');
  // It pays without.
  await wallets.prepare(other);
});

it('gives the secrets of a wallet to those who know the password', async () => {
  // A wrong password is logged as an error by `getKeysWithPassword`, which then returns undefined.
  vi.spyOn(console, 'error').mockReturnValue();
  device.user.password = 'secret';
  const mnemonic = 'abandon '.repeat(11) + 'about';
  const [wallet] = await create({
    coin: 'btc',
    networkName: 'testnet',
    mnemonic,
    passphrase: 'more',
  });
  expect(await wallets.getKeys(wallet)).toMatchObject({ mnemonic });
  expect(await wallets.getMnemonicAndPassword(wallet)).toEqual({ mnemonic, password: 'secret' });
  expect(wallets.getKeysWithPassword(wallet, 'guess')).toBeUndefined();
  // The fields are the type (1 for words, 2 for an extended private key), the secret, the network,
  // the derivation path, whether the phrase has a passphrase, and the coin. The passphrase itself
  // is not in the code, only `true`.
  expect(wallets.getEncodedWalletInfo(wallet, 'secret')).toBe(
    `1|${mnemonic}|testnet|m/44'/1'/0'|true|btc`,
  );
  // A wrong password yields neither words nor key, so it ends in the same message as a wallet
  // without secrets.
  expect(() => wallets.getEncodedWalletInfo(wallet, 'guess')).toThrow(
    'Exporting via QR not supported for this wallet',
  );
});

it('copies all velkers into a duplicate, at the latest when that is opened', async () => {
  const [wallet] = await create({ coin: 'btc', m: 2, n: 3 });
  const { secret } = (await wallets.fetchStatus(wallet)).wallet;
  // Two others join from devices of their own, which makes three velkers with the creator and
  // completes the wallet.
  for (const myName of ['Bob', 'Carol']) {
    const other = await TestDevice.start();
    await other.get(ProfileProvider).joinWallet(false, { secret: secret!, myName });
    other.stop();
  }
  // Until the wallet hears of the others, it is not complete and cannot serve as the source of a
  // duplicate.
  await wallets.fetchStatus(wallet, { force: true });
  const { keyId, credentials } = wallet;
  const { walletPrivKey, publicKeyRing } = credentials;
  // Velkers without a name are numbered as they are copied, hence `velker 1` and `velker 2` below.
  publicKeyRing[1].velkerName = '';
  publicKeyRing[2].velkerName = '';
  // The shared `walletPrivKey` is what ties the duplicate to its source.
  const [duplicate] = await create({ coin: 'nvx', m: 2, n: 3, keyId, walletPrivKey });
  // One of the joins fails, which is enough to reject the whole run and leave the duplicate
  // incomplete.
  await services.fail({ path: 'joinWallet', status: 503, times: 1 });
  await expect(wallets.completeDuplicates()).rejects.toThrow('503');
  expect(duplicate.isComplete()).toBe(false);
  // Opening an incomplete wallet starts the joining again. Velkers that are already in it are
  // passed over, so a repeated run does no harm.
  device.get(EventsProvider).publish('OpenWallet', duplicate);
  await vi.waitUntil(() => duplicate.isComplete(), 10_000);
  const { status, velkers } = (await wallets.fetchStatus(duplicate)).wallet;
  expect(status).toBe('complete');
  // Sorted, because the joins run at the same time and may arrive in any order.
  expect(velkers.map(({ name }) => name).sort()).toEqual(['me', 'velker 1', 'velker 2']);
});
