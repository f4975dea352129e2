import type { Service } from './service';
import type { Wallet } from './wallets';

/** What a list takes besides its entries, counted in these. */
const OVERHEAD = 10;

/**
 * Lists that take long to work out of a wallet's payments, kept while these stay the same: clients ask
 * page by page, and from several devices.
 */
export class Kept<T> {
  /** By wallet, the one asked for last at the end. */
  private readonly lists = new Map<string, { state: string; list: readonly T[] }>();
  private size = 0;

  /** @param limit is how many entries all lists may have together. */
  constructor(private readonly limit: number) {}

  /** What `make` gives for the wallet now. */
  listOf(service: Service, wallet: Wallet, make: () => readonly T[]): readonly T[] {
    const state = stateOf(service, wallet);
    const known = this.remove(wallet.id);
    const list = known?.state === state ? known.list : make();
    this.lists.set(wallet.id, { state, list });
    this.size += list.length + OVERHEAD;
    for (const id of this.lists.keys()) {
      if (this.size <= this.limit) break;
      this.remove(id);
    }
    return list;
  }

  /** For a wallet that comes back with other addresses, which may look like no change. */
  clear(): void {
    this.lists.clear();
    this.size = 0;
  }

  private remove(id: string) {
    const known = this.lists.get(id);
    if (known) this.size -= known.list.length + OVERHEAD;
    this.lists.delete(id);
    return known;
  }
}

/** Another text as soon as something happens on the chain, or the wallet has other addresses. */
function stateOf(service: Service, { id, coin, network }: Wallet): string {
  const addresses = service.db
    .sql('SELECT count(*) AS count, max(address) AS last FROM addresses WHERE walletId = ?')
    .get(id)!;
  const { lastEvent } = service.chains.of(coin, network);
  return [lastEvent, addresses['count'], addresses['last']].join(' ');
}
