/*
 * Tries the two checks behind the install with tables of cases: which Node versions pass, and when
 * the packages in place count as the wanted ones.
 */
import { nodeFits, packagesFit } from './packages.mjs';

it.each([
  ['18.20.8', false],
  ['20.18.3', false],
  ['20.19.0', true],
  ['21.7.3', false],
  ['22.11.0', false],
  ['22.12.0', true],
  ['23.0.0', true],
  ['26.10.0', true],
])('Node %s installs all packages: %s', (version, fits) => expect(nodeFits(version)).toBe(fits));

const { platform, arch } = process;
/**
 * The empty path is the project itself, which may be absent from what is installed. Off aix,
 * `there` may be absent too, and so may `helper`, which is optional and names no system. `cpu`
 * stands once as a string and once as a list, as both forms must match.
 */
const WANTED = {
  '': { version: '1.0.0' },
  'node_modules/app': { version: '1.0.0' },
  'node_modules/here': { version: '1.0.0', optional: true, os: [platform], cpu: arch },
  'node_modules/there': { version: '1.0.0', optional: true, os: ['aix'], cpu: [arch] },
  'node_modules/there/node_modules/helper': { version: '1.0.0', optional: true },
};
const ALL = {
  'node_modules/app': { version: '1.0.0' },
  'node_modules/here': { version: '1.0.0' },
};

it.each([
  ['all that this system needs', ALL, true],
  ['no package for this system', { 'node_modules/app': { version: '1.0.0' } }, false],
  ['another version', { ...ALL, 'node_modules/app': { version: '0.9.0' } }, false],
  ['one too many', { ...ALL, 'node_modules/old': { version: '1.0.0' } }, false],
  ['nothing', {}, false],
])('tells whether they fit: %s', (_, installed, fits) =>
  expect(packagesFit(WANTED, installed)).toBe(fits),
);
