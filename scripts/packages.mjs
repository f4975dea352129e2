import { spawn } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ROOT, finish } from './processes.mjs';

/**
 * Installs the packages unless those in node_modules are the ones of package-lock.json.
 * @param {AbortSignal} [signal]
 */
export async function installPackages(signal) {
  if (Number(process.versions.node.split('.')[0]) < 20) {
    throw new Error(`Fernwick needs Node 20 or newer; this is ${process.version}.`);
  }
  if (await packagesFit()) return;
  console.log('Installing packages …');
  const npm = spawn('npm ci --ignore-scripts --loglevel=error', { cwd: ROOT, shell: true, signal });
  await finish(npm, 'The packages could not be installed.');
}

async function packagesFit() {
  const wanted = await packagesIn('package-lock.json');
  // Written by npm once all packages are there.
  const installed = await packagesIn('node_modules/.package-lock.json').catch(() => undefined);
  if (!installed) return false;
  delete wanted[''];
  return (
    Object.keys(installed).every((path) => path in wanted) &&
    Object.entries(wanted).every(([path, { version, optional }]) =>
      installed[path] ? installed[path].version === version : optional,
    )
  );
}

/**
 * @param {string} file
 * @returns {Promise<Record<string, { version: string; optional?: boolean }>>}
 */
async function packagesIn(file) {
  return JSON.parse(await readFile(join(ROOT, file), 'utf8')).packages;
}
