import { expect, test } from '@playwright/test';
import { mkdir, writeFile } from 'node:fs/promises';
import { findFaults } from './faults';
import { SCREENS, showTheme } from './screens';

const VIEWS = [
  { name: 'dark', theme: 'theme-dark', width: 390, height: 844 },
  { name: 'light', theme: 'theme-light', width: 390, height: 844 },
  { name: 'narrow', theme: 'theme-dark', width: 360, height: 640 },
  { name: 'desktop', theme: 'theme-light', width: 1280, height: 800 },
];

for (const screen of SCREENS) {
  test(screen.name, async ({ page }) => {
    await page.goto('/?ionic:animated=false');
    await page.getByRole('tab').first().waitFor();
    await screen.open(page);
    for (const { name, theme, width, height } of VIEWS) {
      await page.setViewportSize({ width, height: screen.height ?? height });
      await showTheme(page, theme);
      await page.screenshot({
        path: `pictures/${screen.name}-${name}.png`,
        animations: 'disabled',
      });
      // The pictures are taken all the same; the run then names what to mend.
      expect.soft(await findFaults(page), `${screen.name}, ${name}`).toEqual([]);
    }
  });
}

test('index page', async () => {
  const rows = SCREENS.map(({ name }) => {
    const images = VIEWS.map((view) => {
      const file = `${name}-${view.name}.png`;
      return `<a href="${file}"><img src="${file}" alt="${view.name}" width="${view.width * 0.7}" loading="lazy" /></a>`;
    });
    return `<h2 id="${name}">${name}</h2>\n<p>${images.join('\n')}</p>`;
  });
  await mkdir('pictures', { recursive: true });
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
});
