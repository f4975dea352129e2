/*
 * Drives the buying page through whole purchases against local services, and makes chosen requests
 * fail on the way. Before each test a fresh device is linked to the exchange account; `open` then
 * adds a wallet and a page, and waits for a quote. What the user would read, in alerts or in the
 * final modal, is gathered in `told`, which the tests compare.
 */
import { EnvironmentInjector, Injector, Type, createComponent } from '@angular/core';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { env } from '../../../../environments/environment';
import { AppProvider } from '../../../../providers/app/app.provider';
import { CoinbaseProvider } from '../../../../providers/coinbase/coinbase.provider';
import type { OperationHolder } from '../../../../providers/coinbase/pending-operations';
import { ask } from '../../../../providers/coinbase/records';
import { OverlayProvider } from '../../../../providers/overlay/overlay.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { RateProvider } from '../../../../providers/rate/rate.provider';
import { TestDevice } from '../../../../testing/device';
import { LocalServices } from '../../../../testing/local-services';
import { BuyCoinbasePage } from './buy-coinbase.page';

/** Bitcoin of the real exchange. */

let services: LocalServices;
let device: TestDevice;
let coinbase: CoinbaseProvider;
/** What the user was told. */
let told: string[];

beforeAll(async () => {
  services = await LocalServices.start();
  // Taken before the stub is in place. Otherwise the stub would call itself without end.
  const { setTimeout } = globalThis;
  // Waits of 8 seconds and more run 50 times faster, shorter ones as they are. The page's pause of
  // 10,000 ms between its requests thus takes 200 ms.
  vi.stubGlobal('setTimeout', (work: () => void, time = 0, ...values: []) =>
    setTimeout(work, time < 8000 ? time : time / 50, ...values),
  );
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
  told = [];
  const popup = device.get(PopupProvider);
  // Every question is answered with yes, so `buyConfirm` goes on to place the order.
  vi.spyOn(popup, 'showConfirm').mockResolvedValue(true);
  vi.spyOn(popup, 'showAlert').mockImplementation((_title, text) => {
    told.push(text!);
    return Promise.resolve();
  });
  // Reports the modal as closed at once, so that nothing waits for a user.
  vi.spyOn(device.get(OverlayProvider), 'openModal').mockImplementation((_name, ...[params]) => {
    told.push((params as { finishText: string }).finishText);
    return { closed: Promise.resolve({}) } as never;
  });
  device.get(AppProvider).servicesInfo = env.services;
  coinbase = device.get(CoinbaseProvider);
  coinbase.setCredentials();
  // The login needs the credentials set just before, and its code and state are then traded for a
  // token.
  const { code, state } = await services.logIn(coinbase.getOauthCodeUrl());
  await ask((cb) => coinbase.getToken(code, state, cb));
});
afterEach(async () => {
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

/** Ends when the purchase can be approved. */
async function open(): Promise<BuyCoinbasePage> {
  await device.createWallet({ coin: 'btc' });
  await device.get(RateProvider).whenRatesAvailable('btc');
  const environmentInjector = device.get(EnvironmentInjector as Type<EnvironmentInjector>);
  const stack = { pop: vi.fn(), popToRoot: vi.fn(), push: vi.fn() };
  // Puts the stubbed page stack in front of the device's own providers, for this page only.
  const elementInjector = Injector.create({
    providers: [{ provide: PageStack, useValue: stack }],
    parent: environmentInjector,
  });
  const page = createComponent(BuyCoinbasePage, { environmentInjector, elementInjector });
  for (const [name, value] of Object.entries({ amount: 50, currency: 'USD', coin: 'btc' })) {
    page.setInput(name, value);
  }
  // Called by hand, as a component created this way gets no view events from Ionic. The inputs
  // have to be set by then.
  page.instance.ionViewWillEnter();
  await vi.waitFor(() => expect(page.instance.quote()).toBeDefined(), 10_000);
  return page.instance;
}

it('keeps a purchase that was placed, although the exchange fails for a while', async () => {
  const page = await open();
  // Two failures stay below the five that the page puts up with while it waits for the
  // transaction, so the purchase still ends as bought.
  await services.fail(
    { path: '/buys/', times: 2, status: 500 },
    { path: '/transactions/', times: 2, status: 500 },
  );
  await page.buyConfirm();
  expect(told).toEqual(['Bought']);
  const holder: OperationHolder = {};
  coinbase.getPendingTransactions(holder);
  // One entry and not two: the order saved before the purchase is replaced by the purchase itself.
  await vi.waitFor(() => expect(Object.values(holder.data ?? {})).toHaveLength(1));
});

it('tells that a purchase was placed, if nothing more is heard of it', async () => {
  const page = await open();
  // Here the failures do not stop, and the page gives up asking at the fifth. By then the purchase
  // is placed, so the message must not sound like a refusal.
  await services.fail({ path: '/buys/', status: 500 });
  await page.buyConfirm();
  expect(told).toEqual([expect.stringContaining('still working on your purchase')]);
});

it('warns of a second purchase if the answer to the first one got lost', async () => {
  const page = await open();
  // The exchange does its work first and fails afterwards. A 502 is no refusal, so the page cannot
  // tell whether it bought anything, and says so.
  await services.fail({ path: '/buys', status: 502, body: 'Bad gateway', afterWork: true });
  await page.buyConfirm();
  expect(told).toEqual([expect.stringContaining('may have placed your purchase')]);

  // A refusal by the exchange itself is certain: nothing was bought, and its own message is shown
  // in place of the warning.
  const refusal = { errors: [{ id: 'validation_error', message: 'Too much for today' }] };
  await services.fail({ path: '/buys', status: 400, body: refusal });
  await page.buyConfirm();
  expect(told.slice(1)).toEqual(['Too much for today']);
});
