import { expect } from '@playwright/test';
import { press, test } from './harness';

interface Wallet {
  name: string;
  balanceHidden: boolean;
  cachedStatus: { totalBalanceStr: string };
}

test('plain writes to a wallet redraw every screen, also from outside of Angular', async ({
  page,
  errors,
}) => {
  await press(page, 'Savings');
  const onHome = page.locator('page-home ion-item').first();
  const inModal = page.locator('page-wallet-details');
  await expect(inModal.locator('ion-title')).toHaveText('Savings');
  const wallet = await page.evaluateHandle(
    () => ng.getComponent<{ wallets: Wallet[] }>(document.querySelector('page-home')).wallets[0],
  );

  await wallet.evaluate(async (wallet) => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    wallet.name = 'Holiday';
    wallet.cachedStatus = { totalBalanceStr: '2 NVX' };
  });
  await expect(inModal).toContainText(/Holiday.*2 NVX/);
  await expect(onHome).toContainText(/Holiday\s+2 NVX/);
  await wallet.evaluate((wallet) => (wallet.balanceHidden = true));
  await expect(inModal).toContainText(/Holiday.*Hidden/);
  await expect(onHome).toContainText(/Holiday\s+Hidden/);

  // Longer than the guard against stale fields takes to look again.
  await page.waitForTimeout(600);
  expect(errors).toEqual([]);
  // It does look: a plain record in place of the wallet is found out.
  await inModal.evaluate((element) => {
    ng.getComponent<{ wallet: object }>(element).wallet = { name: 'Stale' };
  });
  await expect.poll(() => errors.join()).toContain('NG0100');
  await page.close();
  errors.length = 0;
});
