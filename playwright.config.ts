import { defineConfig } from '@playwright/test';
import { browserOptions } from './scripts/browser';

const services = JSON.parse(process.env['SERVICES'] ?? '{}') as Record<string, string>;

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  reporter: 'list',
  workers: 4,
  globalSetup: './e2e/servers.ts',
  use: {
    viewport: { width: 390, height: 844 },
    launchOptions: browserOptions(services),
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
