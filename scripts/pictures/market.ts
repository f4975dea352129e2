/*
 * Brings the market and news tabs into the states to be pictured: a chosen currency, empty lists,
 * searches and pages that are still loading. Loading is held by routes that never answer,
 * emptiness by an empty answer or empty storage. What the app asks for or reads at its start is
 * prepared first and then takes effect through a reload.
 */
import type { Page } from '@playwright/test';
import { push } from '../../e2e/app';
import { pushPage } from '../../e2e/wallets';
import type { Screen } from './screens';

/** The tabs that show what others publish: prices, news and shops. */
export const MARKET: Screen[] = [
  { name: 'market-bitcoin', open: (page) => chooseCurrency(page, 'BTC') },
  { name: 'market-rupiah', open: (page) => chooseCurrency(page, 'IDR') },
  {
    name: 'market-currency-none',
    open: async (page) => {
      await openCurrencies(page);
      // A text meant to match no currency, which leaves the list empty.
      await page.getByRole('searchbox').fill('none of these');
    },
  },
  {
    name: 'market-favorites-none',
    open: async (page) => {
      // Storage is written before the reload, so that the app starts with an empty list of
      // favorites.
      await page.evaluate(() => {
        localStorage.setItem('view:favList', '[]');
        localStorage.setItem('view:instruction', 'false');
      });
      await page.reload();
      // The list has to be there before the filter is pressed, so that the empty view comes from
      // the filter and not from loading.
      await lines(page).first().waitFor();
      await market(page).getByRole('button', { name: 'Favorites' }).click();
    },
  },
  {
    name: 'market-opening',
    open: async (page) => {
      // A handler that does nothing leaves the request open, so the row tapped below keeps its
      // spinner.
      await page.route('**/GetValidCalculators', () => undefined);
      await page.reload();
      await lines(page).nth(2).click();
      await market(page).locator('ion-item ion-spinner').waitFor();
    },
  },
  {
    name: 'market-statistics',
    open: async (page) => {
      await push(page, 'UserstatsPage');
      await page.locator('page-userstats table').waitFor();
    },
    height: 1400,
  },
  {
    name: 'market-loading',
    open: async (page) => {
      // Set before the reload to catch the first request for the list. The reload still finishes,
      // as the load event doesn't wait for requests made by scripts.
      await page.route('**/GetTopCoins', () => undefined);
      await page.reload();
      await market(page).locator('.state').waitFor();
    },
  },
  {
    name: 'news-loading',
    open: async (page) => {
      await page.route('**/wp-json/**', () => undefined);
      await page.getByRole('tab', { name: 'News' }).click();
      await page.locator('page-news .state').waitFor();
    },
  },
  {
    name: 'news-none',
    open: async (page) => {
      // Answered with an empty list, unlike the loading picture, so the page gets to say that
      // there is no news.
      await page.route('**/wp-json/**', (route) => route.fulfill({ json: [] }));
      await page.getByRole('tab', { name: 'News' }).click();
      await page.getByText('No news yet').waitFor();
    },
  },
  {
    name: 'news-categories',
    open: async (page) => {
      await page.getByRole('tab', { name: 'News' }).click();
      await pushPage(page, 'NewsmenuPage');
      await page.getByText('All News').waitFor();
    },
  },
  {
    name: 'news-search',
    open: async (page) => {
      await page.getByRole('tab', { name: 'News' }).click();
      await pushPage(page, 'NewssearchPage');
      await page.getByRole('searchbox').fill('phrase');
      await page.locator('page-newssearch ion-card').first().waitFor();
    },
  },
];

/**
 * Locators are looked up anew at each use, so both helpers still work after a reload.
 */
const market = (page: Page) => page.locator('page-topcoins');
const lines = (page: Page) => market(page).locator('ion-item-sliding');

async function openCurrencies(page: Page): Promise<void> {
  await market(page)
    .getByRole('button', { name: /Currency/ })
    .click();
  await page.locator('page-topcoins-currency ion-item').first().waitFor();
}

async function chooseCurrency(page: Page, isoCode: string): Promise<void> {
  await openCurrencies(page);
  // The code is sought in its brackets, as in "(BTC)", so that letters within a currency's name
  // don't match.
  await page.locator('page-topcoins-currency').getByText(`(${isoCode})`).click();
  // The list of prices is ready only when its first price carries the new code; before that it
  // could still show the old currency.
  await market(page).locator('.price').first().getByText(isoCode).waitFor();
}
