/*
 * Pictures the news and shop tabs with content from the two site services, which run inside this
 * process. Requests of the page are caught and put to their routes directly, so no server has to
 * listen. Most of the work lies in the helper that opens a tab: it installs that route, sets which
 * post was last seen, reloads and waits for the images. The states for loading, no connection and
 * no news go round it, since its wait for images would not end there.
 */
import type { Page } from '@playwright/test';
import fastify from 'fastify';
import { pushPage } from '../../e2e/wallets';
import { addNewsRoutes } from '../../services/news-site/routes';
import { addShopRoutes } from '../../services/shop-directory/routes';
import type { Screen } from './screens';

/**
 * Never told to listen: inject runs a request through the routes in memory, without a port.
 */
const sites = fastify();
addNewsRoutes(sites);
addShopRoutes(sites);

/** The News tab and the Shop tab. */
export const NEWS: Screen[] = [
  { name: 'news', open: (page) => openTab(page, 'News') },
  {
    name: 'news-unread',
    open: async (page) => {
      await openTab(page, 'News', 3);
      // Three unread posts were asked for, so the third mark (index 2) is the last to wait for.
      await page.locator('page-news .new').nth(2).waitFor();
    },
  },
  {
    name: 'news-more',
    open: async (page) => {
      await openTab(page, 'News');
      const more = page.getByRole('button', { name: 'Load more' });
      await more.scrollIntoViewIfNeeded();
      // This button serves as the sign that the page has taken note of the scrolling.
      await page.getByRole('button', { name: 'Scroll to top' }).waitFor();
    },
  },
  {
    name: 'news-loading',
    open: async (page) => {
      // Never answered, so the tab stays in its loading state.
      await page.route('**/wp-json/**', () => undefined);
      await page.getByRole('tab', { name: 'News' }).click();
      await page.locator('page-news .state').waitFor();
    },
  },
  {
    name: 'news-offline',
    open: async (page) => {
      await page.route('**/wp-json/**', (route) => route.abort());
      await page.getByRole('tab', { name: 'News' }).click();
      await page.getByText('No connection').waitFor();
    },
  },
  {
    name: 'news-none',
    open: async (page) => {
      await page.route('**/wp-json/**', (route) => route.fulfill({ json: [] }));
      await page.getByRole('tab', { name: 'News' }).click();
      await page.getByText('No news yet').waitFor();
    },
  },
  { name: 'news-post', open: (page) => openPost(page), height: 1800 },
  {
    name: 'news-categories',
    open: async (page) => {
      await openTab(page, 'News');
      await pushPage(page, 'NewsmenuPage');
      await page.getByText('All News').waitFor();
    },
  },
  {
    name: 'news-search',
    open: async (page) => {
      await openTab(page, 'News');
      await pushPage(page, 'NewssearchPage');
      await page.getByRole('searchbox').fill('phrase');
      await page.locator('page-newssearch ion-card').first().waitFor();
    },
  },
  { name: 'shop', open: (page) => openTab(page, 'Shop') },
  {
    name: 'shop-category',
    open: async (page) => {
      await openTab(page, 'Shop');
      await page.getByRole('button', { name: 'Food' }).click();
      await page.locator('page-nvxbazaar ion-item').first().waitFor();
    },
  },
  {
    name: 'shop-offline',
    open: async (page) => {
      await page.route('**/storedatav2.json?*', (route) => route.abort());
      await page.getByRole('tab', { name: 'Shop' }).click();
      await page.getByText('No connection').waitFor();
    },
  },
];

/** Opens a tab with what the sites offer, after its pictures have come. */
async function openTab(page: Page, name: string, unread = 0): Promise<void> {
  // Only addresses with one of these three path parts are answered from here; other requests go
  // their usual way.
  await page.route(/\/(news|shops|fernwick)\//, async (route) => {
    const { host, pathname, search } = new URL(route.request().url());
    // The origin is cut off, but its host is passed on as a header, because inject would otherwise
    // fill in a host of its own.
    const answer = await sites.inject({ url: pathname + search, headers: { host } });
    // The raw bytes are handed on, not text, as decoding would spoil images.
    await route.fulfill({
      status: answer.statusCode,
      headers: answer.headers as Record<string, string>,
      body: answer.rawPayload,
    });
  });
  const posts = (await sites.inject('/news/wp-json/wp/v2/posts')).json<{ id: number }[]>();
  // The post at index "unread" is stored as the last one seen, so those before it are new: 3
  // stores posts[3] and leaves 0, 1 and 2 unread, 0 leaves none. The list must hold more than
  // "unread" posts, or reading the id throws.
  await page.evaluate(
    (id) => localStorage.setItem('view:lastNewsId', String(id)),
    posts[unread].id,
  );
  // The route and the stored id have to be in place by now, as the reload makes the app start over
  // with both.
  await page.reload();
  await page.getByRole('tab', { name }).click();
  // Looks only within the visible tab, since hidden ones stay in the document. The fourth image
  // shows that content has come; the idle network then covers the rest.
  await page.locator('ion-tab:not(.tab-hidden) img').nth(3).waitFor();
  await page.waitForLoadState('networkidle');
}

async function openPost(page: Page): Promise<void> {
  await openTab(page, 'News');
  await page.locator('page-news ion-item').first().click();
  await page.locator('page-fullpost ion-card').first().waitFor();
  await page.waitForLoadState('networkidle');
}
