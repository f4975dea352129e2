/*
 * Drags the knob of the slide control with touch events and reads from the page's log whether that
 * approved. `open` sets the screen width, waits until the control has measured itself and returns
 * the locators together with a `reset`. Whole gestures go through `drag` and `slideToAccept`,
 * while `finger` sends single events for tests that check or change something in the middle of
 * one.
 */
import { type Page, expect } from '@playwright/test';
import type { SlideToAcceptPage } from '../../src/pages/slide-to-accept/slide-to-accept.page';
import { drag, slideToAccept } from '../finger';
import type { Widgets } from './door';
import { push, test } from './harness';

test.use({ hasTouch: true });

/** Opens a page that can be slid, on a screen of that width. */
async function open(page: Page, width: number) {
  await page.setViewportSize({ width, height: 600 });
  await push(page, 'WidgetsPage');
  const control = page.locator('page-slide-to-accept');
  const knob = control.locator('.knob');
  await expect(knob).toBeVisible();
  // The control knows its width only after a measurement, and a drag made before that would be
  // judged by a width of 0.
  const measured = () =>
    control.evaluate((element) => ng.getComponent<SlideToAcceptPage>(element)['containerWidth']);
  await expect.poll(measured).toBeGreaterThan(0);
  return {
    control,
    knob,
    log: page.locator('page-widgets output'),
    spinner: control.locator('ion-spinner'),
    reset: () =>
      control.evaluate((element) => ng.getComponent<SlideToAcceptPage>(element).isConfirmed(false)),
  };
}

/**
 * The height of all touches, 45 px above the lower edge of the 600 px screen.
 */
const Y = 555;

/** One that the test moves step by step. */
async function finger(page: Page) {
  const session = await page.context().newCDPSession(page);
  // Without an `x` the list of points is empty, as the protocol requires for `touchEnd` and
  // `touchCancel`.
  return (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', ...x: number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: x.map((x) => ({ x, y: Y })) });
}

// Up to 799 px a finger has to move by more than the width less 72, so 375 gives 303 as just too
// short. At 800 px the limit drops to 603, which is why both sides of that width are listed.
for (const [width, short, enough] of [
  [375, 303, 304],
  [768, 696, 697],
  [799, 727, 728],
  [800, 603, 604],
]) {
  test(`on ${width} px, a finger that moved by ${enough} approves`, async ({ page }) => {
    const { log, knob, spinner } = await open(page, width);
    await drag(page, Y, 10, 10 + short);
    await drag(page, Y, 10, 10 + enough, 10 + short); // Changed their mind.
    // A touch that doesn't move is the third gesture that must not approve, after one too short
    // and one that went far enough but came back.
    await drag(page, Y, 10);
    await expect(log).toHaveText('');
    await expect(knob).toHaveCSS('transform', 'matrix(1, 0, 0, 1, 0, 0)');
    await drag(page, Y, 10, 10 + enough);
    await expect(log).toHaveText('sent');
    await expect(spinner).toBeVisible();
  });
}

test('the knob follows the finger, and approves once until it is put back', async ({ page }) => {
  const { control, knob, log, spinner, reset } = await open(page, 375);
  await test.step('to the right, 8 px behind', async () => {
    const touch = await finger(page);
    await touch('touchStart', 20);
    // The first 8 px don't move the knob: from 20 to 27 gives 0, to 128 gives 108 - 8 = 100 and to
    // 340 gives 312. Going left of the start leaves it at 0.
    for (const [x, shift] of [
      [27, 0],
      [5, 0],
      [128, 100],
      [340, 312],
    ]) {
      await touch('touchMove', x);
      await expect
        .poll(() => knob.evaluate((e) => new DOMMatrix(getComputedStyle(e).transform).e))
        .toBe(shift);
    }
    // A call comes in.
    await touch('touchCancel');
    await expect(knob).toHaveCSS('transform', 'matrix(1, 0, 0, 1, 0, 0)');
    await expect(log).toHaveText('');
  });

  await slideToAccept(page);
  // A second full slide before `reset` must add nothing to the log.
  await drag(page, Y, 20, 200, 370);
  await expect(log).toHaveText('sent');
  await reset();
  await expect(spinner).toBeHidden();
  await slideToAccept(page);
  await expect(log).toHaveText('sent,sent');
  await reset();

  await test.step('a tap shows what to drag, and a key approves', async () => {
    const button = control.getByRole('button', { name: 'Slide to send' });
    await page.touchscreen.tap(190, Y);
    await expect(knob).toHaveClass(/knock/);
    await expect(log).toHaveText('sent,sent');
    await button.press('Enter');
    await expect(log).toHaveText('sent,sent,sent');
  });
});

test('nothing approves while it is disabled, nor a tap afterwards', async ({ page }) => {
  const { control, log } = await open(page, 375);
  const disable = (disabled: boolean) =>
    page.locator('page-widgets').evaluate((element, disabled) => {
      ng.getComponent<Widgets>(element).disabled.set(disabled);
    }, disabled);
  await disable(true);
  await expect(control.getByRole('button')).toBeDisabled();
  await drag(page, Y, 20, 200, 370);
  await disable(false);
  await expect(control.getByRole('button')).toBeEnabled();

  await test.step('also if that happens under the finger', async () => {
    const touch = await finger(page);
    await touch('touchStart', 20);
    // Already 350 px from the start, far enough to approve, when the control is disabled beneath
    // the finger.
    await touch('touchMove', 370);
    await disable(true);
    await expect(control.getByRole('button')).toBeDisabled();
    await touch('touchEnd');
    await disable(false);
    await expect(control.getByRole('button')).toBeEnabled();
  });
  // A mere tap would approve here if the control still remembered how far the interrupted slide
  // had come.
  await drag(page, Y, 20);
  await expect(log).toHaveText('');
});
