/*
 * Tests that the switches and the mail form of the notifications page end up in the config as they
 * should. The config provider is the real one, while navigation, platform and pushes are replaced,
 * so that their calls can be counted and a phone can be feigned. A helper prepares the config,
 * opens the page and returns actions that work on the drawn elements and wait until the page has
 * settled.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { AppProvider } from '../../../providers/app/app.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PushNotificationsProvider } from '../../../providers/push-notifications/push-notifications.provider';
import { NotificationsPage } from './notifications.page';

const pop = vi.fn();
const push = { init: vi.fn(), disable: vi.fn() };
let config: ConfigProvider;

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
});

async function open(email?: string, platform: object = {}) {
  // The mocks are shared by all tests, so their counts have to start from zero for each page.
  vi.clearAllMocks();
  TestBed.configureTestingModule({
    providers: [
      { provide: AppProvider, useValue: { info: {} } },
      { provide: PageStack, useValue: { pop } },
      { provide: PlatformProvider, useValue: platform },
      { provide: PushNotificationsProvider, useValue: push },
    ],
  });
  config = TestBed.inject(ConfigProvider);
  await config.load();
  // Has to precede the creation of the page, which copies the config only in its constructor.
  if (email) config.set({ emailNotifications: { enabled: true, email } });
  const fixture = TestBed.createComponent(NotificationsPage);
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  // Looked up anew on each call, because switches appear and vanish with the state of others.
  const switches = () => [...element.querySelectorAll('ion-toggle')];
  return {
    names: () => switches().map((toggle) => toggle.textContent.trim()),
    flip: async (name: string, checked: boolean) => {
      const toggle = switches().find(({ textContent }) => textContent.includes(name))!;
      // Feigns the event that the toggle sends, with the new state in its detail, as the page
      // reads it from there.
      toggle.dispatchEvent(new CustomEvent('ionChange', { detail: { checked } }));
      await fixture.whenStable();
    },
    type: async (text: string) => {
      // Sets the value of the field directly instead of typing into the input.
      fixture.componentInstance['emailForm'].email().value.set(text);
      await fixture.whenStable();
    },
    save: async () => {
      element.querySelector('form')!.dispatchEvent(new Event('submit'));
      await fixture.whenStable();
    },
    canSave: () => !element.querySelector('ion-button')!.disabled,
  };
}

const on = (email: string) => ({ enabled: true, email });
/**
 * Once mails were on, switching them off leaves null as the address. Where they never were on, it
 * is still the empty string.
 */
const off = { enabled: false, email: null };
const never = { enabled: false, email: '' };

// Each row gives the stored address, the text in the field, the new state of the switch and the
// config expected after it. In the fifth, the switch is turned on but the text is no address, so
// the config stays as it was.
it.each([
  ['off with an address', 'a@example.org', 'a@example.org', false, off],
  ['off with an emptied field', 'a@example.org', '', false, off],
  ['off when it never was on', '', '', false, never],
  ['on without an address', '', '', true, never],
  ['on with what is no address', '', 'ann at home', true, never],
  ['on with an address that was not saved', '', 'b@example.org', true, on('b@example.org')],
])('switches mails %s', async (_, stored, typed, enabled, after) => {
  const page = await open(stored);
  await page.type(typed);
  await page.flip('email', enabled);
  expect(config.get().emailNotifications).toEqual(after);
});

it('saves another address, with the consent to use it', async () => {
  const page = await open('a@example.org');
  // The address that is already stored can't be saved again; another one enables the button.
  expect(page.canSave()).toBe(false);
  await page.type('b@example.org');
  expect(page.canSave()).toBe(true);
  await page.save();
  expect(config.get().emailNotifications).toEqual(on('b@example.org'));
  expect(await TestBed.inject(PersistenceProvider).getEmailLawCompliance()).toBe('accepted');
  expect(pop).toHaveBeenCalledOnce();
});

it('tells of confirmations only while there are pushes', async () => {
  const page = await open('', { isPhoneShell: true });
  const [PUSH, CONFIRMED, EMAIL] = page.names();
  // Switched off before the pushes are, to show below that this choice outlasts their absence.
  await page.flip(CONFIRMED, false);
  await page.flip(PUSH, false);
  expect(page.names()).toEqual([PUSH, EMAIL]);
  expect(push.disable).toHaveBeenCalledOnce();
  await page.flip(PUSH, true);
  // Once in all: opening the page with pushes enabled doesn't start them, only the switch does.
  expect(push.init).toHaveBeenCalledOnce();
  expect(config.get()).toMatchObject({
    pushNotificationsEnabled: true,
    confirmedTxsNotifications: { enabled: false },
  });
});
