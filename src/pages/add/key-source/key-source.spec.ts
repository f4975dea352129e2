/*
 * Checks how `KeySourceReader` turns a typed path and secret into key options. The real path
 * helper is used and only the alert is replaced, so each case covers parsing, the coin check and
 * the message together.
 */
import { TestBed } from '@angular/core/testing';
import type { CoinCode } from 'wallet-client';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { KeySourceReader, newKeySource } from './key-source';

describe('what is typed of a key', () => {
  const alerts: unknown[] = [];

  beforeEach(() => {
    // Emptied in place, because the mock and the tests share this one array.
    alerts.length = 0;
    vi.spyOn(TestBed.inject(PopupProvider), 'showAlert').mockImplementation((_title, text) => {
      alerts.push(text);
      return Promise.resolve();
    });
  });

  // The defaults describe a wallet for one with a plain phrase, so a test names only what it is
  // about.
  const read = (derivationPath: string, coin?: CoinCode, n = 1, recoveryPhrase = 'abandon about') =>
    TestBed.inject(KeySourceReader).read(
      { ...newKeySource(''), selectedSeed: 'set', recoveryPhrase, derivationPath },
      coin,
      n,
    );

  // The third and fourth rows differ only in the number of velkers: going from 1 to 2 turns
  // `useLegacyPurpose` on for the same path. The last row shows that account 0 counts as found.
  it.each<[string, CoinCode | undefined, number, object]>([
    ["m/44'/1'/2'", 'btc', 1, { networkName: 'testnet', account: 2, useLegacyPurpose: false }],
    ["m/44'/60'/0'", 'eth', 1, { networkName: 'livenet', derivationStrategy: 'BIP44' }],
    ["m/44'/0'/0'", 'bch', 1, { useLegacyPurpose: false, useLegacyCoinType: true }],
    ["m/44'/0'/0'", 'bch', 2, { useLegacyPurpose: true, useLegacyCoinType: true }],
    ["m/48'/145'/0'", 'bch', 2, { derivationStrategy: 'BIP48', useLegacyCoinType: false }],
    ["m/45'", undefined, 2, { networkName: 'livenet', derivationStrategy: 'BIP45', account: 0 }],
  ])('takes %s for %s and %i velkers', async (path, coin, n, expected) => {
    expect(await read(path, coin, n)).toMatchObject({ mnemonic: 'abandon about', ...expected });
  });

  // The first four paths fail by themselves. The last two can be read but do not suit the coin,
  // which gives the other message.
  it.each<[string, CoinCode | undefined, string]>([
    ["m/49'/0'/0'", 'btc', 'Invalid derivation path'],
    ["m/44'/2'/0'", 'btc', 'Invalid derivation path'],
    ["m/44'/0'/0", 'btc', 'Invalid derivation path'],
    ['', undefined, 'Invalid derivation path'],
    ["m/44'/145'/0'", 'btc', 'Invalid derivation path for selected coin'],
    ["m/44'/0'/0'", undefined, 'Invalid derivation path for selected coin'],
  ])('refuses %s for %s', async (path, coin, alert) => {
    expect(await read(path, coin)).toBeUndefined();
    // Comparing the whole array also proves that the user is alerted just once.
    expect(alerts).toEqual([alert]);
  });

  it('tells extended private keys from phrases', async () => {
    // 111 characters long, so it passes the length check. The cut at 108 below is the longest text
    // still taken for a phrase.
    const key = 'xprv'.padEnd(111, '9');
    const path = "m/44'/0'/0'";
    expect(await read(path, 'btc', 1, key)).toMatchObject({ extendedPrivateKey: key });
    expect(await read(path, 'btc', 1, ` ${key}\n`)).toMatchObject({ extendedPrivateKey: key });
    // Invisible direction marks around pasted text must not hide the key.
    const pasted = `\u2068${key}\u2069`;
    expect(await read(path, 'btc', 1, pasted)).toMatchObject({ extendedPrivateKey: key });
    const cut = key.slice(0, 108);
    expect(await read(path, 'btc', 1, cut)).toMatchObject({ mnemonic: cut });
  });
});
