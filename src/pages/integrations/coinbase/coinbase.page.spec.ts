/*
 * Runs the exchange page against local services, from a refused code to a purchase that outlives a
 * lost login. The services start once for all tests, while each test gets a fresh device. Pages
 * are created with a mocked page stack, so leaving the page shows up as a call to `pop`. The last
 * test is one long sequence in which each step builds on what the steps before it stored.
 */
import { env } from '../../../environments/environment';
import { AppProvider } from '../../../providers/app/app.provider';
import { type CoinbaseLink, CoinbaseProvider } from '../../../providers/coinbase/coinbase.provider';
import type { OperationHolder } from '../../../providers/coinbase/pending-operations';
import { type Answer, type Trade, ask } from '../../../providers/coinbase/records';
import { FeeProvider } from '../../../providers/fee/fee.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { createPage } from '../../../testing/create-page';
import { TestDevice } from '../../../testing/device';
import { LocalServices } from '../../../testing/local-services';
import { CoinbasePage } from './coinbase.page';

let services: LocalServices;
let device: TestDevice;
/**
 * One object serves all the tests, so a test that counts calls has to clear them first.
 */
const stack = { pop: vi.fn(), removeBeneath: vi.fn() };

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
});
afterEach(() => {
  device.stop();
  vi.useRealTimers();
});
afterAll(() => services.leave());

const create = () => createPage(device, CoinbasePage, stack);

// No token is stored, but without a client id the page runs `init` instead of sending the code.
// Its failure is first told and then leads off the page.
it('leaves a build without the exchange alone when a link leads there', async () => {
  const tell = vi.spyOn(device.get(PopupProvider), 'showAlert').mockResolvedValue();
  const page = create();
  page.setInput('code', 'of-somebody-else');
  void page.instance.ionViewWillEnter();
  await vi.waitFor(() => expect(tell).toHaveBeenCalled());
  expect(tell.mock.calls[0][1]).toContain('Coinbase is Disabled');
  await vi.waitFor(() => expect(stack.pop).toHaveBeenCalled());
});

it('offers a new login after a code that was refused', async () => {
  const { instance: page } = create();
  page.getAuthenticateUrl();
  expect(page.showOauthForm()).toBe(true);
  await page.submitOauthCode('mistyped', undefined);
  expect(device.user.alerts).toEqual(['Error connecting to Coinbase']);
  expect(page.showOauthForm()).toBe(false);
});

it('takes a new login when the exchange refuses the link, and goes on with a purchase', async () => {
  // Fakes just the two timeout functions, so dates stay real. The fake clock also moves along with
  // real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const app = device.get(AppProvider);
  app.servicesInfo = env.services;
  app.info = { nameCase: 'Fernwick' } as AppProvider['info'];
  vi.spyOn(device.get(FeeProvider), 'getFeeRate').mockResolvedValue(20_000);
  const coinbase = device.get(CoinbaseProvider);
  coinbase.setCredentials();
  /** Lets the pauses between looks at the account pass. */
  const until = (check: () => void) =>
    vi.waitFor(
      () => {
        // Each try moves the clock by ten seconds before it checks, so a pause that began after
        // one try can end in the next.
        vi.advanceTimersByTime(10_000);
        check();
      },
      { timeout: 10_000 },
    );

  const { instance: page } = create();
  const first = await services.logIn(page.getAuthenticateUrl());
  await page.submitOauthCode(first.code, first.state);
  const token = page.accessToken()!;
  const { accountId } = await ask<CoinbaseLink>((cb) => {
    coinbase.init(cb);
    vi.advanceTimersByTime(10_000);
  });
  const amount = { amount: '0.01', currency: 'BTC' };
  const { data } = await ask<Answer<Trade>>((cb) =>
    coinbase.api.buyRequest(token, accountId, { ...amount, commit: true }, cb),
  );
  const purchase = { id: data.id!, type: 'buy', status: 'pending', amount, isOrder: true } as const;
  const toAddr = '1BoatSLRHtKNngkdXEeobR76b53LETtpyT';
  await ask((cb) => coinbase.savePendingTransaction({ ...purchase, toAddr }, {}, cb));

  // The account request is refused once, and the answer to the token request that follows is lost
  // although the service did its work. The stored tokens are then out of date.
  const expired = { errors: [{ id: 'expired_token', message: 'The access token expired' }] };
  await services.fail(
    { path: '/v2/accounts', times: 1, status: 401, body: expired },
    { path: '/oauth/token', times: 1, status: 502, afterWork: true },
  );
  stack.pop.mockClear();
  void page.ionViewWillEnter();
  await until(() => expect(stack.pop).toHaveBeenCalledOnce());
  // The first entry met a passing failure and left the page. This one finds the tokens refused, so
  // the page drops its token and stays, which is why `pop` still counts one call.
  void page.ionViewWillEnter();
  await until(() => expect(page.accessToken()).toBeUndefined());
  expect(stack.pop).toHaveBeenCalledOnce();

  // Stands for the link back to the app: the old page began the login, and a new one receives its
  // code and state as inputs.
  const next = create();
  const second = await services.logIn(page.getAuthenticateUrl());
  next.setInput('code', second.code);
  next.setInput('state', second.state);
  void next.instance.ionViewWillEnter();
  await until(() => expect(next.instance.accessToken()).toBeTruthy());
  await services.mine('btc');
  const holder: OperationHolder = {};
  // Reads the list anew on each try. The match also fixes its length: the stored buy has to end as
  // one send to the address, not as a second entry beside it.
  await until(() => {
    coinbase.getPendingTransactions(holder);
    expect(Object.values(holder.data ?? {})).toMatchObject([
      { type: 'send', to: { address: toAddr } },
    ]);
  });
});
