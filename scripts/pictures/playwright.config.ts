import { defineConfig } from '@playwright/test';
import { join } from 'node:path';
import tests from '../../playwright.config';

/** Takes the pictures with the browser and the servers of the browser tests. */
export default defineConfig({
  ...tests,
  testDir: '.',
  testMatch: 'take.ts',
  globalSetup: join(import.meta.dirname, '../../e2e/servers.ts'),
  outputDir: '../../test-results/pictures',
  reporter: 'list',
  fullyParallel: true,
  timeout: 120_000,
  projects: undefined,
  use: { ...tests.use, baseURL: process.env['APP_URL'], deviceScaleFactor: 2 },
});
