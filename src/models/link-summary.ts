/**
 * What may be logged of a text from outside, as people share the log: "bitcoin: 42 characters". Even
 * one that leads nowhere may be a secret, such as a key with a blank too many.
 */
export function linkSummary(text: string): string {
  const [scheme = 'text:'] = /^[a-z]{3,12}:/i.exec(text) ?? [];
  return `${scheme} ${text.length} characters`;
}
