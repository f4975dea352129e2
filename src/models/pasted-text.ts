/*
 * What is copied from a page or a chat brings marks along that nobody sees: for the direction of the
 * text, say, or for where a word may be broken.
 */

/**
 * An address, a link or a code, also one that was broken into lines. Behind a letter of another script
 * the marks stay: in a name or a memo, they join letters, and several emojis into one.
 */
export function readCode(text: string): string {
  const code = text.replace(/(^|[\s!-~])\p{Cf}+/gu, '$1').trim();
  const hasBlanks = /[^\S\r\n]/.test(code);
  return hasBlanks ? code : code.replace(/[\r\n]+/g, '');
}

/** For words, in any script. U+FEFF stays, which counts as a blank. */
export function withoutMarks(text: string): string {
  return text.replace(/(?!\uFEFF)\p{Cf}/gu, '');
}
