/**
 * Runs a TypeScript program: `node scripts/run.mjs services/main.ts [arguments]`.
 * It is bundled with all it imports from the project, so path aliases work; packages stay outside.
 */
import { build } from 'esbuild';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';

const root = join(import.meta.dirname, '..');
const [entry, ...args] = process.argv.slice(2);
const outfile = join(root, 'dist/run', entry.replace(/\W+/g, '-') + '.mjs');

await build({
  entryPoints: [resolve(root, entry)],
  outfile,
  bundle: true,
  format: 'esm',
  platform: 'node',
  target: 'node24',
  packages: 'external',
  sourcemap: 'inline',
  tsconfig: join(root, 'tsconfig.node.json'),
  logLevel: 'warning',
});
process.setSourceMapsEnabled(true);
process.argv = [process.argv[0], outfile, ...args];
await import(pathToFileURL(outfile).href);
