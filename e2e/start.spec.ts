/*
 * Starts the app from prepared states of its storage, files and device, and checks that it either
 * shows its tabs or says what is wrong. What the app is to find, and any fault, is set before
 * `goto`, because it is read during the start. The `phone` fixture plays the device: its files
 * outlast a reload, its calls are recorded and its disk can be full. Expected errors are taken out
 * of `errors` with `splice(0)`.
 */
import { Page, expect } from '@playwright/test';
import { PROFILE, test } from './phone';

/**
 * Complete JSON that the tests cut to damage it. The value of the lock serves as the PIN that must
 * not turn up in the log.
 */
const RECORD = '{"limits":{},"wallet":{"settings":{"unitCode":"btc"}},"lock":{"value":"9753"}}';

/** Leaves a text as the configuration that the app finds when it starts. */
async function startWith(page: Page, config: string): Promise<void> {
  // An init script runs before the scripts of the page, and again at each reload, so the app can't
  // start without finding this text.
  await page.addInitScript((text) => localStorage.setItem('config', text), config);
  await page.goto('/');
}

test('starts with what is left of a damaged configuration', async ({ page }) => {
  // The first 40 characters end inside a key, at `"unit`, and the whole record follows. The text
  // as a whole is no JSON, but a complete record can still be found in it.
  await startWith(page, RECORD.slice(0, 40) + RECORD);
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
});

test('starts without settings that are damaged, says so, and keeps the PIN to itself', async ({
  page,
  errors,
}) => {
  // Only the closing brace is missing, so here no complete record is left to find, although the
  // lock can still be read in the text.
  await startWith(page, RECORD.slice(0, -1));
  const alert = page.getByRole('alertdialog', { name: 'Some data could not be read' });
  await expect(alert).toContainText('Settings, with the lock of the app');
  await alert.getByRole('button', { name: 'Ok' }).click();
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
  // Errors from parsing JSON can quote the text they failed on, which is how a PIN could get into
  // the log.
  expect(errors.splice(0).join()).not.toContain('9753');
});

test('starts in one tab at a time', async ({ page, context }) => {
  await page.goto('/');
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
  const second = await context.newPage();
  await second.goto('/');
  await expect(second.getByRole('alertdialog')).toContainText('open in another tab');
  // The tab that was there first must get its place back after a reload, even with the second one
  // still open.
  await page.reload();
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
});

test('starts for the first time, and from then on with the profile it made', async ({
  page,
  phone,
}) => {
  const lines: string[] = [];
  page.on('console', (message) => lines.push(message.text()));
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  // The page may be visible before the profile is written, so the files are polled; reloading
  // sooner could look like another first start.
  await expect.poll(() => [...phone.files.keys()]).toContain('profile');
  expect(lines.join()).toContain('No profile exists.');
  expect(lines.join()).toMatch(
    /Platform ready \(\w+\): Fernwick - v[\d.]+ #\w+ \((android 16 - Fairphone|ios 26\.0 - iPhone18,1)\)/,
  );
  // Counted as a page view, once it has entered.
  await expect.poll(() => lines).toContain('page-topcoins');
  expect(phone.calls).toEqual(
    expect.arrayContaining(['StatusBar.show', 'ScreenOrientation.lock', 'SplashScreen.hide']),
  );

  await page.reload();
  await expect(page.locator('page-topcoins')).toBeVisible();
  expect(lines.join()).toContain('[info] Profile exists.');
});

// Both values are valid JSON of the wrong shape, a record instead of a list and a text instead of
// a record. Being parsed is not enough to count as readable.
for (const [key, value, title] of [
  ['keys', '{"not":"a list"}', 'Keys'],
  ['profile', '"not a record"', 'Wallets'],
]) {
  test(`starts and says so when ${key} can not be read`, async ({ page, errors }) => {
    await page.addInitScript(([key, value]) => localStorage.setItem(key, value), [key, value]);
    await page.goto('/');
    const alert = page.getByRole('alertdialog', { name: 'Some data could not be read' });
    await expect(alert).toContainText(`Damaged on this device: ${title}.`);
    await expect(page.getByRole('tab')).not.toHaveCount(0);
    errors.splice(0);
  });
}

test('asks for free space when what an earlier version has stored can not be sealed', async ({
  page,
  phone,
  errors,
}) => {
  phone.files.set('config', RECORD).set('profile', PROFILE);
  phone.diskIsFull = true;
  await page.goto('/');
  const alert = page.getByRole('alertdialog', { name: 'Could not initialize the app' });
  await expect(alert).toContainText('Make sure that there is free space');
  expect(errors.splice(0).join()).toContain('No space left on the device');
  // With space again, the same files must lead to a normal start, so the failed attempt may not
  // have spoiled them.
  phone.diskIsFull = false;
  await page.reload();
  await expect(page.getByRole('tab', { name: 'Wallet' })).toBeVisible();
});

test('says so when a file of the app is missing', async ({ page, phone, errors }) => {
  await page.route('**/appConfig.json', (route) => route.fulfill({ status: 404 }));
  await page.goto('/');
  const alert = page.getByRole('alertdialog', { name: 'Could not initialize the app' });
  await expect(alert).toContainText('Do not delete the app');
  // The user is not shown the file's name; the log, checked below, does name it.
  await expect(alert).not.toContainText('appConfig');
  // It would hide the message.
  await expect.poll(() => phone.calls).toContain('SplashScreen.hide');
  expect(errors.splice(0).join()).toContain("appConfig.json can't be read: 404");
});

test.describe('on a device that speaks German', () => {
  test.use({ locale: 'de-DE' });

  test('says what to do when the browser gives no storage', async ({ page, errors }) => {
    await page.addInitScript(() => {
      // Replaced on the prototype, so that it holds for the page's `indexedDB` object, before the
      // app first opens a database.
      IDBFactory.prototype.open = () => {
        throw new DOMException('Internal error opening backing store', 'UnknownError');
      };
    });
    await page.goto('/');
    const alert = page.getByRole('alertdialog', { name: 'Die App konnte nicht gestartet werden' });
    await expect(alert).toContainText('Speicher');
    expect(errors.splice(0).join()).toContain('Could not initialize the app');
  });
});
