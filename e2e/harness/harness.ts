import { type JSHandle, type Page, expect } from '@playwright/test';
import { afterDrawing, test as base } from '../test';
import type { Providers } from './door';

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

/** The providers of the small app. Ends with the page, also by a reload. */
export function appOf(page: Page): Promise<JSHandle<Providers>> {
  return page.evaluateHandle<Providers>('providers');
}

/**
 * Ends when what taps and keys have asked for so far is on screen, or has begun to leave: overlays
 * come in turn.
 */
export async function settle(page: Page): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(async ({ overlays }) => {
    await new Promise((resolve) => setTimeout(resolve));
    await overlays['turns'].take(() => Promise.resolve());
  });
  await afterDrawing(page);
}

/** Opens one of the small app's pages over its tab bar. */
export async function push(page: Page, name: 'WidePage' | 'WidgetsPage'): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ navigation }, name) => navigation.root.push(name as string as 'AboutPage'),
    name,
  );
}

/** Publishes on the event bus, as code that belongs to no page does. */
export async function publish(page: Page, topic: string, payload?: unknown): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ events }, [topic, payload]) => events.publish(topic as never, ...([payload] as never)),
    [topic, payload],
  );
}
