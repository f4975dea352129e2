/*
 * Checks which address is read from the settings, what `init` makes of one kept for a single
 * wallet, and that a change reaches the wallet service for each wallet. The first two need only
 * the config. The last creates two wallets against the local services, which start once for all
 * tests, and reads the address back from each wallet's status.
 */
import { TestBed } from '@angular/core/testing';
import type { Status } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { LocalServices } from '../../testing/local-services';
import type { Config } from '../config/config-default';
import { ConfigProvider } from '../config/config.provider';
import { KeyProvider } from '../key/key.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { answerOf } from '../twc/answer-of';
import { EmailNotificationsProvider } from './email-notifications.provider';

const on = (email: string | null) => ({ enabled: true, email });
const off = { enabled: false, email: 'a@example.org' };

let services: LocalServices;
let config: ConfigProvider;
let emails: EmailNotificationsProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});

beforeEach(async () => {
  config = TestBed.inject(ConfigProvider);
  await config.load();
  emails = TestBed.inject(EmailNotificationsProvider);
});

afterAll(() => services.leave());

// The settings are passed in, so the stored config plays no part. Being switched off wins over any
// older address, an empty address falls through to `emailFor`, and null entries there are skipped.
it.each<[Partial<Config>, string | undefined]>([
  [{ emailNotifications: on('a@example.org') }, 'a@example.org'],
  [{ emailNotifications: off, emailFor: { a: 'old@example.org' } }, undefined],
  [{ emailNotifications: on(''), emailFor: { a: null!, b: 'b@example.org' } }, 'b@example.org'],
  [{ emailNotifications: on(null), emailFor: null }, undefined],
  [{ emailFor: { a: 'old@example.org' } }, 'old@example.org'],
])('reads from %j: %s', (settings, email) => {
  expect(emails.getEmailIfEnabled(settings)).toBe(email);
});

// Only the first case changes anything. In the second no address is found, so `updateEmail`
// returns early and the setting stays enabled without one. In the third `init` stops because
// notifications are off.
it.each<[Partial<Config>, Partial<Config>]>([
  [
    { emailNotifications: on(''), emailFor: { a: 'old@example.org' } },
    { emailNotifications: on('old@example.org'), emailFor: null },
  ],
  [{ emailNotifications: on('') }, { emailNotifications: on('') }],
  [
    { emailNotifications: { enabled: false, email: '' }, emailFor: { a: 'old@example.org' } },
    { emailNotifications: { enabled: false, email: '' }, emailFor: { a: 'old@example.org' } },
  ],
])('makes at start of %j: %j', (before, after) => {
  config.set(before);
  emails.init();
  expect(config.get()).toMatchObject(after);
});

it('tells the wallet service where to write about every wallet', async () => {
  await TestBed.inject(KeyProvider).load();
  const profiles = TestBed.inject(ProfileProvider);
  profiles.createProfile();
  const create = (coin: 'btc' | 'bch') => profiles.createDefaultWallet(true, { coin });
  const wallets = [await create('btc'), await create('bch')];
  // One wallet is hidden, and its address is still expected to follow.
  await profiles.toggleHideWalletFlag(wallets[0].id);
  const emailOf = async (wallet: Wallet) =>
    (await answerOf<Status>((done) => wallet.getStatus({}, done))).preferences.email;
  // `updateEmail` returns before the service has been told, so the status is asked again until it
  // fits, for up to five seconds.
  const expectEmail = (email: string) =>
    vi.waitFor(async () => {
      expect(await Promise.all(wallets.map(emailOf))).toEqual([email, email]);
    }, 5000);

  emails.updateEmail({ enabled: true, email: 'a@example.org' });
  expect(config.get().emailNotifications).toEqual(on('a@example.org'));
  await expectEmail('a@example.org');

  // Without an address the call is ignored, even though it says to switch off.
  emails.updateEmail({ enabled: false, email: '' });
  expect(config.get().emailNotifications).toEqual(on('a@example.org'));
  // Any text that isn't empty will do to switch off, since null is stored in its place.
  emails.updateEmail({ enabled: false, email: 'any' });
  expect(config.get().emailNotifications).toEqual({ enabled: false, email: null });
  await expectEmail('');
  for (const wallet of wallets) wallet.removeAllListeners();
});
