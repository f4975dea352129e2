import { provideBrowserGlobalErrorListeners, provideCheckNoChangesConfig } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideIonicAngular } from '@ionic/angular';
import { ionicSettings } from 'src/app/ionic-settings';
import { registerIcons } from 'src/theme/icons';
import { HarnessApp } from './harness-app';

registerIcons();

bootstrapApplication(HarnessApp, {
  providers: [
    provideBrowserGlobalErrorListeners(),
    provideCheckNoChangesConfig({ exhaustive: true, interval: 500 }),
    provideIonicAngular(ionicSettings),
  ],
}).catch((error) => console.error(error));
