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

test('a tab whose page could not be loaded loads it when it is tapped again', async ({
  errors,
  page,
}) => {
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  await page.route('**/*.js', (route) => route.abort());
  await page.getByRole('tab', { name: 'Shop' }).click();
  await expect.poll(() => errors.join()).toContain('dynamically imported module');
  await page.unroute('**/*.js');
  await page.getByRole('tab', { name: 'Shop' }).click();
  await expect(page.locator('page-nvxbazaar')).toBeVisible();
  expect(errors.splice(0).join()).not.toContain('no views');
});
