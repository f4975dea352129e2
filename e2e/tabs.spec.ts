import { expect } from '@playwright/test';
import { test } from './test';

test('the app opens on its tab bar, and builds each tab when it is first shown', async ({
  page,
}) => {
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  await expect(page.locator('ion-tab-button')).toHaveText([
    'Trade',
    'Wallet',
    'News',
    'Shop',
    'Chat',
  ]);
  const pages = page.locator('ion-tab .ion-page');
  await expect(pages).toHaveCount(1);

  await page.getByRole('tab', { name: 'Shop' }).click();
  await expect(page.locator('page-nvxbazaar')).toBeVisible();
  await expect(page.locator('page-topcoins')).toBeHidden();
  await expect(pages).toHaveCount(2);
});

test('the News tab tells how many posts are new', async ({ page }) => {
  await page.goto('/');
  const badge = page.locator('#tab-button-News ion-badge');
  const setCount = (count: number | string) =>
    page.locator('page-tabs').evaluate((element, newsCount) => {
      ng.getComponent<{ api: { newsCount: number | string } }>(element).api.newsCount = newsCount;
    }, count);
  await setCount('100+');
  await expect(badge).toHaveText('100+');
  await setCount('');
  await expect(badge).toHaveCount(0);
});
