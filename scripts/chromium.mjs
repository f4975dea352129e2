import { spawn } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { finish } from './processes.mjs';

/** Without windows, pages take half the time of a whole browser's. */
const WITHOUT_WINDOWS = 'chromium-headless-shell';
const NAMES = [
  WITHOUT_WINDOWS,
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
];

/** How `chromium.launch()` starts the one browser that all tests and pictures use. */
export const chromiumOptions = {
  executablePath: findChromium(),
  // On other systems than Linux, Playwright knows where Chrome is installed.
  channel: findChromium() ? undefined : 'chrome',
  args: [
    '--disable-gpu',
    '--disable-quic',
    '--no-first-run',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
  ],
};

/** The browser named by CHROMIUM_PATH, or else the first Chromium or Chrome on the path. */
function findChromium() {
  if (process.env['CHROMIUM_PATH']) return process.env['CHROMIUM_PATH'];
  const folders = (process.env['PATH'] ?? '').split(delimiter);
  return folders.flatMap((folder) => NAMES.map((name) => join(folder, name))).find(isProgram);
}

/** @param {string} file */
function isProgram(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Installs Chromium on a Linux machine without one, where that is allowed. */
export async function installChromium() {
  if (process.platform !== 'linux' || findChromium()) return;
  const failure = 'The tests need Chromium or Chrome: install one, or name it in CHROMIUM_PATH.';
  if (process.getuid?.() !== 0) throw new Error(failure);
  console.log('Installing Chromium …');
  const install = `apt-get install -yq --no-install-recommends ${WITHOUT_WINDOWS}`;
  const command = `apt-get update -q && ${install}`;
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  await finish(spawn(command, { shell: true, env, stdio: ['ignore', 'pipe', 'pipe'] }), failure);
}
