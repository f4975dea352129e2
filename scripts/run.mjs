/**
 * Runs a TypeScript program: `node scripts/run.mjs services/main.ts [arguments]`.
 * It is bundled with all it imports from the project, so path aliases work; packages stay outside.
 */
import { build, stop } from 'esbuild';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

const root = join(import.meta.dirname, '..');
const [entry, ...args] = process.argv.slice(2);
// As deep as this file, so that bundled scripts find the project's folder from their own place.
const program = join(root, 'dist', entry.replace(/\W+/g, '-') + '.mjs');

const { outputFiles } = await build({
  entryPoints: [resolve(root, entry)],
  outfile: program,
  write: false,
  bundle: true,
  format: 'esm',
  platform: 'node',
  target: 'node24',
  packages: 'external',
  sourcemap: 'inline',
  tsconfig: join(root, 'tsconfig.node.json'),
  logLevel: 'warning',
});
await stop();
// Renamed, since the same program may be starting more than once.
const draft = `${program}.${process.pid}`;
await mkdir(join(root, 'dist'), { recursive: true });
await writeFile(draft, outputFiles[0].contents);
await rename(draft, program);

process.setSourceMapsEnabled(true);
process.argv = [process.argv[0], program, ...args];
await import(pathToFileURL(program).href);
