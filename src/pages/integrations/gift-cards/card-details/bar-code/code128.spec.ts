/*
 * Compares the joined widths for a text, for digits in pairs, and for a letter that gives
 * undefined.
 */
import { code128 } from './code128';

// As other programs write them.
it.each([
  ['AB-12', '2112141113231311231221321232212232111113412331112'],
  ['1234567890', '2112321122321311233311212411122141211242112331112'],
  ['é', undefined],
])('writes %s as bars', (text, widths) => {
  expect(code128(text)?.join('')).toBe(widths);
});
