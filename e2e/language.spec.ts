import { Page, expect } from '@playwright/test';
import { test } from './test';
import { appOf, pushPage } from './wallets';

test.use({ locale: 'de-AT' });

async function choose(page: Page, language: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(({ language }, code) => language.set(code), language);
}

test('speaks the language of the device until another one is chosen', async ({ page }) => {
  const tabs = page.locator('ion-tab-button');
  await page.goto('/');
  await expect(tabs).toHaveText(['Handel', 'Wallet', 'News', 'Shop', 'Chat']);

  await choose(page, 'fr');
  await expect(tabs).toHaveText(['Marché', 'Portefeuille', 'Actualités', 'Boutique', 'Chat']);
  await expect(page.locator('html')).toHaveAttribute('lang', 'fr');
  await pushPage(page, 'AboutPage');
  await expect(page.getByRole('button', { name: 'Retour' })).toBeVisible();

  await page.reload();
  await expect(tabs.first()).toHaveText('Marché');
  await choose(page, 'en');
  await expect(tabs.first()).toHaveText('Trade');
});
