import { validateMnemonic } from '@scure/bip39';
import { wordlist as english } from '@scure/bip39/wordlists/english.js';
import { errors } from './errors';

/** By language code. All but English come with `loadWordLists`. */
const lists = new Map<string, string[]>([['en', english]]);

const loaders: Record<string, () => Promise<{ wordlist: string[] }>> = {
  es: () => import('@scure/bip39/wordlists/spanish.js'),
  fr: () => import('@scure/bip39/wordlists/french.js'),
  it: () => import('@scure/bip39/wordlists/italian.js'),
  ja: () => import('@scure/bip39/wordlists/japanese.js'),
  pt: () => import('@scure/bip39/wordlists/portuguese.js'),
  zh: () => import('@scure/bip39/wordlists/simplified-chinese.js'),
  'zh-TW': () => import('@scure/bip39/wordlists/traditional-chinese.js'),
  cs: () => import('@scure/bip39/wordlists/czech.js'),
  ko: () => import('@scure/bip39/wordlists/korean.js'),
};

/**
 * Fetches the word lists of all languages but English, which would double the library's size.
 * `Key` reads phrases at once and can't wait for them: await this before a phrase is made or read.
 */
export async function loadWordLists(): Promise<void> {
  const missing = Object.entries(loaders).filter(([language]) => !lists.has(language));
  const loading = missing.map(async ([language, load]) =>
    lists.set(language, (await load()).wordlist),
  );
  await Promise.all(loading).catch((cause) => {
    // The browser's own words for it are none for people.
    throw new errors.CONNECTION_ERROR(undefined, { cause });
  });
}

export function wordListOf(language: string): string[] | undefined {
  return lists.get(language);
}

/** The language of known words with the right checksum, if it is loaded. */
export function languageOfPhrase(phrase: string): string | undefined {
  return Array.from(lists).find(([, list]) => validateMnemonic(phrase, list))?.[0];
}
