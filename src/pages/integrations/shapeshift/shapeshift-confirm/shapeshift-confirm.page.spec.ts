import { EnvironmentInjector, Injector, Type, createComponent } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { env } from '../../../../environments/environment';
import type { Wallet } from '../../../../models/wallet';
import { AppProvider, type ServicesInfo } from '../../../../providers/app/app.provider';
import { PopupProvider } from '../../../../providers/popup/popup.provider';
import { RateProvider } from '../../../../providers/rate/rate.provider';
import { ShapeshiftProvider } from '../../../../providers/shapeshift/shapeshift.provider';
import { WalletProvider } from '../../../../providers/wallet/wallet.provider';
import { TestDevice } from '../../../../testing/device';
import { LocalServices } from '../../../../testing/local-services';
import { ShapeshiftConfirmPage } from './shapeshift-confirm.page';

/** A swap at the real local service. */

let services: LocalServices;
let device: TestDevice;

beforeAll(async () => {
  services = await LocalServices.start();
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
});
afterEach(async () => {
  await services.fail();
  device.stop();
});
afterAll(() => services.leave());

async function logIn(): Promise<void> {
  const settings = (await (await fetch(env.swaps.api)).json()) as ServicesInfo;
  device.get(AppProvider).servicesInfo = settings;
  const swaps = device.get(ShapeshiftProvider);
  swaps.setCredentials();
  const response = await fetch(swaps.getOauthCodeUrl(), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email: 'ann@example.com', username: 'Ann', verified: true }),
  });
  const [, code] = /value="(\w+)"/.exec(await response.text())!;
  await new Promise((resolve) => swaps.getToken(code, resolve));
}

async function fund(coin: CoinCode, amount: number): Promise<Wallet> {
  const wallet = await device.createWallet({ coin });
  await services.fund(coin, await device.get(WalletProvider).getAddress(wallet), amount);
  await services.mine(coin);
  await device.get(WalletProvider).fetchStatus(wallet, { force: true });
  await device.get(RateProvider).whenRatesAvailable(coin);
  return wallet;
}

it('keeps a swap whose payment may have been sent, and says so', async () => {
  await logIn();
  const [from, to] = [await fund('btc', 25_000_000), await fund('bch', 10_000_000)];
  const popup = device.get(PopupProvider);
  vi.spyOn(popup, 'showConfirm').mockResolvedValue(true);
  const tell = vi.spyOn(popup, 'showAlert').mockResolvedValue();
  const environmentInjector = device.get(EnvironmentInjector as Type<EnvironmentInjector>);
  const elementInjector = Injector.create({
    providers: [{ provide: PageStack, useValue: { pop: vi.fn() } }],
    parent: environmentInjector,
  });
  const page = createComponent(ShapeshiftConfirmPage, { environmentInjector, elementInjector });
  const params = { id: from.id, toWalletId: to.id, amount: 0.02, useSendMax: false };
  for (const [name, value] of Object.entries(params)) page.setInput(name, value);
  await page.instance.ionViewDidEnter();
  expect(tell.mock.calls).toEqual([]);

  const walletProvider = device.get(WalletProvider);
  const pay = walletProvider.publishAndSign.bind(walletProvider);
  vi.spyOn(walletProvider, 'publishAndSign').mockImplementationOnce(async (...payment) => {
    await pay(...payment);
    await services.fail({ path: '/removeTxProposal', status: 500 });
    throw new Error('CONNECTION_ERROR');
  });
  await page.instance.confirmTx();
  expect(tell.mock.calls).toEqual([['Error', expect.stringContaining('may have been sent')]]);
  const shifts = await new Promise<object | undefined>((resolve) =>
    device.get(ShapeshiftProvider).getShapeshift((_error, shifts) => resolve(shifts)),
  );
  expect(Object.keys(shifts!)).toHaveLength(1);
});
