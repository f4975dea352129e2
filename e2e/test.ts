import { test as base, expect } from '@playwright/test';

declare global {
  /** Angular gives the components of a development build away. */
  const ng: { getComponent<T>(element: Element | null): T };
}

/** Uncaught errors and console errors fail a test that doesn't take them out of `errors`. */
export const test = base.extend<{ errors: string[] }>({
  errors: [
    async ({ page }, use) => {
      const errors: string[] = [];
      page.on('pageerror', (error) => errors.push(error.message));
      page.on('console', (message) => {
        if (message.type() === 'error') errors.push(message.text());
      });
      await use(errors);
      expect(errors).toEqual([]);
    },
    { auto: true },
  ],
});
