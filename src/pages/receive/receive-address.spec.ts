/*
 * Tests how ReceiveAddress asks for addresses: its retries, its fallback to the stored address,
 * its silence once its page is gone, and the payments that make it ask again. The wallet service
 * and the sheets are mocked, while failures still pass through the real error sheet provider. Fake
 * timers stand in for the delays.
 */
import { EnvironmentInjector, createEnvironmentInjector, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { Notification } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { EventsProvider } from '../../providers/events/events.provider';
import { getAddressView } from '../../providers/wallet/coins';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { ReceiveAddress } from './receive-address';

/**
 * Has to satisfy canReceive, or setAddress would return without asking. As the coin is bch, the
 * address is shown with a scheme.
 */
const wallet = {
  ...{ id: 'w', coin: 'bch', network: 'livenet' },
  isComplete: () => true,
  areMembersKnown: () => true,
} as Wallet;
const INVALID = new Error('INVALID_ADDRESS');
const OFFLINE = new Error('CONNECTION_ERROR');

const getAddress = vi.fn<(wallet: Wallet, forceNew: boolean) => Promise<string>>();
const createInfoSheet = vi.fn(() => ({ onDidDismiss: vi.fn(), present: vi.fn() }));

let page: EnvironmentInjector;

function create(): ReceiveAddress {
  TestBed.configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createInfoSheet } },
      { provide: WalletProvider, useValue: { getAddress, getAddressView } },
    ],
  });
  // ReceiveAddress calls inject(), so it needs a context. A child injector gives it a DestroyRef
  // of its own, which a test can set off by destroying the injector.
  page = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
  return page.runInContext(() => new ReceiveAddress(signal(wallet)));
}

beforeEach(() => {
  vi.useFakeTimers();
  // Also drops failures that an earlier test set up. Unless a test says otherwise, a request gives
  // qold.
  getAddress.mockReset().mockResolvedValue('qold');
  createInfoSheet.mockClear();
});
afterEach(() => vi.useRealTimers());

it.each([
  ['repeats a request that gave no address', [INVALID], [true, true]],
  ['then falls back to the stored address', [INVALID, INVALID], [true, true, false]],
  ['falls back to it after any other failure', [OFFLINE], [true, false]],
])('%s', async (_name, failures, requests) => {
  for (const failure of failures) getAddress.mockRejectedValueOnce(failure);
  const receive = create();
  void receive.setAddress(true);
  // A new address appears after 400 ms and reaches the QR code 200 ms later.
  await vi.advanceTimersByTimeAsync(600);
  expect(getAddress.mock.calls.map(([, isNew]) => isNew)).toEqual(requests);
  expect(receive.address()).toBe('bitcoincash:qold');
  expect(createInfoSheet).not.toHaveBeenCalled();
});

it('gives up after four failures, and keeps the address that it shows', async () => {
  const receive = create();
  void receive.setAddress();
  await vi.advanceTimersByTimeAsync(600);
  getAddress.mockRejectedValue(OFFLINE);
  void receive.setAddress(true);
  await vi.advanceTimersByTimeAsync(600);
  // One request for the first address, then four that fail: the one for a new address and three
  // retries.
  expect(getAddress).toHaveBeenCalledTimes(5);
  expect(createInfoSheet).toHaveBeenCalledExactlyOnceWith('default-error', {
    title: 'Error',
    msg: 'Network error',
  });
  expect(receive.loading()).toBe(false);
  expect(receive.address()).toBe('bitcoincash:qold');
});

it('asks no more once its page is gone', async () => {
  getAddress.mockRejectedValue(OFFLINE);
  void create().setAddress();
  // Runs before the rejection is handled, so retry finds the page gone and stops.
  page.destroy();
  await vi.advanceTimersByTimeAsync(600);
  expect(getAddress).toHaveBeenCalledOnce();
  expect(createInfoSheet).not.toHaveBeenCalled();
});

// Only a payment into this wallet, to the address on screen, brings a second request. The scheme
// is cut off first, so qold matches bitcoincash:qold.
it.each([
  ['w', 'NewIncomingTx', 'qold', 2],
  ['w', 'NewIncomingTx', 'qother', 1],
  ['w', 'NewOutgoingTx', 'qold', 1],
  ['other', 'NewIncomingTx', 'qold', 1],
])('hears from wallet %s of %s to %s', async (walletId, type, address, requests) => {
  void create().setAddress();
  await vi.advanceTimersByTimeAsync(600);
  const notification = { type, data: { address } } as unknown as Notification;
  TestBed.inject(EventsProvider).publish('twsEvent', walletId, type, notification);
  expect(getAddress).toHaveBeenCalledTimes(requests);
});
