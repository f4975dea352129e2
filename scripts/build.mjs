import { createHash } from 'node:crypto';
import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ROOT, finish, startNode } from './processes.mjs';

const SOURCES = ['src', 'wallet-client', 'e2e/harness'];
const SETTINGS = ['angular.json', 'package-lock.json', 'tsconfig.json', 'tsconfig.app.json'];

/**
 * Builds the app, unless that was done with the sources as they are.
 * @param {'production' | 'development' | 'harness'} configuration
 * @param {AbortSignal} [signal]
 * @returns {Promise<string>} the folder with index.html
 */
export async function build(configuration, signal) {
  const folder = join(ROOT, 'dist', configuration);
  const stamp = join(folder, 'sources.sha256');
  const sources = await hashSources();
  if ((await readFile(stamp, 'utf8').catch(() => '')) !== sources) {
    console.log(`Building the app (${configuration}) …`);
    const args = ['node_modules/@angular/cli/bin/ng.js', 'build', '--configuration', configuration];
    await finish(startNode(args, { signal }), `The ${configuration} build failed.`);
    await writeFile(stamp, sources);
  }
  return join(folder, 'browser');
}

async function hashSources() {
  const files = [...SETTINGS];
  for (const folder of SOURCES) files.push(...(await filesIn(folder)));
  const hash = createHash('sha256');
  for (const file of files) hash.update(file).update(await readFile(join(ROOT, file)));
  return hash.digest('hex');
}

/**
 * @param {string} folder
 * @returns {Promise<string[]>}
 */
async function filesIn(folder) {
  const entries = await readdir(join(ROOT, folder), { withFileTypes: true });
  const files = entries.map((entry) => {
    const path = `${folder}/${entry.name}`;
    return entry.isDirectory() ? filesIn(path) : path;
  });
  return (await Promise.all(files)).flat().filter((file) => !file.endsWith('.spec.ts'));
}
