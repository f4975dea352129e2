/*
 * Opens the incoming data menu through its real provider, taps entries by their visible text and
 * checks what the menu shows and answers. A helper builds the page, presents the menu and collects
 * the answers in a list that keeps growing while a test goes on. The tests cover addresses, links,
 * websites and the covering of private keys, with the kind of platform as the one thing replaced
 * in the injector.
 */
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { PrivacyScreen } from '../../platform/privacy-screen/privacy-screen';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { PlatformProvider } from '../../providers/platform/platform.provider';
import type { MenuRequest } from './incoming-data-menu.component';

const LINK = 'https://example.org';

/** The open menu, and what it has answered so far. */
async function openMenu(data: MenuRequest, isPhoneShell = false) {
  // Gives the overlay a fresh app element to go into and removes what an earlier menu left, so
  // that the query below finds the new one.
  document.body.replaceChildren(document.createElement('ion-app'));
  vi.spyOn(console, 'error').mockReturnValue();
  TestBed.configureTestingModule({
    providers: [{ provide: PlatformProvider, useValue: { isPhoneShell } }],
  });
  const answers: unknown[] = [];
  const sheet = TestBed.inject(ActionSheetProvider).createIncomingDataMenu({ data });
  // Registered before the menu is presented, so no answer can be missed.
  sheet.onDidDismiss((answer) => answers.push(answer));
  await sheet.present();
  // Waits until Angular has finished drawing; the entries may not be there before that.
  await TestBed.inject(ApplicationRef).whenStable();
  const menu = document.querySelector('incoming-data-menu')!;
  // Needs the exact text of an entry, apart from space around it, and throws if none has it, which
  // fails the test.
  const tap = (text: string) =>
    [...menu.querySelectorAll<HTMLElement>('ion-item, ion-button')]
      .find((element) => element.textContent.trim() === text)!
      .click();
  return { answers, menu, tap };
}

it('answers what is to be done with an address', async () => {
  const { answers, menu, tap } = await openMenu({
    data: 'qabc',
    type: 'bitcoinAddress',
    coin: 'bch',
  });
  expect(menu.querySelector('ion-item-divider')!.textContent).toBe('Bitcoin Cash Address');
  tap('Send payment to this address');
  expect(answers).toEqual([{ redirTo: 'AmountPage', value: 'qabc', coin: 'bch' }]);
});

it.each([
  ['Add as a contact', false],
  ['Send payment to this address', true],
])(
  'shows the address of a link, and for "%s" hands on its network: %s',
  async (action, isWhole) => {
    const address = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94';
    const data = `ethereum:${address}@1`;
    const { answers, menu, tap } = await openMenu({ data, type: 'ethereumAddress', coin: 'eth' });
    expect(menu.querySelector('ion-label')!.textContent).toBe(address);
    tap(action);
    expect(answers).toMatchObject([{ value: isWhole ? data : address }]);
  },
);

it.each([
  [LINK, 'icon-lock-green.svg'],
  ['HTTPS://example.org', 'icon-lock-x.svg'],
])('shows whether %s is safe from others', async (data, icon) => {
  const { menu } = await openMenu({ data, type: 'url' });
  expect(menu.querySelector<HTMLElement & { src: string }>('ion-icon')!.src).toContain(icon);
});

it.each([
  ['privateKey', 1],
  ['text', 0],
] as const)('covers a %s in pictures of the screen: %i', async (type, count) => {
  // Holds the menus covered at the moment rather than counting calls, so covering and uncovering
  // must concern the same object for the set to become empty again.
  const covered = new Set<object>();
  // The methods are replaced on the prototype, so that whichever instance the menu is given uses
  // them.
  const { prototype } = PrivacyScreen;
  vi.spyOn(prototype, 'cover').mockImplementation((menu) =>
    Promise.resolve(void covered.add(menu)),
  );
  vi.spyOn(prototype, 'uncover').mockImplementation((menu) =>
    Promise.resolve(void covered.delete(menu)),
  );
  const { tap } = await openMenu({ data: 'L1aW4', type });
  expect(covered.size).toBe(count);
  tap('Close');
  // Uncovering may come some time after the tap, so the check is repeated until it holds. For
  // plain text the set is empty from the start.
  await vi.waitFor(() => expect(covered.size).toBe(0));
});

it('stays open beside a website, but not on a phone', async () => {
  const choice = { redirTo: 'OpenExternalLink', value: LINK, coin: undefined };
  const onDesktop = await openMenu({ data: LINK, type: 'url' });
  onDesktop.tap('Open website');
  // The choice has arrived although the menu is still open, which is why it can be closed
  // afterwards and answer a second time.
  expect(onDesktop.answers).toEqual([choice]);
  onDesktop.tap('Close');
  expect(onDesktop.answers).toEqual([choice, { redirTo: null, value: null, coin: undefined }]);

  // The helper configures the test module again, which Angular refuses once something has been
  // injected from it.
  TestBed.resetTestingModule();
  const onPhone = await openMenu({ data: LINK, type: 'url' }, true);
  onPhone.tap('Open website');
  // On a phone the menu goes first, with an empty answer, and the choice follows.
  expect(onPhone.answers).toEqual([undefined, choice]);
});
