import {
  type CardConfig,
  type GiftCard,
  sortByDisplayName,
} from '../../../../providers/gift-card/gift-card';

/** Gives a list for each brand. */
export function groupCardsByBrand(cards: readonly GiftCard[]): GiftCard[][] {
  const brands = new Map<string, GiftCard[]>();
  for (const card of cards) brands.set(card.name, [...(brands.get(card.name) ?? []), card]);
  return [...brands.values()].sort(([a], [b]) => sortByDisplayName(a, b));
}

/** Which picture of brands tells most to the user. */
export function getPrimaryCatalogCurrency(
  availableCards: readonly Pick<CardConfig, 'currency'>[],
): 'eur' | 'gbp' | 'usd' {
  const currency = availableCards.at(0)?.currency.toLowerCase();
  return currency === 'eur' || currency === 'gbp' ? currency : 'usd';
}
