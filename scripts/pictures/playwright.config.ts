import { defineConfig } from '@playwright/test';
import { join } from 'node:path';
import tests from '../../playwright.config';

process.env['PICTURES'] = 'on'; // Also for the workers.

/** Runs those browser tests that pass by a screen to picture, and makes the screens that none reaches. */
export default defineConfig({
  ...tests,
  globalSetup: join(import.meta.dirname, '../../e2e/servers.ts'),
  globalTeardown: join(import.meta.dirname, 'index-page.ts'),
  outputDir: '../../test-results/pictures',
  reporter: 'list',
  fullyParallel: true,
  timeout: 120_000,
  projects: [
    { name: 'tests', testDir: '../../e2e', testIgnore: 'harness/**', timeout: 600_000 },
    { name: 'screens', testDir: '.', testMatch: 'take.ts' },
  ],
  use: {
    ...tests.use,
    baseURL: process.env['APP_URL'],
    deviceScaleFactor: 2,
    // Framed pages follow the theme around them then, as they do for people.
    colorScheme: null,
  },
});
