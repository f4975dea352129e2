import { type Hosts, type Settings, settingsFor } from './settings';

/** What a release talks to. `npm run build` names what is missing. */
export const hosts: Hosts = {
  services: '',
  secondServices: '',
  statusPage: '',
  payments: '',
  website: '',
  blockExplorer: '',
  norvaneExplorer: '',
};

/** Settings that aren't as `settingsFor` has them, such as `iosStorePage` or another `termsOfUse`. */
export const others: Partial<Settings> = {};

export const env: Settings = { ...settingsFor(hosts), ...others };
