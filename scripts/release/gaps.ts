/*
 * Walks a tree of settings and gives a line for each string that can't go into a release, named by
 * its dotted path, such as `hosts.exchange.host`. The rules in `gapIn` depend on that path.
 */
import { env as trial } from '../../src/environments/environment';

/**
 * The lookahead wants a colon, a slash or the end after the host, so `localhost:3232` matches and
 * `localhost.example.org` doesn't.
 */
const THIS_MACHINE =
  /^([a-z]+:\/\/)?(([\w-]+\.)*localhost|127(\.\d+){3}|0\.0\.0\.0|\[::1?\])(?=[:/]|$)/i;
const LOCAL_SECRET = trial.services!.coinbase.production.client_secret;

/** What keeps a release with these settings from being built, each by its name. */
export function findGaps(settings: object, path = ''): string[] {
  return Object.entries(settings).flatMap(([key, value]: [string, unknown]) => {
    const name = path + key;
    if (typeof value === 'object' && value) return findGaps(value, `${name}.`);
    // Numbers, booleans and null pass unchecked.
    const gap = typeof value === 'string' && gapIn(value, name);
    return gap ? [`${name} ${gap}`] : [];
  });
}

function gapIn(value: string, name: string): string | undefined {
  if (!value) return 'is missing';
  if (value === LOCAL_SECRET) return 'is the secret of the local exchange';
  if (THIS_MACHINE.test(value)) return `leads to the machine that the app runs on: ${value}`;
  // The rules above hold for all strings, those below only for addresses under `hosts`; client ids
  // and secrets aren't addresses.
  if (!name.startsWith('hosts.') || name.includes('client_')) return undefined;
  if (name.endsWith('Explorer')) {
    return value.includes('://') ? 'has to begin without a scheme' : undefined;
  }
  // Phones refuse others, and paths are put behind it.
  return /^https:\/\/.*[^/]$/.test(value)
    ? undefined
    : 'has to begin with "https://" and end without a slash';
}
