import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from '../scripts/build.mjs';
import { serve } from '../scripts/serve.mjs';
import { startServices } from '../scripts/services.mjs';

/**
 * Runs once before all browser tests. Builds where sources changed, serves the app and the harness,
 * and starts local services in a fresh folder, all on free ports. Gives the way to end it.
 */
export default async function startServers(): Promise<() => Promise<void>> {
  const dataDir = await mkdtemp(join(tmpdir(), 'fernwick-e2e-'));
  const [services, app, harness] = await Promise.all([
    startServices({ dataDir, freePorts: true, faults: true }),
    // Development builds: only these report stale fields and hand out their components.
    build('development').then((folder) => serve(folder, 0)),
    build('harness').then((folder) => serve(folder, 0)),
  ]);
  // The workers read playwright.config.ts again, with these.
  process.env['APP_URL'] = app.url;
  process.env['HARNESS_URL'] = harness.url;
  process.env['SERVICES'] = JSON.stringify(services.addresses);
  return async () => {
    app.close();
    harness.close();
    await services.stop();
    await rm(dataDir, { recursive: true });
  };
}
