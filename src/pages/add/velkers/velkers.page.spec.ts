/*
 * Drives VelkersPage with a hand-made wallet and a mocked Overlay, while ProfileProvider and
 * EventsProvider are used without a replacement. `create` registers the wallet, renders the page
 * and returns `update`, which plays the part of a finished request. The tests take different
 * wallet ids because the page remembers completed ids in a static set, which a new TestBed doesn't
 * empty.
 */
import { TestBed } from '@angular/core/testing';
import { EventsProvider } from '../../../providers/events/events.provider';
import { Overlay } from '../../../providers/overlay/overlay';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import type { Wallet } from '../../../models/wallet';
import { VelkersPage } from './velkers.page';

const VELKERS = [{ id: 'ann', name: 'Ann' }];
const SECRET = 'LbtcVw2uSorqPhhLxDy1nkWGjNFgQw9cuWRo1cRVJVrpzTmDi5GiAJEW8j2XjdWZGQ4tRQJxFj';
const PENDING = { wallet: { status: 'pending', secret: SECRET, velkers: VELKERS } };
const COMPLETE = { wallet: { ...PENDING.wallet, status: 'complete' } };

function create(id: string, openWallet: (done: (error?: Error) => void) => void) {
  const dismiss = vi.fn(() => Promise.resolve());
  TestBed.configureTestingModule({ providers: [{ provide: Overlay, useValue: { dismiss } }] });
  const wallet = {
    ...{ id, name: 'Family', m: 2, n: 2, velkerId: 'ben', credentials: { walletId: id } },
    isComplete: () => false,
    openWallet,
  } as unknown as Wallet;
  TestBed.inject(ProfileProvider).wallet.set(id, wallet);
  const events = TestBed.inject(EventsProvider);
  const opened = vi.fn();
  events.subscribe('OpenWallet', opened);

  const fixture = TestBed.createComponent(VelkersPage);
  fixture.componentRef.setInput('walletId', id);
  fixture.detectChanges();
  fixture.componentInstance.ionViewWillEnter();
  // Sets the status on the wallet before it publishes, because the event carries only the id and
  // the handler reads `cachedStatus` from the wallet. Resolves to undefined while the page has no
  // list.
  const update = async (cachedStatus?: object, walletId = id) => {
    wallet.cachedStatus = cachedStatus;
    events.publish('Local/WalletUpdate', { walletId, finished: true });
    await fixture.whenStable();
    return (fixture.nativeElement as HTMLElement).querySelector('ion-list')?.textContent;
  };
  return { dismiss, fixture, opened, update, wallet };
}

it('keeps what it knows through failed requests, and opens the complete wallet once', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  // Fails at once. The page logs that and still goes on to open the wallet, hence one console
  // error and one OpenWallet below.
  const openWallet = vi.fn((done: (error: Error) => void) => done(new Error('offline')));
  const { dismiss, opened, update, wallet } = create('w', openWallet);
  expect(await update(PENDING, 'other')).toBeUndefined();
  expect(await update(PENDING)).toMatch(/Ann\s+Waiting/);
  // A finished request without a cached status leaves the velkers of the previous one in place.
  expect(await update(undefined)).toMatch(/Ann\s+Waiting/);

  await update(COMPLETE);
  // Finds the id among those already processed, so nothing is opened again.
  await update(COMPLETE);
  expect(openWallet).toHaveBeenCalledTimes(1);
  expect(error).toHaveBeenCalledTimes(1);
  expect(dismiss).toHaveBeenCalledTimes(1);
  expect(opened).toHaveBeenCalledExactlyOnceWith(wallet);
});

it('opens no wallet over what the user has gone on to', async () => {
  let answer!: () => void;
  // Keeps the callback, so that the test can answer after the page is gone.
  const { fixture, opened, update } = create('closed', (done) => (answer = done));
  await update(COMPLETE);
  fixture.destroy();
  answer();
  // A timer runs after the pending promise callbacks, so a wrong OpenWallet would have shown up by
  // now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(opened).not.toHaveBeenCalled();
});

it('lets go of a wallet whose invitation a restored phrase has not brought back', async () => {
  const { fixture, update } = create('restored', vi.fn());
  await update({ wallet: { ...PENDING.wallet, secret: undefined } });
  const page = fixture.nativeElement as HTMLElement;
  expect(page.querySelector('ion-toolbar')?.textContent).toContain('Cancel');
  expect(page.querySelector('ion-content')?.textContent).toContain('no invitation to share');
});
