import { defineConfig } from '@playwright/test';
import type { PhoneOptions } from './e2e/phone';
import { browserOptions } from './scripts/browser';

export default defineConfig<PhoneOptions>({
  testDir: 'e2e',
  outputDir: 'test-results',
  reporter: [['list'], ['json', { outputFile: 'dist/reports/e2e.json' }]],
  // Of the cores. Tests mostly wait, so that these are never all busy for long.
  workers: '75%',
  // Machines may be busy.
  timeout: 60_000,
  expect: { timeout: 15_000 },
  globalSetup: './e2e/servers.ts',
  use: {
    viewport: { width: 390, height: 844 },
    launchOptions: browserOptions(),
  },
  projects: [
    { name: 'app', testIgnore: '**/harness/**', use: { baseURL: process.env['APP_URL'] } },
    // The stories of phones again, on an iPhone.
    {
      name: 'ios',
      grep: /a phone|known finger|starts for the first time/,
      use: {
        baseURL: process.env['APP_URL'],
        system: 'ios',
        userAgent: 'Mozilla/5.0 (iPhone; CPU iPhone OS 26_0 like Mac OS X) AppleWebKit/605.1.15',
      },
    },
    // A small application of its own, on the same navigation.
    {
      name: 'harness',
      testMatch: 'harness/*.spec.ts',
      use: { baseURL: process.env['HARNESS_URL'] },
    },
  ],
});
