import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { ROOT, finish, startNode } from './processes.mjs';

const SOURCES = ['src', 'wallet-client', 'e2e/harness'];
const SETTINGS = [
  'angular.json',
  'package-lock.json',
  'scripts/build.mjs',
  'tsconfig.json',
  'tsconfig.app.json',
];

/**
 * Builds the app, unless that was done with the sources as they are. Trials are as fast as releases,
 * but talk to the local services.
 * @param {'trial' | 'release' | 'development' | 'harness'} configuration
 * @param {AbortSignal} [signal]
 * @returns {Promise<string>} the folder with index.html
 */
export async function build(configuration, signal) {
  const folder = join(ROOT, 'dist', configuration);
  const stamp = join(folder, 'sources.sha256');
  const sources = await hashSources();
  if ((await readFile(stamp, 'utf8').catch(() => '')) !== sources) {
    console.log(`Building the app (${configuration}) …`);
    // Only its settings tell a release from a trial.
    const names = configuration === 'release' ? 'trial,release' : configuration;
    const args = ['node_modules/@angular/cli/bin/ng.js', 'build', '--configuration', names];
    await finish(startNode(args, { signal }), `The ${configuration} build failed.`);
    if (configuration === 'development') await joinScripts(join(folder, 'browser'));
    await writeFile(stamp, sources);
  }
  await nameCommit(join(folder, 'browser/assets/appConfig.json'));
  return join(folder, 'browser');
}

/**
 * Joins the hundreds of scripts of a development build: browser tests load it anew each time, and
 * most of that is the handling of single files. `in-parts.html` loads them one by one, as releases do.
 * @param {string} folder
 */
async function joinScripts(folder) {
  const esbuild = await import('esbuild');
  await esbuild.build({
    entryPoints: [join(folder, 'main.js')],
    outfile: join(folder, 'joined.js'),
    bundle: true,
    format: 'esm',
    // Names stay as they are, for whoever reads an error.
    minifyWhitespace: true,
    sourcemap: true,
    logLevel: 'error',
  });
  const page = await readFile(join(folder, 'index.html'), 'utf8');
  await writeFile(join(folder, 'in-parts.html'), page);
  await writeFile(join(folder, 'index.html'), page.replace('"main.js"', '"joined.js"'));
}

/**
 * Tells a built app which commit it is of. Sources without a history keep what they say.
 * @param {string} file
 */
async function nameCommit(file) {
  const git = promisify(execFile)('git', ['rev-parse', '--short', 'HEAD'], { cwd: ROOT });
  const commit = await git.catch(() => undefined);
  const text = await readFile(file, 'utf8').catch(() => undefined);
  if (!commit || !text) return;
  const info = { ...JSON.parse(text), commitHash: commit.stdout.trim() };
  const named = JSON.stringify(info, null, 2);
  // Somebody may be reading it.
  if (named !== text) await writeFile(file, named);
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
