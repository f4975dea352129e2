/*
 * Checks the payment client as Angular injects it: its address on both networks, the email
 * pattern, and the address for receipts. Only the notifications provider is replaced here, and
 * each test starts with a new client.
 */
import { TestBed } from '@angular/core/testing';
import { EmailNotificationsProvider } from '../email-notifications/email-notifications.provider';
import { InvoiceProvider } from './invoice.provider';

let invoices: InvoiceProvider;
let notified: string | undefined;

beforeEach(() => {
  // Reads `notified` at each call, so a test can change the answer once the client exists.
  const getEmailIfEnabled = () => notified;
  TestBed.configureTestingModule({
    providers: [{ provide: EmailNotificationsProvider, useValue: { getEmailIfEnabled } }],
  });
  invoices = TestBed.inject(InvoiceProvider);
});

it('follows the network to the service and back', () => {
  for (const [network, host] of [
    ['testnet', 'test.localhost'],
    ['livenet', 'localhost'],
  ] as const) {
    invoices.credentials.NETWORK = network;
    // `getApiPath` uses the stored address, which a new `NETWORK` alone leaves as it was.
    invoices.setCredentials();
    expect(invoices.getApiPath()).toBe(`http://${host}:3234/gift-cards`);
  }
});

it.each([
  ['ann.lee@mail.example.org', true],
  ['"ann lee"@example.org', true],
  ['ann@[127.0.0.1]', true],
  ['ann..lee@example.org', false],
  ['ann lee@example.org', false],
  ['ann@example.o', false],
  ['ann@example.o2', false],
  ['ann@example', false],
])('knows whether %s is an email: %s', (email, isValid) => {
  expect(invoices.emailIsValid(email)).toBe(isValid);
});

it('writes receipts to their own address, or else to that of notifications', async () => {
  expect(await invoices.getUserEmail()).toBeUndefined();
  notified = 'news@example.org';
  // An empty address counts as none, because `getUserEmail` falls through with `||`.
  invoices.storeEmail('');
  expect(await invoices.getUserEmail()).toBe('news@example.org');
  invoices.storeEmail('ann@example.org');
  expect(await invoices.getUserEmail()).toBe('ann@example.org');
});
