/*
 * Checks the app's lock from outside, through a browser: choosing a PIN, unlocking with it or with
 * a finger, waiting after wrong PINs, and keeping everything beneath covered. The `phone` fixture
 * plays the device, with its files, its recorded native calls and its pause and resume. Many tests
 * store a lock with startLocked, press keys on the pin pad and read the prompt for the outcome.
 * What has to catch the start, such as console listeners, the clock and the stored files, is set
 * up before the page is opened.
 */
import { Page, expect } from '@playwright/test';
import { answerOf, openModal, openWallet, readLock } from './app';
import { PROFILE, Phone, test } from './phone';
import { picture } from './picture';

/**
 * toHaveText with a string compares the whole text, so these must be the complete prompts.
 */
const ENTER = 'Please enter your PIN';
const CONFIRM = 'Confirm your PIN';
const WRONG = 'Incorrect PIN, try again.';

/**
 * A locator searches anew at every use, so the same helper still works after a reload or once the
 * lock screen has come back.
 */
const prompt = (page: Page) => page.getByRole('status');

/**
 * Presses one key per character, so "12.4" is the four keys 1, 2, "." and 4. Each click waits
 * until its button can be hit, which gives the page time between keys.
 */
async function type(page: Page, keys: string): Promise<void> {
  for (const key of keys) {
    await page.locator('pin-pad').getByRole('button', { name: key, exact: true }).click();
  }
}

/** All that the prompt says from now on. Whoever looks late would miss a part of a countdown. */
async function listen(page: Page): Promise<string[]> {
  // The caller gets this very array and it goes on growing. Tests empty it with `length = 0`; a
  // new array would no longer be filled.
  const said: string[] = [];
  page.on('console', (message) => {
    // Other console messages do not match and leave `text` undefined. A prompt that has become
    // empty does match and is kept as ''.
    const [, text] = /^prompt: (.*)/.exec(message.text()) ?? [];
    if (text !== undefined) said.push(text);
  });
  // An init script runs in every new document before the page's own scripts. It therefore survives
  // a reload, but has to be added before the first goto.
  await page.addInitScript(() => {
    let last = '';
    const follow = () => {
      const text = document.querySelector('page-pin .prompt')?.textContent.trim() ?? '';
      // The observer fires for any change in the document, so a text is logged only when it
      // differs from the one before.
      if (text !== last) console.log(`prompt: ${text}`);
      last = text;
    };
    // Text can change in place or by swapping nodes, and both have to be noticed at any depth.
    const changes = { characterData: true, childList: true, subtree: true };
    // The document itself is observed because no element of the app exists yet at this time.
    new MutationObserver(follow).observe(document, changes);
  });
  return said;
}

/** Starts the app with the PIN "1234", stored as earlier versions did. */
async function startLocked(page: Page, phone: Phone, method = 'PIN'): Promise<void> {
  const lock = { method, value: '1234', bannedUntil: null };
  // Written before goto, so that the app already finds the lock when it starts.
  phone.files.set('config', JSON.stringify({ limits: {}, lock }));
  phone.files.set('profile', PROFILE);
  await page.goto('/');
  await expect(page.locator('lock-screen')).toBeVisible();
}

test('a PIN is chosen by typing it twice, and unlocks the app from then on', async ({
  page,
  phone,
}) => {
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  const modal = await openModal(page, 'PinModalPage', { action: 'pinSetUp' });
  await expect(prompt(page)).toHaveText(ENTER);
  // The dot counts as a key like the digits. The second entry differs from this one, so the prompt
  // reports it and the choice starts over with a first entry.
  await type(page, '12.4');
  await expect(prompt(page)).toHaveText(CONFIRM);
  await type(page, '1234');
  await expect(prompt(page)).toHaveText(WRONG);

  await type(page, '12.4');
  await expect(prompt(page)).toHaveText(CONFIRM);
  // Leaving the app between the two entries drops the first one: the prompt is back at the start
  // and not at the confirmation.
  await phone.pause();
  await phone.resume();
  await expect(prompt(page)).toHaveText(ENTER);
  // The back button must not close the modal; the keys that follow are still typed into it.
  await phone.pressBack();

  await type(page, '12.4');
  await expect(prompt(page)).toHaveText(CONFIRM);
  await type(page, '12.4');
  expect(await answerOf(modal)).toBeUndefined();
  // Only the start of the stored value is compared. It names the derivation, PBKDF2 with SHA-256,
  // and so rules out that the PIN itself was stored.
  const value: unknown = expect.stringMatching(/^pbkdf2-sha256\$/);
  expect(await readLock(page)).toEqual({ method: 'pin', value, bannedUntil: null });

  // A reload loses what the page had in memory, so the PIN can only be checked against what was
  // stored.
  await page.reload();
  await type(page, '12.4');
  await expect(page.locator('lock-screen')).toBeHidden();
  await expect(page.locator('page-topcoins')).toBeVisible();
});

test('what follows the fourth key at once belongs to no PIN', async ({ page, phone }) => {
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  const modal = await openModal(page, 'PinModalPage', { action: 'pinSetUp' });
  // All clicks happen in one call within the browser, with no waiting between them as there is in
  // `type`.
  const typeAtOnce = (keys: string[]) =>
    page.locator('pin-pad button').evaluateAll((buttons: HTMLElement[], keys) => {
      for (const key of keys) buttons.find((button) => button.textContent.includes(key))!.click();
    }, keys);
  await expect(prompt(page)).toHaveText(ENTER);
  // If the 5 counted as the first key of the confirmation, the next round would give 5123 instead
  // of 1234 and the modal would not answer.
  await typeAtOnce(['1', '2', '3', '4', '5']);
  await expect(prompt(page)).toHaveText(CONFIRM);
  await typeAtOnce(['1', '2', '3', '4', '5', '6']);
  await answerOf(modal);

  await phone.pause();
  await phone.resume();
  // Four keys are enough to unlock, so neither the 5 nor the 6 became part of the PIN.
  await type(page, '1234');
  await expect(page.locator('lock-screen')).toBeHidden();
});

test('a PIN of an earlier version unlocks, and is then kept as a verifier', async ({
  page,
  phone,
}) => {
  const views: string[] = [];
  // Pages log their names when they are shown. Listening starts before the app does, or the first
  // names would be missed.
  page.on('console', (message) => views.push(message.text()));
  await startLocked(page, phone);
  await type(page, '1234');
  await expect(page.locator('lock-screen')).toBeHidden();
  expect(views).toContain('page-pin');
  const value: unknown = expect.stringMatching(/^pbkdf2-sha256\$/);
  // The method was stored as "PIN" and the value as "1234"; one unlock has replaced both.
  expect(await readLock(page)).toMatchObject({ method: 'pin', value });
});

test('the wallets that are built behind the lock screen look at nothing before they are shown', async ({
  page,
  phone,
}) => {
  const views: string[] = [];
  page.on('console', (message) => views.push(message.text()));
  await startLocked(page, phone);
  // Attached but not shown: the page has to exist already, or its silence further down would prove
  // nothing.
  await expect(page.locator('page-home')).toBeAttached();
  await type(page, '1234');
  await expect(page.locator('lock-screen')).toBeHidden();
  await page.getByRole('tab', { name: 'News' }).click();
  // Waiting for the name of a page that is shown proves that such messages arrive, before the
  // absence of "page-home" is checked.
  await expect.poll(() => views).toContain('page-news');
  expect(views).not.toContain('page-home');
  expect(phone.calls).not.toContain('Clipboard.read');

  await page.getByRole('tab', { name: 'Wallet' }).click();
  await expect.poll(() => phone.calls).toContain('Clipboard.read');
  expect(views).toContain('page-home');
});

test('three wrong PINs lock the app for two minutes, also across a restart', async ({
  errors,
  page,
  phone,
}) => {
  // The clock has to be replaced before the app loads, so that its timers can be run forward by
  // hand.
  await page.clock.install();
  const said = await listen(page);
  const expectLockOut = () =>
    expect.poll(() => said).toContainEqual(expect.stringMatching(/Try again in 01:5\d/));
  await startLocked(page, phone);
  for (const attempt of ['1111', '2222']) {
    await type(page, attempt);
    await expect(prompt(page)).toHaveText(WRONG);
    // The reload after each wrong PIN shows that the count is stored. Kept in memory only, the
    // third attempt would count as the first.
    await page.reload();
    await expect(prompt(page)).toHaveText(ENTER);
  }
  await type(page, '3333');
  await expectLockOut();
  // Even the right PIN is not taken during the wait: no dot fills.
  await type(page, '1234');
  await expect(page.locator('pin-dots .filled')).toHaveCount(0);

  await page.clock.runFor(60_000);
  // The reload may only come once the lock-out is in the files, or there would be nothing to find
  // after it.
  await expect.poll(() => [...phone.files.keys()]).toContain('lockStatus');
  // Without this, the 01:5x of the first countdown would satisfy the next check. A minute has
  // passed, yet 01:5x is expected again: a restart begins the wait anew.
  said.length = 0;
  await page.reload();
  await expectLockOut();
  await page.clock.runFor(60_000);
  said.length = 0;
  await phone.pause();
  await phone.resume();
  await expectLockOut();
  await page.clock.runFor(120_000);
  await expect(prompt(page)).toHaveText(ENTER);
  const seconds = () => said.filter((text) => text.includes('Try again in')).length;
  // A wait of 120 seconds that is told every second gives about 120 texts. The limit of 105 leaves
  // room for a few that are skipped, but not for a countdown that stalls.
  await expect.poll(seconds).toBeGreaterThan(105);
  await expect.poll(() => [...phone.files.keys()]).not.toContain('lockStatus');
  await type(page, '1234');
  await expect(page.locator('lock-screen')).toBeHidden();
  // The clock may outrun the requests of the page beneath.
  expect(errors.splice(0).filter((error) => !error.includes('got no answer'))).toEqual([]);
});

test('a PIN that can not be counted has to wait, and then unlocks the app', async ({
  errors,
  page,
  phone,
}) => {
  await page.clock.install();
  await startLocked(page, phone);
  // Set after the start, so that only the counting of attempts meets the full disk.
  phone.diskIsFull = true;
  const WAITING = /This device is full\. Your PIN will be checked in \d\d:\d\d/;
  await type(page, '1111');
  await expect(prompt(page)).toHaveText(WAITING);
  // The verdict comes after the wait, for a wrong PIN as for the right one.
  await page.clock.runFor(120_000);
  await expect(prompt(page)).toHaveText(WRONG);

  // Neither a restart nor a way out gives an attempt for free.
  await page.reload();
  await type(page, '1234');
  await expect(prompt(page)).toHaveText(WAITING);
  // Leaving drops the PIN that was waiting, so it has to be typed again and waits once more.
  await phone.pause();
  await phone.resume();
  await expect(prompt(page)).toHaveText(ENTER);
  await type(page, '1234');
  await expect(prompt(page)).toHaveText(WAITING);
  await page.clock.runFor(120_000);
  await expect(page.locator('lock-screen')).toBeHidden();
  expect(errors.splice(0).length).toBeGreaterThan(0);
});

test('the PIN is asked before the lock is changed, or that is cancelled', async ({
  page,
  phone,
}) => {
  await startLocked(page, phone);
  await type(page, '1234');
  await expect(page.locator('lock-screen')).toBeHidden();

  const unlocked = await openModal(page, 'PinModalPage', { action: 'lockSetUp' });
  // Four wrong PINs, one more than locks the app on the lock screen, bring no wait here.
  for (const attempt of ['1111', '2222', '3333', '4444']) {
    await type(page, attempt);
    await expect(prompt(page)).toHaveText(WRONG);
  }
  await page.keyboard.press('Escape');
  await phone.pressBack();
  await type(page, '1234');
  // The modal answers undefined when the PIN was right and true when it was cancelled, as the
  // second half shows.
  expect(await answerOf(unlocked)).toBeUndefined();

  const cancelled = await openModal(page, 'PinModalPage', { action: 'lockSetUp' });
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await answerOf(cancelled)).toBe(true);
});

test('nothing gets past the lock screen', async ({ errors, page, phone }) => {
  await startLocked(page, phone);
  await type(page, '1234');
  await expect(page.locator('lock-screen')).toBeHidden();
  // Focus is left on a tab beneath, so the lock screen has to take it away.
  await page.getByRole('tab', { name: 'Wallet' }).focus();
  await phone.pause();
  await phone.resume();
  // A second resume must not stack a second PIN page; the count further down expects exactly one.
  await phone.resume();

  await openWallet(page, 'tapped in a notification');
  await expect(page.locator('page-wallet-tabs')).toBeAttached();
  await page.keyboard.press('Escape');
  await phone.pressBack();
  await phone.openUrl('fernwick://scan');
  await expect(page.locator('page-scan')).toBeAttached();
  const covered = () =>
    page.evaluate(() => {
      const points = [5, 100, 200, 300, 385].flatMap((x) =>
        [5, 200, 400, 600, 839].map((y) => [x, y]),
      );
      // Samples 25 points, also close to the edges. A point with no element gives undefined and
      // fails, just like one where something else lies on top.
      return points.every(([x, y]) => document.elementFromPoint(x, y)?.closest('lock-screen'));
    });
  expect(await covered()).toBe(true);

  for (let presses = 0; presses < 30; presses++) {
    await page.keyboard.press('Tab');
    const focused = page.locator(':focus');
    // Tab can also move focus out of the page, and then nothing matches `:focus`. Whenever
    // something does, it has to be inside the lock screen.
    if (await focused.count()) await expect(page.locator('lock-screen :focus')).toHaveCount(1);
  }
  await expect(page.locator('lock-screen page-pin')).toHaveCount(1);
  await type(page, '1234');
  await expect(page.locator('lock-screen')).toBeHidden();
  await expect(page.locator('page-scan')).toBeVisible();
  // This browser has no camera.
  expect(new Set(errors.splice(0))).toEqual(new Set(['[error] Requested device not found']));
});

test('a known finger unlocks, and only that', async ({ page, phone }) => {
  // Set before the start, because the first check runs without a tap: one call is expected before
  // "Scan again" is pressed.
  phone.finger = 'userCancel';
  await startLocked(page, phone, 'Fingerprint');
  await expect(page.getByText('Unlock App')).toBeVisible();
  const checks = () =>
    phone.calls.filter((call) => call === 'BiometricAuthNative.internalAuthenticate').length;
  await expect.poll(checks).toBe(1);
  await picture(page, 'lock-finger');
  // Back neither unlocks nor starts a check, so the count goes from 1 to exactly 2 with the next
  // tap.
  await phone.pressBack();
  await page.getByRole('button', { name: 'Scan again' }).click();
  await expect.poll(checks).toBe(2);
  await expect(page.locator('lock-screen')).toBeVisible();

  phone.finger = 'noDeviceCredential';
  await page.getByRole('button', { name: 'Scan again' }).click();
  await expect(page.getByText('This phone has no screen lock any more.')).toBeVisible();
  await picture(page, 'lock-finger-gone');

  phone.finger = undefined;
  await page.getByRole('button', { name: 'Scan again' }).click();
  await expect(page.locator('lock-screen')).toBeHidden();
  // Android resumes the app after the check. That must not lock it again.
  await phone.interruption;
  await expect(page.locator('lock-screen')).toBeHidden();
});

test('other builds are not locked', async ({ page }) => {
  const config = JSON.stringify({ limits: {}, lock: { method: 'pin', value: '1234' } });
  // The function runs in the browser and can't see variables of the test, so the config is handed
  // over as an argument.
  await page.addInitScript((config) => localStorage.setItem('config', config), config);
  await page.goto('/');
  await expect(page.locator('page-topcoins')).toBeVisible();
  // An element that does not exist also counts as hidden, which is why the market is awaited
  // first.
  await expect(page.locator('lock-screen')).toBeHidden();
});
