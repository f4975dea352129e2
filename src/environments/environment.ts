import { settingsFor } from './settings';

const SERVICES = 'http://127.0.0.1:3232';

/** For trials and tests: the app talks to the services that run beside it. */
export const env = settingsFor({
  services: SERVICES,
  secondServices: 'http://127.0.0.1:2053',
  statusPage: 'http://127.0.0.1:3230/health',
  payments: 'http://localhost:3234',
  website: SERVICES,
  blockExplorer: '127.0.0.1:3232',
  norvaneExplorer: '127.0.0.1:3232',
  exchange: {
    host: 'http://127.0.0.1:3235',
    client_id: 'fernwick',
    client_secret: 'known-to-the-local-exchange',
  },
  swaps: 'http://localhost:3236',
});
