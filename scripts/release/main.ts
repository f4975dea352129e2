/** `npm run build`: builds the app for a release. */
import { buildRelease } from './build';

console.log(`Built in ${await buildRelease()}.`);
