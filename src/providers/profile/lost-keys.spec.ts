/*
 * Starts devices from stored texts in which keys are gone, credentials are damaged or a password
 * is forgotten, and checks that imports and searches bring the wallets back. Each test makes new
 * wallets on the shared stage, writes them to a storage in some earlier form and lets a device
 * load that. Dialogs about passwords are answered by an owner whose settings the test may change
 * at any time, and the types of the sheets shown are collected. Several tests end with a restart
 * and a payment from all wallets, which succeeds only if the right keys were stored.
 */
import type { Profile } from '../../models/profile';
import { TestDevice, TestUser } from '../../testing/device';
import {
  FORMS,
  type Made,
  type Texts,
  idsOf,
  leave,
  lock,
  secondForm,
  setStage,
} from '../../testing/earlier-forms';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { KeyProvider } from '../key/key.provider';
import { MemoryStorage } from '../persistence/testing';
import { WalletProvider } from '../wallet/wallet.provider';
import { ProfileProvider } from './profile.provider';
import { WalletSource } from './wallet-source.provider';

/** Keeps or replaces the password of a key, as the test says. */
class Owner extends TestUser {
  keepsPassword = true;

  override showConfirm(title: string): Promise<boolean> {
    // Only the question about an existing password is decided here; other dialogs get the usual
    // answers of the test user.
    if (title.startsWith('This key already has')) return Promise.resolve(this.keepsPassword);
    return super.showConfirm(title);
  }
}

const stage = setStage();
let owner: Owner;
let made: Made[];
/** What sheets have told. */
let told: string[];

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  told = [];
  owner = new Owner();
  // Both wallets come from one phrase, which is why the tests can bring back the two of them with
  // the secrets of the first.
  made = await stage.make('btc', 'bch');
});

async function start(texts: Texts): Promise<TestDevice> {
  const storage = new MemoryStorage();
  // The texts must be in the storage before the device starts, as it reads them while loading.
  leave(storage, texts);
  const device = await stage.start(storage, owner);
  const sheet = { present: vi.fn(), onDidDismiss: (done: () => void) => done() } as never;
  // Sheets close at once, so no import waits for a user. Their types are noted, and an empty list
  // shows that the user was told nothing, such as that a wallet is already here.
  vi.spyOn(device.get(ActionSheetProvider), 'createInfoSheet').mockImplementation((type) => {
    told.push(type);
    return sheet;
  });
  return device;
}

describe('wallets whose keys are missing', () => {
  it.each<[string, (profiles: ProfileProvider) => Promise<unknown>]>([
    ['the phrase', (profiles) => profiles.importMnemonic(made[0].key.mnemonic!)],
    [
      'the extended private key',
      (profiles) => profiles.importExtendedPrivateKey(made[0].key.xPrivKey!),
    ],
    ['a backup file', (profiles) => profiles.importFile(JSON.stringify(made[0]))],
    [
      'a derivation path',
      (profiles) => {
        const { mnemonic } = made[0].key;
        return profiles.importWithDerivationPath({ coin: 'btc', mnemonic, account: 0, n: 1 });
      },
    ],
    [
      'the phrase, though the service is not there',
      async (profiles) => {
        // With the search at the service failing, the wallets can be opened again only from the
        // credentials on the device.
        await stage.services.fail({ path: 'findVelkers', status: 500 });
        return profiles.importMnemonic(made[0].key.mnemonic!);
      },
    ],
  ])(
    'say so, and are back with %s',
    async (_case, bringBack) => {
      // The credentials are whole but the list of keys is empty, so the wallets are listed and can
      // not be used.
      const device = await start({ ...FORMS['the second form'](made), keys: [] });
      const profiles = device.get(ProfileProvider);
      for (const wallet of profiles.getWallets()) {
        expect(wallet.isKeyMissing).toBe(true);
        const wallets = device.get(WalletProvider);
        await expect(wallets.getAddress(wallet)).rejects.toThrow('key of this wallet is missing');
        expect(await wallets.getMainAddresses(wallet)).toEqual([]);
      }

      await bringBack(profiles);
      expect(told).toEqual([]);
      // Each way brings the secrets of the first wallet, yet both wallets have to be open again,
      // as they hang on the same key.
      expect(profiles.getWallets().map(({ isKeyMissing }) => isKeyMissing)).toEqual([false, false]);
      await device.restart();
      expect(await stage.payFromAll(device)).toEqual(idsOf(made));
    },
    120_000,
  );
});

/** Other addresses of the same service, so that all know the wallet. */
const [SERVICE, TYPED] = ['http://127.0.0.1:3232/./tws/api', 'http://127.0.0.1:3232/tws/./api'];

it.each<[string, (texts: Texts) => void, (profiles: ProfileProvider) => Promise<unknown>, string]>([
  [
    'was damaged stays at the service of its velkers',
    ({ profile }) => Object.assign((profile as Profile).credentials[0], { xPubKey: 5 }),
    (profiles) => profiles.findLostWallets(),
    SERVICE,
  ],
  [
    'has lost its key stays at the service of its velkers',
    (texts) => Object.assign(texts, { keys: [] }),
    (profiles) => profiles.importMnemonic(made[0].key.mnemonic!),
    SERVICE,
  ],
  [
    'has lost its key goes to the service that is typed with the phrase',
    (texts) => Object.assign(texts, { keys: [] }),
    (profiles) => profiles.importMnemonic(made[0].key.mnemonic!, { twsurl: TYPED }),
    TYPED,
  ],
])('a wallet that %s', async (_case, damage, bringBack, baseUrl) => {
  const id = made[0].credentials.walletId!;
  // The config notes a service for the first wallet by its id. The two spellings lead to the same
  // place but differ as texts, so baseUrl tells which one was taken.
  const texts: Texts = { ...secondForm(made), config: { limits: {}, twsFor: { [id]: SERVICE } } };
  damage(texts);
  const device = await start(texts);
  await bringBack(device.get(ProfileProvider));
  // The first round checks the wallet as it was brought back, the second whether the service was
  // stored with it.
  for (const restart of [() => undefined, () => device.restart()]) {
    await restart();
    const wallet = device.get(ProfileProvider).getWallet(id);
    expect(wallet).toMatchObject({ baseUrl, isKeyMissing: false });
  }
});

it('looks for lost wallets at each service, though one fails, but not at those of deleted ones', async () => {
  const [lost, deleted] = made.map(({ credentials }) => credentials.walletId!);
  // The host of the deleted wallet can not be reached, so a search there would fail and show that
  // the app still asks it.
  const twsFor = { [deleted]: 'http://gone.invalid', [lost]: SERVICE };
  const { profile, keys } = secondForm(made);
  Object.assign(profile.credentials[0], { xPubKey: 5 });
  const device = await start({ profile, keys, config: { limits: {}, twsFor } });
  const profiles = device.get(ProfileProvider);
  const wallet = profiles.getWallet(deleted)!;
  // Deleting the wallet leaves its entry in the config, so the search has to leave that service
  // out by itself.
  await profiles.deleteWalletGroup(wallet.keyId, [wallet]);

  const search = vi.spyOn(device.get(WalletSource), 'findAgain');
  search.mockRejectedValueOnce(new Error('offline'));
  // The error is passed on after the other services were searched, not at the first failure: the
  // lost wallet is already back although the call rejects.
  await expect(profiles.findLostWallets()).rejects.toThrow('offline');
  expect(profiles.getWallet(lost)).toMatchObject({ baseUrl: SERVICE });
  await profiles.findLostWallets();
  // A search without failures settles the matter, and no key is left on the list of lost ones.
  expect(profiles.profile.lostKeys).toEqual([]);
});

it('leads to a key again, and to its funds, though the service has lost its wallets, too', async () => {
  const { keys } = secondForm(made.slice(0, 1));
  const device = await start({ keys });
  await stage.services.loseWallets();
  const profiles = device.get(ProfileProvider);
  // The device has a key without a profile, and the service knows nothing of it. A new wallet on
  // that key is the way back to its funds, and its id in typed marks it like one whose phrase was
  // typed.
  const [wallet] = await profiles.findLostWallets();
  expect(wallet.keyId).toBe(keys[0].id);
  expect(profiles.profile.typed).toEqual([wallet.id]);
  expect(profiles.profile.lostKeys).toEqual([]);
});

it('makes no wallet for a key that has others, though the service has lost them all', async () => {
  const first = await stage.start();
  const damaged = await first.createWallet({ coin: 'btc' });
  const { credentials, keyId } = await first.createWallet({ coin: 'nvx', keyId: damaged.keyId });
  // One of the two credentials is made unreadable by a number in place of the public key, the
  // other stays whole. Unlike in the test before, the key can still be reached through a wallet,
  // so none is made for it.
  const profile = { credentials: [{ ...damaged.credentials, xPubKey: 5 }, credentials] };
  const device = await start({ profile, keys: [first.get(KeyProvider).getKey(keyId)!.toObj()] });
  await stage.services.loseWallets();
  const profiles = device.get(ProfileProvider);
  expect(await profiles.findLostWallets()).toEqual([]);
  expect(profiles.profile.lostKeys).toEqual([]);
});

it('leads to both keys that have a seat in a wallet', async () => {
  const first = await stage.start();
  const shared = await first.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await first.get(WalletProvider).fetchStatus(shared)).wallet;
  const second = await stage.start();
  const { keyId } = await second.get(ProfileProvider).joinWallet(false, { secret: secret! });
  const keys = [first, second].flatMap((device) => device.get(KeyProvider).keys);
  const device = await start({ keys: keys.map((key) => key.toObj()) });
  const profiles = device.get(ProfileProvider);
  await profiles.findLostWallets();
  const found = profiles.getWallets({ showHidden: true }).map((wallet) => wallet.keyId);
  // One wallet for each of the two keys is expected, though both sit in the same shared one. The
  // ids are sorted because their order does not matter here.
  expect(found.toSorted()).toEqual([shared.keyId, keyId].toSorted());
});

it('finds the wallets of a phrase that is here as several keys, and makes no others', async () => {
  const first = await stage.start();
  const { mnemonic } = made[0].key;
  const coin = 'btc';
  const early = { derivationStrategy: 'BIP45', m: 2, n: 2 };
  const wallets = [
    await first.createWallet({ coin, mnemonic, account: 3 }),
    await first.createWallet({ coin, mnemonic, ...early }),
  ];
  const keys = first.get(KeyProvider).keys.map((key) => key.toObj());
  expect(keys).toHaveLength(2);
  const device = await start({ keys });
  const profiles = device.get(ProfileProvider);
  await profiles.findLostWallets();
  expect(profiles.profile.lostKeys).toEqual([]);
  const ids = profiles.getWallets({ showHidden: true }).map(({ id }) => id);
  // Four wallets have to turn up: the two made here and the two that the stage has made from the
  // same phrase. A fifth would be one that the search had made without need.
  expect(ids.toSorted()).toEqual([...wallets.map(({ id }) => id), ...idsOf(made)].toSorted());
});

it('follows a wallet to the service that its owner names', async () => {
  const [old, chosen] = ['http://127.0.0.1:3232/./tws/api', 'http://127.0.0.1:3232/././tws/api'];
  const id = made[0].credentials.walletId!;
  const config = { limits: {}, twsFor: { [id]: old } };
  const device = await start({ ...secondForm(made), keys: [], config });
  const { mnemonic } = made[0].key;
  // The config still names the old service for this wallet, and the one typed with the phrase must
  // win over it.
  await device.get(ProfileProvider).importMnemonic(mnemonic!, { twsurl: chosen });
  expect(device.get(ProfileProvider).getWallet(id)).toMatchObject({ baseUrl: chosen });
});

it('opens old wallets with their phrase, though their password is forgotten', async () => {
  const device = await start(FORMS['the first form'](lock(made, 'forgotten')));
  const ids = device.get(KeyProvider).keys.map(({ id }) => id);
  owner.password = 'new';
  // The owner agrees to replace the password, as the phrase proves the key to be theirs. The keys
  // keep their ids, by which the wallets refer to them.
  owner.keepsPassword = false;
  await device.get(ProfileProvider).importMnemonic(made[0].key.mnemonic!);
  expect(told).toEqual([]);
  await device.restart();
  expect(device.get(KeyProvider).keys.map(({ id }) => id)).toEqual(ids);
  expect(await stage.payFromAll(device)).toEqual(idsOf(made));
}, 120_000);

it('says that the service could not be searched, though old wallets are open again', async () => {
  const device = await start(secondForm(lock(made, 'forgotten')));
  owner.password = 'new';
  owner.keepsPassword = false;
  await stage.services.fail({ path: 'findVelkers', status: 500 });
  const importing = device.get(ProfileProvider).importMnemonic(made[0].key.mnemonic!);
  // The import rejects because wallets known only to the service may have been left out. The keys
  // on the device must be open under the new password all the same, which the phrases read with it
  // show.
  await expect(importing).rejects.toThrow('500');
  const phrases = device.get(KeyProvider).keys.map((key) => key.get('new').mnemonic);
  expect(phrases).toEqual(made.map(({ key }) => key.mnemonic));
});

it.each(['', 'secret'])(
  'adds the phrase to a key that came without it, under the password "%s"',
  async (password) => {
    const device = await start({});
    owner.password = password;
    const [{ key }] = made;
    const profiles = device.get(ProfileProvider);
    await profiles.importExtendedPrivateKey(key.xPrivKey!);
    const stored = () => device.get(KeyProvider).keys;
    const [{ id }] = stored();
    // An extended private key can not be turned back into its phrase, so the key starts without
    // one.
    expect(stored()[0].get(password).mnemonic).toBeUndefined();

    await profiles.importMnemonic(key.mnemonic!);
    expect(told).toEqual([]);
    await device.restart();
    // The phrase must be added to the key that is there. A second key for it would leave the
    // wallets with the one that has no phrase.
    expect(stored().map((found) => found.id)).toEqual([id]);
    expect(stored()[0].get(password).mnemonic).toBe(key.mnemonic);
    expect(await stage.payFromAll(device)).toEqual(idsOf(made));
  },
  120_000,
);

it.each<[string, 'mnemonic' | 'extendedPrivateKey', keepsPassword: boolean, password?: string]>([
  ['keeps the password of its key', 'mnemonic', true],
  // A duplicate has the secrets of a key that is here, and its password: nothing is asked.
  ['duplicates a wallet', 'extendedPrivateKey', false, 'secret'],
])('tells that there is no such wallet to who %s', async (_case, type, keepsPassword, password) => {
  const device = await start({});
  const { mnemonic, xPrivKey } = made[0].key;
  // The name of the field is computed, so the same test sends either the phrase or the extended
  // private key.
  const secret = { [type]: type === 'mnemonic' ? mnemonic : xPrivKey };
  const profiles = device.get(ProfileProvider);
  owner.password = 'secret';
  owner.keepsPassword = keepsPassword;
  await profiles.importWithDerivationPath({ coin: 'btc', ...secret });
  const [{ id }] = device.get(KeyProvider).keys;
  await device.get(KeyProvider).encrypt(id);
  // Nothing was made at account 7, so the import has to end in this error. The key is already here
  // under a password, and neither keeping that nor passing it along may pass for a successful
  // import.
  const missing = { coin: 'btc', account: 7, ...secret, password } as const;
  await expect(profiles.importWithDerivationPath(missing)).rejects.toThrow('WALLET_DOES_NOT_EXIST');
});
