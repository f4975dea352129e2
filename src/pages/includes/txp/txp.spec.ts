/*
 * Checks the texts of a payment line for different transactions, and that a tap opens the modal
 * only when it may. `show` renders the component from a few fields on top of a default payment.
 * The clock stands still, so that ages and dates can be compared as text.
 */
import { TestBed } from '@angular/core/testing';
import type { PendingTxp } from '../../../models/wallet';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { TxpPage } from './txp';

/**
 * Noon of June 7 in local time (months count from 0), in seconds like `createdOn`. One day earlier
 * is noon of June 6.
 */
const NOW = new Date(2024, 5, 7, 12).getTime() / 1000;
const DAY = 86_400;
const ADDRESS = '1Ann';
const BOOK = { [`bitcoin:${ADDRESS}`]: { name: 'Ann', address: ADDRESS } };
/**
 * Shared by the whole file. Only the last test taps a line, so its count starts at zero.
 */
const openModal = vi.fn();

beforeEach(() => {
  // Only `Date` is faked. Timers stay real, so waiting for the fixture does not hang.
  vi.useFakeTimers({ now: NOW * 1000, toFake: ['Date'] });
  const overlays = { provide: OverlayProvider, useValue: { openModal } };
  TestBed.configureTestingModule({ providers: [overlays] });
});
afterEach(() => vi.useRealTimers());

async function show(fields: Partial<PendingTxp>, inputs: object = {}): Promise<HTMLElement> {
  const fixture = TestBed.createComponent(TxpPage);
  const tx = { coin: 'btc', amount: 1_500_000, toAddress: ADDRESS, ...fields };
  for (const [name, value] of Object.entries({ tx, ...inputs })) {
    fixture.componentRef.setInput(name, value);
  }
  await fixture.whenStable();
  return fixture.nativeElement as HTMLElement;
}

// The last two rows stand on either side of the limit: 86,340 seconds ago still reads as "23 hours
// ago", while exactly 86,400 gives the date. The invalid one also shows no amount.
it.each<[string, Partial<PendingTxp>, object?]>([
  ['Sending 0.015 BTC', {}],
  ['Ann 0.015 BTC', {}, { addressbook: BOOK }],
  ['Multiple recipients: 2 0.015 BTC', { recipientCount: 2 }, { addressbook: BOOK }],
  ['Sails 0.015 BTC', { message: 'Sails' }, { addressbook: BOOK }],
  [
    'shop.example Created by Bob 0.015 BTC',
    { message: 'Sails', merchant: { domain: 'shop.example' }, creatorName: 'Bob' },
  ],
  ['Sending –0.015 BTC 23 hours ago', { action: 'sent', createdOn: NOW - DAY + 60 }],
  ['Sending (possible double spend) Jun 6, 2024', { action: 'invalid', createdOn: NOW - DAY }],
])('shows "%s"', async (text, fields, inputs) => {
  const row = await show(fields, inputs);
  const lines = [...row.querySelectorAll('h3, p, .amount')].map((line) => line.textContent.trim());
  expect(lines.join(' ')).toBe(text);
});

it('opens nothing while lines are selected', async () => {
  (await show({}, { noOpenModal: true })).querySelector('ion-item')!.click();
  expect(openModal).not.toHaveBeenCalled();
  (await show({})).querySelector('ion-item')!.click();
  expect(openModal).toHaveBeenCalledOnce();
});
