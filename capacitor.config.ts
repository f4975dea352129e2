import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'org.fernwick.wallet',
  appName: 'Fernwick',
  webDir: 'dist/production/browser',
};
export default config;
