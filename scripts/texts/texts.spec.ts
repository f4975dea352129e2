/*
 * Checks how texts to translate are found in TypeScript and HTML sources, and how a gettext
 * catalogue is brought up to date with them, its output serving as the next input.
 */
import { updateCatalogue } from './catalogue';
import { collectTexts } from './collect';

// Both branches of a choice count, and joined literals become one text: `'One ' + 'wallet'` gives
// `One wallet`. A variable gives none, as its text isn't in the source.
it.each([
  ['code', `this.translate.instant('a {b}', { b }); translate.get(\n'c')`, ['a {b}', 'c']],
  ['a choice', `translate.instant(all ? 'All' : 'One ' + 'wallet')`, ['All', 'One wallet']],
  ['a table', `translatable({ a: 'A', 'b-c': ['B', { d: 'C ' +\n'D' }] })`, ['A', 'B', 'C D']],
  ['a component', `({ template: "<a>{{ 'A' | translate }} b</a>", selector: 'c' })`, ['A']],
  ['nothing else', `translate.instant(text); map.get('x'); translate('y')`, []],
])('finds the texts of %s', (_, source, texts) => {
  expect(collectTexts('a.ts', source)).toEqual(texts);
});

it('finds the texts of a template', () => {
  const template = `
    @if (ready()) { {{ 'Don\\'t' | translate }} {{ name | uppercase }} }
    @else { <a title="{{ (kind === 'x' ? 'X wallet' : 'Wallet') | translate }}"></a> }
    <p>
      {{ 'On its own line' | translate }}
    </p>`;
  expect(collectTexts('a.html', template)).toEqual([
    "Don't",
    'X wallet',
    'Wallet',
    'On its own line',
  ]);
});

// A text that is gone stays behind `#~` with its translation, and gets it back when it returns.
it('keeps every translation', () => {
  const german = 'msgid "Cancel"\nmsgstr "Abbrechen"\n\nmsgid "Say \\"hi\\""\nmsgstr "Sag „hi“"\n';
  const shorter = updateCatalogue('de', ['New', 'Cancel'], german);
  expect(shorter).toContain(
    'msgid "Cancel"\nmsgstr "Abbrechen"\n\nmsgid "New"\nmsgstr ""\n\n#~ msgid "Say',
  );

  const restored = updateCatalogue('de', ['Say "hi"', 'New'], shorter);
  expect(restored).toContain('\nmsgid "Say \\"hi\\""\nmsgstr "Sag „hi“"\n\n#~ msgid "Cancel"');
  // The same texts again must leave the catalogue unchanged.
  expect(updateCatalogue('de', ['Say "hi"', 'New'], restored)).toBe(restored);
});
