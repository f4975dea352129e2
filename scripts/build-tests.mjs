import { build } from './build.mjs';

// All that the browser tests open, while the checks that run beside this leave cores idle.
await Promise.all([build('trial'), build('development'), build('harness')]);
