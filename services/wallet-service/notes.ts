/*
 * Stores one note for a transaction in a wallet and reads notes by transaction or by time. Reads
 * go straight to the database, while an edit compares and replaces within one write, so that no
 * other edit comes between.
 */
import type { MemberOperations, WireNote } from '../../wallet-client/wire';
import { type Member, type Service, secondsNow } from './service';

const COLUMNS = 'txid, body, editedBy, editedOn';

/** By transaction. */
export function notesAmong(
  service: Service,
  walletId: string,
  txids: readonly string[],
): Map<string, WireNote> {
  // The ids travel as one JSON array, so the statement stays the same for any number of them.
  // Transactions without a note are missing from the map.
  const rows = service.db
    .sql(
      `SELECT ${COLUMNS} FROM notes
       WHERE walletId = ? AND txid IN (SELECT value FROM json_each(?))`,
    )
    .all(walletId, JSON.stringify(txids)) as unknown as WireNote[];
  return new Map(rows.map((note) => [note.txid, note]));
}

function noteOf(service: Service, walletId: string, txid: string): WireNote | undefined {
  return notesAmong(service, walletId, [txid]).get(txid);
}

export function getTxNote(
  service: Service,
  { wallet }: Member,
  { txid }: MemberOperations['getTxNote']['request'],
): WireNote | null {
  return noteOf(service, wallet.id, txid) ?? null;
}

export function getTxNotes(
  service: Service,
  { wallet }: Member,
  { minTs }: MemberOperations['getTxNotes']['request'],
): WireNote[] {
  // toldOn is when the service got the note. An edit made offline at 100 and sent at 500 is thus
  // found from 400 on, though its editedOn is 100.
  return service.db
    .sql(
      `SELECT ${COLUMNS} FROM notes
       WHERE walletId = ? AND coalesce(toldOn, editedOn) >= ? ORDER BY editedOn`,
    )
    .all(wallet.id, minTs) as unknown as WireNote[];
}

/** An emptied note stays, so that other devices learn that it is empty. */
export function editTxNote(
  service: Service,
  { id, wallet }: Member,
  { txid, body, editedOn }: MemberOperations['editTxNote']['request'],
): WireNote {
  const now = secondsNow(service);
  // A device whose clock is ahead can't date its note into the future and so block later edits.
  const note = { txid, body, editedBy: id, editedOn: Math.min(editedOn ?? now, now) };
  return service.db.write(() => {
    const known = noteOf(service, wallet.id, txid);
    // A dated edit loses to a note of the same time or later, and the caller gets the stored one.
    // Without a date the edit replaces what is there.
    if (editedOn !== undefined && known && known.editedOn >= note.editedOn) return known;
    service.db
      .sql(
        `INSERT OR REPLACE INTO notes (walletId, txid, body, editedBy, editedOn, toldOn)
         VALUES (?, ?, ?, ?, ?, ?)`,
      )
      .run(wallet.id, txid, body, id, note.editedOn, now);
    return note;
  });
}
