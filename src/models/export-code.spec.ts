/*
 * Checks the text form of exported keys in both directions, including texts that hold no key.
 */
import { readExportCode, writeExportCode } from './export-code';

it('is read as it was written', () => {
  const code = writeExportCode('あお　あか', true);
  expect(code).toBe('1|あお　あか|null|null|true|null');
  expect(readExportCode(code)).toEqual({ type: '1', data: 'あお　あか', hasPassphrase: true });
});

// Only a lower-case `true` sets the flag; a missing field counts as false.
it.each([
  ['2|xprv', { type: '2', data: 'xprv', hasPassphrase: false }],
  ['1|words|null|null|TRUE|null', { type: '1', data: 'words', hasPassphrase: false }],
  ['1||null|null|true|null', undefined],
  ['legal winner thank', undefined],
])('reads %s', (text, expected) => expect(readExportCode(text)).toEqual(expected));
