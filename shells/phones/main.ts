/** `npm run phones`: makes the native projects `android` and `ios` from the app as it is. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import capacitor from '../../capacitor.config';
import { build } from '../../scripts/build.mjs';
import { ROOT } from '../../scripts/processes.mjs';
import { drawPictures } from './pictures';
import { makeProjects } from './projects';

const { version } = JSON.parse(await readFile(join(ROOT, 'package.json'), 'utf8')) as {
  version: string;
};
await build('production');
await makeProjects(ROOT, version);
await drawPictures(join(ROOT, 'android/app/src/main/res'), capacitor.backgroundColor!);
await drawPictures(join(ROOT, 'ios/App/App/Assets.xcassets'), capacitor.backgroundColor!);
console.log('Made android (open it in Android Studio) and ios (in Xcode, on a Mac).');
