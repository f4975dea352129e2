/*
 * Checks the list of payable wallets and contacts by the lines it renders. `create` builds the
 * page for a paying wallet named Savings, with a given address book and wallets, and returns a
 * `search` function that sets the input and reads the lines back as plain strings. The tests cover
 * paging, searching by name, and what follows when a chosen wallet yields no address.
 */
import { TestBed } from '@angular/core/testing';
import type { Wallet } from '../../../models/wallet';
import { AddressBookProvider } from '../../../providers/address-book/address-book.provider';
import type { AddressBook } from '../../../providers/address-book/contacts';
import { AddressProvider } from '../../../providers/address/address.provider';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { TransferToPage } from './transfer-to.page';

const ADDRESS = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';

/**
 * A complete 1-of-1 btc wallet, unless `facts` says otherwise: it is spread last and so wins.
 */
function wallet(name: string, facts?: object): Wallet {
  const fields = { name, coin: 'btc', network: 'livenet', m: 1, n: 1, isComplete: () => true };
  return { ...fields, ...facts } as Wallet;
}

const getAddress = vi.fn();

function create(book: AddressBook, wallets: Wallet[] = []) {
  TestBed.configureTestingModule({
    providers: [
      { provide: AddressBookProvider, useValue: { list: () => Promise.resolve(book) } },
      { provide: ProfileProvider, useValue: { getWallets: () => wallets } },
      { provide: WalletProvider, useValue: { getAddress } },
    ],
  });
  const addresses = TestBed.inject(AddressProvider);
  vi.spyOn(addresses, 'getCoinsAndNetworks').mockImplementation((text) => {
    // The prefix decides which coins fit. `both:` gives btc and nvx, so that contact becomes two
    // recipients, of which the btc wallet lists one. An unknown prefix such as `broken` fits
    // nothing, and the contact drops out.
    const coins = { bitcoin: ['btc'], eth: ['eth'], both: ['btc', 'nvx'] } as const;
    const fits = coins[text.split(':')[0] as keyof typeof coins] ?? [];
    return fits.map((coin) => ({ coin, network: 'livenet' }));
  });
  const fixture = TestBed.createComponent(TransferToPage);
  fixture.componentRef.setInput('wallet', wallet('Savings'));
  const list = fixture.nativeElement as HTMLElement;
  const search = async (text: string) => {
    fixture.componentRef.setInput('searchInput', text);
    await fixture.whenStable();
    const lines = [...list.querySelectorAll('ion-item')];
    return lines.map((line) => {
      const texts = [...line.querySelectorAll('ion-label, ion-note')];
      return texts.map((text) => text.textContent.trim()).join(' ');
    });
  };
  return { list, page: fixture.componentInstance, search };
}

it('lists contacts of the coin by name, ten at a time, and past one that cannot be read', async () => {
  // Padded to two digits, so that sorting as text gives the order of the numbers. The book is
  // filled in reverse, which makes the expected order the work of the page.
  const names = Array.from({ length: 25 }, (_, i) => `Contact ${String(i).padStart(2, '0')}`);
  const book: Record<string, AddressBook[string]> = { broken: 'Broken', 'eth:0x1': 'Eve' };
  for (const name of names.toReversed()) {
    const address = `${name.endsWith('3') ? 'both' : 'bitcoin'}:${ADDRESS}${name}`;
    book[address] = { name, address };
  }
  const { list, search } = create(book);
  const showAll = () => list.querySelector<HTMLElement>('ion-item:last-of-type')!.click();

  expect(await search('')).toEqual([...names.slice(0, 10), 'Show all']);
  showAll();
  // A blank search counts as none, so paging still applies: after one tap the limit is (1 + 1) *
  // 10 = 20. The next tap makes it 30, which covers all 25 and removes the last line.
  expect(await search(' ')).toEqual([...names.slice(0, 20), 'Show all']);
  showAll();
  expect(await search('')).toEqual(names);
  // A search ignores paging and case. It finds Contact 20 to 24, but not Contact 02, where a zero
  // follows the space.
  expect(await search('CONTACT 2')).toEqual(names.slice(20));
});

it('finds wallets and contacts by a part of their names', async () => {
  const { page, search } = create(
    {
      'bitcoin:1': { name: 'Alice', address: 'bitcoin:1' },
      'bitcoin:2': 'Natalia',
      'bitcoin:3': 'Bob',
    },
    [
      wallet('Savings'),
      wallet('My Alias', { m: 2, n: 3 }),
      wallet('Shared', { m: 2, n: 2, isComplete: () => false }),
      wallet('New', { needsBackup: true }),
    ],
  );
  // Savings is missing, as a wallet with the payer's name is left out.
  const wallets = ['My Alias 2-3', 'Shared Incomplete', 'New Needs Backup'];
  expect(await search('')).toEqual(['Alice', 'Bob', 'Natalia', ...wallets]);

  expect(await search('ALI')).toEqual(['Alice', 'Natalia', 'My Alias 2-3']);
  expect(page.hasContactsOrWallets()).toBe(true);
  // Trimming just decides whether there is a search. The match uses the text as typed, so the
  // leading space rules out Alice and Natalia.
  expect(await search(' ali')).toEqual(['My Alias 2-3']);
  expect(page.hasContactsOrWallets()).toBe(true);
  // No name matches, so the contacts vanish but all the wallets stay in sight.
  // `hasContactsOrWallets` tells this case from a real find.
  expect(await search(ADDRESS)).toEqual(wallets);
  expect(page.hasContactsOrWallets()).toBe(false);
});

it('tells why a wallet can not be paid, unless another page is coming in', async () => {
  // jsdom lays nothing out.
  Element.prototype.getClientRects = () => [new DOMRect()] as unknown as DOMRectList;
  vi.spyOn(console, 'error').mockReturnValue();
  getAddress.mockRejectedValue(new Error('Wallet needs backup'));
  const { list, page, search } = create({}, [wallet('New', { needsBackup: true })]);
  const showAlert = vi.spyOn(TestBed.inject(PopupProvider), 'showAlert').mockResolvedValue();
  await search('');
  list.querySelector<HTMLElement>('ion-item')!.click();
  await vi.waitFor(() => expect(showAlert).toHaveBeenCalledWith('Error', 'Wallet needs backup'));
  // `isOpening` falls back once the alert is done. A click before that would be ignored, and the
  // second half would test nothing.
  await vi.waitFor(() => expect(page['isOpening']).toBe(false));

  list.querySelector<HTMLElement>('ion-item')!.click();
  // Set right after the click, while `close` still waits for the address. When the rejection
  // arrives, the page no longer counts as in front and shows no alert.
  list.setAttribute('inert', '');
  await vi.waitFor(() => expect(page['isOpening']).toBe(false));
  // Two calls prove that the second click did get through, so the single alert comes from the
  // check for being in front.
  expect(getAddress).toHaveBeenCalledTimes(2);
  expect(showAlert).toHaveBeenCalledOnce();
});
