/*
 * Renders the card with a stubbed profile, taps its button and compares the alerts with those
 * expected. The rows cover wallets found, none found, a failed search and a cancelled password.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { LostWalletsCard } from './lost-wallets-card';

const NONE = 'There are no further wallets.';

// `told` lists the arguments of the expected `showAlert` calls, so an empty list means silence.
it.each([
  ['tells nothing of wallets that came back', () => Promise.resolve([{}]), []],
  ['says that there are none', () => Promise.resolve([]), [[null, NONE]]],
  ['says why it could not search', () => Promise.reject(new Error('Offline')), [[null, 'Offline']]],
  ['leaves who gives no password alone', () => Promise.reject(new Error('PASSWORD_CANCELLED')), []],
])('%s', async (_, findLostWallets, told) => {
  const lostKeys = signal<string[]>([]);
  const profiles = {
    profile: {
      // A getter on a signal, so the card's computed value notices when the keys change.
      get lostKeys() {
        return lostKeys();
      },
    },
    findLostWallets,
  };
  const showAlert = vi.fn().mockResolvedValue(undefined);
  const busy = { set: vi.fn(), clear: vi.fn() };
  TestBed.configureTestingModule({
    providers: [
      { provide: ProfileProvider, useValue: profiles },
      { provide: PopupProvider, useValue: { showAlert } },
      { provide: OnGoingProcessProvider, useValue: busy },
    ],
  });
  const card = TestBed.createComponent(LostWalletsCard);
  const element = card.nativeElement as HTMLElement;
  await card.whenStable();
  // Without lost keys the card draws nothing at all.
  expect(element.textContent).toBe('');

  lostKeys.set(['a']);
  await card.whenStable();
  element.querySelector('ion-button')!.click();
  // `find` clears the busy state last, so any alert has been requested by then.
  await vi.waitFor(() => expect(busy.clear).toHaveBeenCalledOnce());
  expect(showAlert.mock.calls).toEqual(told);
});
