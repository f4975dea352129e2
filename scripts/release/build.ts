/*
 * Gathers the settings of a release from the environment and two JSON files, and has them checked
 * as one tree before it starts the build.
 */
import app from '../../src/assets/appConfig.json' with { type: 'json' };
import externalServices from '../../src/assets/externalServices.json' with { type: 'json' };
import { hosts, others } from '../../src/environments/environment.release';
import { build } from '../build.mjs';
import { findGaps } from './gaps';

/** Builds the app for the services of its maker. Ends the program if their settings have gaps. */
export async function buildRelease(): Promise<string> {
  const { coinbase, shapeshift } = app._enabledExtensions;
  // `findGaps` sees only keys that exist. An enabled extension therefore puts in an empty entry
  // first, which `hosts` overwrites if it has one: with coinbase on and no `exchange`, the ''
  // stays and is reported as missing.
  const gaps = findGaps({
    hosts: { ...(coinbase && { exchange: '' }), ...(shapeshift && { swaps: '' }), ...hosts },
    others,
    appConfig: { url: app.url },
    externalServices: { ...(shapeshift && { shapeshift: '' }), ...externalServices },
  });
  if (gaps.length) {
    console.error(
      `A release needs settings of its own; RELEASE.md tells where.\n${gaps.join('\n')}`,
    );
    process.exit(1);
  }
  return build('release');
}
