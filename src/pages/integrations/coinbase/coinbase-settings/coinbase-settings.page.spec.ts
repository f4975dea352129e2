/*
 * Checks how the settings page ends the link to the exchange: that a logout works even when the
 * exchange rejects the link, and that its question warns of trades which would be left unfinished.
 * Each test starts with a fresh device that has logged in at the local services. The tests call
 * the methods of the page directly and read its signals, the alerts and the stored state.
 */
import { env } from '../../../../environments/environment';
import { AppProvider } from '../../../../providers/app/app.provider';
import { CoinbaseProvider } from '../../../../providers/coinbase/coinbase.provider';
import { type CoinbaseTx, ask } from '../../../../providers/coinbase/records';
import { createPage } from '../../../../testing/create-page';
import { TestDevice } from '../../../../testing/device';
import { LocalServices } from '../../../../testing/local-services';
import { CoinbaseSettingsPage } from './coinbase-settings.page';

let services: LocalServices;
let device: TestDevice;
let coinbase: CoinbaseProvider;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  device.get(AppProvider).servicesInfo = env.services;
  coinbase = device.get(CoinbaseProvider);
  coinbase.setCredentials();
  const { code, state } = await services.logIn(coinbase.getOauthCodeUrl());
  await ask((cb) => coinbase.getToken(code, state, cb));
});
afterEach(async () => {
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

function create(): CoinbaseSettingsPage {
  return createPage(device, CoinbaseSettingsPage, { drop: vi.fn(), popToRoot: vi.fn() }).instance;
}

it('lets the user log out although the exchange takes the link no more', async () => {
  // The request for a token fails as well as the one for the accounts, so the page cannot get out
  // of it with a new token.
  await services.fail(
    { path: '/v2/accounts', status: 401, body: { errors: [{ id: 'expired_token' }] } },
    { path: '/oauth/token', status: 401, body: { error: 'invalid_grant' } },
  );
  const page = create();
  page.ngOnInit();
  // `ngOnInit` does not hand out its promise, so the test has to poll for the outcome.
  await vi.waitFor(() => expect(page.isLinked()).toBe(true));
  expect(device.user.alerts).toEqual(['Error connecting to Coinbase']);
  await page.revokeToken();
  expect(await new Promise((resolve) => coinbase.isActive(resolve))).toBe(false);
});

// The fields of a row are spread last, so the `error` of the failed sale replaces the default
// `pending`.
it.each([
  ['of a sale whose coins have yet to arrive', { type: 'send', from: {}, isOrder: true }, true],
  ['of a purchase that has yet to be sent on', { type: 'buy' }, true],
  ['of no sale that ends by itself', { type: 'sell' }, false],
  ['of no sale that has failed', { type: 'send', from: {}, status: 'error' }, false],
] as const)('warns before a logout %s', async (_name, fields, isWarned) => {
  const amount = { amount: '0.01', currency: 'BTC' };
  const tx: CoinbaseTx = { id: 'a', status: 'pending', amount, ...fields };
  await ask((cb) => coinbase.savePendingTransaction(tx, {}, cb));
  // The answer is no, so the logout stops after the question, whose text is all that matters here.
  const question = vi.spyOn(device.user, 'showConfirm').mockResolvedValue(false);
  // No loading is needed first: `revokeToken` asks the provider about open trades, not the page.
  await create().revokeToken();
  const [, text] = question.mock.lastCall as unknown as string[];
  expect(text).toContain('Are you sure you would like to log out');
  expect(text.includes('will not be completed')).toBe(isWarned);
});
