import { defineConfig } from 'vitest/config';

/** What the app's own tests, `ng test`, need besides Angular's settings. */
export default defineConfig({
  test: {
    globalSetup: 'services/test-server.ts',
    // Machines may be busy.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 20_000 } },
  },
});
