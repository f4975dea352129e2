import type { Page } from '@playwright/test';

/** Shortens the long pauses that the app makes between requests. Called before the app starts. */
export async function shortenPauses(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const setTimeout = window.setTimeout.bind(window);
    const faster = (work: () => void, time = 0) => setTimeout(work, time < 8000 ? time : time / 50);
    Object.assign(window, { setTimeout: faster });
  });
}
