import { Turns } from '../../models/turns';
import type { Network } from '../persistence/keys';
import type { PersistenceProvider } from '../persistence/persistence.provider';
import type { GiftCard } from './gift-card';

/** By the ids of their invoices. */
export type GiftCardMap = Record<string, GiftCard>;

interface StoredMap {
  read: () => Promise<GiftCardMap | undefined>;
  write: (cards: GiftCardMap) => Promise<void>;
}

/**
 * Stores the cards that were bought: in a map for each brand, and in an index once more those that
 * aren't archived. Their access keys lie apart, and come back with the cards.
 */
export class GiftCardStore {
  /** Each change would else write back what it read before another's. */
  private readonly turns = new Turns();

  constructor(
    private readonly persistence: PersistenceProvider,
    private readonly network: () => Network,
  ) {}

  getCardMap(cardName: string): Promise<GiftCardMap> {
    return this.turns.take(async () => this.addKeys((await this.read(this.mapOf(cardName))) ?? {}));
  }

  /** Nothing if the index is missing or broken. */
  getIndex(): Promise<GiftCardMap | undefined> {
    return this.turns.take(async () => {
      const cards = await this.read(this.index());
      const isWhole = cards && Object.entries(cards).every(([id, card]) => card?.invoiceId === id);
      return isWhole ? this.addKeys(cards) : undefined;
    });
  }

  /** Makes the index anew. Cards that were stored since these were read stay in it. */
  setIndex(cards: GiftCard[]): Promise<void> {
    return this.turns.take(async () => {
      const stored = Object.entries((await this.read(this.index())) ?? {})
        .filter(([id, card]) => card?.invoiceId === id)
        .map(([, card]) => card);
      await this.index().write(getNewSaveableGiftCardMap({}, [...cards, ...stored]));
    });
  }

  /** Gives the card as it was before. */
  save(card: GiftCard, remove = false): Promise<GiftCard | undefined> {
    return this.turns.take(async () => {
      const { name, invoiceId, accessKey } = card;
      const map = this.mapOf(name);
      const cards = (await this.read(map)) ?? {};
      const earlier = Object.hasOwn(cards, invoiceId) ? cards[invoiceId] : undefined;
      // A claim code that came meanwhile is as good as money, and stays.
      const saved = { ...earlier, ...card };
      if (accessKey && !remove) await this.persistence.setGiftCardAccessKey(invoiceId, accessKey);
      await map.write(getNewSaveableGiftCardMap(cards, [saved], remove));
      await this.updateActiveCards([saved], remove || saved.archived);
      if (remove) await this.persistence.removeGiftCardAccessKey(invoiceId);
      return earlier;
    });
  }

  archiveAll(cardName: string): Promise<void> {
    return this.turns.take(async () => {
      const map = this.mapOf(cardName);
      const cards = (await this.read(map)) ?? {};
      const archived = Object.values(cards).map((card) => ({ ...card, archived: true }));
      await map.write(getNewSaveableGiftCardMap(cards, archived));
      await this.updateActiveCards(archived, true);
    });
  }

  private async updateActiveCards(cards: GiftCard[], remove?: boolean): Promise<void> {
    const index = this.index();
    await index.write(getNewSaveableGiftCardMap((await this.read(index)) ?? {}, cards, remove));
  }

  private mapOf(cardName: string): StoredMap {
    const network = this.network();
    return {
      read: () => this.persistence.getGiftCards(cardName, network),
      write: (cards) => this.persistence.setGiftCards(cardName, network, cards),
    };
  }

  private index(): StoredMap {
    const network = this.network();
    return {
      read: () => this.persistence.getActiveGiftCards(network),
      write: (cards) => this.persistence.setActiveGiftCards(network, cards),
    };
  }

  private async read(map: StoredMap): Promise<GiftCardMap | undefined> {
    const cards = await map.read();
    if (typeof cards !== 'object') return undefined;
    // In the first versions, the keys lay with the cards.
    const withKeys = Object.values(cards).filter((card) => card?.invoiceId && card.accessKey);
    if (!withKeys.length) return cards;
    for (const { invoiceId, accessKey } of withKeys) {
      await this.persistence.setGiftCardAccessKey(invoiceId, accessKey!);
    }
    const changed = getNewSaveableGiftCardMap(cards, withKeys);
    await map.write(changed);
    return changed;
  }

  private async addKeys(cards: GiftCardMap): Promise<GiftCardMap> {
    const entries = Object.entries(cards).map(async ([id, card]) => {
      const accessKey = await this.persistence.getGiftCardAccessKey(id);
      return [id, { ...card, accessKey }] as const;
    });
    return Object.fromEntries(await Promise.all(entries));
  }
}

/** Puts the cards into a copy of the map, without their keys, or takes them out of it. */
function getNewSaveableGiftCardMap(
  map: GiftCardMap,
  cards: GiftCard[],
  remove = false,
): GiftCardMap {
  const changed = new Map(Object.entries(map));
  for (const card of cards) {
    if (remove) changed.delete(card.invoiceId);
    else changed.set(card.invoiceId, { ...card, accessKey: undefined });
  }
  return Object.fromEntries(changed);
}
