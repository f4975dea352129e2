/**
 * `npm start`: installs and builds what is missing, and runs the app with its local services.
 * Needs nothing but Node and npm, so it imports no package.
 */
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { build } from './build.mjs';
import { checkNode, installPackages } from './packages.mjs';
import { ROOT } from './processes.mjs';
import { isServed, serve } from './serve.mjs';
import { servicesRun, startServices } from './services.mjs';

const USAGE = 'Usage: npm start -- [--port 4300] [--data FOLDER]';
const USUAL_PORT = 4300;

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
  const options = readOptions();
  if (options) await start(options);
  else console.log(USAGE);
} catch (error) {
  if (!end.signal.aborted) {
    console.error(/** @type {Error} */ (error).message);
    process.exitCode = 1;
    end.abort();
  }
}

/** Undefined if somebody asks for help. */
function readOptions() {
  try {
    const { values } = parseArgs({
      options: {
        port: { type: 'string', default: `${USUAL_PORT}` },
        data: { type: 'string', default: join(ROOT, '.fernwick') },
        'free-ports': { type: 'boolean', default: false },
        help: { type: 'boolean', short: 'h' },
      },
    });
    const freePorts = values['free-ports'];
    const port = freePorts ? 0 : Number(values.port);
    if (!(port >= 0 && port < 65536)) throw new Error('There is no such port');
    return values.help ? undefined : { port, dataDir: values.data, freePorts };
  } catch {
    throw new Error(USAGE);
  }
}

/** @param {{ port: number; dataDir: string; freePorts: boolean }} options */
async function start({ port, dataDir, freePorts }) {
  // First of all, as the rest can take minutes.
  checkNode();
  if (!freePorts) await refuseSecond(port);
  const app = await serve(join(ROOT, 'dist/trial/browser'), port).catch(({ code, message }) => {
    if (code !== 'EADDRINUSE') throw new Error(message);
    const other = `npm start -- --port ${port + 1}`;
    throw new Error(
      `Port ${port} is taken by another program. End it, or take another port: ${other}`,
    );
  });
  end.signal.addEventListener('abort', app.close);
  await installPackages(end.signal);
  const services = await startServices({ dataDir, freePorts, signal: end.signal });
  await Promise.race([build('trial', end.signal), services.ended]);
  console.log(`\nFernwick runs at ${app.url}\nCtrl-C ends it.`);
  if (port && port !== USUAL_PORT) {
    console.log(`The browser keeps the wallets of port ${USUAL_PORT} apart: they don't show here.`);
  }
  // For a program that started this one with a message channel.
  process.send?.({ url: app.url, services: services.addresses });
  await services.ended;
}

/**
 * The app looks for its services on fixed ports, so there can be only one Fernwick.
 * @param {number} port
 */
async function refuseSecond(port) {
  for (const url of [port, USUAL_PORT].map((port) => `http://127.0.0.1:${port}`)) {
    if (await isServed(url)) throw new Error(`Fernwick runs already, at ${url}`);
  }
  if (await servicesRun()) {
    throw new Error(
      'The local services run already, for `npm run desktop` or another Fernwick. End that first.',
    );
  }
}
