import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'org.fernwick.wallet',
  appName: 'Fernwick',
  webDir: 'dist/production/browser',
  // The dark theme's page, until the page itself is drawn.
  backgroundColor: '#0b1022',
  // The app closes it once it has started.
  plugins: { SplashScreen: { launchAutoHide: false } },
};
export default config;
