/*
 * Orders brands by a single text key each, and matches a search against the name both as written
 * and without punctuation.
 */
import {
  type CardConfig,
  getDisplayNameSortValue,
} from '../../../../providers/gift-card/gift-card';

/** Featured brands first. */
export function sortByFeaturedAndAlphabetically(a: CardConfig, b: CardConfig): 1 | -1 {
  return getCatalogSortValue(a) > getCatalogSortValue(b) ? 1 : -1;
}

/**
 * The prefix outweighs the name: a featured "Zulu" has a key starting with "a" and precedes a
 * plain "alpha", whose key starts with "b".
 */
function getCatalogSortValue({ featured, displayName }: CardConfig): string {
  return (featured ? 'a' : 'b') + getDisplayNameSortValue(displayName);
}

/** An empty search finds nothing. */
export function isCardInSearchResults(
  { displayName, name }: Pick<CardConfig, 'displayName' | 'name'>,
  search = '',
): boolean {
  if (!search) return false;
  const cardName = (displayName || name).toLowerCase();
  const query = search.toLowerCase();
  // Only the name is stripped: "joes" finds "Joe's" in the stripped form, "joe's" in the plain
  // one.
  return cardName.includes(query) || stripPunctuation(cardName).includes(query);
}

function stripPunctuation(text: string): string {
  return text.replace(/[^a-z0-9\s]/gi, '');
}
