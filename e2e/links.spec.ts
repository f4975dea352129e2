/*
 * Checks how the app follows links that come from outside: on a phone before and after its start,
 * from a push message, and on a desktop from the text that the shell hands over. Links are set
 * before the page is loaded where the app is meant to be started by them. Many results are read
 * from the console, where the router logs a scheme and a length instead of the text.
 */
import { Page, expect } from '@playwright/test';
import { createHash } from 'node:crypto';
import { openWallet } from './app';
import { PROFILE, test } from './phone';
import { createWallet } from './wallets';

/** What the router was given, as long as it knows no text: the log tells its scheme and length. */
function listenForUnknown(page: Page): string[] {
  const unknown: string[] = [];
  page.on('console', (message) => {
    const [, url] = /Unknown URL! : (.*)/.exec(message.text()) ?? [];
    if (url) unknown.push(url);
  });
  return unknown;
}

test.describe('on a phone', () => {
  test('the last link that came before the start is followed after it', async ({ page, phone }) => {
    const followed = listenForUnknown(page);
    phone.files.set('profile', PROFILE);
    // Two links arrive before the app runs, and the bitcoin one must not show up in the log. The
    // other counts 9 characters for "ethereum:", 5 for the address and 9 for "?amount=1", which
    // makes 23.
    await phone.openUrl('bitcoin:first');
    await phone.openUrl('ethereum:0xabc?amount=1');
    await page.goto('/');
    await expect(page.locator('page-topcoins')).toBeVisible();
    await expect.poll(() => followed).toEqual(['ethereum: 23 characters']);

    // With its extra x at the end this is no longer a valid key. Having no scheme, it is logged as
    // plain text, and its content stays out of the log.
    await phone.openUrl('L4rK1yDtCWekvXuE6oXD9jCYfFNV2cWRpVuPLBcCU2z8TrisoyY1x');
    await expect.poll(() => followed).toContain('text: 53 characters');
    await expect.poll(() => phone.calls).toContain('Browser.close');
  });

  test('links are followed from the first start on, beneath the first steps', async ({
    page,
    phone,
  }) => {
    const followed = listenForUnknown(page);
    await phone.openUrl('ethereum:0xabc?amount=1');
    // No profile is stored, so this is a first start. The parameter turns off Ionic's animations.
    await page.goto('/?ionic:animated=false');
    await expect.poll(() => followed).toEqual(['ethereum: 23 characters']);

    await page.getByRole('tab', { name: 'Wallet' }).click();
    await page.getByRole('button', { name: 'Get Started' }).click();
    await page.getByRole('button', { name: 'Create' }).click();
    await expect(page.getByText('Your funds, on your device')).toBeInViewport({ ratio: 1 });
    await phone.openUrl(`velk:${'Ab3'.repeat(25)}`);
    // Attached, not visible: the page opens while the first steps still cover it.
    await expect(page.locator('page-join-wallet')).toBeAttached();
    await page.getByRole('button', { name: 'Next' }).dblclick();
    await page.getByRole('button', { name: 'I understand' }).click();
    await page.getByRole('button', { name: 'No', exact: true }).click();
    await page.getByRole('button', { name: "I'm sure" }).click();
    // When the first steps are done, the page of the link must be on top, not the choice of a
    // currency that would otherwise follow them.
    await expect(page.locator('page-select-currency')).toHaveCount(0);
    await expect(page.locator('page-join-wallet')).toBeVisible();

    await phone.openUrl('bitcoin:1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA');
    await expect(page.locator('page-amount')).toBeVisible();
  });

  test('the link of the widget opens the scanner', async ({ errors, page, phone }) => {
    phone.files.set('profile', PROFILE);
    await phone.openUrl('fernwick://scan');
    await page.goto('/');
    await expect(page.locator('page-scan')).toBeVisible();
    // Although the link started the app, there must be a page behind the scanner to go back to.
    await phone.pressBack();
    await expect(page.locator('page-topcoins')).toBeVisible();

    // What is scanned takes the same way as a link.
    await createWallet(page);
    await phone.openUrl('fernwick://scan');
    await expect(page.locator('page-scan')).toBeVisible();
    await phone.openUrl('bitcoin:1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA');
    await expect(page.locator('page-amount')).toBeVisible();
    // A code that was recognised closes the scanner, so going back from the amount doesn't lead to
    // the camera again.
    await expect(page.locator('page-scan')).toHaveCount(0);

    await openWallet(page, 'savings');
    await expect(page.locator('page-wallet-tabs')).toBeVisible();
    await phone.openUrl('fernwick://scan');
    // Hidden, not removed: the open wallet waits beneath the scanner, and the back button brings
    // it up again.
    await expect(page.locator('page-wallet-tabs')).toBeHidden();
    await expect(page.getByText('Please connect a camera to get started.')).toBeVisible();
    await phone.pressBack();
    await expect(page.locator('page-wallet-tabs')).toBeVisible();
    // This browser has no camera.
    expect(new Set(errors.splice(0))).toEqual(new Set(['[error] Requested device not found']));
  });
});

test('a push that starts the app leads to its wallet', async ({ page, phone }) => {
  phone.pushToken = 'token';
  phone.files.set('profile', PROFILE);
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  const { walletId } = await createWallet(page, { name: 'Savings' });

  // Leaving for an empty page ends the app, so that the push arrives while it isn't running. The
  // wallet survives in what was stored.
  await page.goto('about:blank');
  // The push names its wallet by the SHA-256 digest of the id. The app has to find the wallet
  // whose id gives the same digest.
  const digest = createHash('sha256').update(walletId).digest('hex');
  await phone.tapPush({ notification_type: 'NewIncomingTx', walletId: digest });
  await page.goto('/');
  await expect(page.locator('page-wallet-tabs')).toContainText('Savings');
});

test.describe('on a desktop', () => {
  test.use({ userAgent: 'Mozilla/5.0 (X11; Linux x86_64) Chrome/140.0.0.0 Electron/45.8.3' });

  test('the link is found in what the shell hands over', async ({ page }) => {
    const followed = listenForUnknown(page);
    // The script runs before those of the page, so the app already finds the profile and the
    // desktop object when it starts. The listener it registers is kept on window, where the test
    // can call it like the shell.
    await page.addInitScript((profile) => {
      localStorage.setItem('profile', profile);
      const desktop = {
        onOpenUrl: (listener: unknown) => Object.assign(window, { openUrl: listener }),
        secrets: { available: () => Promise.resolve(false) },
      };
      Object.assign(window, { desktop });
    }, PROFILE);
    await page.goto('/');
    // The listener appears when the app has registered it. Calling it any sooner would fail.
    await page.waitForFunction(() => 'openUrl' in window);

    // Pairs of what is handed over and the link that must come out. Text before the scheme is
    // dropped, and a second scheme inside a link doesn't start a new one. For ethereum, amount
    // becomes value, which makes "ethereum:/0xabc?amount=1" 23 characters long instead of 24,
    // while norvane keeps its amount.
    for (const [text, url] of [
      ['fernwick.exe "bitcoincash:/qabc"', 'bitcoincash:/qabc"'],
      ['ethereum:/0xabc?amount=1&then=bitcoin:/1abc', 'ethereum:/0xabc?value=1&then=bitcoin:/1abc'],
      ['--url norvane:/Nabc?amount=2', 'norvane:/Nabc?amount=2'],
      ['--url ethereum:/0xabc?amount=1', 'ethereum:/0xabc?value=1'],
      ['--url fernwick://scan', 'fernwick://scan'],
      ['quenro://account?otp=123', 'quenro://account?otp=123'],
    ]) {
      await page.evaluate(
        (text) => (window as unknown as { openUrl(text: string): void }).openUrl(text),
        text,
      );
      // The log gives no more than scheme and length, so the expected entry is built from these
      // two. Taking the entry off the list keeps it from standing in for the next case.
      expect(followed.pop()).toBe(`${/^\w+:/.exec(url)![0]} ${url.length} characters`);
    }
  });
});
