import { EnvironmentInjector, Injector, Type, createComponent } from '@angular/core';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { TestDevice } from '../../../testing/device';
import { CoinbasePage } from './coinbase.page';

let device: TestDevice;
const stack = { pop: vi.fn() };

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  device = await TestDevice.start();
});
afterEach(() => device.stop());

function create() {
  const environmentInjector = device.get(EnvironmentInjector as Type<EnvironmentInjector>);
  const elementInjector = Injector.create({
    providers: [{ provide: PageStack, useValue: stack }],
    parent: environmentInjector,
  });
  return createComponent(CoinbasePage, { environmentInjector, elementInjector });
}

it('leaves a build without the exchange alone when a link leads there', async () => {
  const tell = vi.spyOn(device.get(PopupProvider), 'showAlert').mockResolvedValue();
  const page = create();
  page.setInput('code', 'of-somebody-else');
  page.instance.ionViewWillEnter();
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
