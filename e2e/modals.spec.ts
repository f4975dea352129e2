/*
 * Checks how pages that open on top of others get along: which one is shown, which one stays in
 * front, and what has to be agreed to before people get in. Each test starts from the loaded
 * market, then opens pages directly through the app's helpers instead of tapping its way there.
 */
import { expect } from '@playwright/test';
import { answerOf, openModal, openWallet, push } from './app';
import type { VelkersPage } from '../src/pages/add/velkers/velkers.page';
import type { WalletTabsPage } from '../src/pages/wallet-tabs/wallet-tabs.page';
import { test } from './test';
import { createWallet, openWallet as openTab } from './wallets';

test.beforeEach(async ({ page }) => {
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
});

test('a wallet takes the place of the one that is open', async ({ page }) => {
  // Collects the wallet of every wallet page inside a modal, whichever of the two kinds it is. A
  // single id therefore means that the earlier wallet was replaced and not covered.
  const shown = () =>
    page
      .locator('ion-modal :is(page-wallet-tabs, page-velkers)')
      .evaluateAll((pages) =>
        pages.map((page) => ng.getComponent<WalletTabsPage | VelkersPage>(page).walletId()),
      );
  const { walletId: savings } = await createWallet(page);
  const { walletId: shared } = await createWallet(page, { m: 2, n: 2 });
  await openTab(page, savings, 1);
  await expect.poll(shown).toEqual([savings]);
  // The same wallet on another tab, before the other wallet takes its place.
  await openTab(page, savings, 2);
  await openTab(page, shared, 1);
  await expect.poll(shown).toEqual([shared]);
  await openTab(page, savings, 1);
  await expect.poll(shown).toEqual([savings]);
});

test('a result stays on top of what opens later, until "OK"', async ({ page }) => {
  const modal = await openModal(page, 'FinishModalPage', undefined, { cssClass: 'finish-modal' });
  await expect(page.getByRole('heading', { name: 'Payment Sent' })).toBeVisible();
  await openWallet(page, 'savings');
  await expect(page.locator('page-wallet-tabs')).toBeAttached();
  // A click needs the button to be the topmost element at that point, so it would fail if the
  // wallet had come to lie over the result.
  await page.getByRole('button', { name: 'OK' }).click();
  await answerOf(modal);
  await page.getByRole('button', { name: 'Close' }).click();
});

test('people agree to each statement before they begin', async ({ page }) => {
  await push(page, 'OnboardingPage');
  await page.getByRole('button', { name: 'Get started' }).click();
  const finish = page.getByRole('button', { name: 'Confirm & Finish' });
  const first = page.getByRole('checkbox', { name: /on this device, not by a company\./ });
  const terms = page.getByRole('checkbox', { name: /agree to the Terms of Use\./ });
  await first.click();
  // The terms appear only after both statements before them are ticked.
  await expect(terms).toBeHidden();
  await page.getByRole('checkbox', { name: /recovery phrase\./ }).click();
  await terms.click();
  await expect(finish).toBeEnabled();
  // Taking back a statement hides the terms and blocks the way on. Their own tick is kept, and is
  // there again once the statement is ticked.
  await first.click();
  await expect(terms).toBeHidden();
  await expect(finish).toBeDisabled();
  await first.click();
  await expect(terms).toBeChecked();

  await finish.click();
  await expect(page.locator('page-home')).toBeVisible();
  await expect(page.locator('page-disclaimer')).toHaveCount(0);
});
