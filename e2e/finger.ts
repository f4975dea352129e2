import type { Page } from '@playwright/test';

/** Touches the page at the first of the places, moves on to each of the others, and lets go. */
export async function drag(page: Page, y: number, ...places: number[]): Promise<void> {
  const session = await page.context().newCDPSession(page);
  let type: 'touchStart' | 'touchMove' = 'touchStart';
  for (const x of places) {
    await session.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] });
    type = 'touchMove';
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await session.detach();
}

/** Approves what the page on screen asks for, as one does on a phone. */
export async function slideToAccept(page: Page): Promise<void> {
  const knob = page.locator('page-slide-to-accept .knob:enabled:visible');
  await knob.click({ trial: true }); // Waits until it has slid into place, with nothing over it.
  const { y, height } = (await knob.boundingBox())!;
  const { width } = page.viewportSize()!;
  await drag(page, y + height / 2, 20, width / 2, width - 20);
}
