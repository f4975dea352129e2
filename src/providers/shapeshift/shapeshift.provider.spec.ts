/*
 * Tests `ShapeshiftProvider` on a simulated device against a local service, from login and token
 * storage to market requests and saved swaps. Each test gets a new device, while the service runs
 * for the whole file and is told by `services.fail` which paths shall answer badly. The provider
 * reports through callbacks, so most checks go through `answerOf`, which turns the arguments of a
 * callback into an array. Timeouts are faked, because `init` is throttled and the tests must step
 * over its window.
 */
import { enableSwaps, logInToSwaps } from '../../testing/accounts';
import { TestDevice } from '../../testing/device';
import { LocalServices } from '../../testing/local-services';
import { HomeIntegrationsProvider } from '../home-integrations/home-integrations.provider';
import { HttpRequestsProvider } from '../http-requests/http-requests.provider';
import { Keys } from '../persistence/keys';
import { PersistenceProvider } from '../persistence/persistence.provider';
import type { MemoryPersistence } from '../persistence/testing';
import { type ShiftRecord, ShapeshiftProvider } from './shapeshift.provider';

/** The client talks to the real local service. */

const SHIFT: ShiftRecord = {
  address: '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu',
  withdrawal: '3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC',
  date: 1_700_000_000_000,
  amount: '0.015 BTC',
  rate: '41.2 BCH per BTC',
  title: 'BTC to BCH',
  status: 'no_deposits',
  transaction: null,
  incomingCoin: null,
  incomingType: null,
  outgoingCoin: null,
  outgoingType: null,
};

let services: LocalServices;
let device: TestDevice;
let swaps: ShapeshiftProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  // The clock goes on by itself too, as the requests wait for it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  await setUp();
});
afterEach(async () => {
  device.stop();
  vi.useRealTimers();
  await services.fail();
});
afterAll(() => services.leave());

/**
 * Needed again after a restart, so that `swaps` is the provider of the new run and not the one
 * from before.
 */
async function setUp(): Promise<void> {
  await enableSwaps(device);
  swaps = device.get(ShapeshiftProvider);
}

type Answer<T> = [error?: unknown, result?: T];

/**
 * Keeps the number of arguments: `[]` means that the callback got none, as when no account is
 * linked, while `[null, result]` is a success. An error handed to the callback resolves the
 * promise too, and does not reject it.
 */
function answerOf<T>(ask: (cb: (...answer: Answer<T>) => void) => void): Promise<Answer<T>> {
  return new Promise((resolve) => ask((...answer) => resolve(answer)));
}

const init = () => answerOf<{ accessToken: string }>((done) => swaps.init(done));
const storedToken = () => new Promise((resolve) => swaps.getStoredToken(resolve));
const areOwn = (states: (string | null | undefined)[]) =>
  Promise.all(states.map((state) => swaps.isOwnLogin(state)));
const isLinked = () => device.get(HomeIntegrationsProvider).get()[0].linked;

it('links an account, keeps its token sealed, and ends the link', async () => {
  await new Promise<void>((resolve) => swaps.isActive(() => resolve()));
  swaps.register();
  // `register` reads the stored token before it adds the entry, so the entry appears a little
  // later.
  await vi.waitFor(() => expect(isLinked()).toBe(false));
  expect(swaps.getOauthCodeUrl()).toMatch(
    /^http:\/\/localhost:3236\/oauth\/authorize\?response_type=code&scope=users:read&client_id=fernwick&redirect_uri=fernwick:\/\/shapeshift&state=[\da-f]{40}$/,
  );
  // A second call gives the same state, as it is kept until a login has used it. Its 20 random
  // bytes make the 40 hex digits matched above.
  const state = new URL(swaps.getOauthCodeUrl()).searchParams.get('state');
  expect(await areOwn([state, 'x', null, undefined])).toEqual([true, false, false, false]);
  const accessToken = await logInToSwaps(device);
  expect([isLinked(), await storedToken()]).toEqual([true, accessToken]);
  // A state serves once: `getToken` forgets it in memory and in storage. A missing state is
  // refused before any comparison, so it cannot match the state that is now missing as well.
  expect(await areOwn([state, undefined])).toEqual([false, false]);
  const { texts } = (device.get(PersistenceProvider) as MemoryPersistence).storage;
  expect(texts.get('shapeshiftToken-livenet')).not.toContain(accessToken);
  expect(await init()).toEqual([null, { accessToken }]);
  const [, account] = await answerOf<object>((done) => swaps.getAccount(accessToken, done));
  expect(account).toMatchObject({ data: { username: 'Ann', email: 'ann@example.com' } });

  const { storage } = device.get(PersistenceProvider) as MemoryPersistence;
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(storage, 'remove').mockRejectedValueOnce(new Error('Locked'));
  // Without a token, `logout` does not revoke anything at the service, so the account can still be
  // used below. As the removal fails, the link stays and the callback gets the error.
  const [failure] = await answerOf((done) => swaps.logout(undefined, done));
  expect([failure, isLinked()]).toEqual([new Error('Locked'), true]);
  await answerOf((done) => swaps.logout(accessToken, done));
  expect([isLinked(), await storedToken()]).toEqual([false, undefined]);
  // The callback of `logout` waits for the local removal but not for the revocation, so this asks
  // until the service refuses the token.
  await vi.waitFor(async () => {
    const [error] = await answerOf((done) => swaps.getAccount(accessToken, done));
    expect(swaps.parseError({ error })).toBe('Please log in again');
  });
});

it('knows its login after the phone has ended the app meanwhile', async () => {
  const state = new URL(swaps.getOauthCodeUrl()).searchParams.get('state');
  await device.restart();
  await setUp();
  // The new provider has no state in memory and falls back on the one that `getOauthCodeUrl`
  // stored.
  expect(await areOwn([state, 'x', undefined])).toEqual([true, false, false]);
  await logInToSwaps(device);
  expect(await areOwn([state])).toEqual([false]);
});

it('tests the link once in ten seconds, and answers all who ask', async () => {
  // No account is linked yet, so the answer is empty. This call also opens the 10-second window
  // into which the next two fall.
  expect(await init()).toEqual([]);
  const accessToken = await logInToSwaps(device);
  const answered = vi.fn();
  for (let i = 0; i < 2; i++) swaps.init(answered);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(answered).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(5_000);
  // Both callers were queued and are answered by one test of the link, at 5,000 + 5,000 ms. The
  // request itself still takes a moment after the timer.
  await vi.waitFor(() => expect(answered).toHaveBeenCalledTimes(2));
  expect(answered).toHaveBeenLastCalledWith(null, { accessToken });
});

it.each([
  ['on Android', false],
  ['on iOS', true],
])('%s, keeps the token unless the service refuses it', async (_, isIOS) => {
  // On iOS a failure comes without its status, so a refusal has to be recognised by the error that
  // the body names.
  Object.assign(device.get(HttpRequestsProvider), { isIOS });
  const account = { email: 'bob@example.com', username: 'Bob', verified: false };
  const token = await logInToSwaps(device, account);
  expect(await init()).toEqual(['unverified_account']);
  expect(await storedToken()).toBe(token);
  await services.fail({ path: '/oauth/token/details', status: 503 });
  // Steps over the window of `init`; otherwise the next call would be held back until it ends.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await init()).toHaveLength(1);
  // A lost connection has status 0 and names no error, so it is not taken for a refusal and the
  // token stays.
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await init()).toHaveLength(1);
  expect(await storedToken()).toBe(token);
  // Status 401 lies within 400 to 499, and the body names an error, so both ways of telling a
  // refusal lead to a logout. The caller gets the body as it came.
  await services.fail({ path: '/oauth/token/details', status: 401, body: { error: 'expired' } });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await init()).toEqual([{ error: 'expired' }]);
  expect(await storedToken()).toBeUndefined();
});

it('is disabled without credentials', async () => {
  swaps.credentials = {};
  expect(await init()).toEqual(['ShapeShift is Disabled. Missing credentials.']);
  // Without a network name, the callback gets nothing and the storage is not asked.
  expect(await storedToken()).toBeUndefined();
  expect(await answerOf((done) => swaps.getToken('x', done))).toEqual([expect.any(String)]);
});

it('refuses market information that would let any amount pass', async () => {
  const ask = () => answerOf<object>((done) => swaps.getMarketInfo('btc_bch', done));
  expect(await ask()).toEqual([null, expect.objectContaining({ pair: 'btc_bch' })]);
  // The first body lacks all the figures, and its own error is passed on. The second lacks
  // `maxLimit` and `minerFee` and names no error, so the general message takes its place.
  for (const [body, error] of [
    [{ error: 'Closed' }, 'Closed'],
    [{ rate: '40', minimum: 1 }, 'The market information is incomplete'],
  ]) {
    await services.fail({ path: '/marketinfo', body, times: 1 });
    expect(await ask()).toEqual([error]);
  }
});

it('tells a lost connection, and takes no page of a gateway or a network for an answer', async () => {
  const page = '<h1>Bad gateway</h1>';
  await services.fail(
    { path: '/marketinfo', status: 502, body: page },
    { path: '/txStat', body: page },
    { path: '/sendamount', body: { success: { deposit: SHIFT.address } } },
  );
  // Only the first request loses its connection. The second reaches the service and gets the 502
  // page, whose text must not be shown to the user.
  vi.spyOn(window, 'fetch').mockRejectedValueOnce(new TypeError('Failed to fetch'));
  for (const text of [
    'Network error',
    'The service has a problem at the moment. Please try again later.',
  ]) {
    const [failure] = await answerOf((done) => swaps.getMarketInfo('btc_bch', done));
    expect(swaps.parseError(failure)).toBe(text);
  }
  const status = await answerOf((done) => swaps.getStatus(SHIFT.address, 'x', done));
  expect(status).toEqual(['The answer holds no status']);
  const request = { withdrawal: '', returnAddress: '', pair: 'btc_bch', token: 'x' };
  const offer = await answerOf((done) => swaps.sendamount({ ...request, depositAmount: 1 }, done));
  // The offer has a deposit address but no `withdrawalAmount`, so it is withheld, although the
  // service named no error.
  expect(offer).toEqual([undefined, undefined]);
});

it('keeps every swap that is saved at the same time', async () => {
  const save = (shift: ShiftRecord, opts?: object) =>
    answerOf((done) => swaps.saveShapeshift(shift, opts, done));
  // An address that is also a special property name. The provider writes it as a computed key in
  // an object literal, which makes an ordinary entry; a plain assignment would set the prototype
  // and lose the swap.
  const other = { ...SHIFT, address: '__proto__' };
  // Both swaps lie in one stored map. If the saves did not take turns, both could read it empty,
  // and the later write would drop the other swap.
  await Promise.all([save(SHIFT), save(other, { status: 'failed', error: 'Late' })]);
  const read = async () => (await answerOf<object>((done) => swaps.getShapeshift(done)))[1];
  expect(Object.entries((await read())!)).toEqual([
    [SHIFT.address, SHIFT],
    ['__proto__', { ...other, status: 'failed', error: 'Late' }],
  ]);
  await Promise.all([save(SHIFT, { remove: true }), save(other, { remove: true })]);
  // A late status for a removed swap is ignored. Removal is remembered by object, not by address,
  // which is why the copy of `SHIFT` saved further down is stored again.
  await save(SHIFT, { status: 'complete' });
  expect(await read()).toEqual({});

  device.storage.texts.set('shapeShift-livenet', '{broken');
  await save({ ...SHIFT });
  expect(await read()).toEqual({ [SHIFT.address]: SHIFT });
  // The unreadable text is kept as a copy, and the save starts from an empty map.
  expect(await device.storage.copiesOf(Keys.SHAPESHIFT('livenet'))).toEqual(['{broken']);
});

// `parseError` prefers `error_description`, then the message of a nested error, then the body
// itself. So 'Code used' wins over 'x', and 'Gone', which has neither, is returned as it is.
it.each([
  [undefined, 'Unknow Error'],
  [{}, 'Unknow Error'],
  [{ message: 'No answer' }, 'No answer'],
  [{ error: { error: 'x', error_description: 'Code used' } }, 'Code used'],
  [{ error: { error: { message: 'Closed' } } }, 'Closed'],
  [{ error: 'Gone' }, 'Gone'],
  ['Text', 'Text'],
])('reads the failure %o', (failure, text) => {
  expect(swaps.parseError(failure)).toBe(text);
});
