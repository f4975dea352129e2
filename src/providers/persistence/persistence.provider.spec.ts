/*
 * Exercises PersistenceProvider against an in-memory store, comparing both the values that come
 * back and the raw texts left behind. The tests in the describe block share a provider, its map of
 * texts and a clock whose date is fixed, all set up before each test. The tests after it need no
 * provider: they pin the text and the sealing of the storage keys, since a record can be found
 * again only under the exact text it was stored with.
 */
import { TestBed } from '@angular/core/testing';
import { Keys, type StorageKey } from './keys';
import { PersistenceProvider } from './persistence.provider';
import { MemoryPersistence } from './testing';

/**
 * Cards differ in their eid alone, the field by which removeQuenroDebitCard picks them.
 */
const card = (eid: string) => ({
  eid,
  id: '1',
  lastFourDigits: '1234',
  token: 't',
  currency: 'USD',
  country: 'US',
});
const names = { token: 'a', familyName: 'Doe', givenName: 'Jo' };

describe('PersistenceProvider', () => {
  let persistence: PersistenceProvider;
  let texts: Map<string, string>;

  beforeEach(() => {
    // Only Date is faked, so timers still run and polling can go on. The 999 ms at the end show
    // whether a time is cut down to seconds or rounded.
    vi.useFakeTimers({ now: 1_600_000_000_999, toFake: ['Date'] });
    // The injector must give a MemoryPersistence for this token, as the casts here rely on its map
    // of texts.
    persistence = TestBed.inject(PersistenceProvider);
    texts = (persistence as MemoryPersistence).storage.texts;
  });

  afterEach(() => vi.useRealTimers());

  it('stores times by itself', async () => {
    // A timestamp of 0 counts as none, so the current time is stored in its place.
    await persistence.setBackupGroupFlag('k', 0);
    await persistence.setLastKnownBalance('w', '1.5');
    expect(await persistence.getBackupGroupFlag('k')).toBe(1_600_000_000_999);
    const known = { updatedOn: 1_600_000_000, balance: '1.5' };
    expect(await persistence.getLastKnownBalance('w')).toEqual(known);

    await persistence.setNewsLastDate(new Date());
    expect(texts.get('newsLastDate')).toBe('"2020-09-13T12:26:40.999Z"');
    expect(await persistence.getNewsLastDate()).toBe('2020-09-13T12:26:40.999Z');
  });

  // All but the first are valid JSON and would change if stored bare: 1.50 would come back as the
  // number 1.5, and "Mum" without its quotes.
  it.each(['GROUP 1', '2020', '1.50', '"Mum"', '{"a":1}', 'null'])(
    'keeps the name %s of a key letter by letter',
    async (name) => {
      await persistence.setWalletGroupName('k', name);
      expect(await persistence.getWalletGroupName('k')).toBe(name);
    },
  );

  it('tells a failed write of a history to the log only', async () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    // Only the write fails. setTxHistory must still resolve, and log the length of '[1]', which is
    // 3, before the reason.
    vi.spyOn((persistence as MemoryPersistence).storage, 'set').mockRejectedValue(
      new Error('full'),
    );
    await persistence.setTxHistory('w', '[1]');
    expect(error.mock.calls).toEqual([
      ['[error] Error saving tx History. Size:3'],
      ['[error] full'],
    ]);
  });

  it('removes part of what it knows of a wallet', async () => {
    await persistence.setHideBalanceFlag('w', true);
    await persistence.setWalletOrder('w', 0);
    await persistence.removeAllWalletData('w');
    expect(texts.has('order-w')).toBe(false);
    // The hide flag outlives the removal, while the order is gone.
    expect(await persistence.getHideBalanceFlag('w')).toBe(true);
  });

  it('keeps nothing of a deleted wallet that leads to it on the public chain', async () => {
    await persistence.setLastKnownBalance('w', '1.5');
    await persistence.setTxHistory('w', '[{"txid":"a"}]');
    // Part 1 is cut off and gives no list. The search must step over it and still reach part 2, or
    // the notification of b would stay.
    await persistence.setTxHistory('w', '[{"txid":"cut', 1);
    await persistence.setTxHistory('w', '[{"txid":"b"}]', 2);
    // No part of the history names c, so its notification is the one that remains.
    for (const txid of ['a', 'b', 'c']) await persistence.setTxConfirmNotification(txid, true);
    void persistence.removeAllWalletData('w');
    await vi.waitFor(() => expect([...texts.keys()]).toEqual(['dataKey', 'txConfirmNotif-c']));
  });

  it('keeps the accounts of a payment service, also when changes overlap', async () => {
    await expect(persistence.setQuenroDebitCards('livenet', 'a@x', [])).rejects.toThrow(
      'Cannot set cards for unknown account a@x',
    );
    expect(await persistence.getQuenroDebitCards('livenet')).toEqual([]);
    // All five changes start before any has ended. They must run in the order of the calls, as
    // cards can be set only for an account that is there, and the last one must keep the cards
    // while it replaces the token.
    await Promise.all([
      persistence.setQuenroAccount('livenet', { email: 'a@x', ...names }),
      persistence.setQuenroAccount('livenet', { email: '__proto__', ...names }),
      persistence.setQuenroDebitCards('livenet', 'a@x', [card('1'), card('2')]),
      persistence.setQuenroDebitCards('livenet', '__proto__', [card('1')]),
      persistence.setQuenroAccount('livenet', { email: 'a@x', ...names, token: 'b' }),
    ]);
    expect(await persistence.getQuenroDebitCards('livenet')).toEqual([
      { ...card('1'), email: 'a@x' },
      { ...card('2'), email: 'a@x' },
      { ...card('1'), email: '__proto__' },
    ]);
    // Takes card 1 from both accounts, which leaves card 2 with the first and none with the
    // second.
    await persistence.removeQuenroDebitCard('livenet', '1');
    await persistence.removeQuenroAccount('livenet', '__proto__');
    const accounts = await persistence.getQuenroAccounts('livenet');
    expect(accounts).toEqual({ 'a@x': { ...names, token: 'b', cards: [card('2')] } });
  });
});

/** Released texts, by which stored records are found. */
const SEALED = [
  'config',
  'appIdentity-livenet',
  'profile',
  'profileOld',
  'keys',
  'heard',
  'standingOrders',
  'openPayments',
  'quenroAccounts-v2-livenet',
  'giftCards-livenet-livenet',
  'activeGiftCards-livenet',
  'giftCardAccessKey-livenet',
  'coinbaseToken-livenet',
  'coinbaseRefreshToken-livenet',
  'coinbaseAccount-livenet',
  'coinbaseState-livenet',
  'shapeshiftToken-livenet',
  'shapeshiftState-livenet',
];
/**
 * Texts of the keys that are not sealed. A few differ from the name of their key, such as
 * amazonUserInfo for GIFT_CARD_USER_INFO.
 */
const PLAIN = [
  'ga:clientId',
  'test',
  'txsHistory-livenet.livenet',
  'lastAddress-livenet',
  'joiningKey-livenet',
  'backup-livenet',
  'walletGroupBackup-livenet',
  'hideBalance-livenet',
  'hideWallet-livenet',
  'order-livenet',
  'Key-livenet',
  'balanceCache-livenet',
  'txConfirmNotif-livenet',
  'focusedWalletId',
  'remotePrefStored',
  'agreeDisclaimer',
  'lockStatus',
  'feedback',
  'survey',
  'ethLiveCard',
  'emailLawCompliance',
  'serverMessageDismissed-livenet',
  'hiddenFeatures',
  'initialTxCacheCleared_livenet',
  'keyOnboarding',
  'amazonUserInfo',
  'addressbook-livenet',
  'topCoinsCurrency',
  'topCoinsCurrencyList',
  'newsLastDate',
  'CleanAndScanAddresses',
  'lastCurrencyUsed',
  'giftCardConfigCache',
  'hideGiftCardDiscountItem',
  'coinbaseTxs-livenet',
  'shapeShift-livenet',
];

it('finds all that earlier versions stored, and seals what holds secrets', () => {
  // Calls each key that is a function with the same two ids; one that takes a single id ignores
  // the second.
  const keys = Object.values(Keys).map((key) =>
    typeof key === 'function'
      ? (key as (...ids: string[]) => StorageKey)('livenet', 'livenet')
      : key,
  );
  const textsOf = (isSealed: boolean) =>
    keys.filter((key) => key.isSealed === isSealed).map(({ text }) => text);
  // The comparison heeds the order, so a new key belongs in the list that fits its isSealed, at
  // the place it has in Keys.
  expect(textsOf(true)).toEqual(SEALED);
  expect(textsOf(false)).toEqual(PLAIN);
});

it.each([
  [Keys.GIFT_CARDS('Mercado Livre', 'testnet'), 'MercadoLibreGiftCards-testnet'],
  [Keys.GIFT_CARDS('mercado livre', 'testnet'), 'giftCards-mercado livre-testnet'],
  [Keys.GIFT_CARD_CONFIG_CACHE('testnet'), 'giftCardConfigCache-testnet'],
  [Keys.TX_HISTORY('w'), 'txsHistory-w'],
])('stores under "%s"', ({ text }, expected) => expect(text).toBe(expected));
