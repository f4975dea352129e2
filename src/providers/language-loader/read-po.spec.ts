/*
 * Runs readPo on small catalogues written inline, one row for each rule of the format. Expected
 * values are whole catalogues, so a wrong entry fails as surely as a lost one.
 */
import { readPo } from './read-po';

it.each([
  ['a text', 'msgid "Cancel"\nmsgstr "Abbrechen"', { Cancel: 'Abbrechen' }],
  [
    'texts of several lines',
    'msgid ""\n"One "\n"two"\nmsgstr ""\r\n"Eins "\r\n"zwei"\r\n',
    { 'One two': 'Eins zwei' },
  ],
  ['escapes', String.raw`msgid "a"${'\n'}msgstr "\"b\"\n\\n\\"`, { a: '"b"\n\\n\\' }],
  ['keywords and hashes in a text', 'msgid "a"\nmsgstr "# msgid msgstr"', { a: '# msgid msgstr' }],
  [
    'the last of several plural forms',
    'msgid "a"\nmsgid_plural "as"\nmsgstr[0] "b"\nmsgstr[1] "bs"',
    { a: 'bs' },
  ],
  ['no head', 'msgid ""\nmsgstr "Language: de\\n"', {}],
  ['no text without translation', 'msgid "a"\nmsgstr ""\n\nmsgid "b"\nmsgstr "c"', { b: 'c' }],
  [
    'no comments',
    '#, fuzzy\n#| msgid "old"\n#~ msgid "gone"\n#~ msgstr "weg"\nmsgid "a"\nmsgstr "b"',
    { a: 'b' },
  ],
  [
    'no text with a context',
    'msgctxt "menu"\nmsgid "a"\nmsgstr "b"\n\nmsgid "c"\nmsgstr "d"',
    { c: 'd' },
  ],
  ['no file of another kind', '<!doctype html><a title="msgid">', {}],
])('reads %s', (_, text, expected) => {
  // For texts to leave out, the row expects the remaining entries or {}, which shows that parsing
  // goes on after them and does not throw.
  expect(readPo(text)).toEqual(expected);
});
