import { Injectable, inject } from '@angular/core';
import type { HistoryEntry, TxNote } from 'wallet-client';
import { wait } from '../../models/wait';
import type { TxHistoryItem, Wallet } from '../../models/wallet';
import { EventsProvider } from '../events/events.provider';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { TxFormatProvider } from '../tx-format/tx-format.provider';
import { invalidateCache, watchForChanges } from './caches';
import { FeeEstimates } from './fee-estimates';
import { HistoryStore, uniqueByTxid } from './history-store';
import { findLostMemo, type LostMemo, withLostProposal } from './lost-records';

/** Gets what is known so far, newest first, and how many entries the service has sent. */
export type HistoryProgress = (entries: TxHistoryItem[], fetched: number) => void;

export interface HistoryOptions {
  /** Asks the service, whatever is known. */
  force?: boolean;
  /** Ends as soon as this transaction is found, and gives what leads to it. Stores nothing. */
  limitTx?: string;
}

/** The first page is short, as little has happened since the last time. */
const FIRST_LIMIT = 5;
const LIMIT = 100;
/** Entries with as many confirmations are not fetched again. */
const SOFT_CONFIRMATION_LIMIT = 12;
const SAFE_CONFIRMATIONS = 6;
const RETRY_DELAYS = [2000, 5000];

/** Keeps the transactions of each wallet on the device, and fetches what is new. */
@Injectable({ providedIn: 'root' })
export class WalletHistory {
  private readonly events = inject(EventsProvider);
  private readonly fees = inject(FeeEstimates);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly store = inject(HistoryStore);
  private readonly twc = inject(TwcProvider);
  private readonly txFormat = inject(TxFormatProvider);

  private readonly historyUpdateOnProgress = new Set<string>();
  /** Searches for one transaction, whose end no one else is told. */
  private readonly lookups = new Map<string, Promise<void>>();
  private readonly progressFn = new Map<string, HistoryProgress>();
  /** Wallets of whose payments the service knew too few addresses, so that their amounts may be wrong. */
  private readonly doubted = new Set<string>();

  async fetchTxHistory(
    wallet: Wallet,
    progressFn: HistoryProgress = () => undefined,
    { force, limitTx }: HistoryOptions = {},
  ): Promise<TxHistoryItem[] | undefined> {
    if (!wallet.isComplete()) return undefined;
    if (isHistoryCached(wallet) && !force) {
      this.logger.debug('Returning cached history for', wallet.id);
      return wallet.completeHistory;
    }
    const lookup = this.lookups.get(wallet.id);
    if (lookup && !limitTx) await lookup;
    // A fetch that is under way reports to the latest caller.
    this.progressFn.set(wallet.id, progressFn);
    if (this.historyUpdateOnProgress.has(wallet.id)) {
      this.logger.debug('!! History update already on progress for:', wallet.id);
      throw new Error('HISTORY_IN_PROGRESS');
    }
    const update = this.update(wallet, limitTx);
    const end = () => void this.lookups.delete(wallet.id);
    if (limitTx) this.lookups.set(wallet.id, update.then(end, end));
    return update;
  }

  private async update(wallet: Wallet, limitTx?: string): Promise<TxHistoryItem[] | undefined> {
    this.historyUpdateOnProgress.add(wallet.id);
    try {
      const hasChanged = watchForChanges(wallet);
      const found = await this.updateLocalTxHistory(wallet, limitTx);
      if (limitTx) return found;
      wallet.completeHistoryIsValid = !hasChanged();
      return wallet.completeHistory;
    } catch (error) {
      this.logger.warn('!! Could not update history for', wallet.id, error);
      throw error;
    } finally {
      this.historyUpdateOnProgress.delete(wallet.id);
      this.progressFn.delete(wallet.id);
    }
  }

  async getTx(wallet: Wallet, txid: string): Promise<TxHistoryItem> {
    const history = await this.fetchTxHistory(wallet, undefined, { limitTx: txid });
    const entry = history?.find((entry) => entry.txid === txid);
    if (!entry) throw new Error('Could not get transaction');
    return entry;
  }

  /** All entries are fetched again, but what only this device knows of them stays. */
  async renewTxHistory(wallet: Wallet): Promise<void> {
    invalidateCache(wallet);
    this.doubted.add(wallet.id);
    await this.persistence.setInitialTxCacheCleared(wallet.id, false);
  }

  async clearTxHistory(wallet: Wallet): Promise<void> {
    invalidateCache(wallet);
    await this.store.clear(wallet);
  }

  getTxNote(wallet: Wallet, txid: string): Promise<TxNote | undefined> {
    return answerOf((done) => wallet.getTxNote({ txid }, done));
  }

  editTxNote(wallet: Wallet, note: Pick<TxNote, 'txid' | 'body'> | LostMemo): Promise<TxNote> {
    return answerOf((done) => wallet.editTxNote(note, done));
  }

  /** Gives entries only if `limitTx` was found. */
  private async updateLocalTxHistory(
    wallet: Wallet,
    limitTx?: string,
  ): Promise<TxHistoryItem[] | undefined> {
    this.logger.debug('Updating Transaction History for', wallet.name);
    const saved = keepNewNotes(wallet, await this.getSavedTxs(wallet));
    // Also those of earlier versions are not to be relied on.
    this.doubted.delete(wallet.id);
    const mark = await this.persistence.getInitialTxCacheCleared(wallet.id);
    const isSound = mark === true;
    const kept = isSound ? removeAndMarkSoftConfirmedTx(saved) : [];
    this.report(wallet, [], saved);
    wallet.completeHistory = saved;
    this.events.publish('Local/WalletHistoryUpdate', { walletId: wallet.id, complete: false });
    if (wallet.scanning || (mark === 'false' && isUnsearched(wallet))) {
      // As long as the service knows few addresses of the wallet, it tells wrong amounts.
      invalidateCache(wallet);
      return limitTx ? saved : undefined;
    }

    const known = new Map(saved.map((entry) => [entry.txid, entry]));
    const news = await this.fetchNewTxs(wallet, saved, kept, limitTx);
    const fetched = news.map((entry) => withLostProposal(entry, known.get(entry.txid)));
    const found = limitTx ? findTx([...fetched, ...kept], limitTx) : undefined;
    // Of two entries of one transaction, the newer one holds.
    const merged = uniqueByTxid([...(found ? [found] : fetched), ...kept]);
    const noted = kept.length ? await this.addNotes(wallet, merged, kept[0].time) : merged;
    const history = keepNewNotes(wallet, noted);
    this.markLowAmounts(wallet, history);
    if (found) {
      this.logger.debug('Tx history read until limitTx:', limitTx);
      return history;
    }
    wallet.completeHistory = history;
    await this.store.write(wallet, history);
    if (!isSound) {
      const memos = news.map((entry) => findLostMemo(entry, known.get(entry.txid)));
      await this.tellLostMemos(wallet, memos.filter(Boolean) as LostMemo[]);
    }
    this.logger.debug(`History sync & saved for ${wallet.id} Txs: ${history.length}`);
    return undefined;
  }

  /** Ends the renewal of a history. After a failure, the next fetch begins it anew. */
  private async tellLostMemos(wallet: Wallet, memos: LostMemo[]): Promise<void> {
    try {
      for (const memo of memos) await this.editTxNote(wallet, memo);
    } catch (error) {
      this.logger.warn('Could not tell the service again of memos:', error);
      return;
    }
    // Nothing of a deleted wallet is to stay on the device.
    if (wallet.started === false || this.doubted.has(wallet.id)) return;
    // All that was fetched is there without the mark as well.
    await this.persistence
      .setInitialTxCacheCleared(wallet.id, true)
      .catch((error) => this.logger.error('Could not note that the history is whole:', error));
  }

  private async getSavedTxs(wallet: Wallet): Promise<TxHistoryItem[]> {
    const saved = await this.store.read(wallet);
    // Early versions wrote amounts in "bits".
    if (saved[0]?.amountStr?.split(' ')[1] !== 'bits') return saved;
    const { coin } = wallet;
    this.logger.debug('Fixing Tx Cache Unit to:', coin);
    return saved.map((entry) => ({
      ...entry,
      amountStr: this.txFormat.formatAmountStr(coin, entry.amount),
      feeStr: this.txFormat.formatAmountStr(coin, entry.fees),
    }));
  }

  /** All that the service has before those that are kept, or before one that is looked for. */
  private async fetchNewTxs(
    wallet: Wallet,
    saved: TxHistoryItem[],
    kept: TxHistoryItem[],
    limitTx?: string,
  ): Promise<TxHistoryItem[]> {
    const endingTxid = kept[0]?.txid;
    const fetched: TxHistoryItem[] = [];
    for (let skip = 0, limit = FIRST_LIMIT; ; limit = LIMIT) {
      const page = await this.fetchPage(wallet, skip, limit);
      const end = page.findIndex(({ txid }) => txid === endingTxid);
      const news = end < 0 ? page : page.slice(0, end);
      const shouldContinue = news.length >= limit;
      fetched.push(...this.processNewTxs(wallet, news));
      this.report(wallet, fetched, saved);
      skip += limit;
      const state = `${fetched.length} ${skip} ${endingTxid} ${shouldContinue}`;
      this.logger.debug('Syncing TXs for:', wallet.id, state);

      // Others that were saved may have been confirmed or replaced since.
      if (limitTx && findTx([...fetched, ...kept], limitTx)) {
        this.logger.debug('Found limitTX:', limitTx);
        return fetched;
      }
      if (!shouldContinue) {
        this.logger.debug('Finished Sync: New / soft confirmed Txs:', fetched.length);
        return fetched;
      }
    }
  }

  /** A service in trouble is asked again. */
  private async fetchPage(wallet: Wallet, skip: number, limit: number): Promise<HistoryEntry[]> {
    const ask = () =>
      answerOf<HistoryEntry[]>((done) => wallet.getTxHistory({ skip, limit }, done));
    for (const delay of RETRY_DELAYS) {
      try {
        return await ask();
      } catch (error) {
        const { CONNECTION_ERROR, SERVICE_FAILED } = this.twc.getErrors();
        const isPassing = error instanceof CONNECTION_ERROR || error instanceof SERVICE_FAILED;
        if (!isPassing) throw error;
      }
      await wait(delay);
    }
    return ask();
  }

  private processNewTxs({ coin }: Wallet, entries: HistoryEntry[]): TxHistoryItem[] {
    const byTxid = new Map<string, TxHistoryItem>();
    for (const entry of entries) {
      if (byTxid.has(entry.txid)) {
        this.logger.debug('Ignoring duplicate TX in history:', entry.txid);
        continue;
      }
      byTxid.set(entry.txid, {
        ...this.txFormat.processTx(coin, entry),
        safeConfirmed: entry.confirmations >= SAFE_CONFIRMATIONS && `${SAFE_CONFIRMATIONS}+`,
      });
    }
    return [...byTxid.values()];
  }

  /** Marks the entries once the limit is known. Not awaited, as the history does without. */
  private markLowAmounts(wallet: Wallet, history: TxHistoryItem[]): void {
    const unmarked = history.filter(({ lowAmount }) => lowAmount === undefined);
    if (!unmarked.length) return;
    this.fees.getLowAmount(wallet).then(
      (lowAmount) => {
        for (const entry of unmarked) entry.lowAmount = entry.amount < lowAmount;
      },
      () => undefined,
    );
  }

  /** Velkers may write notes on old entries too. */
  private async addNotes(
    wallet: Wallet,
    history: TxHistoryItem[],
    minTs: number,
  ): Promise<TxHistoryItem[]> {
    try {
      const notes = await answerOf<TxNote[]>((done) => wallet.getTxNotes({ minTs }, done));
      const byTxid = new Map(notes.map((note) => [note.txid, note]));
      return history.map((entry) => {
        const note = byTxid.get(entry.txid);
        return note && note.editedOn !== entry.note?.editedOn ? withNote(entry, note) : entry;
      });
    } catch (error) {
      this.logger.warn('Could not get TxNotes:', error);
      throw error;
    }
  }

  private report({ id }: Wallet, fetched: TxHistoryItem[], saved: TxHistoryItem[]): void {
    this.progressFn.get(id)!([...fetched, ...saved], fetched.length);
  }
}

function isHistoryCached({ completeHistory, completeHistoryIsValid }: Wallet): boolean {
  return !!completeHistory && !!completeHistoryIsValid;
}

/** The service had lost the wallet, and has not begun to look for its addresses. */
function isUnsearched({ cachedStatus }: Wallet): boolean {
  return cachedStatus?.wallet?.scanStatus === null;
}

/** In the list of all transactions, which then finds it as well. */
export function showNote(wallet: Wallet, note: TxNote): void {
  wallet.completeHistory = wallet.completeHistory?.map((entry) =>
    entry.txid === note.txid ? withNote(entry, note) : entry,
  );
}

/** The next search looks through the new text. */
function withNote(entry: TxHistoryItem, note: TxNote): TxHistoryItem {
  return { ...entry, note, searcheableString: undefined };
}

/** What was written while the entries were on their way shows already, and must stay. */
function keepNewNotes({ completeHistory = [] }: Wallet, entries: TxHistoryItem[]): TxHistoryItem[] {
  const shown = new Map(completeHistory.map(({ txid, note }) => [txid, note]));
  return entries.map((entry) => {
    const note = shown.get(entry.txid);
    return note && note.editedOn > (entry.note?.editedOn ?? 0) ? withNote(entry, note) : entry;
  });
}

/** Drops what may still change. */
function removeAndMarkSoftConfirmedTx(entries: TxHistoryItem[]): TxHistoryItem[] {
  return entries.filter(({ confirmations }) => confirmations >= SOFT_CONFIRMATION_LIMIT);
}

function findTx(entries: TxHistoryItem[], txid: string): TxHistoryItem | undefined {
  return entries.find((entry) => entry.txid === txid);
}
