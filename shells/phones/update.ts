import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { copyFile, cp, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { promisify } from 'node:util';

/** Holds a project as it was made last, to tell what people changed since. */
const MADE = '.made';

/** Where the projects of Android and iOS hold the built app. */
const APP_FOLDERS = ['app/src/main/assets/public', 'App/App/public'];

/** Fails for a folder whose project `update` didn't make. */
export function checkProject(project: string): void {
  if (!existsSync(project) || existsSync(join(project, MADE))) return;
  throw new Error(`${project} was made in another way. Move it away; nothing in it was changed.`);
}

/**
 * Brings a project to what `draft` holds, and keeps what its people added and changed. Gives the
 * files that stay behind, as both have changed the same lines.
 */
export async function update(project: string, draft: string): Promise<string[]> {
  const made = join(project, MADE);
  await mkdir(made, { recursive: true });
  // Nobody edits it there, but Capacitor's own commands put the trial in its place.
  for (const folder of APP_FOLDERS) {
    await rm(join(project, folder), { recursive: true, force: true });
  }
  const earlier = await filesIn(made);
  const behind: string[] = [];
  const files = await filesIn(draft);
  for (const file of files) {
    const [own, last, next] = [project, made, draft].map((folder) => join(folder, file));
    const [ownText, lastText, nextText] = await Promise.all([own, last, next].map(read));
    if (ownText === undefined || ownText === lastText) {
      await mkdir(dirname(own), { recursive: true });
      await copyFile(next, own);
    } else if (lastText !== nextText && ownText !== nextText) {
      const merged = await merge(own, last, next);
      if (merged === undefined) behind.push(own);
      else await writeFile(own, merged);
    }
  }
  for (const file of earlier.filter((file) => !files.includes(file))) {
    const [own, last] = [project, made].map((folder) => join(folder, file));
    if ((await read(own)) === (await read(last))) await rm(own, { force: true });
    await rm(last);
  }
  // What stays behind is compared with the same template again, and told of, until it is solved.
  const isUpToDate = (source: string) => !behind.includes(join(project, relative(draft, source)));
  await cp(draft, made, { recursive: true, filter: isUpToDate });
  return behind;
}

/** Undefined if both have changed the same lines. */
async function merge(own: string, last: string, next: string): Promise<string | undefined> {
  try {
    return (await promisify(execFile)('git', ['merge-file', '-p', own, last, next])).stdout;
  } catch {
    return undefined;
  }
}

/** Undefined if there is no such file. Pictures, too, are only compared. */
function read(file: string): Promise<string | undefined> {
  return readFile(file, 'latin1').catch(() => undefined);
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1));
}
