/*
 * Checks which addresses CollectEmailPage accepts and when it sends one on, without rendering its
 * template. The page is constructed directly with three stubbed providers, and the global fetch is
 * a mock, so the expectations see the request as it would leave the app.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { AppProvider } from '../../../providers/app/app.provider';
import { EmailNotificationsProvider } from '../../../providers/email-notifications/email-notifications.provider';
import { CollectEmailPage } from './collect-email.page';

/** The fields that the template works on. */
interface Form {
  /**
   * These members are protected in the page, so the tests reach them through this shape and a
   * cast.
   */
  emailForm: { email: { set(email: string): void }; accept: { set(accept: boolean): void } };
  valid(): boolean;
  save(): void;
}

const updateEmail = vi.fn();
const fetch = vi.fn(() => Promise.resolve(new Response()));

/**
 * Without an argument, the page finds no collector and its URL becomes null. The mock of fetch is
 * shared by the tests, so its calls are cleared here.
 */
function open(emailSheetURL?: string): Form {
  vi.stubGlobal('fetch', fetch);
  fetch.mockClear();
  const app = { info: { nameCase: 'Fernwick', version: '7.1.0' }, servicesInfo: { emailSheetURL } };
  TestBed.configureTestingModule({
    providers: [
      { provide: AppProvider, useValue: app },
      { provide: EmailNotificationsProvider, useValue: { updateEmail } },
      { provide: PageStack, useValue: {} },
    ],
  });
  // The page calls inject() in its field initialisers, which works only within an injection
  // context.
  return TestBed.runInInjectionContext(() => new CollectEmailPage()) as unknown as Form;
}

// The quoted name and the bracketed numbers pass by the second form of each half of the pattern. A
// one-letter ending, an empty piece between two dots and a second address fail.
it.each([
  ['ann.lee+wallet@mail.example.org', true],
  ['"ann lee"@example.org', true],
  ['ann@[127.0.0.1]', true],
  ['', false],
  ['ann@example', false],
  ['ann@example.o', false],
  ['ann..lee@example.org', false],
  ['ann@example.org, bob@example.org', false],
])('the address "%s" will do: %s', (email, valid) => {
  const page = open();
  page.emailForm.email.set(email);
  expect(page.valid()).toBe(valid);
});

it('tells the address to who collects it only if the user wants news', () => {
  const page = open('https://example.org/collect?form=1');
  page.emailForm.email.set('ann+news@example.org');
  page.save();
  expect(updateEmail).toHaveBeenCalledWith({ enabled: true, email: 'ann+news@example.org' });
  // No waiting is needed: without consent, save() doesn't call collectEmail() at all.
  expect(fetch).not.toHaveBeenCalled();

  page.emailForm.accept.set(true);
  page.save();
  // The form=1 of the address stays in front. A plus is sent as %2B, since a bare one stands for a
  // space, as in Unknown+version.
  expect(fetch).toHaveBeenCalledWith(
    'https://example.org/collect?form=1&App=Fernwick&Email=ann%2Bnews%40example.org' +
      '&AppVersion=7.1.0&Platform=browser&DeviceVersion=Unknown+version',
    expect.objectContaining({ method: 'POST', body: undefined }),
  );
});

it('tells it nobody if the build names nobody', () => {
  const page = open();
  page.emailForm.accept.set(true);
  page.save();
  expect(fetch).not.toHaveBeenCalled();
});
