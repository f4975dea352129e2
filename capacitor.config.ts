import type { CapacitorConfig } from '@capacitor/cli';
import { existsSync } from 'node:fs';
import project from './package.json' with { type: 'json' };
import app from './src/assets/appConfig.json' with { type: 'json' };

/** What Google gives an app that gets push notifications. */
export const PUSH_KEYS = 'shells/phones/google-services.json';

const config: CapacitorConfig = {
  appId: app.packageNameId,
  appName: app.nameCase,
  webDir: 'dist/trial/browser',
  // The dark theme's page, until the page itself is drawn.
  backgroundColor: '#0b1022',
  android: {
    // Without its keys, the push plugin would end the app as soon as it is asked for anything.
    includePlugins: Object.keys(project.dependencies).filter(
      (name) => name !== '@capacitor/push-notifications' || existsSync(PUSH_KEYS),
    ),
  },
  plugins: {
    // The app closes it once it has started.
    SplashScreen: { launchAutoHide: false },
    // What the system shows around the dark theme. Its own theme may be another one.
    StatusBar: { style: 'DARK' },
    SystemBars: { style: 'DARK' },
  },
};
export default config;
