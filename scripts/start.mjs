/**
 * `npm start`: installs and builds what is missing, and runs the app with its local services.
 * Needs nothing but Node and npm, so it imports no package.
 */
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { build } from './build.mjs';
import { installPackages } from './packages.mjs';
import { ROOT } from './processes.mjs';
import { serve } from './serve.mjs';
import { startServices } from './services.mjs';

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '4300' },
    data: { type: 'string', default: join(ROOT, '.fernwick') },
    'free-ports': { type: 'boolean', default: false },
  },
});
const port = values['free-ports'] ? 0 : Number(values.port);

const end = new AbortController();
for (const event of ['SIGINT', 'SIGTERM', 'SIGHUP', 'disconnect']) {
  process.on(event, () => end.abort());
}
// A signal that is sent to npm alone ends only the shell in between.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && end.abort(), 500).unref();
// An open channel would keep this process alive.
end.signal.addEventListener('abort', () => process.connected && process.disconnect());

try {
  // First of all, so that a taken port is told at once.
  const app = await serve(join(ROOT, 'dist/production/browser'), port);
  end.signal.addEventListener('abort', app.close);
  await installPackages(end.signal);
  const services = await startServices({
    dataDir: values.data,
    freePorts: values['free-ports'],
    signal: end.signal,
  });
  await Promise.race([build('production', end.signal), services.ended]);
  console.log(`\nFernwick runs at ${app.url}\nCtrl-C ends it.`);
  // For a program that started this one with a message channel.
  process.send?.({ url: app.url, services: services.addresses });
  await services.ended;
} catch (error) {
  if (!end.signal.aborted) {
    const { code, message } = /** @type {NodeJS.ErrnoException} */ (error);
    const taken =
      `Port ${port} is taken; maybe Fernwick runs already. ` +
      `End the program that uses it, or take another port: npm start -- --port ${port + 1}`;
    console.error(code === 'EADDRINUSE' ? taken : message);
    process.exitCode = 1;
    end.abort();
  }
}
