import { Page, test as base, expect } from '@playwright/test';
import { browserOptions } from '../scripts/browser';
import { startServices } from '../scripts/services.mjs';
import { areTaken } from './picture';

declare global {
  /** Angular gives the components of a development build away. */
  const ng: { getComponent<T>(element: Element | null): T };
}

interface TestFixtures {
  /** While pictures are taken, only those tests run that take one. */
  pictured: void;
  /** Uncaught errors and console errors fail a test that doesn't take them out of here. */
  errors: string[];
}

interface WorkerFixtures {
  /**
   * Addresses of the local services, which each worker has for itself in a fresh folder. The browser
   * finds them where the app looks. `services.control` takes `PUT /faults`, and `POST /mine`,
   * without which no block is made.
   */
  services: Record<string, string>;
}

export const test = base.extend<TestFixtures, WorkerFixtures>({
  pictured: [
    // eslint-disable-next-line no-empty-pattern -- Playwright reads here which fixtures are needed.
    async ({}, use, test) => {
      test.skip(areTaken && !/\bpicture\(/.test(String(test.fn)));
      await use();
    },
    { auto: true },
  ],
  errors: [
    async ({ page }, use) => {
      const errors = collectErrors(page);
      await use(errors);
      expect(errors).toEqual([]);
    },
    { auto: true },
  ],
  services: [
    // eslint-disable-next-line no-empty-pattern -- Playwright reads here which fixtures are needed.
    async ({}, use) => {
      const services = await startServices({ freePorts: true, faults: true });
      await use(services.addresses);
      await services.stop();
    },
    { scope: 'worker' },
  ],
  launchOptions: [async ({ services }, use) => use(browserOptions(services)), { scope: 'worker' }],
});

/** Uncaught errors and console errors of a page, as they come. */
export function collectErrors(page: Page): string[] {
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.message));
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text());
  });
  return errors;
}

/** Keeps back the next answer from there. Gives what lets it come, and waits for it. */
export async function holdAnswer(page: Page, url: RegExp): Promise<() => Promise<unknown>> {
  let letGo!: () => void;
  const isFree = new Promise<void>((resolve) => (letGo = resolve));
  await page.route(url, (route) => isFree.then(() => route.continue()), { times: 1 });
  return () => {
    const answer = page.waitForResponse(url);
    letGo();
    return answer;
  };
}

/** Ends when the screen shows what has changed so far. */
export async function afterDrawing(page: Page): Promise<void> {
  await page.evaluate(async () => {
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  });
}

/** Lists that the services take by `PUT`, in place of the earlier ones. */
const REPLACED = ['/faults', '/server-messages'];

/** Tells the local services something: `/faults`, `/mine` or whatever else tests may ask of them. */
export async function control(
  services: Record<string, string>,
  path: string,
  body: object = {},
): Promise<void> {
  const response = await fetch(services['control'] + path, {
    method: REPLACED.includes(path) ? 'PUT' : 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  expect(response.ok).toBe(true);
}
