import { defineConfig } from 'vitest/config';

/** What the app's own tests, `ng test`, need besides Angular's settings. */
export default defineConfig({
  test: {
    globalSetup: 'services/test-server.ts',
    testTimeout: 30_000,
  },
});
