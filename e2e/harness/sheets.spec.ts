/*
 * Tests sheets and popovers, and the widgets that pages are built from, by what a user gets to
 * see, focus or tap. Several tests send a second tap to the same point and check that it neither
 * closes what the first one opened nor reaches what lies beneath. Where such behaviour depends on
 * time, `holdTimers` is set up before the tap or the page it concerns, and the `passTime` it
 * returns moves the clock on.
 */
import { Page, expect } from '@playwright/test';
import { holdTimers } from '../pauses';
import { afterDrawing } from '../test';
import { appOf, press, push, settle, test } from './harness';

/** The accessible name of what has the focus. */
function focused(page: Page): Promise<string | undefined> {
  return page.evaluate(() => {
    const element = document.activeElement;
    return element?.getAttribute('aria-label') ?? element?.textContent?.trim();
  });
}

test('a sheet above a modal takes the focus, keeps it, and gives it back', async ({ page }) => {
  await press(page, 'Savings');
  const close = page.locator('page-wallet-details').getByRole('button', { name: 'Close' });
  // Gives the focus a known place, to which it has to return when the sheet has closed.
  await close.focus();
  await press(page, 'Sheet');

  const sheet = page.getByRole('dialog', { name: 'Sensitive Data' });
  await expect(sheet).toBeFocused();
  await expect(sheet).toHaveAccessibleDescription(/^The information you are about to share/);
  const names = [];
  // More presses than the sheet has buttons, so that the focus has to go on past the last one.
  // Wherever it goes, it must not reach `Close` in the modal beneath.
  for (let i = 0; i < 4; i++) {
    await page.keyboard.press('Tab');
    names.push(await focused(page));
  }
  expect(names.slice(0, 2)).toEqual(['I understand', 'Go Back']);
  expect(names).not.toContain('Close');

  await page.keyboard.press('Escape');
  await expect(sheet).toHaveCount(0);
  await expect(close).toBeFocused();
});

for (const [name, selector] of [
  ['Sheet', '.bottom-sheet'],
  ['List', 'ion-popover'],
] as const)
  for (const when of ['at once', 'as soon as it is open']) {
    test(`${name}: a second tap ${when} changes nothing`, async ({ page }) => {
      // Taps count again half a second after the first one.
      const passTime = await holdTimers(page, 500);
      const button = page.locator('page-home').getByText(name, { exact: true });
      const { x, y } = (await button.boundingBox())!;
      // Tells whether the point of the button now belongs to the overlay, which is when a second
      // tap could close it.
      const takesTaps = () =>
        page.evaluate(([x, y, selector]) => !!document.elementFromPoint(x, y)?.closest(selector), [
          x,
          y,
          selector,
        ] as const);
      // A double click sends both taps with no wait between them; the other branch holds the
      // second back until the overlay covers the button.
      if (when === 'at once') await page.mouse.dblclick(x, y);
      else {
        await page.mouse.click(x, y);
        await expect.poll(takesTaps).toBe(true);
        await page.mouse.click(x, y);
      }
      await expect.poll(takesTaps).toBe(true);
      // Time for a wrong reaction to show: an overlay that closes would be leaving or gone, and
      // one opened twice would count as two.
      await settle(page);
      await expect(page.locator('.leaving')).toHaveCount(0);
      const overlay = page.locator(selector);
      await expect(overlay).toHaveCount(1);
      await passTime(500);
      // The same tap closes the overlay once the time has passed, so taps are held back only for a
      // while.
      await page.mouse.click(x, y);
      await expect(overlay).toHaveCount(0);
    });
  }

test('the second of two quick taps on a sheet hits nothing beneath it', async ({ page }) => {
  await press(page, 'Sheet');
  const goBack = page.getByRole('button', { name: 'Go Back' });
  await goBack.click({ trial: true });
  // The sheet is leaving only briefly, so the click and the hit test run in the page without a
  // round trip between them.
  const isSheetHit = await goBack.evaluate(async (button: HTMLElement) => {
    const { x, y } = button.getBoundingClientRect();
    button.click();
    // Waits a timer at a time for the class `leaving`, because the hit test has to fall within the
    // slide out and not before it.
    while (!document.querySelector('.bottom-sheet.leaving')) {
      await new Promise((resolve) => setTimeout(resolve));
    }
    return !!document.elementFromPoint(x + 20, y + 20)?.closest('.bottom-sheet');
  });
  expect(isSheetHit).toBe(true);
  await expect(page.locator('.bottom-sheet')).toHaveCount(0);
});

test('an address copied on a page is in the clipboard', async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await push(page, 'WidgetsPage');
  const copy = page.getByRole('button', { name: 'Copy' });
  await copy.press('Enter');
  const sheet = page.getByRole('dialog');
  await expect(sheet).toContainText('Copied to Clipboard');
  const address = await page.evaluate(() => navigator.clipboard.readText());
  await expect(sheet).toContainText(address);
  expect(address).toMatch(/^bc1q/);
  await sheet.getByRole('button', { name: 'GOT IT' }).click();
  await expect(copy).toBeFocused();

  await expect(sheet).toHaveCount(0);
  // Copying can fail in two ways, by `execCommand` returning false or by throwing, and both have
  // to end in the same message.
  for (const throws of [false, true]) {
    await page.evaluate((throws) => {
      document.execCommand = () => {
        if (throws) throw new Error('denied');
        return false;
      };
    }, throws);
    await copy.click();
    await expect(sheet).toContainText('Could not copy to the clipboard');
    await sheet.getByRole('button', { name: 'GOT IT' }).click();
    await expect(sheet).toHaveCount(0);
  }
  // A failed copy must not leave its `textarea` behind in the page, even if `execCommand` has
  // thrown.
  await expect(page.locator('textarea')).toHaveCount(0);
});

test('the second of two quick taps does not close the sheet that the first one opens', async ({
  page,
}) => {
  const passTime = await holdTimers(page, 500);
  await push(page, 'WidgetsPage');
  const hitAsItOpens = await page.evaluate(
    () =>
      new Promise((resolve) => {
        // Looks at the corner as soon as the sheet gets the class `open`, before the next frame is
        // drawn. Polling from the test would come too late to see that the backdrop takes no taps
        // yet.
        const observer = new MutationObserver(() => {
          if (!document.querySelector('.bottom-sheet.open')) return;
          observer.disconnect();
          resolve(document.elementFromPoint(5, 5)!.localName);
        });
        observer.observe(document.body, { attributes: true, childList: true, subtree: true });
        document.querySelector<HTMLElement>('page-widgets [copy-to-clipboard]')!.click();
      }),
  );
  expect(hitAsItOpens).not.toBe('ion-backdrop');
  await expect
    .poll(() => page.evaluate(() => document.elementFromPoint(5, 5)!.localName))
    .toBe('ion-backdrop');
  // Taps count again half a second after the first one.
  await passTime(500);
  await page.mouse.click(5, 5);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('a service refuses economy fees', async ({ page }) => {
  const app = await appOf(page);
  // Set before the page is opened, so that the page starts with the fee level it has to refuse.
  await app.evaluate(({ config }) =>
    config.set({ wallet: { settings: { feeLevel: 'superEconomy' } } }),
  );
  await push(page, 'WidgetsPage');
  await page.getByRole('button', { name: 'Top up' }).click();
  const alert = page.getByRole('alertdialog');
  await expect(alert).toContainText('Low Fee Error');
  // The page stays while the alert is open, and goes only once that has been answered.
  await expect(page.locator('page-widgets')).toBeVisible();
  await alert.getByRole('button').click();
  await expect(page.locator('page-widgets')).toHaveCount(0);
});

test('a page hears of a pause in typing, of long presses and of what comes into sight', async ({
  page,
}) => {
  const passTime = await holdTimers(page, 1000);
  await push(page, 'WidgetsPage');
  const log = page.locator('page-widgets output');
  const search = page.getByRole('searchbox');
  await search.focus();
  // Setting `value` by script fires no `input` event, so it is sent by hand. All three come within
  // one task, without a pause, so only `abc` may be logged.
  await search.evaluate((field: HTMLInputElement) => {
    for (const text of ['a', 'ab', 'abc']) {
      field.value = text;
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }
  });
  await expect(log).toHaveText('search abc');

  await log.scrollIntoViewIfNeeded();
  await expect(search).not.toBeFocused();
  const contact = page.getByAltText('Ann');
  await contact.hover();
  await page.mouse.down();
  // A press of 300 ms is too short to count, while the one of 1100 ms does, so the log ends up
  // with a single `long press`.
  await passTime(300);
  await page.mouse.up();
  await page.mouse.down();
  await passTime(1100);
  await page.mouse.up();
  // The contact goes out of sight and comes back, yet `seen` may stand in the log only once.
  await page.mouse.wheel(0, -500);
  await expect(contact).not.toBeInViewport();
  await page.mouse.wheel(0, 500);
  await expect(contact).toBeInViewport();
  await afterDrawing(page);
  await expect(log).toHaveText('search abc,seen,long press');
});

test('the large title of a page goes over into the bar', async ({ page }) => {
  await push(page, 'WidePage');
  const large = page.locator('page-wide expandable-header-primary');
  const small = page.locator('page-wide ion-title .ellipsis');
  await expect(large).toBeInViewport();
  await expect(small).toHaveCSS('opacity', '0');
  const height = (await page.locator('expandable-header').boundingBox())!.height;
  const scrollTo = (y: number) =>
    page.locator('page-wide ion-content').evaluate(async (content: HTMLIonContentElement, y) => {
      (await content.getScrollElement()).scrollTop = y;
    }, y);

  await scrollTo(height / 2);
  // Halfway, the opacity is to be 0.5 to the fifth power, about 0.031; a precision of 1 accepts
  // what differs by less than 0.05.
  await expect.poll(() => large.evaluate((e) => Number(e.style.opacity))).toBeCloseTo(0.5 ** 5, 1);
  await scrollTo(height + 20);
  await expect(small).toHaveCSS('opacity', '1');
  await expect(large).not.toBeInViewport();
  await page.locator('page-wide ion-back-button').click();
  await expect(page.locator('page-wide')).toHaveCount(0);
});
