/*
 * Checks on a simulated phone that what is chosen in the settings takes effect and is still there
 * after a reload. The first test is one long walk in which each step starts from the lock that the
 * step before it left: none, then a PIN, then the finger, then none again. The phone fixture
 * decides how the finger check ends and records the calls to it, while readLock shows what was
 * stored. The second test changes the theme and the name of a key.
 */
import { type Page, expect } from '@playwright/test';
import { readLock } from './app';
import { test } from './phone';
import { picture } from './picture';
import { createWallet, skipBackup } from './wallets';

const note = (page: Page, row: string) =>
  page.locator('page-settings ion-item').filter({ hasText: row }).locator('ion-note');

async function openSettings(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).click();
  await page.getByRole('button', { name: 'Settings' }).click();
  await expect(page.locator('page-settings')).toBeVisible();
}

async function type(page: Page, pin: string): Promise<void> {
  for (const key of pin) {
    await page.locator('pin-pad').getByRole('button', { name: key, exact: true }).click();
  }
}

async function goBack(page: Page): Promise<void> {
  await page.locator('page-lock').getByRole('button', { name: 'back' }).click();
  // Waiting for the page to go keeps later steps from finding its leftovers.
  await expect(page.locator('page-lock')).toHaveCount(0);
}

test('the app is locked as the settings say, which the lock itself guards', async ({
  page,
  phone,
}) => {
  await page.goto('/?ionic:animated=false');
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
  const { keyId } = await createWallet(page);
  await openSettings(page);
  const method = (name: string) => page.locator('page-lock').getByRole('radio', { name });
  // Without exact, a text containing "lock" in whatever case would match too.
  const openLock = () => page.locator('page-settings').getByText('Lock', { exact: true }).click();

  await test.step('not before the wallet is backed up', async () => {
    await openLock();
    await expect(method('Disabled')).toBeChecked();
    await expect(method('PIN')).toBeDisabled();
    await expect(method('Biometric')).toBeDisabled();
    await expect(page.getByText('Back up your wallet before')).toBeVisible();
    await picture(page, 'settings-lock-backup');
    await goBack(page);
    // Settles the backup, which is what makes the PIN selectable in the next step.
    await skipBackup(page, keyId);
  });

  await test.step('a new PIN', async () => {
    await openLock();
    await method('PIN').click();
    // Giving up halfway must leave the lock as it was.
    await page.getByRole('button', { name: 'Cancel' }).click();
    await expect(method('Disabled')).toBeChecked();
    await method('PIN').click();
    await type(page, '1234');
    await expect(page.getByText('Confirm your PIN')).toBeVisible();
    await picture(page, 'lock-pin-new');
    await type(page, '1234');
    await expect(method('PIN')).toBeChecked();
    await picture(page, 'settings-lock');
    await goBack(page);
    await expect(note(page, 'Lock')).toHaveText('PIN');
  });

  await test.step('is asked for at the next start', async () => {
    await page.reload();
    await expect(page.locator('lock-screen page-pin')).toBeVisible();
    await picture(page, 'lock-pin');
    await type(page, '1234');
    await expect(page.locator('lock-screen')).toBeHidden();
  });

  await test.step('but not by who only looked whom to share with', async () => {
    await openSettings(page);
    await page.locator('page-settings').getByText('Share Fernwick').click();
    await expect.poll(() => phone.shared.text).toContain('Fernwick');
    // Sharing interrupts the app; an earlier check would look for the lock screen before it had a
    // reason to appear.
    await phone.interruption;
    await expect(page.locator('lock-screen')).toBeHidden();
  });

  await test.step('and before the lock is changed', async () => {
    await openLock();
    // Cancelling the PIN question leads back to the settings, with neither the question nor the
    // lock page left open.
    await page.getByRole('button', { name: 'Cancel' }).click();
    await expect(page.locator('page-pin')).toHaveCount(0);
    await expect(page.locator('page-lock')).toHaveCount(0);
    await openLock();
    await type(page, '1234');
    await expect(method('PIN')).toBeChecked();
  });

  await method('PIN').click();
  await expect(page.getByText('Please enter your PIN')).toBeVisible();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await method('Biometric').click();
  await expect(method('Biometric')).toBeChecked();
  // Switching to the finger also removes the stored PIN, so value is null.
  expect(await readLock(page)).toEqual({ method: 'fingerprint', value: null, bannedUntil: null });
  await goBack(page);

  // The calls pile up over the whole test, so the numbers below are totals. Choosing Biometric
  // made none; the first comes from opening the lock page.
  const checks = () =>
    phone.calls.filter((call) => call === 'BiometricAuthNative.internalAuthenticate').length;
  phone.finger = 'userCancel';
  await openLock();
  await expect.poll(checks).toBe(1);
  await expect(page.locator('page-lock')).toHaveCount(0);
  await expect(page.locator('lock-screen')).toBeHidden();

  // Nobody who comes later finds the app open.
  phone.isLeftForFinger = true;
  await openLock();
  await expect(page.locator('lock-screen')).toBeVisible();
  // Leaving the app during the check brings up the lock screen, and the total goes from 1 to 3:
  // two more checks, not one.
  await expect.poll(checks).toBe(3);
  // Both switches are put back before the second scan, so it succeeds and the app opens.
  phone.isLeftForFinger = false;
  phone.finger = undefined;
  await page.getByRole('button', { name: 'Scan again' }).click();
  await expect(page.locator('lock-screen')).toBeHidden();

  await openLock();
  await method('Disabled').click();
  await expect(method('Disabled')).toBeChecked();
  expect(await readLock(page)).toEqual({ method: 'disabled', value: null, bannedUntil: null });
});

test('the night mode is kept, and keys are listed with their wallets', async ({ page }) => {
  await page.goto('/?ionic:animated=false');
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
  const { keyId } = await createWallet(page);
  // The same keyId puts the second wallet under the first key, hence the 2 Wallets below.
  await createWallet(page, { keyId, coin: 'eth' });
  await openSettings(page);
  await expect(note(page, 'GROUP 1')).toHaveText('2 Wallets');
  await expect(note(page, 'Default Wallet Currency')).toHaveText('FIAT');
  await page.getByRole('switch', { name: 'Night Mode' }).click();
  // The night mode is on at first, so the click turned it off.
  await expect(page.locator('ion-app')).toHaveClass(/theme-light/);

  await page.locator('page-settings').getByText('GROUP 1').click();
  await page.getByText('Key Name').click();
  const name = page.getByRole('textbox', { name: 'Name' });
  await expect(name).toHaveValue('GROUP 1');
  await picture(page, 'key-name');
  await name.fill('');
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled();
  await name.fill('Family');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('page-wallet-group-settings')).toContainText('Family');

  // The reload drops what was held in memory; the theme and the name must come from storage.
  await page.reload();
  await openSettings(page);
  await expect(page.locator('ion-app')).toHaveClass(/theme-light/);
  await expect(page.getByRole('switch', { name: 'Night Mode' })).not.toBeChecked();
  await expect(note(page, 'Family')).toHaveText('2 Wallets');
});
