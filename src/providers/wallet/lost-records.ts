import type { TxNote } from 'wallet-client';
import type { TxHistoryItem } from '../../models/wallet';

export type LostMemo = Pick<TxNote, 'txid' | 'body' | 'editedOn'>;

/** Keeps what the service once knew of the proposal behind a payment, and has lost since. */
export function withLostProposal(entry: TxHistoryItem, known?: TxHistoryItem): TxHistoryItem {
  if (!known?.createdOn || entry.createdOn) return entry;
  const { message, customData, payProUrl, creatorName, createdOn, actions } = known;
  return { ...entry, message, customData, payProUrl, creatorName, createdOn, actions };
}

/** The memo that this device knows of a payment, if the service has none or an older one. */
export function findLostMemo(entry: TxHistoryItem, known?: TxHistoryItem): LostMemo | undefined {
  if (!known) return undefined;
  const { txid, note, message, createdOn, time } = known;
  // The service still has the message of a proposal that it knows.
  const body = note ? note.body : entry.createdOn ? undefined : message;
  // A device that was restored without the wallet's key reads notes as empty.
  if (!body) return undefined;
  const editedOn = note?.editedOn ?? createdOn ?? time;
  return entry.note && entry.note.editedOn >= editedOn ? undefined : { txid, body, editedOn };
}
