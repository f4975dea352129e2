import type { Page } from '@playwright/test';
import fastify from 'fastify';
import { push } from '../../e2e/app';
import type { TopcoinsPage } from '../../src/pages/trader/topcoins/topcoins.page';
import { addRateRoutes } from '../../services/rates/routes';
import { addTradingRoutes } from '../../services/trading-service/routes';
import type { Screen } from './screens';

const WITH_SERVICE: Screen[] = [
  { name: 'market', open: (page) => lines(page).nth(5).waitFor() },
  {
    name: 'market-scrolled',
    open: async (page) => {
      await lines(page).last().scrollIntoViewIfNeeded();
      await market(page).locator('.strip').waitFor();
    },
  },
  { name: 'market-bitcoin', open: (page) => chooseCurrency(page, 'BTC') },
  { name: 'market-rupiah', open: (page) => chooseCurrency(page, 'IDR') },
  {
    name: 'market-wallets',
    open: async (page) => {
      await market(page).locator('ion-select').click();
      await page.locator('ion-popover').getByText('Nexo Hot Wallets').click();
      await market(page).getByText('BTC.N').waitFor();
    },
  },
  { name: 'market-exchange', open: (page) => market(page).locator('ion-select').click() },
  {
    name: 'market-search',
    open: async (page) => {
      await market(page).getByRole('button', { name: 'Search' }).click();
      await market(page).getByRole('searchbox').fill('b');
    },
  },
  {
    name: 'market-swiped',
    open: async (page) => {
      await lines(page).nth(4).waitFor();
      await market(page).getByText('4', { exact: true }).waitFor();
      await lines(page)
        .nth(4)
        .evaluate((line: HTMLIonItemSlidingElement) => line.open('end'));
    },
  },
  { name: 'market-favorites', open: (page) => showFavorites(page) },
  {
    name: 'market-favorites-none',
    open: async (page) => {
      await page.evaluate(() => localStorage.setItem('view:favList', '[]'));
      await page.reload();
      await lines(page).first().waitFor();
      await showFavorites(page);
    },
  },
  {
    name: 'market-favorites-hint',
    open: async (page) => {
      await market(page).getByRole('button', { name: 'Favorites' }).click();
      await page.locator('page-instructions').waitFor();
    },
  },
  {
    name: 'market-opening',
    open: async (page) => {
      await page.route('**/GetValidCalculators', () => undefined);
      await page.reload();
      await lines(page).nth(2).click();
      await market(page).locator('ion-item ion-spinner').waitFor();
    },
  },
  { name: 'market-currency', open: (page) => openCurrencies(page) },
  {
    name: 'market-currency-none',
    open: async (page) => {
      await openCurrencies(page);
      await page.getByRole('searchbox').fill('none of these');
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
    name: 'market-old',
    open: async (page) => {
      await market(page).evaluate((element) => {
        const page = ng.getComponent<TopcoinsPage>(element);
        page.ionViewWillLeave();
        page['unreachable'].set(true);
      });
    },
  },
];

/** The top coins on the tab that is shown first. */
export const MARKET: Screen[] = [
  ...WITH_SERVICE.map((screen) => ({
    ...screen,
    open: async (page: Page) => {
      await startService(page);
      await screen.open(page);
    },
  })),
  {
    name: 'market-loading',
    open: async (page) => {
      await page.route('**/GetTopCoins', () => undefined);
      await page.reload();
      await market(page).locator('.state').waitFor();
    },
  },
  {
    name: 'market-away',
    open: async (page) => {
      await page.route('**/GetTopCoins', (route) => route.abort());
      await page.reload();
      await market(page).getByRole('button', { name: 'Try again' }).waitFor();
    },
  },
];

const service = fastify();
addRateRoutes(service);
addTradingRoutes(service);

/** Pictures are taken without services. This one answers within the page. */
async function startService(page: Page): Promise<void> {
  await page.route('http://127.0.0.1:3232/**', async (route) => {
    const { pathname, search } = new URL(route.request().url());
    const { statusCode, headers, rawPayload } = await service.inject(pathname + search);
    await route.fulfill({
      status: statusCode,
      headers: headers as Record<string, string>,
      body: rawPayload,
    });
  });
  await page.reload();
  await lines(page).first().waitFor();
}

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
  await page.locator('page-topcoins-currency').getByText(`(${isoCode})`).click();
  await market(page).locator('.price').first().getByText(isoCode).waitFor();
}

async function showFavorites(page: Page): Promise<void> {
  await market(page).evaluate((element) => {
    ng.getComponent<TopcoinsPage>(element)['showInstruction'] = false;
  });
  await page.waitForTimeout(600);
  await market(page).getByRole('button', { name: 'Favorites' }).click();
}
