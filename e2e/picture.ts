import type { Page } from '@playwright/test';

/** Whether `npm run pictures` runs, and not the tests alone. */
export const areTaken = !!process.env['PICTURES'];

/**
 * Pictures the screen that a test has reached, in all themes, widths and text sizes, and leaves it as
 * it was. Does nothing in `npm test`. Called in the test itself, as others are skipped.
 */
export async function picture(page: Page, name: string, height?: number): Promise<void> {
  if (!areTaken) return;
  const { takePictures } = await import('../scripts/pictures/views');
  await takePictures(page, name, height);
}
