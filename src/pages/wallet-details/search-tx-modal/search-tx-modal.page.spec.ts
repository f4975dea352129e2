/*
 * Checks the search through the page's `filter` alone. Each search gets a new page but the same
 * history entries, so whatever one search keeps on them is there for the next.
 */
import { TestBed } from '@angular/core/testing';
import type { TxHistoryItem } from '../../../models/wallet';
import type { AddressBook } from '../../../providers/address-book/contacts';
import { GiftCardProvider } from '../../../providers/gift-card/gift-card.provider';
import { Overlay } from '../../../providers/overlay/overlay';
import { SearchTxModalPage } from './search-tx-modal.page';

it('finds who was paid by the name of today, whatever was searched before', () => {
  const getSupportedCardMap = () => Promise.resolve({});
  TestBed.configureTestingModule({
    providers: [
      { provide: GiftCardProvider, useValue: { getSupportedCardMap } },
      { provide: Overlay, useValue: {} },
    ],
  });
  const completeHistory = [
    { txid: '1', addressTo: 'a', amountStr: '5.00 BTC' },
    { txid: '2', addressTo: 'b', amountStr: '5.00 BTC' },
  ] as TxHistoryItem[];
  const find = (text: string, addressbook: AddressBook) => {
    const { componentRef, componentInstance: page } = TestBed.createComponent(SearchTxModalPage);
    const params = { addressbook, completeHistory, wallet: { coin: 'btc' } };
    for (const [name, value] of Object.entries(params)) componentRef.setInput(name, value);
    // Brackets reach the private method, which a dot would not.
    return page['filter'](text).map(({ txid }) => txid);
  };
  // This search fills the cached texts while the address book is empty; the names below must be
  // found all the same.
  expect(find('5.00', {})).toEqual(['1', '2']);
  expect(find('ann', { 'bitcoin:a': { name: 'Ann', address: 'bitcoin:a' } })).toEqual(['1']);
  expect(find('ann', { a: 'Anna', b: 'Bob' })).toEqual(['1']);
  // Payment 1 was found as Ann and Anna before, and must not be once its contact is called Maria.
  expect(find('ann', { a: 'Maria' })).toEqual([]);
});
