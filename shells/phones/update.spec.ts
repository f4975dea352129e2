/*
 * Runs `update` on real folders on the disk. A test writes a draft, brings the project to it,
 * changes either side as people or other commands would, and updates again. Each test gets a new
 * temporary folder, so no record of an earlier one is left.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { update } from './update';

const PAGE = 'app/src/main/assets/public/index.html';
const BUILD = 'app/build.gradle';

let root: string;
let project: string;

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'fernwick-update-'));
  project = join(root, 'android');
});
afterEach(() => rm(root, { recursive: true }));

async function write(folder: string, files: Record<string, string>): Promise<string> {
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), text);
  }
  return folder;
}

const read = (name: string) => readFile(join(project, name), 'utf8');

it('ships the app that was built, whatever another command has put there', async () => {
  const draft = await write(join(root, 'draft'), { [PAGE]: 'the release' });
  await update(project, draft);
  const script = join(dirname(PAGE), 'trial.js');
  await write(project, { [PAGE]: 'the trial', [script]: 'of the trial' });
  // `trial.js` is neither in the draft nor in the record of the last update, so only the clearing
  // of the app folder removes it.
  expect(await update(project, draft)).toEqual([]);
  expect(await read(PAGE)).toBe('the release');
  await expect(read(script)).rejects.toThrow('ENOENT');
});

it('tells of a file that stays behind each time, until that is solved', async () => {
  const draft = join(root, 'draft');
  await update(project, await write(draft, { [BUILD]: 'minSdk 24\n' }));
  await write(project, { [BUILD]: 'minSdk 26\n' });
  await write(draft, { [BUILD]: 'minSdk 28\n' });
  // The record keeps 24 while 26 and 28 collide. Had it taken 28, the second round would see an
  // unchanged draft and tell nothing.
  for (let i = 0; i < 2; i++) expect(await update(project, draft)).toEqual([join(project, BUILD)]);
  expect(await read(BUILD)).toBe('minSdk 26\n');

  await rm(join(project, BUILD));
  expect(await update(project, draft)).toEqual([]);
  // The record now holds 28, as the draft does, so 26 is simply a change to keep.
  await write(project, { [BUILD]: 'minSdk 26\n' });
  expect(await update(project, draft)).toEqual([]);
  expect(await read(BUILD)).toBe('minSdk 26\n');
});
