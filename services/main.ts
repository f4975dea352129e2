import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { Faults } from './faults';
import { holdMarket } from './market-time';
import { FREE_PORTS, PORTS } from './ports';
import { startServices } from './start-services';

/**
 * The process of all local services:
 * `node scripts/run.mjs services/main.ts (--data DIR | --temporary) [--free-ports] [--faults]`.
 * With `--temporary` they have a folder of their own, which ends with them.
 * With `--faults`, which is for tests, services fail when told, blocks are made when asked for, and the
 * market stands still.
 * A parent that opened a message channel is sent the addresses, and the services end with it.
 */
const { values } = parseArgs({
  options: {
    data: { type: 'string', default: '.fernwick' },
    temporary: { type: 'boolean' },
    'free-ports': { type: 'boolean' },
    faults: { type: 'boolean' },
  },
});

try {
  if (values.faults) holdMarket();
  const dataDir = values.temporary ? mkdtempSync(join(tmpdir(), 'fernwick-')) : values.data;
  const services = await startServices({
    dataDir,
    ports: values['free-ports'] ? FREE_PORTS : PORTS,
    faults: values.faults ? new Faults() : undefined,
  });
  let stopping = false;
  const stop = async () => {
    if (stopping) return;
    stopping = true;
    await services.stop();
    if (values.temporary) rmSync(dataDir, { recursive: true });
    process.exit();
  };
  for (const event of ['SIGINT', 'SIGTERM', 'disconnect']) process.on(event, () => void stop());
  // The parent may have ended meanwhile. Without a channel this is undefined.
  if (process.connected === false) await stop();
  process.send?.(services.addresses);
} catch (error) {
  const { code, port } = error as { code?: string; port?: number };
  if (code !== 'EADDRINUSE') throw error;
  console.error(
    `Port ${port} is taken, and the app looks for a local service there. ` +
      'End the program that uses it; it may be another Fernwick.',
  );
  process.exit(1);
}
