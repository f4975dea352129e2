/*
 * Writes an HTML page that shows the pictures in the folder, a heading for each name and its views
 * side by side. It goes by the files on disk and not by what a run has just taken.
 */
import { readdir, writeFile } from 'node:fs/promises';
import { viewsOf } from './views';

/** Lists all pictures that were taken, now or before. */
export default async function writeIndex(): Promise<void> {
  // A folder that can't be read counts as empty, so no rows come out and no index is written.
  const files = new Set(await readdir('pictures').catch(() => []));
  // The dark picture decides whether a name is listed: news-dark.png gives "news", while a lone
  // picture of another view gives no row.
  const names = [...files]
    .filter((file) => file.endsWith('-dark.png'))
    .map((file) => file.replace(/-dark\.png$/, ''));
  const rows = names.sort().map((name) => {
    // Views without a file are dropped, which avoids broken images.
    const views = viewsOf(name).filter((view) => files.has(`${name}-${view.name}.png`));
    const images = views.map((view) => {
      const file = `${name}-${view.name}.png`;
      return `<a href="${file}"><img src="${file}" alt="${view.name}" width="${view.width * 0.7}" loading="lazy" /></a>`;
    });
    return `<h2 id="${name}">${name}</h2>\n<p>${images.join('\n')}</p>`;
  });
  if (!rows.length) return;
  await writeFile(
    'pictures/index.html',
    `<!doctype html>
<meta charset="utf-8" />
<title>Fernwick's screens</title>
<style>
  body { margin: 32px; background: #8b90a0; font: 16px system-ui; }
  p { display: flex; align-items: start; gap: 16px; overflow: auto; }
  img { border-radius: 8px; }
</style>
${rows.join('\n')}
`,
  );
}
