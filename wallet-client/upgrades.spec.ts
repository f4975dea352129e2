/*
 * Checks how credentials that hold their own secrets are parted into today's credentials and a
 * key. The basic pattern runs backwards: a current wallet is made from a key, put into its old
 * form with the secrets inside and no keyId, then upgraded and compared with its start. Further
 * cases strip the fields that tell where a wallet stands, lock the secrets until completeUpgrade
 * gets the password, or upgrade a whole profile.
 */
import { type Credentials, readCredentials } from './credentials';
import { encrypt } from './crypto-helper';
import { Key } from './key';
import { newPrivateKey, publicKeyOf } from './signing';
import {
  completeUpgrade,
  type OldCredentials,
  upgradeCredentialsV1,
  upgradeMultipleCredentialsV1,
} from './upgrades';
import { isRequestKeyProven } from './velkers';

const phrase = 'abandon '.repeat(11) + 'about';
const key = Key.fromMnemonic(phrase);
const { xPrivKey } = key.get();

function walletOf(owner: Key, options: Parameters<Key['createCredentials']>[1]): Credentials {
  const credentials = readCredentials(owner.createCredentials(null, options));
  return { ...credentials, walletId: 'w1', walletName: 'Savings', m: 1 };
}

/** What a wallet looked like before there were keys. */
function oldForm(
  { keyId, ...wallet }: Partial<Credentials>,
  secrets: OldCredentials,
): OldCredentials {
  expect(keyId).toBeDefined();
  return Object.assign({ addressBook: {} }, wallet, secrets);
}

const btc = walletOf(key, { coin: 'btc', network: 'livenet' });

it('parts a wallet from its key', () => {
  const old = oldForm(btc, { mnemonic: phrase, xPrivKey });
  const upgraded = upgradeCredentialsV1(old);
  expect(upgraded.credentials).toEqual(btc);
  expect(upgraded.key?.toObj()).toEqual(key.toObj());
});

it('finds out the request key, which the phrase gives again', () => {
  const old = { ...oldForm(btc, { mnemonic: phrase }), requestPrivKey: undefined };
  expect(upgradeCredentialsV1(old).credentials.requestPrivKey).toBe(btc.requestPrivKey);
});

it('keeps a locked key locked under its password', () => {
  const old = oldForm(btc, {
    mnemonicEncrypted: encrypt('password', phrase),
    xPrivKeyEncrypted: encrypt('password', xPrivKey),
  });
  const upgraded = upgradeCredentialsV1(old);
  // The keyId is taken from the result, as a locked key needn't have the id of the open one. It
  // must stay the same when the upgrade is repeated, which the last line checks.
  expect(upgraded.credentials).toEqual({ ...btc, keyId: upgraded.key?.id });
  expect(upgraded.key?.isPrivKeyEncrypted()).toBe(true);
  expect(upgraded.key?.get('password')).toEqual({ mnemonic: phrase, xPrivKey });
  expect(upgradeCredentialsV1(old).key?.id).toBe(upgraded.key?.id);
});

// Old credentials have no flags for these paths, so keyOf reads them off rootPath: m/44' with two
// members sets use44forMultisig, and a coin part of 0' for bch sets use0forBCH.
it.each([
  ['44 for shared wallets', { useLegacyPurpose: true }, { coin: 'btc', n: 2 }],
  ['0 for Bitcoin Cash', { useLegacyCoinType: true }, { coin: 'bch', n: 1 }],
] as const)('sees the legacy path %s', (_, legacy, { coin, n }) => {
  const owner = Key.fromMnemonic(phrase, legacy);
  const wallet = walletOf(owner, { coin, n, network: 'livenet' });
  const upgraded = upgradeCredentialsV1(oldForm(wallet, { mnemonic: phrase, xPrivKey }));
  expect(upgraded.key?.toObj()).toEqual(owner.toObj());
  expect(upgraded.credentials).toEqual(wallet);
});

/** Its master key begins with a zero, which early versions left out. */
const earlyPhrase = 'access parade ' + 'abandon '.repeat(9) + 'absorb';

describe.each([
  [phrase, {}, { coin: 'btc', account: 3 }],
  [phrase, {}, { coin: 'btc', n: 2 }],
  [phrase, { useLegacyPurpose: true }, { coin: 'btc', n: 2 }],
  [phrase, {}, { coin: 'bch' }],
  [phrase, { useLegacyCoinType: true }, { coin: 'bch' }],
  [phrase, { BIP45: true }, { coin: 'btc', n: 3 }],
  [earlyPhrase, { compliantDerivation: false }, { coin: 'btc' }],
] as const)('an old wallet without a path: %s, %j, %j', (words, legacy, place) => {
  const owner = Key.fromMnemonic(words, legacy);
  const wallet = walletOf(owner, { network: 'livenet', ...place });
  // With these gone, the public key has to tell where the wallet stands. At depth 3 its index,
  // less firstHardened, is the account, so firstHardened + 3 gives 3. The depth also decides which
  // paths are tried first: m/45' fits a key of depth 1.
  const unknown = {
    account: undefined,
    rootPath: undefined,
    derivationStrategy: undefined,
    proof: undefined,
    compliantDerivation: undefined,
  };
  const known = { ...wallet, ...unknown };

  it('stands where its public key says', () => {
    const { credentials } = upgradeCredentialsV1(oldForm(known, { mnemonic: words }));
    expect(credentials).toEqual({ ...wallet, keyId: credentials.keyId });
  });

  it('stands there once its password is known', () => {
    const old = oldForm(known, { xPrivKeyEncrypted: encrypt('password', owner.xPrivKey!) });
    const { credentials, key: locked } = upgradeCredentialsV1({
      ...old,
      requestPrivKey: undefined,
    });
    // While the private key is locked no account can be searched, so the request key stays missing
    // and rootPath is only the likeliest guess. completeUpgrade replaces it with the path that
    // matches.
    expect(credentials.requestPrivKey).toBeUndefined();
    const completed = completeUpgrade(credentials, locked!, 'password');
    expect(completed).toEqual({ ...wallet, keyId: credentials.keyId });
    // Proof and compliantDerivation together mark a finished wallet, so a second call gives
    // nothing. Without compliantDerivation the work is done again, with the same result.
    expect(completeUpgrade(completed!, locked!, 'password')).toBeUndefined();
    const earlier = { ...completed!, compliantDerivation: undefined };
    expect(completeUpgrade(earlier, locked!, 'password')).toEqual(completed);
  });
});

it('leads a duplicate for Bitcoin Cash to the keys of an early wallet', () => {
  const early = Key.fromMnemonic(earlyPhrase, { compliantDerivation: false });
  const wallet = walletOf(early, { coin: 'btc', network: 'livenet' });
  const old = oldForm({ ...wallet, compliantDerivation: undefined }, { mnemonic: earlyPhrase });
  const { compliantDerivation } = upgradeCredentialsV1(old).credentials;
  // The upgrade found compliantDerivation to be false by matching the public key. The copier needs
  // it: the legacy coin type leads bch to the path of btc, but for this phrase today's derivation
  // would give another key there.
  const ways = { useLegacyCoinType: true, useLegacyPurpose: true, compliantDerivation };
  const copier = Key.fromExtendedPrivateKey(early.xPrivKey!, ways);
  expect(walletOf(copier, { coin: 'bch', network: 'livenet' }).xPubKey).toBe(wallet.xPubKey);
});

it('keeps the key by which the service knows a wallet', () => {
  const requestPrivKey = newPrivateKey();
  const requestPubKey = publicKeyOf(requestPrivKey);
  const publicKeyRing = btc.publicKeyRing.map((entry) => ({ ...entry, requestPubKey }));
  // This request key is new and doesn't come from the phrase. The upgrade must keep it instead of
  // the derived one, and make the missing proof for it with the account key.
  const old = oldForm({ ...btc, requestPrivKey, publicKeyRing }, { mnemonic: phrase });
  const { credentials } = upgradeCredentialsV1({ ...old, proof: undefined });
  expect(credentials).toMatchObject({ requestPrivKey, publicKeyRing });
  expect(isRequestKeyProven({ ...credentials, requestPubKey })).toBe(true);
});

describe('of a profile', () => {
  const old = oldForm(btc, { mnemonic: phrase, xPrivKey });
  const nvx = walletOf(key, { coin: 'nvx', network: 'livenet' });
  const watched = { ...nvx, keyId: undefined };

  it('changes nothing when all is current', () => {
    const nothing = { keys: [], credentials: [] };
    expect(upgradeMultipleCredentialsV1([])).toEqual(nothing);
    expect(upgradeMultipleCredentialsV1([btc, watched])).toEqual(nothing);
  });

  it('gives every wallet, and each key once', () => {
    const { keys, credentials } = upgradeMultipleCredentialsV1([
      old,
      watched,
      oldForm(nvx, { mnemonic: phrase, xPrivKey }),
    ]);
    // Both old wallets hold the same private key, so their keys share an id and the map keeps one.
    expect(keys.map((found) => found.toObj())).toEqual([key.toObj()]);
    expect(credentials).toEqual([btc, watched, nvx]);
    expect(JSON.stringify(credentials)).not.toMatch(/abandon|xprv/);
  });

  it('gives no keys when the old wallets only watch', () => {
    // A missing rootPath is enough to count as old. Without secrets no key is built, and the path
    // is the first that pathsOf gives.
    const ancient = { ...watched, rootPath: undefined };
    const { keys, credentials } = upgradeMultipleCredentialsV1([ancient]);
    expect(keys).toEqual([]);
    expect(credentials).toEqual([watched]);
  });

  it('loses no password of two wallets whose coins share a public key', () => {
    const { keys } = upgradeMultipleCredentialsV1(
      [btc, nvx].map((wallet) =>
        oldForm(wallet, { xPrivKeyEncrypted: encrypt(wallet.coin, xPrivKey) }),
      ),
    );
    // Each password is the name of the coin, and the keys come in the order of the wallets. If ids
    // rested on the shared public key alone, the second key would replace the first in the map,
    // and with it the secret that the password btc opens.
    expect(keys.map((found, k) => found.get(['btc', 'nvx'][k]))).toEqual([
      { xPrivKey },
      { xPrivKey },
    ]);
  });
});
