/*
 * Records events in one table and hands them out to members who ask, and queues pushes and mails
 * for some of them. A row has an audience: a wallet, a chain or everyone, so one row can serve
 * many readers; getNotifications selects the rows that concern a member and adds the wallet's coin
 * and network. Clients keep the last id they got and send it with the next call, so ids have to
 * grow and must not be reused. Subscriptions for devices and for confirmations are stored here
 * too.
 */
import { errors } from '../../wallet-client/errors';
import type { MemberOperations, WireNotification } from '../../wallet-client/wire';
import { mailText } from './mail-texts';
import { mail, push } from './outbox';
import { type Member, type Service, secondsNow } from './service';
import type { Wallet } from './wallets';

/** A client that was away for long takes them in several turns. */
const MOST_AT_ONCE = 500;

/** Events that a phone shows in its tray. */
const PUSHED = new Set([
  'NewVelker',
  'WalletComplete',
  'WalletEnded',
  'NewTxProposal',
  'TxProposalFinallyRejected',
  'NewIncomingTx',
  'TxConfirmation',
]);

/**
 * Stands in the audience column, beside the ids of wallets and chains written as 'btc/livenet'.
 */
const EVERYONE = '*';

/**
 * The data is JSON text, and a null creatorId means that no member caused the event.
 */
interface NotificationRow {
  id: number;
  type: string;
  createdOn: number;
  creatorId: string | null;
  data: string;
}

/** Tells a wallet's members, in the same write as the change that it tells of. */
export function notify(
  service: Service,
  wallet: Wallet,
  type: string,
  about: { creatorId?: string; recipientId?: string; data?: Record<string, unknown> } = {},
): void {
  // One row serves the whole wallet; a recipientId in it hides the row from the other members when
  // they read.
  store(service, wallet.id, type, about);
  for (const { id, preferences } of wallet.velkers) {
    if (about.recipientId !== undefined && about.recipientId !== id) continue;
    // Whoever caused the event gets no push about it. The mails below make no such exception, so a
    // sender gets one too.
    if (PUSHED.has(type) && about.creatorId !== id) {
      push(service, id, wallet.id, { notification_type: type });
    }
    if ((type === 'NewIncomingTx' || type === 'NewOutgoingTx') && preferences.email) {
      // For these two types the caller must give data.amount as a whole number in smallest units:
      // without it, BigInt('undefined') throws and the caller's write fails.
      const amount = BigInt(String(about.data?.['amount']));
      const text = mailText(type, preferences.language, wallet.coin, amount);
      mail(service, { email: preferences.email, ...text });
    }
  }
}

/** A new block takes the place of the one before: who was away asks for the history once. */
export function notifyOfBlock(service: Service, chain: string, height: number): void {
  // The chain must be written as getNotifications builds it, coin/network, or nobody finds the
  // row.
  service.db.sql(`DELETE FROM notifications WHERE audience = ? AND type = 'NewBlock'`).run(chain);
  store(service, chain, 'NewBlock', { data: { height } });
}

/** A message of the operator to every user, under one id in all wallets, so that it shows once. */
export function announce(service: Service, subject: string, message: string): void {
  service.db.write(() => {
    const id = store(service, EVERYONE, 'CustomMessage', { data: { subject, message } });
    const text = { notification_type: 'CustomMessage', id, title: subject, body: message };
    // A member with several devices has several rows in pushTokens; DISTINCT leaves one, since
    // push is given the member and not a device.
    const subscribers = service.db
      .sql('SELECT DISTINCT velkerId, walletId FROM pushTokens JOIN velkers ON id = velkerId')
      .all();
    for (const { velkerId, walletId } of subscribers) {
      push(service, velkerId as string, walletId as string, text);
    }
  });
}

function store(
  service: Service,
  audience: string,
  type: string,
  about: { creatorId?: string; recipientId?: string; data?: Record<string, unknown> },
): string {
  const { lastInsertRowid } = service.db
    .sql(
      `INSERT INTO notifications (audience, type, createdOn, creatorId, recipientId, data)
       VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(
      audience,
      type,
      secondsNow(service),
      about.creatorId ?? null,
      about.recipientId ?? null,
      JSON.stringify(about.data ?? {}),
    );
  return idText(Number(lastInsertRowid));
}

function idText(id: number): string {
  // Sixteen digits hold any integer that a number represents exactly, and the leading zeros make
  // ids sort as text in the order of their values: 42 becomes '0000000000000042'.
  return String(id).padStart(16, '0');
}

export function getNotifications(
  service: Service,
  { id: memberId, wallet }: Member,
  { after }: MemberOperations['getNotifications']['request'],
): MemberOperations['getNotifications']['answer'] {
  // SQLite keeps the highest id ever given in this table. The highest id among the rows could fall
  // when a NewBlock is deleted, and a client's last id would then seem to come from the future.
  const newest = service.db
    .sql(`SELECT seq FROM sqlite_sequence WHERE name = 'notifications'`)
    .get() as { seq: number } | undefined;
  const last = newest?.seq ?? 0;
  // An id from the future comes from another service, which the wallet used before.
  if (after === undefined || Number(after) > last) {
    // Nothing from the past is sent, only the id from which the client goes on.
    return { notifications: [], last: idText(last) };
  }
  // The plain question marks take the parameters 1 to 4, and ?5 is the member's id, used twice. A
  // row without a recipient passes, because coalesce compares the member's id with itself.
  const rows = service.db
    .sql(
      `SELECT id, type, createdOn, creatorId, data FROM notifications
       WHERE audience IN (?, ?, ?) AND id > ? AND coalesce(recipientId, ?5) = ?5
       ORDER BY id LIMIT ${MOST_AT_ONCE}`,
    )
    .all(
      wallet.id,
      `${wallet.coin}/${wallet.network}`,
      EVERYONE,
      Number(after),
      memberId,
    ) as unknown as NotificationRow[];
  const notifications = rows.map((row) => toNotification(row, wallet));
  // After a full turn of 500 this is the id of the last row sent, not the newest one, so the next
  // call continues there. Without any rows the client keeps its place.
  return { notifications, last: notifications.at(-1)?.id ?? after };
}

function toNotification(row: NotificationRow, { coin, network }: Wallet): WireNotification {
  const { id, type, createdOn, data } = row;
  const creator = row.creatorId === null ? {} : { creatorId: row.creatorId };
  return {
    id: idText(id),
    type,
    createdOn,
    ...creator,
    data: { ...(JSON.parse(data) as object), network, coin, ...creator },
  };
}

export function pushNotificationsSubscribe(
  service: Service,
  member: Member,
  { token, platform, packageName }: MemberOperations['pushNotificationsSubscribe']['request'],
): Record<string, never> {
  service.db
    .sql('INSERT OR REPLACE INTO pushTokens VALUES (?, ?, ?, ?)')
    .run(member.id, token, platform, packageName ?? null);
  return {};
}

export function pushNotificationsUnsubscribe(
  service: Service,
  member: Member,
  { token }: MemberOperations['pushNotificationsUnsubscribe']['request'],
): Record<string, never> {
  // Only the member's own subscription goes; another member with the same token keeps theirs.
  service.db.sql('DELETE FROM pushTokens WHERE velkerId = ? AND token = ?').run(member.id, token);
  return {};
}

/** The member is told once: at the next block that holds the transaction, or now if one does. */
export function txConfirmationSubscribe(
  service: Service,
  { id, wallet }: Member,
  { txid }: MemberOperations['txConfirmationSubscribe']['request'],
): Record<string, never> {
  const transaction = service.chains.of(wallet.coin, wallet.network).transaction(txid);
  if (!transaction) throw new errors.TX_NOT_FOUND('Transaction not found');
  service.db.write(() => {
    // Such a transaction won't be confirmed, so nothing is stored, and the caller gets the same
    // empty answer.
    if (transaction.replaced || transaction.failed) return;
    if (transaction.height !== undefined) {
      notify(service, wallet, 'TxConfirmation', { recipientId: id, data: { txid } });
      return;
    }
    // Asking again before the confirmation leaves the one row as it is, so the member is told
    // once.
    service.db.sql('INSERT OR IGNORE INTO awaitedConfirmations VALUES (?, ?)').run(txid, id);
  });
  return {};
}

export function txConfirmationUnsubscribe(
  service: Service,
  member: Member,
  { txid }: MemberOperations['txConfirmationUnsubscribe']['request'],
): Record<string, never> {
  service.db
    .sql('DELETE FROM awaitedConfirmations WHERE txid = ? AND velkerId = ?')
    .run(txid, member.id);
  return {};
}
