/**
 * Brings the catalogues in `src/assets/i18n` up to date with the texts of the app: `npm run texts`.
 * Tells how many texts each language lacks.
 */
import { existsSync } from 'node:fs';
import { glob, readFile, writeFile } from 'node:fs/promises';
import { readPo } from '../../src/providers/language-loader/read-po';
import { LANGUAGES, updateCatalogue } from './catalogue';
import { collectTexts } from './collect';

const texts = new Set<string>();
for await (const path of glob('src/**/*.{ts,html}', { exclude: ['**/*.spec.ts'] })) {
  for (const text of collectTexts(path, await readFile(path, 'utf8'))) texts.add(text);
}
texts.delete('');

for (const language of Object.keys(LANGUAGES)) {
  const path = `src/assets/i18n/${language}.po`;
  const earlier = existsSync(path) ? await readFile(path, 'utf8') : '';
  const catalogue = updateCatalogue(language, [...texts], earlier);
  await writeFile(path, catalogue);
  const missing = texts.size - Object.keys(readPo(catalogue)).length;
  console.log(`${language}: ${texts.size} texts${missing ? `, ${missing} to translate` : ''}`);
}
