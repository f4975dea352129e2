/**
 * Marks English texts that are translated elsewhere, such as those of a table, so that
 * `npm run texts` finds them: all strings in its argument.
 */
export function translatable<const T>(texts: T): T {
  return texts;
}
