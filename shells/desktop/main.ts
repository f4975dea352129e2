import { join } from 'node:path';
import { start } from './shell';

// Built to dist/desktop, beside the app's trial build.
void start({
  appFolder: join(import.meta.dirname, '../trial/browser'),
  preload: join(import.meta.dirname, 'preload.cjs'),
});
