/*
 * Takes one provider through registering, linking and hiding services, so each expectation rests
 * on the state that the lines before it left behind.
 */
import { TestBed } from '@angular/core/testing';
import { ConfigProvider } from '../config/config.provider';
import { HomeIntegrationsProvider, IntegrationName } from './home-integrations.provider';

it('keeps what the integrations tell of themselves', async () => {
  const config = TestBed.inject(ConfigProvider);
  await config.load();
  const integrations = TestBed.inject(HomeIntegrationsProvider);
  const register = (name: IntegrationName, title: string) =>
    integrations.register({ name, title, icon: '', show: true });
  expect(integrations.shouldShowInHome('coinbase')).toBe(false);
  register('shapeshift', 'ShapeShift');
  register('debitcard', 'Card');
  register('coinbase', 'Coinbase');
  // This second coinbase entry is ignored, so its title never shows. The order below follows
  // `name`, not `title`: by title, Card would come first.
  register('coinbase', 'Another');
  expect(integrations.get().map(({ title }) => title)).toEqual(['Coinbase', 'Card', 'ShapeShift']);

  expect(integrations.shouldShowInHome('debitcard')).toBe(true);
  // A debit card leaves the home screen once it is linked; the other services stay.
  integrations.updateLink('debitcard', ['card']);
  expect(integrations.shouldShowInHome('debitcard')).toBe(false);

  integrations.updateLink('coinbase', 'token');
  integrations.updateLink('shapeshift', 'token');
  // ShapeShift is linked but hidden now, which leaves Coinbase as the one available exchange.
  integrations.showInHome('shapeshift', false);
  expect(config.get().showIntegration).toMatchObject({ giftcards: true, shapeshift: false });
  expect(integrations.getAvailableExchange()).toEqual([integrations.get()[0]]);
  integrations.updateLink('coinbase', null);
  expect(integrations.getAvailableExchange()).toEqual([]);
});
