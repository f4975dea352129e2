import { type Page, expect } from '@playwright/test';
import { PROFILE, test as onPhone } from './phone';
import { picture } from './picture';
import type { TabNews } from '../src/pages/news/news.page';
import { afterDrawing, test } from './test';

declare const stolen: unknown;

test.beforeEach(async ({ page }) => {
  await page.goto('/?ionic:animated=false');
});

/** Starts the app again with so many new posts. Gives the titles of all. */
async function publish(
  page: Page,
  services: Record<string, string>,
  unread: number,
): Promise<string[]> {
  const site = `${services['wallet']}/news/wp-json/wp/v2/posts?per_page=100`;
  const posts = (await (await fetch(site)).json()) as { id: number; title: { rendered: string } }[];
  await page.evaluate((id) => localStorage.setItem('view:lastNewsId', `${id}`), posts[unread].id);
  await reload(page);
  return posts.map(({ title }) => title.rendered);
}

/** Ends when the app has asked for what is new. */
async function reload(page: Page): Promise<void> {
  const counted = page.waitForResponse('**/posts?_embed&per_page=100');
  await page.reload();
  await counted;
}

test('new posts count as read once they were scrolled past', async ({ page, services }) => {
  const titles = await publish(page, services, 3);
  const count = page.locator('#tab-button-News ion-badge');
  await expect(count).toHaveText('3');

  await page.getByRole('tab', { name: 'News' }).click();
  const news = page.locator('page-news');
  await expect(news.locator('ion-item')).toHaveText(titles.slice(0, 10));
  await expect(news.getByAltText('New')).toHaveCount(3);
  await picture(page, 'news-unread');
  await news.locator('ion-item').first().hover();
  await page.mouse.wheel(0, 60);
  const heard = () => news.evaluate((element) => ng.getComponent<TabNews>(element)['oldScrollTop']);
  await expect.poll(heard).toBe(60);
  await afterDrawing(page);
  await expect(count).toHaveText('3');
  await page.mouse.wheel(0, 100);
  await expect(count).toHaveCount(0);
  await expect(news.getByAltText('New')).toHaveCount(0);

  const more = news.getByRole('button', { name: 'Load more' });
  for (const shown of [20, 30, titles.length]) {
    await more.click();
    await expect(news.locator('ion-item')).toHaveCount(shown);
  }
  await expect(more).toHaveCount(0);

  await reload(page);
  await page.getByRole('tab', { name: 'News' }).click();
  await expect(news.locator('ion-item')).toHaveCount(10);
  await expect(count).toHaveCount(0);
  await picture(page, 'news');
});

test('many new posts are read at the end of the list, and stay so', async ({ page, services }) => {
  const { length } = await publish(page, services, 34);
  const count = page.locator('#tab-button-News ion-badge');
  await page.getByRole('tab', { name: 'News' }).click();
  const rows = page.locator('page-news ion-item');
  await expect(rows).toHaveCount(34);
  await expect(count).toHaveText('34');
  await rows.first().hover();
  await page.mouse.wheel(0, 5000);
  await expect(count).toHaveCount(0);
  await picture(page, 'news-more');
  await page.getByRole('button', { name: 'Load more' }).click();
  await expect(rows).toHaveCount(length);

  await reload(page);
  await page.getByRole('tab', { name: 'News' }).click();
  await expect(rows).toHaveCount(10);
  await expect(count).toHaveCount(0);
});

test('no post is hidden by one that was withdrawn after it was read', async ({
  page,
  services,
}) => {
  await publish(page, services, 3);
  await page.evaluate(() => {
    const id = Number(localStorage.getItem('view:lastNewsId'));
    localStorage.setItem('view:lastNewsId', `${id + 0.5}`);
  });
  await reload(page);
  await expect(page.locator('#tab-button-News ion-badge')).toHaveText('3');
  await page.getByRole('tab', { name: 'News' }).click();
  await expect(page.locator('page-news ion-item')).toHaveCount(10);
});

test('older posts follow the new ones, however many those are', async ({ page }) => {
  const posts = Array.from({ length: 150 }, (_, index) => ({
    ...{ id: 150 - index, date: '2026-01-01T12:00:00', categories: [] },
    ...{ title: { rendered: `Post ${150 - index}` }, content: { rendered: '' } },
    guid: { rendered: '' },
  }));
  await page.route('**/posts?*', (route) => {
    const query = new URL(route.request().url()).searchParams;
    const [size, number] = [Number(query.get('per_page')), Number(query.get('page') ?? 1)];
    return route.fulfill({ json: posts.slice(size * (number - 1), size * number) });
  });
  await page.evaluate(() => localStorage.setItem('view:lastNewsId', '20'));
  await reload(page);
  await page.getByRole('tab', { name: 'News' }).click();
  const rows = page.locator('page-news ion-item');
  await expect(rows).toHaveCount(100);
  const more = page.getByRole('button', { name: 'Load more' });
  await more.click();
  await expect(rows).toHaveCount(110);
  await expect(rows.last()).toHaveText('Post 41');

  // Now the pages begin with the new ones, which stand above already.
  await page
    .locator('page-news ion-content')
    .evaluate((content: HTMLIonContentElement) => content.scrollToTop());
  await page.mouse.move(200, 150);
  await page.mouse.down();
  await page.mouse.move(200, 600, { steps: 10 });
  await page.mouse.up();
  await expect(rows).toHaveCount(100);
  await more.click();
  await expect(rows).toHaveCount(110);
});

test('a post can neither run anything nor take the place of the app', async ({
  context,
  errors,
  page,
}) => {
  await context.route('https://example.org/', (route) => route.fulfill({ body: 'Outside' }));
  const attack = '<img src="data:," onerror="stolen = 1"><script>stolen = 1</script>';
  const cover = '<a class="ion-page" href="https://example.org/"></a>';
  const post = {
    id: 1,
    date: '2026-01-01T12:00:00',
    title: { rendered: `Don&#8217;t panic${attack}${cover}` },
    content: {
      rendered: `<p onclick="stolen = 1">Text</p>${attack}<iframe src="https://example.org/"></iframe>
        <a href="javascript:stolen = 1">Run</a> <a href="/">Leave</a>
        <table><tr><td>${'wide'.repeat(50)}</td><td>table</td></tr></table>
        <p>Also read: <a href="https://example.org/">More</a></p>`,
    },
    guid: { rendered: 'https://example.org/' },
    categories: [5],
    better_featured_image: null,
  };
  await page.route('**/posts?_embed&per_page=10&*', (route) => route.fulfill({ json: [post] }));
  await page.getByRole('tab', { name: 'News' }).click();
  await page.locator('page-news').getByText('Don’t panic').click();

  const article = page.locator('page-fullpost article');
  await expect(article.getByRole('heading')).toHaveText('Don’t panic');
  await expect(article).toContainText('Staying safe');
  await expect(article.getByText('Also read')).toHaveCount(0);
  await expect(article.locator('iframe, script, [onclick], [onerror]')).toHaveCount(0);
  const { width } = (await article.locator('table').boundingBox())!;
  expect(width).toBeLessThan(390);
  await article.getByText('Text').click();
  await article.getByText('Run').click();
  const opened = context.waitForEvent('page');
  await article.getByText('Leave').click();
  await expect((await opened).locator('body')).toHaveText('Outside');
  expect(await page.evaluate(() => typeof stolen)).toBe('undefined');

  await page.locator('page-fullpost ion-card').nth(1).click();
  await expect(page.locator('page-fullpost')).toHaveCount(2);
  // The browser also tells of what it finds while the text is cleaned.
  expect(errors.splice(0).filter((error) => !error.includes('inline event handler'))).toEqual([]);
});

test('without the sites, both tabs say so and try again', async ({ errors, page }) => {
  const sites = /\/wp-json\/|\/storedatav2/;
  await page.route(sites, (route) => route.abort());
  for (const [tab, answer] of [
    ['News', 'ion-item'],
    ['Shop', '.tile'],
  ]) {
    await page.getByRole('tab', { name: tab }).click();
    const content = page.locator('ion-tab:not(.tab-hidden)');
    await expect(content.getByText('No connection')).toBeVisible();
    await picture(page, `${tab.toLowerCase()}-offline`);
    await page.unroute(sites);
    await content.getByRole('button', { name: 'Try again' }).click();
    await expect(content.locator(answer).first()).toBeVisible();
    await page.route(sites, (route) => route.abort());
  }
  expect(errors.splice(0).filter((error) => !/ERR_FAILED|got no answer/.test(error))).toEqual([]);
});

test('a missing picture leaves its place blank', async ({ errors, page }) => {
  const pictures = '**/shops/*.svg';
  await page.route(pictures, (route) => route.abort());
  await page.getByRole('tab', { name: 'Shop' }).click();
  await page.getByRole('button', { name: 'Books' }).click();
  const picture = page.locator('page-nvxbazaar ion-item img').first();
  await expect(picture).toBeHidden();
  await expect.poll(() => errors.join()).toContain('ERR_FAILED');

  await page.unroute(pictures);
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('button', { name: 'Books' }).click();
  await expect(picture).toBeVisible();
  expect(errors.splice(0).filter((error) => !error.includes('ERR_FAILED'))).toEqual([]);
});

test('a shop is found by its name, and sells', async ({ context, page }) => {
  await page.getByRole('tab', { name: 'Shop' }).click();
  const shops = page.locator('page-nvxbazaar');
  const books = shops.getByRole('button', { name: 'Books' });
  await books.waitFor();
  await picture(page, 'shop');
  await books.click();
  await expect(shops.locator('ion-item')).toHaveCount(4);
  await picture(page, 'shop-category');
  await shops.getByRole('searchbox').fill('ATLAS');
  const opened = context.waitForEvent('page');
  await shops.getByText('Maps and guides for people who walk').click();
  const site = await opened;
  await site.getByRole('button', { name: 'Buy' }).click();
  await expect(site.getByRole('heading')).toHaveText('11 USD');

  await shops.getByRole('button', { name: 'Back' }).click();
  await shops.getByRole('button', { name: 'Food' }).click();
  await expect(shops.getByRole('searchbox')).toHaveValue('ATLAS');
  await expect(shops.locator('ion-item')).toHaveCount(0);
});

onPhone('a phone shares posts, and shows shops above the app', async ({ page, phone }) => {
  phone.files.set('profile', PROFILE);
  await page.goto('/?ionic:animated=false');
  await page.getByRole('tab', { name: 'News' }).click();
  const post = page.locator('page-news ion-item').first();
  const text = await post.textContent();
  await post.click();
  const share = page.getByRole('button', { name: 'Share', exact: true });
  await share.waitFor();
  await picture(page, 'news-post', 1800);
  await share.click();
  await expect.poll(() => phone.shared['text']).toBe(text);
  expect(phone.shared['url']).toMatch(/\/news\/\d+$/);

  await page.getByRole('tab', { name: 'Shop' }).click();
  // Headlines speak of books, too.
  const shops = page.locator('page-nvxbazaar');
  await shops.getByRole('button', { name: 'Books' }).click();
  await shops.locator('ion-item').first().click();
  await expect.poll(() => phone.calls).toContain('Browser.open');
});
