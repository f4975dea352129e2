/*
 * Runs the address book on a persistence held in memory, so that cases can plant a book in an old
 * or damaged form and then look at the raw text written back. Several cases start changes at once,
 * which the provider must put in turns. Others make the storage fail, and check both the message
 * and that the book is left as it was.
 */
import { TestBed } from '@angular/core/testing';
import { DamageProvider } from '../damage/damage.provider';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import type { MemoryPersistence } from '../persistence/testing';
import { TwcProvider } from '../twc/twc.provider';
import { AddressBookProvider } from './address-book.provider';

const btc = 'bitcoin:1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA';
const eth = 'eth:0x9858EfFD232B4033E47d90003D41EC34EcaEda94';
const bch = 'bitcoincash:QQYX49MU0KKN9FTFJ6HJE6G2WFER34YFNQ5TAHQ3Q6';
const other = 'bitcoin:1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';
const testnet = 'bitcoin:mkpZhYtJu2r87Js3pDiWJDmPte2NRZ8bJV';
const contact = (address: string, name = 'Ann') => ({ name, email: '', address, photo: 'x.svg' });

describe('AddressBookProvider', () => {
  let book: AddressBookProvider;
  let storage: MemoryPersistence['storage'];
  const stored = (network: string) => storage.texts.get(`addressbook-${network}`);

  beforeEach(async () => {
    // Adding and removing look up the network of an address through AddressProvider, which takes
    // its validators from what is loaded here.
    await TestBed.inject(TwcProvider).load();
    storage = (TestBed.inject(PersistenceProvider) as MemoryPersistence).storage;
    book = TestBed.inject(AddressBookProvider);
  });

  it('keeps a book for each network, also when changes overlap', async () => {
    expect(await book.list()).toEqual({});
    expect(await book.get(btc)).toBeUndefined();
    // Bitcoin and Ethereum share the livenet book: without turns both adds would read it empty,
    // and the later write would drop the earlier contact.
    await Promise.all([btc, eth, testnet].map((address) => book.add(contact(address))));
    expect(stored('livenet')).toBe(JSON.stringify({ [btc]: contact(btc), [eth]: contact(eth) }));
    expect(Object.keys(await book.list())).toEqual([btc, eth, testnet]);
    expect(await book.get(testnet)).toEqual(contact(testnet));

    await expect(book.add(contact(btc, 'Bob'))).rejects.toThrow('Entry already exist');
    // In lower case this is another key, so the exact lookup misses it and the search in any case
    // has to find it.
    await expect(book.add(contact(eth.toLowerCase()))).rejects.toThrow('Entry already exist');
    const { [bch]: added } = await book.add(contact(bch));
    expect(added).toEqual(contact(bch));
    await expect(book.add(contact(bch.toLowerCase()))).rejects.toThrow('Entry already exist');
    await book.remove(bch);
    expect(await book.get(btc)).toEqual(contact(btc));
    await Promise.all([book.remove(btc), book.remove(eth)]);
    expect(stored('livenet')).toBe('{}');
    expect(await book.list()).toEqual({ [testnet]: contact(testnet) });
  });

  it.each([
    ['a list', [contact(btc)], {}],
    ['a text in a text', JSON.stringify(JSON.stringify({ [btc]: 'Ann' })), { [btc]: 'Ann' }],
  ])('reads a book that is %s', async (_, value, list) => {
    await storage.set(Keys.ADDRESS_BOOK('livenet'), value);
    expect(await book.list()).toEqual(list);
    await book.add(contact(eth));
    expect(JSON.parse(stored('livenet')!)).toEqual({ ...list, [eth]: contact(eth) });
  });

  it('takes the contacts of a backup into a book of an early version, beside other changes', async () => {
    await storage.set(
      Keys.ADDRESS_BOOK('livenet'),
      JSON.stringify(JSON.stringify({ [btc]: 'Ann' })),
    );
    const backup = { [btc]: contact(btc, 'Anna'), [other]: contact(other) };
    // Merging lays the present book over the backup, so `Ann` stays and `Anna` is dropped. The add
    // takes its turn afterwards and reads the merged book.
    await Promise.all([book.restore('livenet', backup), book.add(contact(eth))]);
    expect(await book.list()).toEqual({
      [btc]: 'Ann',
      [other]: contact(other),
      [eth]: contact(eth),
    });
  });

  it('knows two names of one address', async () => {
    await storage.set(Keys.ADDRESS_BOOK('livenet'), { [btc]: 'Ann', [eth]: '' });
    await storage.set(Keys.ADDRESS_BOOK('testnet'), { [btc]: 'Bob' });
    // `get` asks the testnet book first, while `list` lets livenet win.
    expect([await book.get(btc), (await book.list())[btc]]).toEqual(['Bob', 'Ann']);
    // An empty name is still a text, so reading keeps it, but removing treats it as no entry.
    await expect(book.remove(eth)).rejects.toThrow('Entry does not exist');
  });

  it('says what failed, and then changes nothing', async () => {
    await expect(book.add(contact('bitcoin'))).rejects.toThrow();
    await expect(book.add(contact('nonsense'))).rejects.toThrow('Not valid bitcoin address');
    await expect(book.remove(btc)).rejects.toThrow('Addressbook is empty');
    await book.add(contact(btc));
    // Only writing fails, so both calls get past their reading. The second also shows that a
    // failed turn doesn't hold up the next.
    const write = vi.spyOn(storage, 'set').mockRejectedValue(new Error('full'));
    await expect(book.add(contact(eth))).rejects.toThrow('Error adding new entry');
    await expect(book.remove(btc)).rejects.toThrow('Error deleting entry');
    write.mockRestore();
    expect(await book.list()).toEqual({ [btc]: contact(btc) });

    // `list` rewords a failed read for the user, while `get` passes on the error it receives.
    vi.spyOn(storage, 'get').mockRejectedValue(new Error('broken'));
    await expect(book.list()).rejects.toThrow('Could not get the Addressbook');
    await expect(book.get(btc)).rejects.toThrow();
  });

  it.each([
    ['cut off', '{"bitcoin:1LqB', {}],
    ['a number', 5, {}],
    [
      'partly damaged',
      { [btc]: contact(btc), [eth]: null, [other]: { name: 7 } },
      { [btc]: contact(btc) },
    ],
  ])(
    'goes on with what can be read of a book that is %s, and says so once',
    async (_, value, list) => {
      vi.spyOn(console, 'error').mockReturnValue();
      const damage = TestBed.inject(DamageProvider);
      const key = Keys.ADDRESS_BOOK('livenet');
      await storage.set({ ...key, form: undefined }, value);
      expect(await book.list()).toEqual(list);
      expect(damage.titles()).toEqual(['Address book']);

      // The backup's null is filtered out before merging, so it can't displace a contact that was
      // still readable. The unreadable entry for `other` is gone too, which lets the backup's
      // contact take its place.
      await Promise.all([
        book.restore('livenet', { [other]: contact(other), [btc]: null as never }),
        book.add(contact(eth)),
      ]);
      const whole = { ...list, [other]: contact(other), [eth]: contact(eth) };
      expect(await book.list()).toEqual(whole);
      expect(await storage.get(key)).toEqual(whole);
      // The damaged value is kept just once and unchanged, although more writes followed.
      expect(await storage.copiesOf(key)).toEqual([value]);
    },
  );
});
