import type { Catalogue } from '../translate/translate.provider';

/** A comment, a keyword, or a quoted string, of which a text may need several. */
const TOKEN = /^\s*#.*$|\b(msg[a-z_]+)|"((?:[^"\\\n]|\\.)*)"/gm;

const ESCAPES: Readonly<Record<string, string>> = {
  a: '\x07',
  b: '\b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
  v: '\v',
};

/**
 * Reads a GNU gettext catalogue. Gives its translated texts by their English form, without those
 * that have a context. Of several plural forms it takes the last.
 */
export function readPo(text: string): Catalogue {
  const texts = new Map<string, string>();
  let previous = '';
  let context = '';
  let english = '';
  for (const { keyword, value } of statementsOf(text)) {
    if (keyword === 'msgctxt') context = value;
    if (keyword === 'msgid') {
      english = value;
      if (previous !== 'msgctxt') context = '';
    }
    if (keyword === 'msgstr' && !context) texts.set(english, value);
    previous = keyword;
  }
  // The head of the catalogue stands under an empty text.
  return Object.fromEntries([...texts].filter(([english, translated]) => english && translated));
}

function statementsOf(text: string): { keyword: string; value: string }[] {
  const statements: { keyword: string; value: string }[] = [];
  for (const [, keyword, quoted] of text.matchAll(TOKEN)) {
    if (keyword) statements.push({ keyword, value: '' });
    else if (quoted && statements.length) statements.at(-1)!.value += unescape(quoted);
  }
  return statements;
}

function unescape(quoted: string): string {
  return quoted.replace(/\\(.)/g, (_, char: string) => ESCAPES[char] ?? char);
}
