import { readPo } from '../../src/providers/language-loader/read-po';

/**
 * Languages by code, with the form of their plurals, as GNU gettext asks for it. No text of the app
 * has any.
 */
export const LANGUAGES: Readonly<Record<string, string>> = {
  de: 'nplurals=2; plural=(n != 1);',
  en: 'nplurals=2; plural=(n != 1);',
  es: 'nplurals=2; plural=(n != 1);',
  fr: 'nplurals=2; plural=(n > 1);',
  it: 'nplurals=2; plural=(n != 1);',
  ja: 'nplurals=1; plural=0;',
  ko: 'nplurals=1; plural=0;',
  nl: 'nplurals=2; plural=(n != 1);',
  pl: 'nplurals=3; plural=(n==1 ? 0 : n%10>=2 && n%10<=4 && (n%100<10 || n%100>=20) ? 1 : 2);',
  pt: 'nplurals=2; plural=(n != 1);',
  ru: 'nplurals=3; plural=(n%10==1 && n%100!=11 ? 0 : n%10>=2 && n%10<=4 && (n%100<10 || n%100>=20) ? 1 : 2);',
  zh: 'nplurals=1; plural=0;',
};

/**
 * Writes the catalogue of a language anew: an entry for each text, with the translation that the
 * earlier one has. Translations of texts that are gone stay at the end, and come back with them.
 */
export function updateCatalogue(language: string, texts: readonly string[], earlier = ''): string {
  const known = new Map(Object.entries(readPo(earlier.replace(/^#~ ?/gm, ''))));
  const entries = [...new Set(texts)].sort().map((text) => {
    const translated = known.get(text) ?? (language === 'en' ? text : '');
    known.delete(text);
    return entry(text, translated);
  });
  const gone = [...known]
    .filter(([text, translated]) => language !== 'en' || text !== translated)
    .sort()
    .map(([text, translated]) => entry(text, translated).replace(/^/gm, '#~ '));
  return [headOf(language), ...entries, ...gone].join('\n\n') + '\n';
}

function headOf(language: string): string {
  const fields = [
    `Language: ${language}`,
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset=UTF-8',
    'Content-Transfer-Encoding: 8bit',
    `Plural-Forms: ${LANGUAGES[language]}`,
  ];
  return ['msgid ""', 'msgstr ""', ...fields.map((field) => quote(`${field}\n`))].join('\n');
}

function entry(text: string, translated: string): string {
  return `msgid ${quote(text)}\nmsgstr ${quote(translated)}`;
}

/** The escapes of JSON are those of the format, for all that stands in a text. */
function quote(text: string): string {
  return JSON.stringify(text);
}
