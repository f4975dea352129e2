import { expect } from '@playwright/test';
import { findFaults } from '../scripts/pictures/faults';
import { openPatterns } from '../scripts/pictures/screens';
import { showTheme } from '../scripts/pictures/views';
import { test } from './test';

for (const theme of ['theme-dark', 'theme-light']) {
  test(`every pattern can be read, named and hit in ${theme}`, async ({ page }) => {
    await openPatterns(page);
    await showTheme(page, theme);
    // Colours take a moment to change.
    await expect.poll(() => findFaults(page)).toEqual([]);
  });
}

test('finds what is hard to read, to name and to hit', async ({ page }) => {
  await page.setContent(`
    <p style="background: #fff; color: #888">Grey</p>
    <button style="width: 80px; height: 30px">Flat</button>
    <button style="width: 50px; height: 50px"></button>
  `);
  expect(await findFaults(page)).toEqual([
    'contrast 3.5: Grey',
    'target 80 x 30: Flat',
    'no name: - button',
  ]);
});
