import { join } from 'node:path';
import { start } from './shell';

// Built to dist/desktop, beside the production build of the app.
void start({
  appFolder: join(import.meta.dirname, '../production/browser'),
  preload: join(import.meta.dirname, 'preload.cjs'),
});
