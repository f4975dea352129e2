/*
 * Renders the history row for many transactions and compares the icons and title texts it draws
 * with a short string. Each case is drawn twice, once as a line of the list and once as a search
 * result, because the row picks its texts and icons differently for the two. The cases leave out
 * what doesn't matter to them, and one helper fills in the defaults.
 */
import { TestBed } from '@angular/core/testing';
import type { TxHistoryItem } from '../../models/wallet';
import { HistoryRowComponent } from './history-row.component';

/**
 * Entries carry the network before the address, while the outputs below have the bare '1Ann'. The
 * lookup has to bring the two together for 'Ann' to appear.
 */
const BOOK = { 'bitcoin:1Ann': { name: 'Ann', address: 'bitcoin:1Ann' } };
const toAnn = { outputs: [{ address: '1Ann' }] };
const toSavings = { customData: { toWalletName: 'Savings' } };
const WAITING = 'Waiting for a lower network fee';
const message = 'Rent';
const note = { body: 'Memo' };
/**
 * Differs from having no note: in the list it keeps the message from being shown, so 'Rent' gives
 * way to 'Sent'.
 */
const emptied = { body: '' };
const card = (service: string) => ({ customData: { service, giftCardName: 'Books' } });

/** Its icons by name, then its title. */
function show(tx: object, found: boolean): string {
  const fixture = TestBed.createComponent(HistoryRowComponent);
  // The case is spread last so that it wins over the defaults, even with an explicit undefined for
  // the confirmations.
  const inputs = {
    tx: { confirmations: 1, amount: 150_000_000, outputs: [], ...tx } as unknown as TxHistoryItem,
    coin: 'btc',
    addressbook: BOOK,
    supportedCards: { Books: { icon: 'https://cards.example/icon-books.svg' } },
    found,
  };
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  fixture.detectChanges();
  const element = fixture.nativeElement as HTMLElement;
  // Takes the part between 'icon-' and '.svg', so icon-wallet-reverse.svg reads 'wallet-reverse'.
  // A picture named otherwise leaves an empty entry in the result rather than vanishing.
  const icons = Array.from(element.querySelectorAll('img'), ({ src }) =>
    /icon-(.*)\.svg/.exec(src),
  );
  const texts = Array.from(element.querySelectorAll('.title > *'), (text) => text.textContent);
  return [...icons.map((icon) => icon?.[1]), ...texts].join(', ');
}

// Holds the transaction, what the list shows and, where it differs, what a search result shows. An
// empty third string is not the same as none: the default steps in only for undefined. The objects
// with a toString of 1 stand for fields that can't be turned into text, which the row has to
// ignore.
it.each<[object, string, string?]>([
  [{ action: 'sent', confirmations: 0, ...toAnn, message }, 'confirming, Ann'],
  [{ action: 'moved', confirmations: 0, note }, 'confirming, Moving'],
  [{ action: 'received', confirmations: -1, ...toAnn }, 'confirming, Receiving', ''],
  [{ action: 'sent', confirmations: undefined }, ''],
  [{ action: 'sent' }, 'sent, Sent'],
  [{ action: 'sent', ...toAnn }, 'sent, Ann'],
  [{ action: 'sent', ...toAnn, note }, 'sent, Memo Ann'],
  [{ action: 'sent', ...toAnn, message }, 'sent, Rent'],
  [{ action: 'sent', message, note }, 'sent, Memo', 'sent, Rent'],
  [{ action: 'sent', message, note: emptied }, 'sent, Sent', 'sent, Rent'],
  [{ action: 'sent', ...toSavings }, 'wallet-reverse, Sent to Savings', 'sent, Sent'],
  [{ action: 'sent', customData: { toWalletName: { toString: 1 } } }, 'sent, Sent'],
  [{ action: 'sent', customData: { service: { toString: 1 } } }, 'sent, Sent'],
  [{ action: 'sent', ...card('giftcards') }, 'books, Sent'],
  [{ action: 'received', message }, 'received, Received'],
  [{ action: 'received', ...toAnn, note }, 'received, Memo Ann'],
  [
    { action: 'received', ...card('shapeshift') },
    'shapeshift, received, Received',
    'shapeshift, Received',
  ],
  [{ action: 'moved', ...toAnn }, 'moved, Moved'],
  [{ action: 'moved', message }, 'moved, Rent', 'moved, Moved'],
  [{ action: 'invalid', confirmations: 0, ...toAnn, message }, 'Not paid, Ann'],
  [{ action: 'failed', outputs: [{ address: '1Bob' }] }, 'Failed, 1Bob'],
  [{ action: 'sent', confirmations: 0, lowFees: true }, `confirming, Sending, ${WAITING}`],
])('shows %j as "%s"', (tx, listed, found = listed) => {
  expect([show(tx, false), show(tx, true)]).toEqual([listed, found]);
});
