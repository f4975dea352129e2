import { Page, expect } from '@playwright/test';
import { test as base } from '../test';

/** An overlay of Ionic's, or a bottom sheet. */
export interface Overlay extends Element {
  dismiss(): Promise<unknown>;
}

/** Starts the harness on its Wallet tab. */
export const test = base.extend<{ animated: boolean; started: void }>({
  animated: [false, { option: true }],
  started: [
    async ({ page, animated }, use) => {
      // Idle, as only then Ionic listens to the back button.
      await page.goto(`/?ionic:hardwareBackButton=true&ionic:animated=${animated}`, {
        waitUntil: 'networkidle',
      });
      await page.getByRole('tab', { name: 'Wallet' }).click();
      await expect(page.locator('page-home')).toBeVisible();
      await use();
    },
    { auto: true },
  ],
});

/** Presses a button of the home page, also one that something covers. */
export async function press(page: Page, name: string): Promise<void> {
  const button = page.locator('page-home :is(ion-button, ion-item)', { hasText: name });
  await button.dispatchEvent('click');
}

export async function pressBack(page: Page): Promise<void> {
  await page.evaluate(() => document.dispatchEvent(new Event('backbutton')));
}

/** Publishes on the event bus, as code that belongs to no page does. */
export async function publish(page: Page, topic: string, payload?: unknown): Promise<void> {
  await page.evaluate(
    ([topic, payload]) => {
      const app = ng.getComponent<{ events: { publish(...args: unknown[]): void } }>(
        document.querySelector('app-root'),
      );
      app.events.publish(topic, payload);
    },
    [topic, payload],
  );
}
