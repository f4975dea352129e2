import { Injectable, inject } from '@angular/core';
import type { TxHistoryItem, Wallet } from '../../models/wallet';
import { PersistenceProvider } from '../persistence/persistence.provider';

const PART_SIZE = 500;

/**
 * Stores histories in parts, so that the screen stops neither when a long one is read nor when it is
 * written. Parts are filled from the oldest entry on: what is new changes the last ones only.
 */
@Injectable({ providedIn: 'root' })
export class HistoryStore {
  private readonly persistence = inject(PersistenceProvider);
  /** What is stored. The first part is the rest that the others leave: the newest entries. */
  private readonly stored = new WeakMap<Wallet, TxHistoryItem[][]>();

  /** Newest first. */
  async read(wallet: Wallet): Promise<TxHistoryItem[]> {
    const stored = this.stored.get(wallet) ?? (await this.readParts(wallet.id));
    this.stored.set(wallet, stored);
    const [newest = [], ...others] = stored;
    // Entries lie in two parts if the app was killed while they moved.
    return uniqueByTxid([newest, ...others.reverse()].flat());
  }

  /**
   * Comes after `read`. Whatever interrupts it, all entries of earlier writes can still be read.
   */
  async write(wallet: Wallet, entries: TxHistoryItem[]): Promise<void> {
    const stored = this.stored.get(wallet);
    // Cleared meanwhile: what was read before must not come back.
    if (!stored) return;
    // The newest entries come last: they stay where they are until the other parts have taken them.
    for (const [index, part] of [...split(entries).entries()].reverse()) {
      if (isSame(part, stored[index])) continue;
      // Nothing of a deleted wallet is to stay on the device.
      if (wallet.started === false) return;
      const text = JSON.stringify(part);
      if (!(await this.persistence.setTxHistory(wallet.id, text, index))) return;
      stored[index] = part;
    }
  }

  async clear(wallet: Wallet): Promise<void> {
    this.stored.delete(wallet);
    await this.persistence.removeTxHistory(wallet.id);
  }

  private async readParts(walletId: string): Promise<TxHistoryItem[][]> {
    const parts: TxHistoryItem[][] = [];
    for (;;) {
      const part = await this.persistence.getTxHistory<TxHistoryItem[]>(walletId, parts.length);
      if (!part) return parts;
      // With a gap, the history would never be fetched again as a whole.
      if (!Array.isArray(part)) return [];
      parts.push(part.filter(Boolean));
    }
  }
}

/** Keeps the first entry of each transaction. */
export function uniqueByTxid(entries: TxHistoryItem[]): TxHistoryItem[] {
  const byTxid = new Map<string, TxHistoryItem>();
  for (const entry of entries) if (!byTxid.has(entry.txid)) byTxid.set(entry.txid, entry);
  return [...byTxid.values()];
}

function split(entries: TxHistoryItem[]): TxHistoryItem[][] {
  const rest = entries.length % PART_SIZE;
  const parts = [entries.slice(0, rest)];
  for (let end = entries.length; end > rest; end -= PART_SIZE) {
    parts.push(entries.slice(end - PART_SIZE, end));
  }
  return parts;
}

/** Entries are replaced when they change. */
function isSame(part: TxHistoryItem[], stored?: TxHistoryItem[]): boolean {
  return part.length === stored?.length && part.every((entry, index) => entry === stored[index]);
}
