/**
 * How many characters of a text the wallet service takes. It counts the bytes of the sealed text, and
 * a character may need three.
 */
export const NAME_LIMIT = 236;
export const MEMO_LIMIT = 2486;
