import { TestBed } from '@angular/core/testing';
import { EventsProvider } from '../../../providers/events/events.provider';
import { Overlay } from '../../../providers/overlay/overlay';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import type { Wallet } from '../../../models/wallet';
import { VelkersPage } from './velkers.page';

it('keeps what it knows through failed requests, and opens the complete wallet once', async () => {
  for (const method of ['debug', 'log'] as const) vi.spyOn(console, method).mockReturnValue();
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const dismiss = vi.fn(() => Promise.resolve());
  TestBed.configureTestingModule({ providers: [{ provide: Overlay, useValue: { dismiss } }] });

  const velkers = [{ id: 'ann', name: 'Ann' }];
  const secret = 'LbtcVw2uSorqPhhLxDy1nkWGjNFgQw9cuWRo1cRVJVrpzTmDi5GiAJEW8j2XjdWZGQ4tRQJxFj';
  const openWallet = vi.fn((done: (error: Error) => void) => done(new Error('offline')));
  const wallet = {
    ...{ id: 'w', name: 'Family', m: 2, n: 2, velkerId: 'ben', credentials: { walletId: 'w' } },
    isComplete: () => false,
    openWallet,
  } as unknown as Wallet;
  TestBed.inject(ProfileProvider).wallet.set('w', wallet);
  const events = TestBed.inject(EventsProvider);
  const opened = vi.fn();
  events.subscribe('OpenWallet', opened);

  const fixture = TestBed.createComponent(VelkersPage);
  fixture.componentRef.setInput('walletId', 'w');
  fixture.detectChanges();
  fixture.componentInstance.ionViewWillEnter();
  const update = async (cachedStatus?: object, walletId = 'w') => {
    wallet.cachedStatus = cachedStatus;
    events.publish('Local/WalletUpdate', { walletId, finished: true });
    await fixture.whenStable();
    return (fixture.nativeElement as HTMLElement).querySelector('ion-list')?.textContent;
  };
  const pending = { wallet: { status: 'pending', secret, velkers } };
  expect(await update(pending, 'other')).toBeUndefined();
  expect(await update(pending)).toMatch(/Ann\s+Waiting/);
  expect(await update(undefined)).toMatch(/Ann\s+Waiting/);

  const complete = { wallet: { ...pending.wallet, status: 'complete' } };
  await update(complete);
  await update(complete);
  expect(openWallet).toHaveBeenCalledTimes(1);
  expect(error).toHaveBeenCalledTimes(1);
  expect(dismiss).toHaveBeenCalledTimes(1);
  expect(opened).toHaveBeenCalledExactlyOnceWith(wallet);
});
