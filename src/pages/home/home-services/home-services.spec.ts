/*
 * Checks that `HomeServices` follows the integrations provider after `refresh` has run. Services
 * register late and one is switched off again, and the computed lists must change without another
 * refresh.
 */
import { AppProvider } from '../../../providers/app/app.provider';
import { HomeIntegrationsProvider } from '../../../providers/home-integrations/home-integrations.provider';
import { createPage } from '../../../testing/create-page';
import { TestDevice } from '../../../testing/device';
import { HomeServices } from './home-services';

it('shows services that register after the page was shown, and hides them as the user wants', async () => {
  const device = await TestDevice.start();
  // `refresh` reads `debitcard` from this object once the cards arrive, so it has to exist.
  Object.assign(device.get(AppProvider).info, { _enabledExtensions: {} });
  const { instance } = createPage(device, HomeServices);
  instance.refresh();
  expect(instance.showGiftCards()).toBe(false);

  const integrations = device.get(HomeIntegrationsProvider);
  for (const name of ['giftcards', 'coinbase'] as const) {
    integrations.register({ name, title: name, icon: '', show: true });
  }
  expect(instance.showGiftCards()).toBe(true);
  // Gift cards are missing here because they have a flag of their own.
  expect(instance.homeIntegrations()).toMatchObject([{ name: 'coinbase' }]);

  integrations.updateConfig('coinbase', false);
  expect(instance.homeIntegrations()).toEqual([]);
  device.stop();
});
