import { chromium, type Page } from '@playwright/test';
import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { chromiumOptions } from '../../scripts/chromium.mjs';
import { ROOT } from '../../scripts/processes.mjs';

interface Kind {
  /** How the names of such pictures begin. */
  name: string;
  /** How the logo fills the picture. */
  css: string;
  /** Apple takes no icon that could be seen through. */
  opaque?: boolean;
}

const KINDS: Kind[] = [
  {
    name: 'ic_launcher_foreground',
    // The system cuts its own shape out of the middle, and may shift it.
    css: 'svg { width: 66.7% } rect { x: -50%; y: -50%; width: 200%; height: 200%; rx: 0 }',
  },
  { name: 'ic_launcher_round', css: 'svg { border-radius: 50%; overflow: hidden } rect { rx: 0 }' },
  { name: 'ic_launcher', css: '' },
  { name: 'AppIcon', css: 'rect { rx: 0 }', opaque: true },
  { name: 'splash', css: 'svg { width: 25vmin }', opaque: true },
];

/** Draws the logo in place of each icon and splash screen of a folder, in the size that it has. */
export async function drawPictures(folder: string, background: string): Promise<void> {
  const logo = await readFile(join(ROOT, 'src/assets/logo.svg'), 'utf8');
  const browser = await chromium.launch(chromiumOptions);
  const page = await browser.newPage();
  for (const path of await readdir(folder, { recursive: true })) {
    const kind = KINDS.find(({ name }) => basename(path).startsWith(name));
    if (!kind || !path.endsWith('.png')) continue;
    await page.setContent(`
      <style>
        body { margin: 0; height: 100vh; display: grid; place-items: center }
        svg { width: 100%; overflow: visible }
        ${kind.opaque ? `body { background: ${background} }` : ''}
        ${kind.css}
      </style>
      ${logo}`);
    await draw(page, join(folder, path), !kind.opaque);
  }
  await browser.close();
}

async function draw(page: Page, path: string, omitBackground: boolean): Promise<void> {
  await page.setViewportSize(sizeOf(await readFile(path)));
  await page.screenshot({ path, omitBackground });
}

/** Of a PNG file. */
function sizeOf(png: Buffer): { width: number; height: number } {
  return { width: png.readUInt32BE(16), height: png.readUInt32BE(20) };
}
