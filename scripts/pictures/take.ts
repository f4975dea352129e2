/*
 * Makes a test of each screen: loads the app, lets the screen open itself, pictures it and then
 * drops the errors gathered meanwhile.
 */
import { picture } from '../../e2e/picture';
import { test } from '../../e2e/test';
import { SCREENS } from './screens';

for (const screen of SCREENS) {
  test(screen.name, async ({ errors, page, services }) => {
    await page.goto('/?ionic:animated=false');
    await page.getByRole('tab').first().waitFor();
    await screen.open(page, services);
    await picture(page, screen.name, screen.height);
    errors.length = 0; // Failures are pictured, too.
  });
}
