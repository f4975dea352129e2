/*
 * Runs the real profile, key, config and persistence providers together and replaces only the
 * sheets and popups that would wait for a user. Most tests store a profile, let
 * `loadAndBindProfile` turn it into wallets and groups, and then look at both the wallets in
 * memory and what was stored. Two keys, `a` and `b`, are made anew and stored before each test, so
 * a test that needs a key to be absent removes it first. The nested suite feeds backup texts to
 * `importFile` on top of a profile with one wallet of `a`. The last test covers the normalizing of
 * typed phrases.
 */
import { computed } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { Balance, Credentials, Key } from 'wallet-client';
import type { Profile } from '../../models/profile';
import type { PendingTxp, Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../action-sheet/action-sheet.provider';
import { ConfigProvider } from '../config/config.provider';
import { DamageProvider } from '../damage/damage.provider';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { PlatformProvider } from '../platform/platform.provider';
import { PopupProvider } from '../popup/popup.provider';
import { TwcProvider } from '../twc/twc.provider';
import { KeyAccess } from '../wallet/key-access';
import { ProfileProvider } from './profile.provider';
import { normalizeMnemonic } from './wallet-source.provider';

type Options = Parameters<Key['createCredentials']>[1];

describe('ProfileProvider', () => {
  let profiles: ProfileProvider;
  let persistence: PersistenceProvider;
  let keys: KeyProvider;
  let a: Key;
  let b: Key;
  /** What sheets have told the user, who closes each. */
  let told: string[];
  /** The passwords that the user types. */
  let answers: string[];

  beforeEach(async () => {
    told = [];
    // Dismisses itself at once: the callback runs as soon as it is registered, so code that waits
    // for the user to close the sheet goes on.
    const createInfoSheet = (_type: string, { msg }: { msg: string }) => ({
      present: () => Promise.resolve(void told.push(msg)),
      onDidDismiss: (callback: () => void) => callback(),
    });
    // Goes without a password, and is sure of it, unless there are answers.
    answers = [];
    // Every other question gets a yes only while answers are left. With none, an offer to set a
    // password is declined and the question whether that is meant is confirmed.
    const showConfirm = (title: string) =>
      Promise.resolve(title === 'Are you sure?' || answers.length > 0);
    // Hands out the answers in order, then undefined. `answers` is read at the time of the call,
    // so a test can assign a new array at any point.
    const showPrompt = () => Promise.resolve(answers.shift());
    TestBed.configureTestingModule({
      providers: [
        { provide: ActionSheetProvider, useValue: { createInfoSheet } },
        { provide: PopupProvider, useValue: { showConfirm, showPrompt } },
      ],
    });
    persistence = TestBed.inject(PersistenceProvider);
    await TestBed.inject(ConfigProvider).load();
    keys = TestBed.inject(KeyProvider);
    await keys.load();
    const Key = TestBed.inject(TwcProvider).getKey();
    [a, b] = [Key.create(), Key.create()];
    await keys.addKeys([a, b]);
    // Only injected here. Loading is left to the tests, since what they store first decides what
    // is bound.
    profiles = TestBed.inject(ProfileProvider);
  });

  // Stands here and not in the test that fakes the clock, so that the real one also returns when
  // that test fails.
  afterEach(() => vi.useRealTimers());

  /** Credentials as they are once the service knows the wallet. */
  function credentialsOf(key: Key, walletId: string, options: Partial<Options> = {}): Credentials {
    // `createCredentials` gives a text, which is parsed and completed. The id serves as the name
    // too, and `m` is 1 whatever `n` is, so a test that wants two signatures overrides it on the
    // result.
    const text = key.createCredentials(null, { coin: 'btc', network: 'livenet', ...options });
    return { ...(JSON.parse(text) as Credentials), walletId, walletName: walletId, m: 1 };
  }

  /** Starts with these wallets, whose keys were checked before. */
  async function start(...credentials: Credentials[]): Promise<void> {
    // The marks belong to the user agent they were made under, so both are stored. They keep the
    // check of the keys from running beside a test that is about something else.
    const checkedUA = TestBed.inject(PlatformProvider).ua;
    const checked = Object.fromEntries(
      credentials.map(({ walletId }) => [walletId!, true] as const),
    );
    const profile = { version: '1.0.0', createdOn: 1, credentials, checkedUA, checked };
    await persistence.storeProfile(profile);
    await profiles.loadAndBindProfile();
  }

  // One string in the order given, so that a comparison covers the order as well as the choice of
  // wallets.
  const idsOf = (wallets: Wallet[]) => wallets.map(({ id }) => id).join(' ');

  it('begins with an empty profile, and writes none over a stored one', async () => {
    expect(await profiles.loadAndBindProfile()).toBeUndefined();
    profiles.createProfile();
    await profiles.importFile(JSON.stringify({ credentials: credentialsOf(a, 'a1') }));
    vi.spyOn(console, 'error').mockReturnValue();
    // A wallet is stored by now, so this call must not put an empty profile in its place. The load
    // that follows reads the store and would show the loss.
    profiles.createProfile();
    const stored = await profiles.loadAndBindProfile();
    expect(stored).toMatchObject({ version: '2.0.0', credentials: [{ walletId: 'a1' }] });
  });

  it('loads all wallets but the damaged ones, names those, and finds them when it can', async () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    const whole = credentialsOf(a, 'a1');
    // Carries words in its secret fields, so that the check of the log below can tell whether a
    // damaged entry was printed with its contents.
    const old = { walletId: 'b2', walletName: 'Old', mnemonic: 'my words', xPrivKey: 'my words' };
    // Four sorts of damage: nothing, a bare text, an entry without most fields, and one whole but
    // for a public key that is a number.
    const damaged = [null, 'my words', old, { ...credentialsOf(a, 'a2'), xPubKey: 5 }];
    await persistence.storeProfile({ credentials: [...damaged, whole] });
    await profiles.loadAndBindProfile();
    expect(idsOf(profiles.getWallets())).toBe('a1');
    const { titles } = TestBed.inject(DamageProvider);
    // The first two entries have no name to show, so only the general title stands for them.
    expect(titles()).toEqual(['Wallets', '“Old”', '“a2”']);
    // `a` is listed too, although the whole wallet `a1` still uses it.
    expect(profiles.profile.lostKeys).toEqual([a.id, b.id]);
    expect(JSON.stringify(error.mock.calls)).not.toContain('my words');

    const stored = async () => (await persistence.getProfile<Profile>())!;
    // Loading does not wait until the damaged entries are stored apart, hence the polling.
    await vi.waitFor(async () => expect((await stored()).unreadable).toEqual(damaged));
    // Another version has learnt to read one, and one comes back by its backup.
    const { credentials, unreadable } = await stored();
    const learnt = unreadable.map((entry) =>
      entry === 'my words' ? credentialsOf(b, 'b1') : entry,
    );
    await persistence.storeProfile({ ...(await stored()), credentials, unreadable: learnt });
    profiles = TestBed.inject(ProfileProvider);
    await profiles.loadAndBindProfile();
    await profiles.importFile(JSON.stringify({ credentials: credentialsOf(a, 'a2') }));
    expect(idsOf(profiles.getWallets())).toBe('a1 a2 b1');
    // `b1` has moved to the wallets because it can be read now, and the damaged `a2` is dropped
    // because its backup brought a whole one. The other two stay for a later try.
    expect((await stored()).unreadable).toEqual([null, old]);
    // The second load meets some of the same damage again, which must not lengthen the list.
    expect(titles()).toHaveLength(3);
  });

  it('groups wallets by key, in the order of the profile and of the user', async () => {
    // A name made of digits must come back as a string and not as a number.
    await persistence.setWalletGroupName(b.id, '2020');
    await persistence.setWalletOrder('a3', 0);
    await persistence.setWalletOrder('a2', 1);
    await persistence.setHideWalletFlag('b2', true);
    await persistence.setHideBalanceFlag('a1', false);
    const watching = { ...credentialsOf(b, 'w'), keyId: undefined };
    await start(
      watching,
      credentialsOf(a, 'a1', { coin: 'eth' }),
      credentialsOf(b, 'b1', { n: 3 }),
      credentialsOf(a, 'a2'),
      credentialsOf(a, 'a3', { coin: 'bch' }),
      credentialsOf(b, 'b2'),
    );

    // The group of `a` comes first, as its `a1` precedes `b1` in the profile. Within it `a3` has
    // place 0, `a2` place 1 and `a1` none, so it goes last. `w` leads the profile but has no key,
    // which puts it at the end, and `b2` is hidden.
    expect(idsOf(profiles.getWallets())).toBe('a3 a2 a1 b1 w');
    // `getWallets` does not narrow by `keyId`: the wallets of `a` and the keyless one are still
    // there. `getWalletsFromGroup` is the one that does.
    expect(idsOf(profiles.getWallets({ keyId: b.id, showHidden: true }))).toBe('a3 a2 a1 b1 b2 w');
    expect(idsOf(profiles.getWalletsFromGroup({ keyId: b.id }))).toBe('b1');
    // `a1` and `a3` drop out by their coin, `b1` by its `n` of 3 and `b2` because it is hidden.
    expect(idsOf(profiles.getWallets({ coin: 'btc', n: 1, onlyComplete: true }))).toBe('a2 w');
    expect([...profiles.walletsGroups.values()].map(({ name }) => name)).toEqual([
      'GROUP 1',
      '2020',
      'Read Only Wallets',
    ]);
    const readOnly = {
      keyId: 'read-only',
      canSign: false,
      needsBackup: false,
      isPrivKeyEncrypted: false,
    };
    expect(profiles.getWallet('w')).toMatchObject(readOnly);
    // The id 'read-only' exists on the wallet alone. The credentials, which are what gets stored,
    // stay without a key id.
    expect(profiles.getWallet('w')!.credentials.keyId).toBeUndefined();
    expect(profiles.getWalletGroup()).toMatchObject({ canSign: false, isDeletedSeed: true });
    expect(profiles.getWallet('a1')).toMatchObject({ balanceHidden: false, cachedStatus: {} });
  });

  it('never calls two keys by the same name', async () => {
    await start(credentialsOf(a, 'a1'), credentialsOf(b, 'b1'));
    await profiles.deleteWalletGroup(a.id, [profiles.getWallet('a1')!]);
    const key = TestBed.inject(TwcProvider).getKey().create();
    const credentials = credentialsOf(key, 'c1');
    await profiles.importFile(JSON.stringify({ credentials, key: key.toObj() }));
    const names = [...profiles.walletsGroups.values()].map(({ name }) => name);
    // One key has gone and another has come, yet the two groups bear different numbers and the
    // deleted one leaves no gap.
    expect(names).toEqual(['GROUP 1', 'GROUP 2']);
  });

  it('gives groups another name, with and without a key', async () => {
    await start(credentialsOf(a, 'a1'), { ...credentialsOf(b, 'w'), keyId: undefined });
    for (const keyId of [a.id, 'read-only']) {
      await profiles.setWalletGroupName(keyId, 'Savings');
      expect(profiles.getWalletGroup(keyId)!.name).toBe('Savings');
    }
  });

  it('binds wallets although what is kept beside them is unreadable', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const reads = ['getWalletOrder', 'getWalletGroupName', 'getHideWalletFlag'] as const;
    // The reads are broken before `start`, since they happen while the wallets are being bound.
    for (const read of reads) vi.spyOn(persistence, read).mockRejectedValue(new Error('broken'));
    await start(credentialsOf(a, 'a1'));
    expect(idsOf(profiles.getWallets())).toBe('a1');
  });

  it('filters by what is available', async () => {
    // The ids double as balances. `Number('unheard')` is NaN, so that wallet gets no status and
    // its balance stays unknown.
    await start(credentialsOf(a, '500'), credentialsOf(b, '501'), credentialsOf(a, 'unheard'));
    for (const wallet of profiles.getWallets({ showHidden: true })) {
      if (Number(wallet.id)) wallet.cachedStatus = { availableBalanceSat: Number(wallet.id) };
    }
    // The amount must be exceeded: 500 is not more than 500 and drops out, 501 stays. An unknown
    // balance stays too, as it might suffice.
    expect(idsOf(profiles.getWallets({ minAmount: 500 }))).toBe('unheard 501');
    expect(idsOf(profiles.getWallets({ hasFunds: true }))).toBe('500 unheard 501');
  });

  it('counts what was unconfirmed until the service is heard after a block', async () => {
    await start(credentialsOf(a, 'paid'), credentialsOf(b, 'empty'));
    const balanceOf = (id: string) => ({ availableAmount: id === 'paid' ? 500 : 0 }) as Balance;
    const funded = (isValid: boolean) => {
      for (const wallet of profiles.getWallets())
        wallet.cachedStatus = { isValid, availableBalanceSat: 0, balance: balanceOf(wallet.id) };
      return idsOf(profiles.getWallets({ hasFunds: true }));
    };
    // With a valid status the available balance of 0 counts, so neither wallet has funds. With an
    // outdated one the whole `balance` is looked at as well, and its 500 brings back 'paid'.
    expect([true, false].map(funded)).toEqual(['', 'paid']);
  });

  it('leaves no wallet out whose funds are half counted', async () => {
    await start(credentialsOf(a, 'searched'));
    const balance = { availableAmount: 0 } as Balance;
    // Unlike the wallet 'empty' above, this one has no `availableBalanceSat`. Its zero is
    // therefore no proof that it is empty, and it must stay in the list.
    profiles.getWallet('searched')!.cachedStatus = { balance, isValid: false };
    expect(idsOf(profiles.getWallets({ hasFunds: true }))).toBe('searched');
  });

  it('asks for a backup until there was one, but never for test coins', async () => {
    // A flag of a single wallet, from which the flag of its whole key is to be derived.
    await persistence.setBackupFlag('b1');
    await start(
      credentialsOf(a, 'a1'),
      credentialsOf(a, 'a2', { network: 'testnet' }),
      credentialsOf(b, 'b0'),
      credentialsOf(b, 'b1'),
    );
    const needsBackup = () => profiles.getWallets().map((wallet) => wallet.needsBackup);
    // In order: `a1` has no backup, `a2` holds test coins, `b1` has its flag, and `b0` shares the
    // key of `b1`, whose backup therefore covers it.
    expect(needsBackup()).toEqual([true, false, false, false]);
    expect(profiles.getWalletGroup(a.id)?.needsBackup).toBe(true);
    expect(await persistence.getBackupGroupFlag(a.id)).toBeUndefined();
    expect(await persistence.getBackupGroupFlag(b.id)).toBeGreaterThan(0);

    // The group and the wallet are told separately, and both must end up without the demand.
    await profiles.setBackupGroupFlag(a.id);
    profiles.setWalletBackup('a1');
    expect(profiles.getWalletGroup(a.id)?.needsBackup).toBe(false);
    expect(needsBackup()).toEqual([false, false, false, false]);
  });

  it.each<Partial<Options>>([
    { coin: 'btc' },
    { coin: 'nvx', n: 2 },
    { coin: 'btc', network: 'testnet' },
    { coin: 'bch' },
    { coin: 'bch', network: 'testnet' },
    { coin: 'eth' },
    { coin: 'eth', network: 'testnet' },
  ])('offers further accounts beside %j', async (options) => {
    await start(credentialsOf(a, 'a1', options));
    expect(profiles.getWallet('a1')).toMatchObject({ canAddNewAccount: true });
  });

  it('offers no further accounts on the paths of earlier versions', async () => {
    const Key = TestBed.inject(TwcProvider).getKey();
    // The same phrase as `a`, but deriving on the older paths. The key is added to the store, so
    // the missing offer can not come from a missing key.
    const old = Key.fromMnemonic(a.mnemonic!, { useLegacyPurpose: true });
    await keys.addKey(old);
    await start(credentialsOf(old, 'old'));
    expect(profiles.getWallets({ canAddNewAccount: true })).toEqual([]);
  });

  it('gives the wallets of earlier versions keys of their own, and keeps a copy', async () => {
    const old = { ...credentialsOf(a, 'old'), keyId: undefined };
    // With the key gone, the load can only get it from the secrets inside the wallet. The same
    // phrase gives the same id again, which is why `a.id` is expected below.
    await keys.removeKey(a.id);
    const secrets = { mnemonic: a.mnemonic, xPrivKey: a.xPrivKey };
    await start({ ...old, ...secrets }, credentialsOf(b, 'new'));
    expect(profiles.getWallet('old')).toMatchObject({ keyId: a.id, canSign: true });
    expect(keys.get(a.id).mnemonic).toBe(a.mnemonic);
    // The copy keeps the entries as they were, phrase included, while the profile stored anew must
    // not contain it.
    expect(await profiles.getProfileLegacy()).toMatchObject({
      credentials: [{ mnemonic: a.mnemonic }, {}],
    });
    expect(JSON.stringify(await persistence.getProfile())).not.toContain(a.mnemonic);
  });

  it('asks for free space if the wallets of an earlier version can not be stored anew', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    await persistence.storeProfile({
      credentials: [{ ...credentialsOf(a, 'old'), mnemonic: a.mnemonic }],
    });
    // Set up after the profile is stored, and only for one call: the write during the first load
    // fails, and the second load can write again.
    vi.spyOn(persistence, 'storeProfile').mockRejectedValueOnce(new Error('The disk is full'));
    await expect(profiles.loadAndBindProfile()).rejects.toThrow(
      'Make sure that there is free space',
    );
    // The failed attempt must have left the stored profile as it was, or there would be nothing to
    // take over now.
    await profiles.loadAndBindProfile();
    expect(idsOf(profiles.getWallets())).toBe('old');
  });

  it.each(['proof', 'compliantDerivation'] as const)(
    'completes an old wallet without %s, and keeps what else comes to be known of it',
    async (missing) => {
      await start({ ...credentialsOf(a, 'a1'), [missing]: undefined });
      const { credentials } = profiles.getWallet('a1')!;
      // Puts a new object in place before the wallet is completed. Both changes must survive, so
      // the completion may not write back an older state of the credentials.
      profiles.updateCredentials({ ...credentials, walletName: 'named' });
      await profiles.completeWallets(a.id);
      const [wallet] = profiles.profile.credentials;
      expect([wallet[missing], wallet.walletName]).toEqual([expect.anything(), 'named']);
    },
  );

  it('completes an old wallet for this run if there is no room to store that', async () => {
    await start({ ...credentialsOf(a, 'a1'), proof: undefined });
    vi.spyOn(console, 'error').mockReturnValue();
    // Must come after `start`, which stores the profile by the same method.
    vi.spyOn(persistence, 'storeProfile').mockRejectedValue(new Error('full'));
    // A failed write must not reject here: the secrets can be prepared, and the proof is at least
    // in memory.
    expect(await TestBed.inject(KeyAccess).prepareSecrets(a.id)).toBeUndefined();
    expect(profiles.getWallet('a1')!.credentials.proof).toBeTruthy();
  });

  it('checks once whether the keys of a wallet derive well', async () => {
    await persistence.storeLastAddress('bad', { address: 'x', path: 'm/0/0' });
    // An empty ring does not match the key, so the check of this wallet has to fail.
    const bad = { ...credentialsOf(b, 'bad'), publicKeyRing: [] };
    // Stored directly and not by `start`, whose marks would say that both were checked already.
    await persistence.storeProfile({ credentials: [credentialsOf(a, 'good'), bad] });
    await profiles.loadAndBindProfile();
    // The vanished last address is the sign that the background check has reached 'bad'. Deriving
    // keys takes time, hence the long limit.
    await vi.waitFor(async () => expect(await persistence.getLastAddress('bad')).toBeUndefined(), {
      timeout: 10_000,
    });
    expect(await persistence.getProfile()).toMatchObject({ checked: { good: true } });
    // An exact comparison: the failed wallet gets no entry at all, not one that says false.
    expect(profiles.profile.checked).toEqual({ good: true });
  });

  it('lets screens follow a wallet: its settings, its key and its last velker', async () => {
    await start({ ...credentialsOf(a, 'a1', { n: 2 }), m: 2 });
    const wallet = profiles.getWallet('a1')!;
    // A computed value is only worked out again when a signal that it has read changes. The second
    // expectation thus shows that each of the four parts can be followed.
    const shown = computed(
      () =>
        `${wallet.name} ${wallet.usingCustomTWS} ${wallet.isPrivKeyEncrypted} ${wallet.isComplete()}`,
    );
    expect(shown()).toBe('a1 false false false');

    const events = TestBed.inject(EventsProvider);
    const published: string[] = [];
    events.subscribe('Local/WalletListChange', () => published.push('list'));
    events.subscribe('Local/WalletUpdate', ({ walletId }) => published.push(walletId));
    // The settings are changed first, because the event only announces them and carries no values.
    TestBed.inject(ConfigProvider).set({ aliasFor: { a1: 'Ours' }, twsFor: { a1: 'http://own' } });
    events.publish('Local/ConfigUpdate', { walletId: 'a1' });
    await keys.removeKey(a.id);
    a.encrypt('secret');
    await keys.addKey(a);
    // Assigned before the event, so that the credentials stored in answer to it are the new ones.
    wallet.credentials = { ...wallet.credentials, walletName: 'complete' };
    wallet.emit('walletCompleted');
    expect(shown()).toBe('Ours true true true');
    expect(published).toEqual(['list', 'a1']);
    await vi.waitFor(async () =>
      expect(await persistence.getProfile()).toMatchObject({
        credentials: [{ walletName: 'complete' }],
      }),
    );
  });

  it('deletes wallets for good on the second try, if the first could not be stored', async () => {
    await start(credentialsOf(a, 'a1'), credentialsOf(b, 'b1'), credentialsOf(a, 'a2'));
    // A function, so that the second try works with the wallets as they are after the failed one.
    const ofA = () => profiles.getWalletsFromGroup({ keyId: a.id });
    vi.spyOn(console, 'error').mockReturnValue();
    const write = vi.spyOn(persistence, 'storeProfile').mockRejectedValue(new Error('full'));
    await expect(profiles.deleteWalletGroup(a.id, ofA())).rejects.toThrow('full');
    write.mockRestore();

    await profiles.deleteWalletGroup(a.id, ofA());
    expect(await persistence.getProfile()).toMatchObject({ credentials: [{ walletId: 'b1' }] });
    expect([profiles.isKeyInUse(a.id), profiles.isKeyInUse(b.id)]).toEqual([false, true]);
  });

  it('gives the newest payments that wait, and the balances last shown', async () => {
    await start(credentialsOf(a, 'a1'), credentialsOf(b, 'b1'));
    await expect(profiles.getTxps({ coin: 'eth' })).rejects.toThrow('No wallets available');
    const txps = [3, 1, 2].map((createdOn) => ({ createdOn }) as PendingTxp);
    // `a1` gets the payments of times 1 and 2, `b1` that of time 3. The newest two are then 3 and
    // 2, taken across wallets, while `n` still counts all three.
    profiles.getWallet('a1')!.pendingTxps = txps.slice(1);
    profiles.getWallet('b1')!.pendingTxps = txps.slice(0, 1);
    expect(await profiles.getTxps({ limit: 2 })).toEqual({ txps: [txps[0], txps[2]], n: 3 });

    // Only the date is faked. `vi.waitFor` and the storage still need timers that run.
    vi.useFakeTimers({ toFake: ['Date'] });
    await persistence.setLastKnownBalance('a1', '1 BTC');
    // Ten minutes make the balance of `a1` old enough to be shown with its time. That of `b1` is
    // fresh and gets null instead.
    vi.advanceTimersByTime(600_000);
    await persistence.setLastKnownBalance('b1', '2 BTC');
    profiles.setLastKnownBalance();
    await vi.waitFor(() => expect(profiles.getWallet('b1')!.lastKnownBalance).toBe('2 BTC'));
    expect(profiles.getWallet('b1')!.lastKnownBalanceUpdatedOn).toBeNull();
    expect(profiles.getWallet('a1')!.lastKnownBalanceUpdatedOn).toBeGreaterThan(0);
  });

  describe('takes the text of a backup', () => {
    // The text drops fields that are undefined, so `keyId: undefined` in a test means a backup
    // without that field. The result is undefined if no wallet was added.
    const importFile = async (backup: object) =>
      (await profiles.importFile(JSON.stringify(backup)))?.keyId;

    beforeEach(() => start(credentialsOf(a, 'a1')));

    it('with its key, and with contacts that are not known better', async () => {
      await keys.removeKey(b.id);
      await persistence.setAddressBook('livenet', { x: { name: 'Ann' } });
      // Written as text on purpose: in an object literal `__proto__` would set the prototype,
      // while `JSON.parse` makes it an ordinary entry that reaches the import.
      const contacts = '{"x":{"name":"A","email":"a@x"},"y":{"name":"Bob"},"__proto__":{"z":1}}';
      const addressBook: unknown = JSON.parse(contacts);
      const credentials = credentialsOf(b, 'b1');
      expect(await importFile({ credentials, key: b.toObj(), addressBook })).toBe(b.id);
      expect(keys.get(b.id).mnemonic).toBe(b.mnemonic);
      // The name known here wins over the one in the file, but the missing address is filled in.
      // The `__proto__` entry is not taken over.
      expect(await persistence.getAddressBook('livenet')).toEqual({
        x: { name: 'Ann', email: 'a@x' },
        y: { name: 'Bob' },
      });
      expect(told).toEqual([]);
    });

    it('and leaves no copy of the key in the profile, though it could not be stored at once', async () => {
      await keys.removeKey(b.id);
      vi.spyOn(console, 'error').mockReturnValue();
      // Only the first write of the keys fails. Once the second has succeeded, `newKeys` in the
      // stored profile must be empty again.
      const write = vi.spyOn(persistence, 'setKeys').mockRejectedValueOnce(new Error('full'));
      await importFile({ credentials: credentialsOf(b, 'b1'), key: b.toObj() });
      expect(write).toHaveBeenCalledTimes(2);
      expect(await persistence.getProfile()).toMatchObject({ newKeys: [] });
    });

    it('without a key, which the wallet then only has if it is here', async () => {
      // `b` is still stored from the setup, so the wallet finds it without the help of the file.
      // After its removal the next import can only watch.
      expect(await importFile({ credentials: credentialsOf(b, 'b1'), key: null })).toBe(b.id);
      await keys.removeKey(b.id);
      expect(await importFile({ credentials: credentialsOf(b, 'b2') })).toBe('read-only');
    });

    it('whose wallet claims a key that did not make it', async () => {
      // Names `a` while its public keys come from `b`. The claim is checked against the key, and
      // the wallet gets none, even though `b` is stored.
      const forged = { ...credentialsOf(b, 'b1'), keyId: a.id };
      expect(await importFile({ credentials: forged })).toBe('read-only');
    });

    it('whose key claims to be another one, or has less of it to tell', async () => {
      await keys.removeKey(b.id);
      const { mnemonic, ...bare } = a.toObj();
      const credentials = credentialsOf(b, 'b1');
      // The id in the file is not believed: the key is kept under its own, and `a` is not
      // overwritten.
      expect(await importFile({ credentials, key: { ...b.toObj(), id: a.id } })).toBe(b.id);
      const keyId = await importFile({ credentials: credentialsOf(a, 'a2'), key: bare });
      // This copy of `a` lacks the phrase. It gets an id of its own, so that the fuller key stays
      // as it is.
      expect(keyId).not.toBe(a.id);
      expect([a.id, b.id].map((id) => keys.get(id).mnemonic)).toEqual([mnemonic, b.mnemonic]);
      const log = TestBed.inject(Logger).get();
      expect(log.map(({ msg }) => msg).join()).not.toContain(a.id);
    });

    it('of a wallet that was deleted here, and leaves it neither hidden nor at its old service', async () => {
      // Both settings are there before the wallet is, like remains of a deleted one. The import
      // has to clear them, or the wallet would come back out of sight.
      TestBed.inject(ConfigProvider).set({ twsFor: { b1: 'http://gone' } });
      await persistence.setHideWalletFlag('b1', true);
      await importFile({ credentials: credentialsOf(b, 'b1') });
      expect(profiles.getWallet('b1')).toMatchObject({ usingCustomTWS: false, hidden: false });
    });

    it('of an earlier version', async () => {
      const old = { ...credentialsOf(b, 'b1'), keyId: undefined, xPrivKey: b.xPrivKey };
      // An older file is the wallet itself, with the secrets among its fields and no `credentials`
      // around them. The open secrets are used although a locked field is there too.
      const keyId = await importFile({ ...old, mnemonic: b.mnemonic, xPrivKeyEncrypted: '{}' });
      expect(keyId).toBe(b.id);
    });

    it('of an earlier version, and keeps the password that its key has got since', async () => {
      const { encrypt } = TestBed.inject(TwcProvider).getCryptoHelper();
      const { mnemonic, xPrivKey } = b.get();
      const importLocked = (walletId: string) =>
        importFile({
          ...credentialsOf(b, walletId),
          keyId: undefined,
          mnemonicEncrypted: encrypt('forgotten', mnemonic!),
          xPrivKeyEncrypted: encrypt('forgotten', xPrivKey),
        });
      const keyId = (await importLocked('b1'))!;
      const key = keys.getKey(keyId)!;
      // From here on the stored key is open, while the next file brings the same key under its old
      // password.
      key.decrypt('forgotten');
      await keys.addKey(key);
      expect(await importLocked('b2')).toBe(keyId);
      // Works without a password only if the second import has left the stored key alone.
      expect(keys.get(keyId).mnemonic).toBe(mnemonic);
    });

    it('of a wallet that is here, and says so', async () => {
      expect(await importFile({ credentials: credentialsOf(a, 'a1') })).toBeUndefined();
      expect(told).toEqual(['The wallet is already in the app']);
      expect(profiles.profile.credentials).toHaveLength(1);
    });

    it('of a wallet that only watched here, and lets it sign', async () => {
      await keys.removeKey(b.id);
      const credentials = credentialsOf(b, 'b1');
      expect(await importFile({ credentials })).toBe('read-only');
      // The same wallet again, now with its key. It is not refused as known but moves from the
      // watching group to that of `b`, without a second entry.
      expect(await importFile({ credentials, key: b.toObj() })).toBe(b.id);
      expect(told).toEqual([]);
      expect(idsOf(profiles.getWallets())).toBe('a1 b1');
      expect([...profiles.walletsGroups.keys()]).toEqual([a.id, b.id]);
      expect(await persistence.getProfile()).toMatchObject({ credentials: [{}, { keyId: b.id }] });
    });

    it('of a wallet that has lost its key here, and gives that back', async () => {
      await keys.removeKey(a.id);
      // Loads again so that the wallet is bound without its key, which is the state to be mended.
      await profiles.loadAndBindProfile();
      expect(await importFile({ credentials: credentialsOf(a, 'a1'), key: a.toObj() })).toBe(a.id);
      expect(told).toEqual([]);
      expect(await persistence.getKeys()).toContainEqual(a.toObj());
      expect(profiles.getWalletGroup(a.id)).toMatchObject({ isDeletedSeed: false });
      // The key that came back counts as not backed up.
      expect(profiles.getWallet('a1')).toMatchObject({ needsBackup: true });
    });

    it('whose phrase is not that of its key, and locks the one that is here', async () => {
      answers = ['secret', 'secret'];
      // The private key of `a` with the phrase of `b`. The import must go on with the key stored
      // here, which gets the password and keeps its own phrase.
      const key = { ...a.toObj(), mnemonic: b.mnemonic };
      expect(await importFile({ credentials: credentialsOf(a, 'a2'), key })).toBe(a.id);
      expect(keys.get(a.id, 'secret').mnemonic).toBe(a.mnemonic);
    });

    it('and leaves no phrase in the open whose key gets a password', async () => {
      const credentials = [a, b].map(({ mnemonic }) => ({ mnemonic }));
      await persistence.storeProfileLegacy({ credentials });
      // The copy loses one phrase for each key that gets a password. After `a` the phrase of `b`
      // is left, and after `b` the whole copy is gone.
      for (const [key, left] of [
        [a, { credentials: [{ mnemonic: b.mnemonic }] }],
        [b, undefined],
      ] as const) {
        // Filled again in each round, as the prompts have used up the answers of the last one.
        answers = ['secret', 'secret'];
        await importFile({ credentials: credentialsOf(key, key.id), key: key.toObj() });
        expect(keys.isPrivKeyEncrypted(key.id)).toBe(true);
        expect(await profiles.getProfileLegacy()).toEqual(left);
      }
    });

    it('nor where the phrase is stored by another id, which gets the password as well', async () => {
      await persistence.storeProfileLegacy({ credentials: [{ mnemonic: a.mnemonic }] });
      // Made from the private key alone, so it knows no phrase and has another id than `a`, though
      // the secret is the same. The password must reach both, or the secret would stay open under
      // `a`.
      const key = TestBed.inject(TwcProvider).getKey().fromExtendedPrivateKey(a.xPrivKey!);
      answers = ['secret', 'secret'];
      await importFile({ credentials: credentialsOf(key, 'a2'), key: key.toObj() });
      expect(keys.isPrivKeyEncrypted(a.id)).toBe(true);
      expect(await profiles.getProfileLegacy()).toBeUndefined();
    });

    it('but keeps no secrets that none of its wallets uses', async () => {
      const { mnemonic, ...bare } = a.toObj();
      // Makes sure that a phrase was really left out, as otherwise the key below would not differ
      // from `a`.
      expect(mnemonic).toBeTruthy();
      const key = TestBed.inject(TwcProvider).getKey().fromExtendedPrivateKey(bare.xPrivKey!);
      const credentials = credentialsOf(key, 'a1');
      expect(await importFile({ credentials, key: key.toObj() })).toBeUndefined();
      expect(told).toEqual(['The wallet is already in the app']);
      // The wallet is here already and signs with `a`, so the second form of the same key would
      // only be one more secret in the store.
      expect(keys.getKey(key.id)).toBeUndefined();
    });

    // From top to bottom: text that breaks off, no object, no `m`, an id that is a number, no
    // keys, an empty key, and credentials without `n`. `toThrow` looks for a part of the message,
    // so the shorter text would also match the longer one.
    it.each([
      ['{"mnemonic":"my words', 'Could not import. Check input file.'],
      ['null', 'Could not import. Check input file.'],
      ['{"credentials":{"n":1,"walletId":"x"}}', 'Could not import. Check input file.'],
      ['{"credentials":{"n":1,"m":1,"walletId":7}}', 'Could not import. Check input file.'],
      ['{"credentials":{"n":1,"m":1,"walletId":"x"}}', 'Could not import. Check input file.'],
      ['{"credentials":{"n":1,"m":1,"walletId":"x"},"key":{}}', 'Could not import.'],
      ['{"credentials":{}}', 'Backup format not recognized.'],
    ])('but not %s', async (text, message) => {
      const error = vi.spyOn(console, 'error').mockReturnValue();
      await expect(profiles.importFile(text)).rejects.toThrow(message);
      // An error of the JSON parser can quote the text it failed on, so it must not be logged as
      // it is.
      expect(error.mock.calls.join()).not.toContain('my words');
      expect(profiles.profile.credentials).toHaveLength(1);
    });
  });
});

// Latin phrases are trimmed, put in lower case and joined by single spaces. The Japanese one is
// joined by the ideographic space throughout, also where two plain spaces were typed.
it.each([
  ['  Abandon \t ABLE\nabout ', 'abandon able about'],
  ['あいこくしん　あいさつ  あいだ', 'あいこくしん　あいさつ　あいだ'],
])('reads the phrase "%s"', (typed, phrase) => {
  expect(normalizeMnemonic(typed)).toBe(phrase);
});
