/**
 * Runs before the commands of package.json, which may be the first of a clean clone: installs the
 * packages, and with `--chromium` also that, where they are missing.
 */
import { installChromium } from './chromium.mjs';
import { installPackages } from './packages.mjs';

try {
  await installPackages();
  if (process.argv.includes('--chromium')) await installChromium();
} catch (error) {
  console.error(/** @type {Error} */ (error).message);
  process.exitCode = 1;
}
