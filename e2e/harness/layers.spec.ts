/*
 * Opens the app's overlays in different orders and checks which of them gets the taps, the keys,
 * the focus and the back button. The tests open layers by pressing buttons, often named after the
 * keys of `LAYERS`, and then judge the result by `tapped`, by the focus or by counting elements.
 * `LAYERS` has to stay sorted from low to high, because the order test closes its layers from the
 * end of that list. The tests grouped as `animated` run with that option on and send taps in quick
 * succession, with `stopAnimations` fixing the moment of the second one.
 */
import { Page, expect } from '@playwright/test';
import { Overlay, appOf, press, pressBack, publish, settle, test } from './harness';

/** From low to high: the button that opens a layer, and its element. */
const LAYERS = {
  Savings: '.wallet-details-modal',
  Search: 'ion-modal:has(page-search-tx-modal)',
  Finish: '.finish-modal',
  Sheet: 'info-sheet',
  Busy: 'ion-loading',
  Dialog: 'ion-alert',
  Lock: 'lock-screen',
};

/** The layer that takes a tap in the corner of the screen, which all of them cover. */
function tapped(page: Page): Promise<string | undefined> {
  // This runs in the browser, so the selectors are handed over as an argument. `closest` climbs
  // from the element that was hit to the layer around it; the result is undefined if the point
  // lies in none of them.
  return page.evaluate((selectors) => {
    const element = document.elementFromPoint(5, 5);
    return selectors.find((selector) => element?.closest(selector));
  }, Object.values(LAYERS));
}

/** Stops all animations of a name at so many ms, from before they are first drawn. */
async function stopAnimations(page: Page, name: string, time: number): Promise<void> {
  // The observer stays in place after this call returns, so it also catches animations that start
  // later, such as those of an overlay opened by the next tap.
  await page.evaluate(
    ([name, time]) => {
      // Mutation callbacks run before the browser draws the next frame, so a new animation is held
      // before it shows. Later changes set the same time again, which does no harm.
      const stop = () => {
        for (const animation of document.getAnimations()) {
          // Transitions and animations made by script have no `animationName`, so they are skipped
          // and run on.
          if ((animation as CSSAnimation).animationName !== name) continue;
          animation.pause();
          animation.currentTime = time;
        }
      };
      const changes = { attributes: true, childList: true, subtree: true };
      new MutationObserver(stop).observe(document, changes);
    },
    [name, time] as const,
  );
}

// Once from low to high, once reversed and once mixed: if the layer opened last simply came out on
// top, the second and third order would fail.
for (const order of [
  ['Savings', 'Search', 'Finish', 'Sheet', 'Busy', 'Dialog', 'Lock'],
  ['Lock', 'Dialog', 'Busy', 'Sheet', 'Finish', 'Search', 'Savings'],
  ['Sheet', 'Finish', 'Lock', 'Savings', 'Dialog', 'Search', 'Busy'],
]) {
  test(`layers keep their order when opened as ${order.join(', ')}`, async ({ page }) => {
    for (const name of order) await press(page, name);
    for (const selector of Object.values(LAYERS))
      await expect(page.locator(selector)).toBeVisible();
    // The lock screen is the top layer and goes by its own button, so `slice(0, -1)` leaves it
    // out. The rest is closed from `Dialog` down to `Savings`.
    await page.locator('page-pin').getByText('Unlock').click();
    for (const selector of Object.values(LAYERS).slice(0, -1).reverse()) {
      // Polled because the layer closed in the round before may still cover the corner for a
      // moment.
      await expect.poll(() => tapped(page)).toBe(selector);
      await page.evaluate(
        (selector) => document.querySelector<Overlay>(selector)!.dismiss(),
        selector,
      );
    }
  });
}

test('a sheet answers at once, then slides out and is destroyed', async ({ page }) => {
  await press(page, 'Sheet');
  await expect(page.locator('info-sheet .panel')).toBeInViewport({ ratio: 1 });
  const app = await appOf(page);
  const { answered, duration } = await app.evaluate(async ({ wallets }) => {
    // Clicking, reading and timing share one call in the page, so no round trip to the test counts
    // in the duration. `click()` runs its listeners before it returns, so `balanceHidden` is read
    // before any timer or frame could have changed it.
    const start = performance.now();
    document.querySelector<HTMLElement>('info-sheet ion-button')!.click();
    const answered = wallets[0].balanceHidden;
    // Looks once a frame until the sheet has left the document. If it were removed without sliding
    // out, the duration would stay far below the 249 ms asked for.
    while (document.querySelector('info-sheet')) await new Promise(requestAnimationFrame);
    return { answered, duration: performance.now() - start };
  });
  expect(answered).toBe(true);
  expect(duration).toBeGreaterThan(249);
});

test('the keyboard goes round in the topmost layer, and opens tabs as they were left', async ({
  page,
}) => {
  // Collects the names of the next focused elements within `ion-app`. A Tab that lands outside of
  // it is not counted, so the loop may press more often than `times`.
  const pressTab = async (times: number) => {
    const focused: string[] = [];
    while (focused.length < times) {
      await page.keyboard.press('Tab');
      const element = page.locator('ion-app :focus');
      if (await element.count()) focused.push((await element.first().textContent())!.trim());
    }
    return focused;
  };
  await press(page, 'Finish');
  await press(page, 'Savings');
  // `Savings` was opened last but belongs beneath `Finish`, so it has to be visible and `inert` at
  // the same time.
  await expect(page.locator('.wallet-details-modal[inert] page-wallet-details')).toBeVisible();
  expect(await pressTab(3)).toEqual(['OK', 'OK', 'OK']);
  await page.keyboard.press('Enter');
  await expect(page.locator('.finish-modal')).toHaveCount(0);
  // Five presses for four stops: the fifth has to come round to `Close` again.
  expect(await pressTab(5)).toEqual(['Close', 'Receive', 'Activity', 'Send', 'Close']);

  await publish(page, 'IncomingDataRedir', { name: 'AmountPage', params: { toAddress: '' } });
  await expect(page.locator('page-amount')).toBeVisible();
  // Leaving for `Receive` and coming back to `Activity` has to show `page-amount` again, not the
  // page the tab began with.
  await page.getByRole('tab', { name: 'Receive' }).press('Enter');
  await expect(page.locator('page-receive')).toBeVisible();
  await page.getByRole('tab', { name: 'Activity' }).press('Enter');
  await expect(page.locator('page-amount')).toBeVisible();
});

test('what lies on top takes taps also while something opens beneath it', async ({ page }) => {
  await press(page, 'Finish');
  const ok = page.locator('.finish-modal').getByRole('button', { name: 'OK' });
  // Measured before `Savings` opens, since the click below goes to bare coordinates. A click on
  // the locator would first wait until the button can be hit, and so hide a moment in which it
  // can't.
  const { x, y } = (await ok.boundingBox())!;
  await press(page, 'Savings');
  await page.mouse.click(x + 5, y + 5);
  await expect(page.locator('.finish-modal')).toHaveCount(0);
  await expect(page.locator('page-wallet-details')).toBeVisible();
});

test('the lock screen keeps taps, the focus, Escape and the back button to itself', async ({
  page,
}) => {
  await press(page, 'Savings');
  await press(page, 'Search');
  await expect(page.locator(LAYERS.Search)).toBeVisible();
  await press(page, 'Lock');
  await press(page, 'Sheet');
  await expect(page.locator('info-sheet.open')).toBeVisible();
  expect(await tapped(page)).toBe('lock-screen');

  // The lock screen lies outside `ion-app`, so false means that the focus has not got into the
  // layers beneath it.
  const focusInApp = () => page.evaluate(() => !!document.activeElement?.closest('ion-app'));
  for (let i = 0; i < 6; i++) {
    await page.keyboard.press('Tab');
    expect(await focusInApp()).toBe(false);
  }
  // Focusing by script takes another way than Tab and has to fail as well.
  await page.locator('info-sheet ion-button button').first().focus();
  expect(await focusInApp()).toBe(false);

  await page.keyboard.press('Escape');
  await pressBack(page);
  // The counts below are already right before Escape and the back button have had an effect, so
  // they prove something only after this wait.
  await settle(page);
  await expect(page.locator(`${LAYERS.Savings}, ${LAYERS.Search}, ${LAYERS.Sheet}`)).toHaveCount(3);
  // A sheet that slides out is still in the document and would count among the three above.
  await expect(page.locator('info-sheet.leaving')).toHaveCount(0);
});

test('a list to choose from lies over the sheet it was opened from', async ({ page }) => {
  await press(page, 'Sheet');
  await expect(page.locator('info-sheet.open')).toBeVisible();
  await press(page, 'List');
  await page.locator('ion-popover').getByText('First result').click();
  await expect(page.locator('ion-popover')).toHaveCount(0);
  await expect(page.locator('info-sheet.open')).toBeVisible();
});

test('keys go to the page in front only', async ({ page }) => {
  await press(page, 'Lock');
  await page.locator('page-pin').waitFor();
  await page.keyboard.type('12');
  await expect(page.locator('page-pin p')).toHaveText('checkPin: 12');
  // With `inert` set, the lock screen is no longer in front, so `34` must not be added to the `12`
  // typed before.
  await page.evaluate(() => document.querySelector('lock-screen')!.toggleAttribute('inert', true));
  await page.keyboard.type('34');
  await expect(page.locator('page-pin p')).toHaveText('checkPin: 12');
});

test('the back button closes what lies on top, or goes back a page', async ({ page }) => {
  await publish(page, 'IncomingDataRedir', { name: 'AmountPage', params: { toAddress: '' } });
  await publish(page, 'ScanFromWallet');
  await press(page, 'Savings');
  await page.getByRole('tab', { name: 'Send' }).click();
  await page.locator('page-send').getByText('Next').click();
  await expect(page.locator('ion-modal page-amount')).toBeVisible();
  await press(page, 'Sheet');
  await expect(page.locator('info-sheet.open')).toBeVisible();

  // From top to bottom, in the order in which the back button has to remove them. The page within
  // the modal goes before the modal itself.
  const open = ['info-sheet', 'ion-modal page-amount', 'ion-modal', 'page-scan', 'page-amount'];
  while (open.length) {
    await pressBack(page);
    await expect(page.locator(open.shift()!)).toHaveCount(0);
    // `page-amount` matches two pages at first, one in the modal and one beneath, so this asks for
    // any number but 0.
    for (const selector of open) await expect(page.locator(selector)).not.toHaveCount(0);
  }

  const app = await appOf(page);
  // With nothing left to close, the back button minimizes the app. The replacement notes the call
  // in an array that stays in the page, and the handle lets the test read it later.
  const leftApp = await app.evaluateHandle(({ navigation }) => {
    const leftApp: string[] = [];
    navigation['appWindow'].minimize = () => Promise.resolve(void leftApp.push('left'));
    return leftApp;
  });
  await pressBack(page);
  await expect.poll(() => leftApp.jsonValue()).toEqual(['left']);
});

test.describe('animated', () => {
  test.use({ animated: true });

  test('the second of two quick taps on a question hits nothing beneath', async ({ page }) => {
    await press(page, 'Dialog');
    // Clicks on the pages bubble up to `ion-nav`, so one that falls through the closing dialog
    // ends up in this array.
    const taps = await page.evaluateHandle(() => {
      const taps: unknown[] = [];
      document.querySelector('ion-nav')!.addEventListener('click', (event) => taps.push(event));
      return taps;
    });
    const dialog = page.getByRole('alertdialog');
    await dialog.getByRole('button').last().dblclick();
    await expect(dialog).toHaveCount(0);
    expect(await taps.evaluate(({ length }) => length)).toBe(0);
  });

  // The second tap falls where the `hold-taps` animation stands at 120 or 350 ms, however fast the
  // machine is.
  for (const delay of [120, 350])
    test(`a second tap after ${delay} ms answers no question that the first one opens`, async ({
      page,
    }) => {
      const dialog = page.getByRole('alertdialog');
      await press(page, 'Dialog');
      const ok = dialog.getByRole('button').last();
      // A trial click waits until the button can be clicked but doesn't click, so the box is
      // measured when the dialog has come to rest.
      await ok.click({ trial: true });
      const { x, y } = (await ok.boundingBox())!;
      await ok.click();
      await expect(dialog).toHaveCount(0);

      // Puts the button that opens the dialog where its last button was, so that both taps hit the
      // same point: the first opens the question and the second would answer it.
      const place = `position: fixed; left: ${x}px; top: ${y}px; z-index: 1`;
      const opener = page.locator('page-home ion-button', { hasText: 'Dialog' });
      await opener.evaluate((button, style) => button.setAttribute('style', style), place);
      await stopAnimations(page, 'hold-taps', delay);
      await page.mouse.click(x + 20, y + 20);
      await expect(dialog).toBeVisible();
      await settle(page);
      await page.mouse.click(x + 20, y + 20);
      await settle(page);
      await expect(dialog).toBeVisible();
    });
});
