/*
 * Pins down which placeholders are filled and which stay exactly as written.
 */
import { translateParserFactory } from './interpolated-translate-parser';

const params = {
  coin: 'BTC',
  count: 0,
  nothing: null,
  '': 'empty',
  cardConfig: { website: 'example.org' },
};

// One space inside each brace is allowed, two are not. In `{{coin}}` only the inner pair matches.
// The 0 is filled in, while null counts as no value.
it.each([
  ['Copied {coin} address', 'Copied BTC address'],
  ['Copied { coin } address', 'Copied BTC address'],
  ['Copied {  coin  } address', 'Copied {  coin  } address'],
  ['{coin}{coin} {count}', 'BTCBTC 0'],
  ['{cardConfig.website}', 'example.org'],
  ['{cardConfig.name} {other.website}', '{cardConfig.name} {other.website}'],
  ['{{coin}}', '{BTC}'],
  ['{} {nothing} {missing}', '{} {nothing} {missing}'],
  ['{constructor} {coin.length}', '{constructor} {coin.length}'],
])('makes %j %j', (text, filled) => {
  expect(translateParserFactory().interpolate(text, params)).toBe(filled);
});

it('leaves a text without params as it is, and takes values as they are', () => {
  const parser = translateParserFactory();
  expect(parser.interpolate('Copied {coin} address')).toBe('Copied {coin} address');
  // Neither `$&` nor the `{b}` inside the value is expanded: a value goes in literally and isn't
  // searched again.
  expect(parser.interpolate('{a}', { a: '$& <b>{b}</b>', b: 1 })).toBe('$& <b>{b}</b>');
});
