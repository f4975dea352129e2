import { Injectable, inject, signal } from '@angular/core';
import { wait } from '../../../models/wait';
import { ViewStore } from '../../../platform/view-store/view-store';
import { SaveFailureProvider } from '../../../providers/save-failure/save-failure.provider';

/** The market as a whole, and the coins that wallets hold. */
export const DEFAULT_FAVORITES: readonly number[] = [76, 1, 3, 1653];

const KEY = 'favList';

interface FavoriteCoin {
  /** As the trading service has it. */
  id: number;
}

/** The coins that the user has marked, in that order. Every screen with a star keeps a copy. */
@Injectable()
export class FavoriteCoins {
  readonly fav = signal<readonly FavoriteCoin[]>([]);

  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly store = inject(ViewStore);

  isFav(id: number): boolean {
    return this.fav().some((coin) => coin.id === id);
  }

  /** Takes what other screens have changed, by default once this one has come to rest. */
  async read(delay = 500): Promise<void> {
    if (delay) await wait(delay);
    await this.change((list) => list).catch(() => undefined); // The user has changed nothing.
  }

  async add(id: number): Promise<void> {
    await this.change((list) => [...list, { id }]).catch(this.saveFailure.tell);
  }

  async remove(id: number): Promise<void> {
    const withoutIt = (list: readonly FavoriteCoin[]) => {
      const index = list.findIndex((coin) => coin.id === id);
      return list.filter((_, place) => place !== index);
    };
    await this.change(withoutIt).catch(this.saveFailure.tell);
  }

  /** Starts from what is stored: the copy may not have been read yet. */
  private async change(
    update: (list: readonly FavoriteCoin[]) => readonly FavoriteCoin[],
  ): Promise<void> {
    const stored = await this.store.get<FavoriteCoin[]>(KEY).catch(() => undefined);
    const list = update(stored ?? DEFAULT_FAVORITES.map((id) => ({ id })));
    this.fav.set(list);
    await this.store.set(KEY, list);
  }
}
