/**
 * `npm test`: installs what is missing, then runs every check and test. Each stage is a script of
 * package.json, so `npm run lint` runs one alone.
 */
import { spawn } from 'node:child_process';
import { readFile, rm } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { installChromium } from './chromium.mjs';
import { installPackages } from './packages.mjs';
import { ROOT, finish } from './processes.mjs';

/** Stages of one row run side by side. The browser tests have the machine to themselves. */
const ROWS = [
  ['format:check', 'types', 'types:app', 'build:tests'],
  ['lint', 'unit', 'unit:app'],
  ['e2e'],
];

/** @type {Record<string, string>} Where the runners of tests leave their counts. */
const REPORTS = {
  unit: 'dist/reports/unit.json',
  'unit:app': 'dist/reports/unit-app.json',
  e2e: 'dist/reports/e2e.json',
};

let passed = 0;
let failed = 0;

try {
  await installPackages();
  await installChromium();
  await rm(join(ROOT, 'dist/reports'), { recursive: true, force: true });
  const { scripts } = JSON.parse(await readFile(join(ROOT, 'package.json'), 'utf8'));
  for (const row of ROWS) await Promise.all(row.map((stage) => run(stage, scripts[stage])));
} catch (error) {
  console.error(/** @type {Error} */ (error).message);
  failed++;
}
console.log(`\n${passed} passed, ${failed} failed`);
process.exitCode = failed ? 1 : 0;

/**
 * Runs a stage and adds up its tests. One that has none counts as a test itself.
 * @param {string} stage
 * @param {string} command
 */
async function run(stage, command) {
  const start = Date.now();
  /** @type {string | undefined} */
  let failure;
  try {
    const path = join(ROOT, 'node_modules/.bin') + delimiter + process.env['PATH'];
    const child = spawn(command, {
      cwd: ROOT,
      env: { ...process.env, PATH: path },
      shell: true,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    await finish(child, `${stage} failed`);
  } catch (error) {
    failure = /** @type {Error} */ (error).message;
  }
  const counts =
    stage in REPORTS ? await readCounts(REPORTS[stage]) : { passed: failure ? 0 : 1, failed: 0 };
  if (!failure && !counts.passed) failure = `${stage} ran no test`;
  passed += counts.passed;
  // A runner can also fail for another reason than a test.
  if (failure) failed += counts.failed || 1;

  const seconds = Math.round((Date.now() - start) / 1000);
  console.log(failure ? `✗ ${failure}` : `✓ ${stage} (${seconds} s)`);
}

/**
 * Reads the report of Vitest or Playwright.
 * @param {string} file
 */
async function readCounts(file) {
  const text = await readFile(join(ROOT, file), 'utf8').catch(() => '{}');
  const { stats, numPassedTests = 0, numFailedTests = 0 } = JSON.parse(text);
  return stats
    ? { passed: stats.expected + stats.flaky, failed: stats.unexpected }
    : { passed: numPassedTests, failed: numFailedTests };
}
