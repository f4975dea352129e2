import { Page, expect } from '@playwright/test';
import { test } from './test';

const RECORD = '{"limits":{},"wallet":{"settings":{"unitCode":"btc"}},"lock":{"value":"9753"}}';

/** Leaves a text as the configuration that the app finds when it starts. */
async function startWith(page: Page, config: string): Promise<void> {
  await page.addInitScript((text) => localStorage.setItem('config', text), config);
  await page.goto('/');
}

test('starts with what is left of a damaged configuration', async ({ page }) => {
  await startWith(page, RECORD.slice(0, 40) + RECORD);
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
});

test('says why it can not start, and keeps the PIN to itself', async ({ page, errors }) => {
  await startWith(page, RECORD.slice(0, -1));
  const alert = page.getByRole('alertdialog', { name: 'Could not initialize the app' });
  await expect(alert).toContainText('The stored settings are damaged');
  expect(errors.splice(0).join()).not.toContain('9753');
});

test('starts in one tab at a time', async ({ page, context }) => {
  await page.goto('/');
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
  const second = await context.newPage();
  await second.goto('/');
  await expect(second.getByRole('alertdialog')).toContainText('open in another tab');
  await page.reload();
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
});
