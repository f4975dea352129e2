/*
 * Follows a `Key` from its making out of a phrase or an extended private key, through its id,
 * locking and storage, to the credentials of wallets. Much of it starts from one English phrase
 * and its known master key, so results can be checked against fixed texts. Keys made in a
 * `describe` body are shared by the tests in it, while the password tests change theirs and so
 * make fresh ones.
 */
import { readExtendedKey } from './addresses/public-keys';
import { readCredentials } from './credentials';
import { Key, type KeyRecord } from './key';
import { publicKeyOf } from './signing';
import type { CoinCode, NetworkName } from './wire';
import { languageOfPhrase, loadWordLists } from './wordlists';

const phrase = 'abandon '.repeat(11) + 'about';
/**
 * The master key of `phrase` without a passphrase, as the row with `null` below proves. Importing
 * it directly gives a key with the same secrets except for the phrase.
 */
const xPrivKey =
  'xprv9s21ZrQH143K3GJpoapnV8SFfukcVBSfeCficPSGfubmSFDxo1kuHnLisriDvSnRRuL2Qrg5ggqHKNVpxR86QEC8w35uxmGoggxtQTPvfUu';

// This hook runs after the `describe` bodies, which already make keys from `phrase`. That works
// only because English needs no loading.
beforeAll(loadWordLists);

describe('phrases', () => {
  // The first four and the last are official vectors of BIP 39.
  it.each([
    [
      phrase,
      'TREZOR',
      'xprv9s21ZrQH143K3h3fDYiay8mocZ3afhfULfb5GX8kCBdno77K4HiA15Tg23wpbeF1pLfs1c5SPmYHrEpTuuRhxMwvKDwqdKiGJS9XFKzUsAF',
    ],
    [
      'legal winner thank year wave sausage worth useful legal winner thank yellow',
      'TREZOR',
      'xprv9s21ZrQH143K2gA81bYFHqU68xz1cX2APaSq5tt6MFSLeXnCKV1RVUJt9FWNTbrrryem4ZckN8k4Ls1H6nwdvDTvnV7zEXs2HgPezuVccsq',
    ],
    [
      'zoo '.repeat(11) + 'wrong',
      'TREZOR',
      'xprv9s21ZrQH143K2V4oox4M8Zmhi2Fjx5XK4Lf7GKRvPSgydU3mjZuKGCTg7UPiBUD7ydVPvSLtg9hjp7MQTYsW67rZHAXeccqYqrsx8LcXnyd',
    ],
    [
      'abandon '.repeat(23) + 'art',
      'TREZOR',
      'xprv9s21ZrQH143K32qBagUJAMU2LsHg3ka7jqMcV98Y7gVeVyNStwYS3U7yVVoDZ4btbRNf4h6ibWpY22iRmXq35qgLs79f312g2kj5539ebPM',
    ],
    [phrase, null, xPrivKey],
    [
      phrase,
      'norvane',
      'xprv9s21ZrQH143K2gLjYA1JxvdxK4yv84k97696T6tXR9ULNCpooPJhshXJ9dqiNPFDX9NDJzUToC8eHBYBgtVvwZxhuRZGdoWYDmj6foLCrH2',
    ],
    [
      'あいこくしん　'.repeat(11) + 'あおぞら',
      '㍍ガバヴァぱばぐゞちぢ十人十色',
      'xprv9s21ZrQH143K258jAiWPAM6JYT9hLA91MV3AZUKfxmLZJCjCHeSjBvMbDy8C1mJ2FL5ytExyS97FAe6pQ6SD5Jt9SwHaLorA8i5Eojokfo1',
    ],
  ])('%s with %s', (words, passphrase, expected) => {
    const key = Key.fromMnemonic(words, { passphrase });
    // `fromMnemonic` joins the words with the ideographic space if the phrase has one, so the
    // Japanese row also comes back unchanged.
    expect(key.get()).toEqual({ mnemonic: words, xPrivKey: expected });
    expect(key.mnemonicHasPassphrase).toBe(passphrase !== null);
  });

  it.each(['en', 'es', 'fr', 'it', 'ja', 'zh', 'pt'])('makes and reads them in %s', (lang) => {
    const key = Key.create({ lang });
    const { mnemonic = '' } = key.get();
    expect(mnemonic.split(lang === 'ja' ? '\u3000' : ' ')).toHaveLength(12);
    // Keyboards give composed accents, word lists hold decomposed ones.
    expect(Key.fromMnemonic(mnemonic.normalize('NFC')).xPrivKey).toBe(key.xPrivKey);
  });

  it.each([
    [phrase, 'en'],
    ['あいこくしん　'.repeat(11) + 'あおぞら', 'ja'],
    ['abandon '.repeat(12), undefined],
  ])('tells the language of "%s"', (words, lang) => {
    expect(languageOfPhrase(words)).toBe(lang);
  });

  it.each(['nl', 'pl', 'de', 'ru'])('has no words in %s', (lang) => {
    // The app looks for the word behind the start, and then makes an English phrase.
    expect(() => Key.create({ lang })).toThrow(/.language/);
  });

  // The first row is trimmed to twelve listed words, so only its checksum is wrong. The others
  // fail by their number of words.
  it.each([
    'abandon '.repeat(12),
    'abandon about',
    'correct horse battery staple',
    phrase + ' zoo',
    '',
  ])('refuses "%s" without repeating it', (words) => {
    // The message is compared as a whole, so no part of a mistyped phrase can slip into it and
    // from there into a log.
    expect(() => Key.fromMnemonic(words)).toThrow(
      expect.objectContaining({
        code: 'INVALID_BACKUP',
        message: 'The recovery phrase is invalid',
      }),
    );
  });
});

describe('ids', () => {
  const key = Key.fromMnemonic(phrase);

  it('stay the same on every import', () => {
    expect(Key.match(Key.fromMnemonic(phrase), key)).toBe(true);
    expect(Key.fromExtendedPrivateKey(xPrivKey).id).toBe(Key.fromExtendedPrivateKey(xPrivKey).id);
  });

  // All rows but the one with a passphrase share the master key of `key`. Their ids differ because
  // `keyIdOf` also hashes the legacy flags and whether there is a phrase.
  it.each<[string, Key]>([
    ['a key without phrase', Key.fromExtendedPrivateKey(xPrivKey)],
    ['a passphrase', Key.fromMnemonic(phrase, { passphrase: 'x' })],
    ['the legacy purpose', Key.fromMnemonic(phrase, { useLegacyPurpose: true })],
    ['the legacy coin type', Key.fromMnemonic(phrase, { useLegacyCoinType: true })],
  ])('differ for %s, which must not replace the stored key', (_, other) => {
    expect(Key.match(other, key)).toBe(false);
  });

  it('follow from the secrets in a backup, whatever it claims', () => {
    // The claimed id belongs to the same master key without a phrase. `fromBackup` drops it and
    // hashes again, this time with the phrase.
    const forged = { ...key.toObj(), id: Key.fromExtendedPrivateKey(xPrivKey).id };
    expect(Key.fromBackup(forged).id).toBe(key.id);
    // The plain `xPrivKey` wins, so `pickRecord` drops the sealed phrase `{}`. What remains is a
    // key without phrase, whose computed id happens to be the one claimed.
    const bare = { ...forged, mnemonic: undefined, mnemonicEncrypted: '{}' };
    expect(Key.fromBackup(bare).id).toBe(forged.id);
  });
});

describe('passwords', () => {
  it.each([
    ['a phrase', () => Key.fromMnemonic(phrase)],
    ['an extended private key', () => Key.fromExtendedPrivateKey(xPrivKey)],
  ])('lock and unlock %s', (_, make) => {
    // `toObj` copies the fields, so this snapshot keeps the plain secrets that `encrypt` deletes
    // from a key.
    const plain = make().toObj();
    const key = make();
    key.encrypt('Blumenstraße 5');

    const stored = JSON.stringify(key.toObj());
    expect(stored).not.toMatch(/abandon|xprv/);
    const loaded = Key.fromObj(JSON.parse(stored) as KeyRecord);
    expect(loaded.toObj()).toEqual(key.toObj());
    expect(loaded.isPrivKeyEncrypted()).toBe(true);
    // Locking leaves the id alone, so wallets still find their key by it.
    expect(Key.match(loaded, plain)).toBe(true);

    expect(loaded.get('Blumenstraße 5').xPrivKey).toBe(xPrivKey);
    // `get` opens the secrets for its caller only; the loaded key must still hold nothing but the
    // sealed texts.
    expect(loaded.toObj()).toEqual(key.toObj());
    loaded.decrypt('Blumenstraße 5');
    expect(loaded.toObj()).toEqual(plain);
  });

  it('are refused when wrong, and the key stays locked', () => {
    const key = Key.fromMnemonic(phrase);
    key.encrypt('right');
    const locked = key.toObj();
    expect(key.checkPassword('wrong')).toBe(false);
    // An empty password is still a string and is tried, hence `WRONG_PASSWORD`. Without any
    // argument, `get` stops earlier with `ENCRYPTED_PRIVATE_KEY`.
    expect(() => key.decrypt('')).toThrow(expect.objectContaining({ code: 'WRONG_PASSWORD' }));
    expect(() => key.get()).toThrow(expect.objectContaining({ code: 'ENCRYPTED_PRIVATE_KEY' }));
    // `decrypt` opens everything before it assigns or deletes a field, so a failure can't leave
    // the key half open.
    expect(key.toObj()).toEqual(locked);
    expect(key.checkPassword('right')).toBe(true);
  });
});

describe('records', () => {
  it('keep the plain secrets when a backup holds both forms, and nothing foreign', () => {
    const record = { ...Key.fromMnemonic(phrase).toObj(), xPrivKeyEncrypted: '{}', app: 'x' };
    expect(Key.fromObj(record).toObj()).toEqual(Key.fromMnemonic(phrase).toObj());
  });

  // `Object()` turns `undefined` and `null` into an empty record, so they fail the same check as
  // `{}`. The number 5 is dropped because `pickRecord` keeps only strings.
  it.each([undefined, null, {}, { id: 'x' }, { id: 'x', xPrivKey: 5 }, 'text'])(
    'are refused when malformed: %o',
    (record) => {
      expect(() => Key.fromObj(record as unknown as KeyRecord)).toThrow(
        expect.objectContaining({ code: 'ERROR' }),
      );
    },
  );

  // One changed letter breaks the checksum. The last row is well formed but public, and is refused
  // because it holds no private key.
  it.each([
    '',
    'xprv9s21',
    xPrivKey.replace('K3GJ', 'K3GK'),
    readExtendedKey(xPrivKey).publicExtendedKey,
  ])('refuses "%s" as extended private key', (text) => {
    expect(() => Key.fromExtendedPrivateKey(text)).toThrow(
      expect.objectContaining({ message: 'The extended private key is invalid' }),
    );
  });
});

describe('credentials', () => {
  const key = Key.fromMnemonic(phrase);

  // One member gives purpose 44', several give 48'. The coin type is 145' for `bch` on livenet but
  // 1' on testnet, and the account comes last: account 1 of a shared testnet wallet is
  // `m/48'/1'/1'`.
  it.each<[CoinCode, NetworkName, number, number, string]>([
    ['btc', 'livenet', 0, 1, "m/44'/0'/0'"],
    ['nvx', 'livenet', 2, 1, "m/44'/0'/2'"],
    ['bch', 'livenet', 0, 1, "m/44'/145'/0'"],
    ['eth', 'livenet', 0, 1, "m/44'/60'/0'"],
    ['btc', 'livenet', 0, 3, "m/48'/0'/0'"],
    ['bch', 'testnet', 1, 2, "m/48'/1'/1'"],
  ])('%s %s, account %d, n = %d', (coin, network, account, n, rootPath) => {
    const text = key.createCredentials(null, { coin, network, account, n });
    // Neither the phrase nor the extended private key may get into credentials. They do carry
    // `requestPrivKey`, so they aren't free of secrets.
    expect(text).not.toMatch(/abandon|prv9/);
    const credentials = readCredentials(text);
    expect(credentials).toMatchObject({ coin, network, account, n, rootPath, keyId: key.id });
    expect(credentials.addressType).toBe(n > 1 ? 'P2SH' : 'P2PKH');
    expect(key.getBaseAddressDerivationPath({ coin, network, account, n })).toBe(rootPath);
    // Reading must neither add, drop nor reorder a field, or the text would differ.
    expect(JSON.stringify(credentials)).toBe(text);
  });

  it('use the paths of before when the key says so', () => {
    const legacy = Key.fromMnemonic(phrase, { useLegacyPurpose: true, useLegacyCoinType: true });
    const options = { coin: 'bch', network: 'livenet' } as const;
    // Both flags show here: two members would otherwise give 48', and `bch` 145'.
    expect(legacy.getBaseAddressDerivationPath({ ...options, n: 2 })).toBe("m/44'/0'/0'");
    // The legacy coin type changes nothing on testnet, which keeps 1'. Account and number of
    // members are left out and count as 0 and 1.
    expect(legacy.getBaseAddressDerivationPath({ coin: 'btc', network: 'testnet' })).toBe(
      "m/44'/1'/0'",
    );
  });

  it('come back from the phrase with the keys of requests and memos', () => {
    const options = { coin: 'btc', network: 'livenet' } as const;
    const btc = readCredentials(key.createCredentials(null, options));
    const restored = readCredentials(Key.fromMnemonic(phrase).createCredentials(null, options));
    expect(restored).toEqual(btc);
    // A wallet with one member has this key at once, before any service has answered.
    expect(btc.sharedEncryptingKey).toHaveLength(64);

    const nvx = readCredentials(key.createCredentials(null, { ...options, coin: 'nvx' }));
    // `nvx` and `btc` share the path `m/44'/0'/0'`, and with it the account key and the request
    // key. Only the coin that goes into `velkerId` keeps the two wallets apart.
    expect(nvx.xPubKey).toBe(btc.xPubKey);
    expect(nvx.requestPrivKey).toBe(btc.requestPrivKey);
    expect(nvx.velkerId).not.toBe(btc.velkerId);
    expect(btc.publicKeyRing[0].requestPubKey).toBe(publicKeyOf(btc.requestPrivKey ?? ''));
  });
});
