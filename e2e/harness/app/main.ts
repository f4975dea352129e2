/*
 * Registers the icons, then starts HarnessApp with an exhaustive check every 500 ms for bindings
 * that changed without Angular being notified.
 */
import { provideBrowserGlobalErrorListeners, provideCheckNoChangesConfig } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideIonic } from 'src/app/ionic';
import { registerIcons } from 'src/theme/icons';
import { HarnessApp } from './harness-app';

registerIcons();

bootstrapApplication(HarnessApp, {
  providers: [
    provideBrowserGlobalErrorListeners(),
    provideCheckNoChangesConfig({ exhaustive: true, interval: 500 }),
    provideIonic(),
  ],
}).catch((error) => console.error(error));
