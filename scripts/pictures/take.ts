import { test } from '@playwright/test';
import { SCREENS } from './screens';
import { takePictures } from './views';

for (const screen of SCREENS) {
  test(screen.name, async ({ page }) => {
    await page.goto('/?ionic:animated=false');
    await page.getByRole('tab').first().waitFor();
    await screen.open(page);
    await takePictures(page, screen.name, screen.height);
  });
}
