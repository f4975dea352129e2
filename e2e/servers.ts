import { build } from '../scripts/build.mjs';
import { serve } from '../scripts/serve.mjs';

/**
 * Runs once before all browser tests: builds the app and the harness where sources changed, and
 * serves them on free ports. These are development builds, as only such a build reports stale fields
 * and hands out its components.
 */
export default async function startServers(): Promise<() => void> {
  const [app, harness] = await Promise.all([
    build('development').then((folder) => serve(folder, 0)),
    build('harness').then((folder) => serve(folder, 0)),
  ]);
  // Each worker reads playwright.config.ts again, and finds them there.
  process.env['APP_URL'] = app.url;
  process.env['HARNESS_URL'] = harness.url;
  return () => {
    app.close();
    harness.close();
  };
}
