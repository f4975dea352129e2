import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { ROOT, finish, outcome } from './processes.mjs';

/**
 * @typedef {string | string[]} Names
 * @typedef {{ version: string; optional?: boolean; os?: Names; cpu?: Names; libc?: Names }} Package
 */

/**
 * Installs the packages unless those in node_modules are the ones of package-lock.json.
 * @param {AbortSignal} [signal]
 */
export async function installPackages(signal) {
  checkNode();
  await install(signal);
  // Commands run by the Node that the project brings along. Earlier versions of npm don't link it.
  if (existsSync(join(ROOT, 'node_modules/.bin/node'))) return;
  const npm = spawn('npm rebuild --ignore-scripts', { cwd: ROOT, shell: true, signal });
  await finish(npm, 'The packages could not be linked.');
}

/** @param {AbortSignal} [signal] */
async function install(signal) {
  const wanted = await packagesIn('package-lock.json');
  if (packagesFit(wanted, await installedPackages())) return;
  console.log('Installing packages …');
  // Its warnings tell of files that it could not write: it counts them as installed.
  const npm = spawn('npm ci --ignore-scripts --loglevel=warn', { cwd: ROOT, shell: true });
  const stop = () => {
    console.log('npm tidies up what it has installed. That can take a minute …');
    npm.kill();
  };
  signal?.addEventListener('abort', stop);
  const { code, output } = await outcome(npm);
  signal?.removeEventListener('abort', stop);
  signal?.throwIfAborted();
  const isDiskFull = output.includes('ENOSPC');
  if (code === 0 && !isDiskFull && packagesFit(wanted, await installedPackages())) return;

  // What is left would be taken for whole the next time.
  await rm(join(ROOT, 'node_modules'), { recursive: true, force: true });
  if (isDiskFull)
    throw new Error('The disk is full. The packages need 1 GB; nothing of them is left.');
  console.error(output.replace(/^npm warn.*\n/gim, ''));
  throw new Error('The packages could not be installed.');
}

/** Fails with a Node that can't install them. */
export function checkNode() {
  if (nodeFits(process.versions.node)) return;
  throw new Error(`Fernwick needs Node 20.19, 22.12 or newer; this is ${process.version}.`);
}

/**
 * Whether the packages can be installed by this version of Node. By others, npm leaves native
 * packages out and says nothing. `engines` in package.json names the same versions.
 * @param {string} version
 */
export function nodeFits(version) {
  const [major, minor] = version.split('.').map(Number);
  if (major === 20) return minor >= 19;
  return major === 22 ? minor >= 12 : major > 22;
}

/**
 * @param {Record<string, Package>} wanted
 * @param {Record<string, Package>} installed
 */
export function packagesFit(wanted, installed) {
  return (
    Object.keys(installed).every((path) => path in wanted) &&
    Object.entries(wanted).every(([path, entry]) =>
      installed[path] ? installed[path].version === entry.version : !path || !isNeeded(entry),
    )
  );
}

/**
 * Whether this system needs a package. Those for other systems are left out, and with them what
 * only these need.
 * @param {Package} entry
 */
function isNeeded({ optional, os, cpu, libc }) {
  if (!optional) return true;
  /** @type {(list: Names | undefined, name: string) => boolean} */
  const names = (list, name) => [list].flat().includes(name);
  return names(os, process.platform) && names(cpu, process.arch) && !names(libc, 'musl');
}

/** Written by npm once all packages are there. */
function installedPackages() {
  return packagesIn('node_modules/.package-lock.json').catch(() => ({}));
}

/**
 * @param {string} file
 * @returns {Promise<Record<string, Package>>}
 */
async function packagesIn(file) {
  return JSON.parse(await readFile(join(ROOT, file), 'utf8')).packages;
}
