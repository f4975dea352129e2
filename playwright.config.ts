import { defineConfig } from '@playwright/test';
import { browserOptions } from './scripts/browser';

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  reporter: [['list'], ['json', { outputFile: 'dist/reports/e2e.json' }]],
  workers: 4,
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
    // A small application of its own, on the same navigation.
    {
      name: 'harness',
      testMatch: 'harness/*.spec.ts',
      use: { baseURL: process.env['HARNESS_URL'] },
    },
  ],
});
