import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { chromiumOptions } from './scripts/chromium.mjs';

/** Everything that needs no Angular. The app's own tests run by `ng test`. */
export default defineConfig({
  resolve: { tsconfigPaths: true },
  test: {
    globals: true,
    reporters: ['default', ['json', { outputFile: 'dist/reports/unit.json' }]],
    // Keys are slow to lock by design, and machines may be busy.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } },
    setupFiles: 'src/testing/patience.ts',
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{scripts,services,shells,wallet-client}/**/*.spec.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'chromium',
          include: ['wallet-client/**/*.spec.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: chromiumOptions }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
