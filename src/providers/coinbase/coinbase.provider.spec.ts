/*
 * Checks how an account is linked, refreshed, let go and reported on, with the real provider
 * talking to local services. The services run for the whole file, while device and provider are
 * set up anew for each test. A typical test links an account with `link`, orders a failure or a
 * delay for one path, and then asks with `init`, whose pause is skipped by a fake clock. What the
 * provider stored, asked for or counted shows whether it acted rightly.
 */
import { env } from '../../environments/environment';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { AppProvider } from '../app/app.provider';
import { FeeProvider } from '../fee/fee.provider';
import { HomeIntegrationsProvider } from '../home-integrations/home-integrations.provider';
import { PersistenceProvider } from '../persistence/persistence.provider';
import type { MemoryPersistence } from '../persistence/testing';
import { type CoinbaseLink, CoinbaseProvider } from './coinbase.provider';
import { ask } from './records';

/** At the real exchange. */

let services: LocalServices;
let device: TestDevice;
let coinbase: CoinbaseProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // Only these two timers are faked, and they still advance with real time, so waiting for the
  // services works while a test can jump over the pauses of the provider.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  device = await TestDevice.start();
  open();
});
afterEach(async () => {
  await services.fail();
  device.stop();
  vi.useRealTimers();
});
afterAll(() => services.leave());

/**
 * The refresh depends on the id in this list; the provider doesn't look at the message.
 */
const expired = { errors: [{ id: 'expired_token', message: 'The access token expired' }] };

function open(): void {
  // Must come before `setCredentials`, which returns without filling in anything if there are no
  // settings.
  device.get(AppProvider).servicesInfo = env.services;
  coinbase = device.get(CoinbaseProvider);
  coinbase.setCredentials();
}

async function link(email?: string): Promise<string> {
  // Asking for the address also stores the state that `getToken` compares, so every login needs a
  // new address.
  const { code, state } = await services.logIn(coinbase.getOauthCodeUrl(), email);
  return ask<string>((cb) => coinbase.getToken(code, state, cb));
}

/** Without the wait for the next look at the account. */
function init(): Promise<CoinbaseLink | undefined> {
  const answer = ask<CoinbaseLink>((cb) => coinbase.init(cb));
  // As long as the provider's pause between two looks. Without the jump, a second call in the same
  // test would wait out the rest of it.
  vi.advanceTimersByTime(10_000);
  return answer;
}

/** Counts from now on what the exchange is asked for. */
function watchRequests(): () => string[] {
  // The spy only watches, and the requests still go out. Clearing it drops the calls that an
  // earlier spy has counted.
  const { calls } = vi.spyOn(globalThis, 'fetch').mockClear().mock;
  return () =>
    calls
      .map(([address]) => new URL(address as string).pathname)
      .filter((path) => /v2|oauth/.test(path));
}

it('links an account, stores its tokens sealed, and forgets them', async () => {
  // Comes before the login, so that the entry exists when the new link is reported to it.
  coinbase.register();
  expect(await init()).toBeUndefined();
  const accessToken = await link();
  expect(await init()).toEqual({ accessToken, accountId: expect.any(String) as string });

  const integrations = device.get(HomeIntegrationsProvider);
  expect(integrations.get()).toMatchObject([{ name: 'coinbase', show: false, linked: true }]);
  const { storage } = device.get(PersistenceProvider) as MemoryPersistence;
  expect([...storage.texts.keys()]).toContain('coinbaseRefreshToken-livenet');
  // No stored text may contain the token in readable form.
  expect([...storage.texts.values()].join()).not.toContain(accessToken);

  vi.spyOn(console, 'error').mockReturnValue();
  // One of the four removals fails. The account must then still show as linked, so that the user
  // can log out again.
  vi.spyOn(storage, 'remove').mockRejectedValueOnce(new Error('Locked'));
  await expect(ask((cb) => coinbase.logout(cb))).rejects.toThrow('Locked');
  expect(integrations.get()).toMatchObject([{ linked: true }]);
  await ask((cb) => coinbase.logout(cb));
  expect(integrations.get()).toMatchObject([{ linked: false }]);
  expect(await init()).toBeUndefined();
});

it('takes a code only with the state of the latest login, and only once', async () => {
  const first = await services.logIn(coinbase.getOauthCodeUrl());
  // Replaces the state stored by the first login.
  const second = await services.logIn(coinbase.getOauthCodeUrl());
  const requests = watchRequests();
  // The first attempt has an outdated state, yet it uses up the stored one, as that is removed
  // before the comparison. So the second fails too, although its state was the latest.
  for (const { code, state } of [first, second, { code: second.code, state: undefined }]) {
    await expect(ask((cb) => coinbase.getToken(code, state, cb))).rejects.toContain('not started');
  }
  // All three are turned down before a request is sent, so no code reaches the exchange.
  expect(requests()).toEqual([]);
});

it('refreshes an expired token, and keeps the old ones if that fails', async () => {
  const first = await link();
  const accounts = { path: '/v2/accounts', times: 1, status: 401, body: expired };
  const refusal = { error: 'invalid_grant', error_description: 'Revoked' };
  await services.fail(accounts, { path: '/oauth/token', times: 1, status: 401, body: refusal });
  // The exchange's own error arrives as the object that it sent, while failures of the app arrive
  // as texts.
  await expect(init()).rejects.toEqual(refusal);
  // Both failures were ordered for one time only. The old tokens are replaced only after a refresh
  // has succeeded, so they still open the account.
  expect(await init()).toMatchObject({ accessToken: first });

  await services.fail(accounts);
  const { accessToken } = (await init())!;
  expect(accessToken).not.toBe(first);
  expect(await init()).toMatchObject({ accessToken });
});

it('takes no other account while trades are pending in one', async () => {
  await link();
  await init();
  const amount = { amount: '0.01', currency: 'BTC' };
  const purchase = { id: 'a', type: 'buy', status: 'pending', amount };
  await ask((cb) => coinbase.savePendingTransaction(purchase, {}, cb));
  // Logging in to the same account again is allowed in spite of the pending purchase.
  const ofAnn = await link();
  await expect(link('bob@example.com')).rejects.toContain('pending in another Coinbase account');
  // The other login failed before its tokens were stored.
  expect(await init()).toMatchObject({ accessToken: ofAnn });
  // On its way to the wallet: Bob's account would know nothing of it.
  await ask((cb) => coinbase.savePendingTransaction({ ...purchase, type: 'send' }, {}, cb));
  // Noted to show that the change of account counts as a logout, by which work under way for the
  // old one can tell that it is outdated.
  const { logouts } = coinbase;
  const ofBob = await link('bob@example.com');
  expect(await device.get(PersistenceProvider).getCoinbaseTxs('livenet')).toBeUndefined();
  expect(coinbase.logouts).toBeGreaterThan(logouts);
  expect(await init()).toMatchObject({ accessToken: ofBob });
});

it('answers all who ask within ten seconds by one look at the account', async () => {
  await link();
  const requests = watchRequests();
  const answers = [1, 2, 3].map(() => ask<CoinbaseLink>((cb) => coinbase.init(cb)));
  // The first caller is served at once. The other two come within the pause and wait for its end,
  // where one request answers both.
  await answers[0];
  expect(requests()).toEqual(['/v2/accounts']);
  vi.advanceTimersByTime(10_000);
  expect(await answers[1]).toEqual(await answers[2]);
  expect(requests()).toHaveLength(2);
});

it('logs out who has no primary bitcoin wallet', async () => {
  await link();
  // The entry is readable but no bitcoin wallet. That matters: with an unreadable entry in the
  // list the provider reports an error and keeps the link.
  const data = [{ id: 'a', primary: true, type: 'fiat', currency: { code: 'USD' } }];
  await services.fail({ path: '/v2/accounts', times: 1, body: { data } });
  await expect(init()).rejects.toMatch('Your primary account should be a BTC WALLET');
  expect(await init()).toBeUndefined();
});

it('stores no token without the other, nor one that comes after the logout', async () => {
  // An access token without the one to refresh it would leave the user stranded once it expires.
  await services.fail({ path: '/oauth/token', times: 1, body: { access_token: 'alone' } });
  await expect(link()).rejects.toBe('Could not get the access token');

  const { code, state } = await services.logIn(coinbase.getOauthCodeUrl());
  const letTokenCome = services.hold('/oauth/token');
  const requests = watchRequests();
  const token = ask<string>((cb) => coinbase.getToken(code, state, cb));
  // The logout has to fall between the request and its answer. Any earlier, the provider would not
  // yet have noted the count of logouts that it compares afterwards.
  await vi.waitFor(() => expect(requests()).toContain('/oauth/token'));
  coinbase.logout();
  letTokenCome();
  await expect(token).rejects.toBe('Could not get the access token');
  expect(await init()).toBeUndefined();
});

it('keeps new tokens until the device has room for them', async () => {
  await link();
  await services.fail({ path: '/v2/accounts', times: 1, status: 401, body: expired });
  // Fails once and then stores as usual.
  const store = vi.spyOn(device.get(PersistenceProvider), 'setCoinbaseRefreshToken');
  store.mockRejectedValueOnce(new Error('The disk is full'));
  await expect(init()).rejects.toBe('The disk is full');
  // The provider still holds the new tokens in memory, and stores them before it looks at the
  // account again.
  expect(await init()).toBeTruthy();
});

it('goes on with a refreshed link though the app ended before it had stored all of it', async () => {
  const accessToken = await link();
  await services.fail({ path: '/v2/accounts', times: 1, status: 401, body: expired });
  // The refresh token is stored first, so at this point the device has the new one beside the old
  // access token.
  const store = vi.spyOn(device.get(PersistenceProvider), 'setCoinbaseToken');
  store.mockRejectedValueOnce(new Error('The disk is full'));
  await expect(init()).rejects.toBe('The disk is full');
  // Clears what the provider held in memory. The old access token is refused now, and the stored
  // refresh token gets the next one.
  await device.restart();
  open();
  const { accessToken: next } = (await init())!;
  expect(next).not.toBe(accessToken);
});

it('leaves no token behind if the user logs out while it is stored', async () => {
  const persistence = device.get(PersistenceProvider);
  // Bound before the spy takes its place, or the call below would reach the spy again.
  const write = persistence.setCoinbaseRefreshToken.bind(persistence);
  vi.spyOn(persistence, 'setCoinbaseRefreshToken').mockImplementationOnce(async (...token) => {
    await write(...token);
    // Falls between the two writes. The provider compares the count of logouts after each, and so
    // never writes the access token.
    coinbase.logout();
  });
  await expect(link()).rejects.toBe('Could not get the access token');
  expect(await persistence.getCoinbaseToken('livenet')).toBeUndefined();
});

it('leaves no account behind if the user logs out while it is looked at', async () => {
  await link();
  const letAccountsCome = services.hold('/v2/accounts');
  const requests = watchRequests();
  const answer = init();
  await vi.waitFor(() => expect(requests()).toContain('/v2/accounts'));
  // Ends before the accounts arrive, so a late write would show up in the storage.
  await ask((cb) => coinbase.logout(cb));
  letAccountsCome();
  await answer;
  expect(await device.get(PersistenceProvider).getCoinbaseAccount('livenet')).toBeUndefined();
});

it('tells that the build has no access, and asks for nothing without token', async () => {
  // Without a client id the provider gives up before it reads any token.
  coinbase.api.credentials = {};
  await expect(init()).rejects.toBe('Coinbase is Disabled. Missing credentials.');
  await expect(ask((cb) => coinbase.api.getAccounts('', cb))).rejects.toBe('Invalid Token');
});

it.each([
  [{ errors: [{ message: 'One' }, { message: 'Two' }] }, 'One. Two. '],
  [{ errors: { message: 'Alone' } }, 'Alone'],
  [{ error: 'invalid_grant', error_description: 'Revoked' }, 'Revoked'],
  ['Invalid Token', '"Invalid Token"'],
  [undefined, ''],
])('reads the error %j', (error, text) => {
  expect(coinbase.api.getErrorsAsString(error)).toBe(text);
});

it('says that a service is down without what was sent to it', async () => {
  const token = await link();
  // Stays in force, as no number of times is given. The page is no record, so a general text takes
  // its place.
  await services.fail({ path: '/v2/user', status: 502, body: '<h1>Bad gateway</h1>' });
  await expect(ask((cb) => coinbase.api.getCurrentUser(token, cb))).rejects.toBe(
    'The service has a problem at the moment. Please try again later.',
  );
  // The same kind of page with a successful status has to fail as well.
  await services.fail({ path: '/v2/user', body: '<h1>Log in to this network</h1>' });
  await expect(ask((cb) => coinbase.api.getCurrentUser(token, cb))).rejects.toBe(
    'The service gave no readable answer',
  );
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain(token);
});

it('takes the fee of the way to a wallet off', async () => {
  // 20,000 satoshis per 1,000 bytes make 9,000 for a payout of 450 bytes, which is 0.00009 BTC. Of
  // 0.01 BTC, or 1,000,000 satoshis, 991,000 are left.
  const getFeeRate = vi.spyOn(device.get(FeeProvider), 'getFeeRate').mockResolvedValue(20_000);
  const net = () =>
    new Promise((resolve) => coinbase._getNetAmount('0.01', (...answer) => resolve(answer)));
  expect(await net()).toEqual([null, '0.00991000', '0.00009000']);
  // Exactly the fee leaves zero and passes; one satoshi less leaves a negative amount and fails.
  await ask((cb) => coinbase.checkEnoughFundsForFee('0.00009', cb));
  await expect(ask((cb) => coinbase.checkEnoughFundsForFee('0.00008999', cb))).rejects.toBe(
    'Not enough funds for fee',
  );
  getFeeRate.mockRejectedValue(new Error('offline'));
  expect(await net()).toEqual(['Could not get fee rate']);
});
