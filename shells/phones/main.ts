/**
 * `npm run phones [-- --release]`: makes the native projects `android` and `ios` from the app as it
 * is, or brings them up to date. Without `--release`, the app talks to the local services.
 */
import { parseArgs } from 'node:util';
import { build } from '../../scripts/build.mjs';
import { ROOT } from '../../scripts/processes.mjs';
import { buildRelease } from '../../scripts/release/build';
import { drawPictures } from './pictures';
import { makeProjects } from './projects';

const { release } = parseArgs({ options: { release: { type: 'boolean' } } }).values;
const webDir = await (release ? buildRelease() : build('trial'));
const behind = await makeProjects(ROOT, {
  webDir,
  isTrial: !release,
  draw: drawPictures,
});
console.log('Made android (open it in Android Studio) and ios (in Xcode, on a Mac).');
for (const file of behind) {
  console.warn(`${file} stays as it is: you and Fernwick have changed the same lines.`);
}
if (behind.length) {
  console.warn('To take one as Fernwick has it, delete yours and run this again.');
}
