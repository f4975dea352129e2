/**
 * `npm run desktop`: opens the app in its desktop shell, beside the local services. Those of a running
 * `npm start` serve both.
 */
import { build as bundle } from 'esbuild';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from './build.mjs';
import { ROOT, startNode } from './processes.mjs';
import { servicesRun, startServices } from './services.mjs';

const folder = join(ROOT, 'dist/desktop');
/** @type {import('esbuild').BuildOptions} */
const options = {
  bundle: true,
  platform: 'node',
  target: 'node24',
  external: ['electron'],
  tsconfig: join(ROOT, 'tsconfig.node.json'),
  logLevel: 'warning',
};

const [services] = await Promise.all([
  servicesRun().then((run) =>
    run ? undefined : startServices({ dataDir: join(ROOT, '.fernwick') }),
  ),
  build('trial'),
  bundle({
    ...options,
    entryPoints: [join(ROOT, 'shells/desktop/main.ts')],
    outfile: join(folder, 'main.mjs'),
    format: 'esm',
  }),
  // A sandboxed preload can't be a module.
  bundle({
    ...options,
    entryPoints: [join(ROOT, 'shells/desktop/preload.ts')],
    outfile: join(folder, 'preload.cjs'),
    format: 'cjs',
  }),
]);

// Names the app, and with it the folder of its data.
const app = JSON.parse(await readFile(join(ROOT, 'src/assets/appConfig.json'), 'utf8'));
const { name, nameCase: productName, version } = app;
const about = { name, productName, version, main: 'main.mjs' };
await writeFile(join(folder, 'package.json'), JSON.stringify(about));

// The first time, this downloads Electron itself.
const electron = startNode(['node_modules/electron/cli.js', folder], { stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => electron.kill());
process.exitCode = await new Promise((resolve) => electron.on('exit', resolve));
await services?.stop();
