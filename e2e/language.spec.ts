/*
 * Runs the app in a browser set to Austrian German and checks the language of its texts and of its
 * recovery words. A language is chosen through the running app, not through its settings page.
 */
import { Page, expect } from '@playwright/test';
import { test } from './test';
import { appOf, createWallet, openWalletTab, pushPage } from './wallets';

test.use({ locale: 'de-AT' });

async function choose(page: Page, language: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(({ language }, code) => language.set(code), language);
}

test('speaks the language of the device until another one is chosen', async ({ page }) => {
  const tabs = page.locator('ion-tab-button');
  await page.goto('/');
  // The region has no texts of its own to wait for: de-AT is served in German.
  await expect(tabs).toHaveText(['Handel', 'Wallet', 'News', 'Shop', 'Chat']);

  await choose(page, 'fr');
  await expect(tabs).toHaveText(['Marché', 'Portefeuille', 'Actualités', 'Boutique', 'Chat']);
  await expect(page.locator('html')).toHaveAttribute('lang', 'fr');
  await pushPage(page, 'AboutPage');
  await expect(page.getByRole('button', { name: 'Retour' })).toBeVisible();

  // The browser still reports German after the reload, so French can come only from the stored
  // choice.
  await page.reload();
  await expect(tabs.first()).toHaveText('Marché');
  await choose(page, 'en');
  await expect(tabs.first()).toHaveText('Trade');
});

test('has recovery words read aloud in their own language', async ({ page }) => {
  await openWalletTab(page);
  const { keyId } = await createWallet(page);
  await pushPage(page, 'BackupKeyPage', { keyId });
  // There are no German words.
  await expect(page.locator('page-backup-key .word:lang(en)')).toBeVisible();

  const app = await appOf(page);
  const keys = await app.evaluate(({ keys }, id) => keys.get(id), keyId);
  const words = keys.mnemonic!.split(' ');
  await pushPage(page, 'BackupGamePage', { words, keys, keyId });
  // Twelve words appear twice, as buttons to pick from and as places in the list, and both need
  // the mark.
  await expect(page.locator('page-backup-game ion-button:lang(en)')).toHaveCount(12);
  await expect(page.locator('page-backup-game li .word:lang(en)')).toHaveCount(12);
});
