/*
 * Lets two devices, Ann's and Bob's, work against local services that are told to fail at chosen
 * requests, often after the work is done, so that the service knows of a wallet and the device
 * does not. The tests then repeat the request, restart the device or let it search, and check that
 * the same key and account are used again. The services run for the whole file, while each test
 * gets new devices. A failure set without a count stays in force until the next call of fail, so
 * tests that go on to need the service lift it themselves.
 */
import { Platform } from '@ionic/angular';
import type { CoinCode } from 'wallet-client';
import type { CreateWalletOpts } from '../../models/create-wallet-opts';
import type { Wallet } from '../../models/wallet';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { ErrorSheetProvider } from '../error-sheet/error-sheet.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PopupProvider } from '../popup/popup.provider';
import { answerOf } from '../twc/answer-of';
import { WalletProvider } from '../wallet/wallet.provider';
import { ProfileProvider } from './profile.provider';
import { StoredProfile } from './stored-profile';

/** What goes wrong between the wallet service, the store and the app must cost no one a key. */

const PHRASE = 'letter advice cage absurd amount doctor acoustic avoid letter advice cage above';

let services: LocalServices;
let ann: TestDevice;
let bob: TestDevice;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  [ann, bob] = [await TestDevice.start(), await TestDevice.start()];
});
// Reads the variables when the test is over, so a device that a test has put in Bob's place is
// stopped as well.
afterEach(() => [ann, bob].forEach((device) => device.stop()));
afterAll(() => services.leave());

it('brings a velker back to its seat in a shared wallet', async () => {
  const wallet = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(wallet)).wallet;
  const join = () => bob.get(ProfileProvider).joinWallet(false, { secret: secret! });
  // The service gives Bob the seat and only then answers 502, once. The wallet has two seats and
  // Ann holds the other, so a second try with a new key would find none free.
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  await expect(join()).rejects.toThrow('Could not join wallet');
  await bob.restart();

  const joined = await join();
  expect(joined.isComplete()).toBe(true);
  // This second restart shows that the key was stored and was not just in memory when the join
  // succeeded.
  await bob.restart();
  expect(bob.get(KeyProvider).get(joined.keyId).mnemonic).toBeTruthy();
});

it.each(['with', 'without'])(
  'brings a velker back to its seat also if it first came %s a key',
  async (first) => {
    const { keyId } = await bob.createWallet({ coin: 'nvx' });
    const wallet = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
    const { secret } = (await ann.get(WalletProvider).fetchStatus(wallet)).wallet;
    // The first argument says whether a key on the device is to be used, and follows from whether
    // an id is given. With "with" the first try names the key and the second does not; with
    // "without" it is the other way round.
    const join = (keyId?: string) =>
      bob.get(ProfileProvider).joinWallet(!!keyId, { secret: secret!, keyId });
    await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
    await expect(join(first === 'with' ? keyId : undefined)).rejects.toThrow('Could not join');

    const joined = await join(first === 'with' ? undefined : keyId);
    expect(joined.isComplete()).toBe(true);
    // The wallet has to end up with the key whose public key took the seat, whichever was asked
    // for the second time. A wallet tied to the other key could not sign.
    expect(bob.get(KeyProvider).getKey(joined.keyId)!.owns(joined.credentials)).toBe(true);
  },
);

it('finds a wallet that was joined without an answer, once its service is back', async () => {
  const wallet = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(wallet)).wallet;
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  const joining = bob.get(ProfileProvider).joinWallet(false, { secret: secret! });
  await expect(joining).rejects.toThrow('Could not join wallet');
  await bob.restart();

  // Joining keeps failing from here on, so the wallet can turn up only by being looked for, not by
  // a second join. The failing getWallet makes the first look end in a warning.
  await services.fail({ path: 'joinWallet', status: 500 }, { path: 'getWallet', status: 502 });
  const warn = vi.spyOn(bob.get(Logger), 'warn');
  const profiles = bob.get(ProfileProvider);
  profiles.startLookingForJoined();
  await vi.waitFor(() => expect(warn).toHaveBeenCalled());
  // Replaces the failures set before, so that getWallet answers again while joinWallet still does
  // not.
  await services.fail({ path: 'joinWallet', status: 500 });
  // Imitates the app coming back to the foreground, which has to start another look.
  bob.get(Platform).resume.next();
  await vi.waitFor(() => expect(profiles.getWallet(wallet.id)?.isComplete()).toBe(true));
  await services.fail();
  expect(bob.user.prompts).toBe(0);
  const { keyId } = profiles.getWallet(wallet.id)!;
  expect(bob.get(KeyProvider).get(keyId).mnemonic).toBeTruthy();
  // The key was made during the join and its owner has never seen the phrase, so the group must
  // still ask for a backup.
  expect(profiles.getWalletGroup(keyId)).toMatchObject({ needsBackup: true });
});

it('takes no second seat if the first one is found while a password is typed', async () => {
  bob.user.password = 'secret';
  const { keyId } = await bob.createWallet({ coin: 'nvx' });
  // With three seats one is still free after the lost join, so a mistaken second join would
  // succeed here and show up as a third velker. In a 2-of-2 wallet the service would have refused
  // it.
  const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 3 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
  const profiles = bob.get(ProfileProvider);
  const join = () => profiles.joinWallet(true, { secret: secret!, keyId });
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  await expect(join()).rejects.toThrow('Could not join');

  let looking: Promise<Wallet[]>;
  // While the join waits for the password, a search for the same wallet begins. The prompt answers
  // once the text of a response is being read, so the join goes on while the search is about to
  // add the wallet.
  vi.spyOn(bob.get(PopupProvider), 'showPrompt').mockImplementation(async () => {
    const answer = vi.spyOn(Response.prototype, 'text');
    looking = profiles.addJoinedWallets(keyId);
    await vi.waitFor(() => expect(answer).toHaveBeenCalled());
    return 'secret';
  });
  expect(await join()).toMatchObject({ id: shared.id, keyId });
  // The search was left running on purpose, and it has to end before the seats are counted.
  await looking!;
  const { wallet } = await ann.get(WalletProvider).fetchStatus(shared, { force: true });
  expect(wallet.velkers).toHaveLength(2);
});

// Two ways in which the wallet can reach the profile before the user tries again: an explicit
// search, or the creation of another wallet on the same key, which brings earlier ones along.
it.each<[string, (profiles: ProfileProvider, keyId: string) => Promise<unknown>]>([
  ['was found', (profiles, keyId) => profiles.addJoinedWallets(keyId)],
  ['came with a new one', (_, keyId) => bob.createWallet({ coin: 'btc', keyId, m: 2, n: 2 })],
])('leads who joins again to the wallet that %s meanwhile', async (_case, find) => {
  const { keyId } = await bob.createWallet({ coin: 'nvx' });
  const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
  const profiles = bob.get(ProfileProvider);
  const join = () => profiles.joinWallet(true, { secret: secret!, keyId });
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  await expect(join()).rejects.toThrow('Could not join');

  await find(profiles, keyId);
  // The first repeat returns the very wallet object in the profile, as it answers the join that
  // had failed. After that the join is settled, and one more try is refused like that of any
  // wallet already here.
  expect(await join()).toBe(profiles.getWallet(shared.id));
  await expect(join()).rejects.toThrow('Cannot join the same wallet');
});

it('looks for funds in a found wallet whose key was typed, as in any new one', async () => {
  const { keyId } = await bob.createWallet({ coin: 'nvx', mnemonic: PHRASE });
  const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
  const profiles = bob.get(ProfileProvider);
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  const joining = profiles.joinWallet(true, { secret: secret!, keyId });
  await expect(joining).rejects.toThrow('Could not join');
  const [found] = await profiles.addJoinedWallets(keyId);
  // The key came from a typed phrase, so its wallets may have been used before. The search for
  // lost joins must put its find on the same list as an import would.
  expect(profiles.getWalletsToSearch()).toContain(found);
});

it.each(['recovery phrase', 'backup file'])(
  'tells the owner of a %s to keep it if the wallet is here for another velker',
  async (kind) => {
    const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
    const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
    const profiles = bob.get(ProfileProvider);
    // Bob takes the second seat with a key of his own, so the wallet id is on his device before
    // Ann's key arrives.
    const { keyId } = await profiles.joinWallet(false, { secret: secret! });
    const tell = vi.spyOn(bob.get(ErrorSheetProvider), 'tell').mockResolvedValue();
    const key = ann.get(KeyProvider).getKey(shared.keyId)!;
    if (kind === 'recovery phrase') await profiles.importMnemonic(key.mnemonic!);
    else await profiles.importFile(JSON.stringify({ credentials: shared.credentials, key }));
    // Exactly one message with one argument is expected, and the wallet stays with Bob's key. Were
    // it replaced by Ann's, Bob would lose his seat on this device.
    expect(tell.mock.calls).toEqual([[expect.stringContaining('for another velker')]]);
    expect(profiles.getWallet(shared.id)!.keyId).toBe(keyId);
  },
);

it('comes back with the key that an earlier version has joined with', async () => {
  const { keyId } = await bob.createWallet({ coin: 'nvx' });
  const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
  const join = (keyId?: string) =>
    bob.get(ProfileProvider).joinWallet(!!keyId, { secret: secret!, keyId });
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  await expect(join(keyId)).rejects.toThrow('Could not join');
  // Turns the record of the join into the earlier form: the profile forgets it, and the id of the
  // key lies under a name of its own in the storage. The brackets get past the access check of
  // TypeScript.
  await bob.get(StoredProfile).change((profile) => profile.forgetJoin(shared.id));
  await bob.get(PersistenceProvider)['storage'].set(Keys.JOINING_KEY(shared.id), keyId);
  expect(await join()).toMatchObject({ id: shared.id, keyId });
});

it('says which key it asks a password for, if another one was chosen', async () => {
  bob.user.password = 'secret';
  const { keyId } = await bob.createWallet({ coin: 'nvx' });
  await bob.get(ProfileProvider).setWalletGroupName(keyId, 'Savings');
  const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
  const join = (keyId?: string) =>
    bob.get(ProfileProvider).joinWallet(true, { secret: secret!, keyId });
  await services.fail({ path: 'joinWallet', status: 502, afterWork: true, times: 1 });
  await expect(join(keyId)).rejects.toThrow('Could not join');
  // The spy only watches, so the prompt is still answered by Bob's user. The second join names no
  // key, hence the prompt has to say that it means "Savings", the key that holds the seat.
  const ask = vi.spyOn(bob.get(PopupProvider), 'showPrompt');
  await join();
  expect(ask).toHaveBeenCalledWith('Enter encrypt password', 'Savings', expect.anything());
});

it('joins with another key if the first one has no account left', async () => {
  const wallet = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(wallet)).wallet;
  // All accounts of such a key are the same velker.
  const { keyId } = await bob.createWallet({
    coin: 'btc',
    derivationStrategy: 'BIP45',
    mnemonic: PHRASE,
  });
  const join = (keyId?: string) =>
    bob.get(ProfileProvider).joinWallet(true, { secret: secret!, keyId });
  // Here the join is refused before any seat is taken, so the next try must be free to use another
  // key. After a lost answer it would be bound to the first one.
  await expect(join(keyId)).rejects.toThrow('limit of twenty wallets');
  expect((await join()).isComplete()).toBe(true);
});

it('has the key of an import after a restart, though there was no room for it at first', async () => {
  const { keyId } = await ann.createWallet({ coin: 'btc' });
  const { mnemonic } = ann.get(KeyProvider).get(keyId);
  vi.spyOn(console, 'error').mockReturnValue();
  // Only the first attempt to store the keys fails. The import itself still succeeds, so the keys
  // have to be written again later, or the restart would find a wallet without its key.
  vi.spyOn(bob.get(PersistenceProvider), 'setKeys').mockRejectedValueOnce(new Error('full'));
  await bob.get(ProfileProvider).importWithDerivationPath({ coin: 'btc', mnemonic });

  await bob.restart();
  // Ann's id is looked up on Bob's device, so the imported key must have got the same id as well
  // as the same phrase.
  expect(bob.get(KeyProvider).get(keyId).mnemonic).toBe(mnemonic);
});

it('uses up no account of a key for wallets that can not be stored', async () => {
  const { keyId } = await ann.createWallet({ coin: 'btc' });
  vi.spyOn(console, 'error').mockReturnValue();
  const store = vi.spyOn(ann.get(PersistenceProvider), 'storeProfile');
  store.mockRejectedValue(new Error('full'));
  const create = () => ann.get(ProfileProvider).createDefaultWallet(true, { keyId, coin: 'btc' });
  await expect(create()).rejects.toThrow('full');
  store.mockRestore();
  // Account 0 belongs to the first wallet. The attempt that could not be stored must give its
  // account back, so the next wallet gets 1 and not 2.
  expect((await create()).credentials.account).toBe(1);
});

describe('a new wallet on a key', () => {
  const KINDS = [
    ['its owner alone', { coin: 'eth', singleAddress: true }],
    ['several velkers', { coin: 'btc', m: 2, n: 2 }],
  ] as const;
  const create = (device: TestDevice, opts: CreateWalletOpts) =>
    device.get(ProfileProvider).createWallet(true, opts);
  const namesOf = (device: TestDevice, coin: CoinCode) =>
    device
      .get(ProfileProvider)
      .getWallets({ coin })
      .map(({ name }) => name);

  it.each(KINDS)('brings along an earlier one for %s that was not restored', async (_, opts) => {
    const restored = await ann.createWallet({ coin: 'nvx' });
    const { keyId } = restored;
    const earlier = await create(ann, { ...opts, keyId, name: 'Earlier' });
    const key = ann.get(KeyProvider).getKey(keyId);
    // Bob gets the key with just one of its two wallets. Nothing on his device tells of the
    // earlier one, which only the service can name.
    await bob
      .get(ProfileProvider)
      .importFile(JSON.stringify({ credentials: restored.credentials, key }));
    expect((await create(bob, { ...opts, keyId, name: 'New' })).name).toBe('New');
    expect(namesOf(bob, opts.coin)).toEqual(['Earlier', 'New']);
    await bob.restart();
    expect(bob.get(ProfileProvider).getWallet(earlier.id)!.areMembersKnown()).toBe(true);
  });

  it.each(KINDS)('for %s is not made twice if the first answer got lost', async (_, opts) => {
    const { keyId } = await ann.createWallet({ coin: 'nvx' });
    // The first request creates the wallet but its answer is lost, and with getWallet failing too
    // the device can not find out at once what became of it.
    await services.fail(
      { path: 'createWallet', status: 502, afterWork: true, times: 1 },
      { path: 'getWallet', status: 502 },
    );
    const wanted = { ...opts, keyId, name: 'New' };
    await expect(create(ann, wanted)).rejects.toThrow('Error creating wallet');
    await services.fail();
    // Account 0 shows that the second try took over the wallet made by the first. A wallet made
    // anew would have account 1, and the list would hold two.
    expect((await create(ann, wanted)).credentials.account).toBe(0);
    expect(namesOf(ann, opts.coin)).toEqual(['New']);
  });

  it('is no earlier one of another kind, though that has its name', async () => {
    const { keyId } = await ann.createWallet({ coin: 'nvx' });
    const wanted = { coin: 'btc', keyId, name: 'New' } as const;
    await services.fail(
      { path: 'createWallet', status: 502, afterWork: true, times: 1 },
      { path: 'getWallet', status: 502 },
    );
    await expect(create(ann, wanted)).rejects.toThrow('Error creating wallet');
    await services.fail();
    // The wallet with the lost answer has the same coin and name but is not limited to a single
    // address. Taking it over would hand the user a wallet of a kind that was not asked for.
    const { credentials } = await create(ann, { ...wanted, singleAddress: true });
    expect(credentials.singleAddress).toBe(true);
  });

  it('leaves a deleted one away', async () => {
    const { keyId } = await ann.createWallet({ coin: 'nvx' });
    const deleted = await create(ann, { coin: 'btc', keyId, name: 'Deleted' });
    await ann.get(ProfileProvider).deleteWalletGroup(keyId, [deleted]);
    // The deletion must be remembered in the storage, as the next creation on this key looks for
    // earlier wallets again.
    await ann.restart();
    await create(ann, { coin: 'btc', keyId, name: 'New' });
    expect(namesOf(ann, 'btc')).toEqual(['New']);
  });
});

it('leaves a key its password, and its phrase nowhere else, when that is typed again', async () => {
  ann.user.password = 'secret';
  const { keyId } = await ann.createWallet({ coin: 'btc' });
  const { mnemonic } = ann.get(KeyProvider).get(keyId, 'secret');
  ann.user.password = '';
  const sheet = { present: () => Promise.resolve(), onDidDismiss: (close: () => void) => close() };
  vi.spyOn(ann.get(ActionSheetProvider), 'createInfoSheet').mockReturnValue(sheet as never);
  for (const type of [
    () => ann.get(ProfileProvider).importMnemonic(mnemonic!),
    () => ann.createWallet({ coin: 'nvx', mnemonic }),
  ]) {
    // Puts a profile of the old form with the bare phrase into the storage before each of the two
    // ways. Both must remove it, while the key stays encrypted under its first password.
    await ann.get(PersistenceProvider).storeProfileLegacy({ credentials: [{ mnemonic }] });
    await type();
    expect(ann.get(KeyProvider).get(keyId, 'secret').mnemonic).toBe(mnemonic);
    expect(ann.get(KeyProvider).isPrivKeyEncrypted(keyId)).toBe(true);
    expect(await ann.get(ProfileProvider).getProfileLegacy()).toBeUndefined();
  }
});

it('keeps in mind that the velkers of a restored wallet were compared', async () => {
  const { keyId, credentials } = await bob.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { mnemonic } = bob.get(KeyProvider).get(keyId);
  const [{ requestPubKey }] = credentials.publicKeyRing;
  bob.stop();
  // Ann copies Bob into a wallet for another coin, where he was never himself.
  const shared = await ann.createWallet({ coin: 'nvx', m: 2, n: 2, name: 'Boat' });
  const { walletId, walletPrivKey } = shared.credentials;
  // Ann knows the private key of the wallet and can therefore fill the second seat with Bob's
  // public keys, without his device taking part.
  await answerOf((done) =>
    shared._doJoinWallet(
      walletId,
      walletPrivKey!,
      credentials.xPubKey,
      requestPubKey,
      'Bob',
      {},
      done,
    ),
  );

  bob = await TestDevice.start();
  await bob.get(ProfileProvider).importMnemonic(mnemonic!);
  // Looks the wallet up on each call, since a restart replaces the objects of the app.
  const restored = () => bob.get(ProfileProvider).getWallet(walletId)!;
  // Marked as backed up, so that it is the velkers, still to be compared, that hold the address
  // back.
  bob.get(ProfileProvider).setWalletBackup(walletId);
  const getAddress = () => bob.get(WalletProvider).getAddress(restored());
  expect(restored().name).toBe('Shared Wallet');
  await expect(getAddress()).rejects.toThrow('compare the public keys');

  // Until the velkers are confirmed the wallet goes by a general name. Confirming them brings out
  // the name "Boat" and frees the addresses, and both must outlast a restart.
  await answerOf((done) => restored().confirmMembers(done));
  expect(restored().name).toBe('Boat');
  await getAddress();
  await bob.restart();
  expect(restored().areMembersKnown()).toBe(true);
  expect(restored().name).toBe('Boat');
});

it('makes no new wallet on the account of one that the service has lost', async () => {
  const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
  const joined = await bob.get(ProfileProvider).joinWallet(false, { secret: secret! });
  // Ann's device has to learn of Bob's seat before the service forgets the wallet, because
  // afterwards she can recreate it just from what she holds herself.
  await ann.get(WalletProvider).fetchStatus(shared, { force: true });
  await services.loseWallets();

  const { keyId } = joined;
  // The service no longer knows the shared wallet, so its account looks free to it. Bob's device
  // must skip that account, otherwise his seat in the recreated wallet would clash with the new
  // one.
  await bob.createWallet({ coin: 'btc', m: 2, n: 2, keyId });
  await ann.get(WalletProvider).recreate(shared);
  const { wallet } = await bob.get(WalletProvider).fetchStatus(joined, { force: true });
  expect(wallet.status).toBe('complete');
});

/** Bob opens the duplicate of a 2-of-2 wallet that Ann has made of it. */
async function importDuplicate(m: number): Promise<Wallet | undefined> {
  const shared = await ann.createWallet({ coin: 'btc', m: 2, n: 2 });
  const { secret } = (await ann.get(WalletProvider).fetchStatus(shared)).wallet;
  const joined = await bob.get(ProfileProvider).joinWallet(false, { secret: secret! });
  await ann.get(WalletProvider).fetchStatus(shared, { force: true });
  const { walletPrivKey } = shared.credentials;
  const { keyId } = shared;
  // The duplicate shares Ann's key and the private key of the wallet with its source, and m is the
  // one thing that the tests vary.
  const duplicate = await ann.createWallet({ coin: 'nvx', m, n: 2, keyId, walletPrivKey });
  await ann.get(WalletProvider).copyVelkers(shared, duplicate);

  const { mnemonic } = bob.get(KeyProvider).get(joined.keyId);
  // Names the wallet on Bob's device against which the velkers of the duplicate are checked.
  const source = { walletPrivKey, duplicateOf: joined.id };
  return bob
    .get(ProfileProvider)
    .importWithDerivationPath({ coin: 'nvx', n: 2, mnemonic, ...source });
}

it('proves the velkers of a duplicate by the wallet that it comes from', async () => {
  const imported = await importDuplicate(2);
  expect(imported!.areMembersKnown()).toBe(true);
  const [source] = bob.get(ProfileProvider).getWallets({ coin: 'btc' });
  expect(imported!.credentials.walletPrivKey).toBe(source.credentials.walletPrivKey);
});

it('takes no duplicate that another velker has made for fewer signatures', async () => {
  // The source needs two signatures and this duplicate one, so either velker could spend alone.
  // The import is refused and must leave no wallet behind.
  await expect(importDuplicate(1)).rejects.toMatchObject({ code: 'SERVER_COMPROMISED' });
  expect(bob.get(ProfileProvider).getWallets({ coin: 'nvx' })).toEqual([]);
});
