/*
 * Checks that the wallet library must be loaded before use, which wallet service a client is sent
 * to, and which text people see for an error. The error cases cover every source of a code: bare
 * texts, names, messages and the browser's own exceptions.
 */
import { TestBed } from '@angular/core/testing';
import { env } from '../../environments/environment';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import { TwcProvider } from './twc.provider';

/**
 * The added slash is enough to make this another address than `env.walletService`, so it is kept
 * as given.
 */
const custom = env.walletService + '/';

it('refuses to work before the library is loaded', () => {
  expect(() => TestBed.inject(TwcProvider).getKey()).toThrow('not loaded yet');
});

// A wallet with no address, an empty one or exactly `env.walletService` goes to the second
// service.
it.each([
  [undefined, env.secondWalletService],
  ['', env.secondWalletService],
  [env.walletService, env.secondWalletService],
  [custom, custom],
])('sends the wallets of %j to %s', async (twsurl, baseUrl) => {
  const twc = TestBed.inject(TwcProvider);
  await twc.load();
  expect(twc.getClient(null, { twsurl }).baseUrl).toBe(baseUrl);
});

describe('TwcErrorProvider', () => {
  // Plain records, not instances of `Error`: the provider reads only their fields.
  const named = (name: string, message?: string, error?: string) => ({ name, message, error });

  // The client's message gives way to the text of its code, except for "ERROR", where the message
  // or the detail is shown. "PASSWORD_CANCELLED" has no text and appears as it is. The cause "disk
  // full" isn't shown.
  it.each([
    [undefined, 'prefix', 'Unknown error'],
    ['WALLET_NEEDS_BACKUP', 'Could not pay', 'Could not pay: Wallet needs backup'],
    [named('twc.ErrorINSUFFICIENT_FUNDS', 'of the library'), '', 'Insufficient funds'],
    [new Error('WRONG_PASSWORD'), undefined, 'Wrong password'],
    [new Error('PASSWORD_CANCELLED'), undefined, 'PASSWORD_CANCELLED'],
    [
      new Error('failed to bind wallets', { cause: new Error('disk full') }),
      undefined,
      'The wallets could not be stored. Make sure that this device has free space, then try again.',
    ],
    [new TypeError('of a program'), undefined, 'of a program'],
    [
      new DOMException('Encountered full disk', 'QuotaExceededError'),
      'Could not save',
      'Could not save: This device has no free space left. Free some, then try again.',
    ],
    [new Error('toString'), undefined, 'toString'],
    [named('twc.ErrorERROR', 'from the service'), undefined, 'from the service'],
    [named('twc.ErrorERROR', undefined, 'its detail'), undefined, 'its detail'],
    ['A finished text', undefined, 'A finished text'],
    [
      'MAINTENANCE_ERROR',
      undefined,
      `Tavrin Wallet Service is under maintenance. Please check ${env.statusPage}.`,
    ],
  ])('says of %j behind %j: %s', (error, prefix, text) => {
    expect(TestBed.inject(TwcErrorProvider).msg(error, prefix)).toBe(text);
  });
});
