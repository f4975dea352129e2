import { EnvironmentInjector, Injector, Type, createComponent } from '@angular/core';
import { PageStack } from '../../../../components/page-stack/page-stack.directive';
import { env } from '../../../../environments/environment';
import { AppProvider } from '../../../../providers/app/app.provider';
import { CoinbaseProvider } from '../../../../providers/coinbase/coinbase.provider';
import { ask } from '../../../../providers/coinbase/records';
import { TestDevice } from '../../../../testing/device';
import { LocalServices } from '../../../../testing/local-services';
import { CoinbaseSettingsPage } from './coinbase-settings.page';

it('lets the user log out although the exchange takes the link no more', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const services = await LocalServices.start();
  const device = await TestDevice.start();
  device.get(AppProvider).servicesInfo = env.services;
  const coinbase = device.get(CoinbaseProvider);
  coinbase.setCredentials();
  const { code, state } = await services.logIn(coinbase.getOauthCodeUrl());
  await ask((cb) => coinbase.getToken(code, state, cb));
  await services.fail(
    { path: '/v2/accounts', status: 401, body: { errors: [{ id: 'expired_token' }] } },
    { path: '/oauth/token', status: 401, body: { error: 'invalid_grant' } },
  );

  const environmentInjector = device.get(EnvironmentInjector as Type<EnvironmentInjector>);
  const elementInjector = Injector.create({
    providers: [{ provide: PageStack, useValue: { popToRoot: vi.fn() } }],
    parent: environmentInjector,
  });
  const page = createComponent(CoinbaseSettingsPage, { environmentInjector, elementInjector });
  page.instance.ngOnInit();
  await vi.waitFor(() => expect(page.instance.isLinked()).toBe(true));
  expect(device.user.alerts).toEqual(['Error connecting to Coinbase']);
  await page.instance.revokeToken();
  expect(await new Promise((resolve) => coinbase.isActive(resolve))).toBe(false);

  await services.fail();
  device.stop();
  await services.leave();
});
