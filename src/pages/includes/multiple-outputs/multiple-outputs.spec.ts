/*
 * Renders the recipient lines of a payment with stubbed providers and reads them back as plain
 * text. `create` builds the component from a partial transaction and hands out what the tests work
 * with: a reader of the lines, a tap that waits for the view to settle, and the clipboard stub.
 * The table covers payments shown as one line, the last test a list that opens and closes.
 */
import { TestBed } from '@angular/core/testing';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { AddressBookProvider } from '../../../providers/address-book/address-book.provider';
import { ClipboardProvider } from '../../../providers/clipboard/clipboard.provider';
import { getAddressView } from '../../../providers/wallet/coins';
import { WalletProvider } from '../../../providers/wallet/wallet.provider';
import { MultipleOutputsPage } from './multiple-outputs';

/**
 * Two shapes of entry: a key with the coin in front and an object, and a bare address with just
 * the name as a string. A contact has to be found in either.
 */
const BOOK = { 'bitcoin:1Ann': { name: 'Ann', address: 'bitcoin:1Ann' }, '1Old': 'Old friend' };

async function create(tx: object) {
  const copy = vi.fn();
  const createInfoSheet = () => ({ onDidDismiss: vi.fn(), present: vi.fn() });
  // `getAddressView` is the real function, so a prefix such as `bchtest:` in the expected texts is
  // worked out and not faked.
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createInfoSheet } },
      { provide: AddressBookProvider, useValue: { list: () => Promise.resolve(BOOK) } },
      { provide: ClipboardProvider, useValue: { write: copy } },
      { provide: WalletProvider, useValue: { getAddressView } },
    ],
  });
  const fixture = TestBed.createComponent(MultipleOutputsPage);
  // The case is spread last, so its own coin and network win over the bitcoin defaults.
  fixture.componentRef.setInput('tx', { coin: 'btc', network: 'livenet', ...tx });
  await fixture.whenStable();
  // Queried anew on each call, because opening the list adds items.
  const lines = () => [...(fixture.nativeElement as Element).querySelectorAll('ion-item')];
  const read = () => lines().map((line) => line.textContent.replace(/\s+/g, ' ').trim());
  const tap = async (index: number) => {
    lines()[index].click();
    await fixture.whenStable();
  };
  return { copy, read, tap };
}

it.each([
  ['an address', { outputs: [{ toAddress: '1Bob' }], toAddress: '1Bob' }, '1Bob', '1Bob'],
  ['a contact', { outputs: [{ toAddress: '1Ann' }], toAddress: '1Ann' }, 'Ann', '1Ann'],
  ['an old contact', { outputs: [{ address: '1Old' }], toAddress: '1Old' }, 'Old friend', '1Old'],
  [
    'its scheme',
    { coin: 'bch', network: 'testnet', outputs: [{ toAddress: 'qq1' }] },
    'bchtest:qq1',
    'bchtest:qq1',
  ],
  ['what is no address', { outputs: [{ toAddress: 'false' }] }, 'Unparsed address', undefined],
])('shows %s, and copies the address', async (_, tx, shown, copied) => {
  const { copy, read, tap } = await create(tx);
  expect(read()).toEqual([`To${shown}`]);
  await tap(0);
  // Without a copy `lastCall` is undefined, and so is the result, which is what the unparsed case
  // expects.
  expect(copy.mock.lastCall?.[0]).toBe(copied);
});

it('lists several recipients on demand', async () => {
  const { copy, read, tap } = await create({
    coin: 'bch',
    outputs: [
      { toAddress: 'qq1', amountStr: '1.00 BCH', alternativeAmountStr: '500.00 USD' },
      { toAddress: 'qq2', amountStr: '2.00 BCH', message: 'Rent' },
    ],
    hasMultiplesOutputs: true,
    recipientCount: 2,
  });
  const closed = ['To Multiple recipients: 2'];
  expect(read()).toEqual(closed);
  await tap(0);
  expect(read()).toEqual([
    ...closed,
    'To:bitcoincash:qq1Amount: 1.00 BCH (500.00 USD)',
    'To:bitcoincash:qq2Amount: 2.00 BCH Note:Rent',
  ]);
  await tap(2);
  expect(copy).toHaveBeenCalledExactlyOnceWith('qq2');
  await tap(0);
  expect(read()).toEqual(closed);
});
