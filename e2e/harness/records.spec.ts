/*
 * Changes a wallet by plain assignments in the page and expects both the home page and the open
 * modal to show it. The second half tests the check for stale fields itself: first that it runs
 * and finds nothing, then that it reports a record put in place of the wallet.
 */
import { expect } from '@playwright/test';
import type { Wallet } from '../../src/models/wallet';
import type { WalletDetails } from './door';
import { appOf, press, test } from './harness';

test('plain writes to a wallet redraw every screen, also from outside of Angular', async ({
  page,
  errors,
}) => {
  await press(page, 'Savings');
  const onHome = page.locator('page-home ion-item').first();
  const inModal = page.locator('page-wallet-details');
  await expect(inModal.locator('ion-title')).toHaveText('Savings');
  const app = await appOf(page);
  const wallet = await app.evaluateHandle(({ wallets }) => wallets[0]);

  await wallet.evaluate(async (wallet) => {
    // The writes come from a bare timer callback, with no click or other event of the app that
    // could cause the redraw.
    await new Promise((resolve) => setTimeout(resolve, 50));
    wallet.name = 'Holiday';
    wallet.cachedStatus = { totalBalanceStr: '2 NVX' };
  });
  await expect(inModal).toContainText(/Holiday.*2 NVX/);
  await expect(onHome).toContainText(/Holiday\s+2 NVX/);
  await wallet.evaluate((wallet) => (wallet.balanceHidden = true));
  await expect(inModal).toContainText(/Holiday.*Hidden/);
  await expect(onHome).toContainText(/Holiday\s+Hidden/);

  // All is drawn: now only the guard against stale fields looks again.
  await inModal.evaluate((element) => {
    const details = ng.getComponent<WalletDetails>(element);
    const { wallet } = details;
    return new Promise<void>((resolve) => {
      // The getter tells when the component's field is next read. It first turns `wallet` back
      // into a plain writable field, which works only because the property was defined as
      // `configurable`.
      const get = () => {
        Object.defineProperty(details, 'wallet', { value: wallet, writable: true });
        resolve();
        return wallet;
      };
      Object.defineProperty(details, 'wallet', { get, configurable: true });
    });
  });
  expect(errors).toEqual([]);
  // It does look: a plain record in place of the wallet is found out.
  await inModal.evaluate((element) => {
    ng.getComponent<WalletDetails>(element).wallet = { name: 'Stale' } as Wallet;
  });
  // `NG0100` is Angular's error for an expression that changed after it was checked.
  await expect.poll(() => errors.join()).toContain('NG0100');
  // The page is closed first so that it can't add further errors once the list is emptied.
  await page.close();
  errors.length = 0;
});
