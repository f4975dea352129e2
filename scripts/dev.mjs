/**
 * `npm run dev`: serves the app beside the local services, and shows each change as soon as it is saved.
 * Services that run already, such as those of `npm start`, serve both.
 */
import { join } from 'node:path';
import { ROOT, startNode } from './processes.mjs';
import { servicesRun, startServices } from './services.mjs';

const run = await servicesRun();
const services = run ? undefined : await startServices({ dataDir: join(ROOT, '.fernwick') });
const args = ['node_modules/@angular/cli/bin/ng.js', 'serve', '--host', '127.0.0.1'];
const server = startNode(args, { stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill());
process.exitCode = await new Promise((resolve) => server.on('exit', resolve));
await services?.stop();
