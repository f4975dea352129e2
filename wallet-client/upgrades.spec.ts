import { type Credentials, readCredentials } from './credentials';
import { encrypt } from './crypto-helper';
import { Key } from './key';
import { upgradeCredentialsV1, upgradeMultipleCredentialsV1 } from './upgrades';

const phrase = 'abandon '.repeat(11) + 'about';
const key = Key.fromMnemonic(phrase);
const { xPrivKey } = key.get();

function walletOf(owner: Key, options: Parameters<Key['createCredentials']>[1]): Credentials {
  const credentials = readCredentials(owner.createCredentials(null, options));
  return { ...credentials, walletId: 'w1', walletName: 'Savings', m: 1 };
}

/** What a wallet looked like before there were keys. */
function oldForm({ keyId, ...wallet }: Credentials, secrets: object) {
  expect(keyId).toBeDefined();
  return { ...wallet, ...secrets, addressBook: {} };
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
  expect(upgraded.credentials).toEqual({ ...btc, keyId: upgraded.key?.id });
  expect(upgraded.key?.isPrivKeyEncrypted()).toBe(true);
  expect(upgraded.key?.get('password')).toEqual({ mnemonic: phrase, xPrivKey });
  expect(upgradeCredentialsV1(old).key?.id).toBe(upgraded.key?.id);
});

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

it("reads a wallet at m/45'", () => {
  const { credentials, key: upgradedKey } = upgradeCredentialsV1({
    ...btc,
    rootPath: undefined,
    addressType: undefined,
    xPrivKey,
    n: 3,
    derivationStrategy: 'BIP45',
  });
  expect(credentials).toMatchObject({ rootPath: "m/45'", addressType: 'P2SH' });
  expect(upgradedKey?.BIP45).toBe(true);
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
    expect(keys.map((found) => found.toObj())).toEqual([key.toObj()]);
    expect(credentials).toEqual([btc, watched, nvx]);
    expect(JSON.stringify(credentials)).not.toMatch(/abandon|xprv/);
  });

  it('gives no keys when the old wallets only watch', () => {
    const ancient = { ...watched, rootPath: undefined };
    const { keys, credentials } = upgradeMultipleCredentialsV1([ancient]);
    expect(keys).toEqual([]);
    expect(credentials).toEqual([watched]);
  });
});
