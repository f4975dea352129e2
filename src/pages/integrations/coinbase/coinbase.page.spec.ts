import { EnvironmentInjector, Injector, Type, createComponent } from '@angular/core';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { TestDevice } from '../../../testing/device';
import { CoinbasePage } from './coinbase.page';

it('leaves a build without the exchange alone when a link leads there', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const device = await TestDevice.start();
  const tell = vi.spyOn(device.get(PopupProvider), 'showAlert').mockResolvedValue();
  const environmentInjector = device.get(EnvironmentInjector as Type<EnvironmentInjector>);
  const stack = { pop: vi.fn() };
  const elementInjector = Injector.create({
    providers: [{ provide: PageStack, useValue: stack }],
    parent: environmentInjector,
  });
  const page = createComponent(CoinbasePage, { environmentInjector, elementInjector });
  page.setInput('code', 'of-somebody-else');
  page.instance.ionViewWillEnter();
  await vi.waitFor(() => expect(tell).toHaveBeenCalled());
  expect(tell.mock.calls[0][1]).toContain('Coinbase is Disabled');
  await vi.waitFor(() => expect(stack.pop).toHaveBeenCalled());
  device.stop();
});
