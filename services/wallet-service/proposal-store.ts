import type { WireAction, WireProposal } from '../../wallet-client/wire';
import { errors } from '../../wallet-client/errors';
import { rawTransactions } from './any-address';
import { type Member, type Service, secondsNow } from './service';

/** What is settled when a proposal is created. */
export type Payment = Pick<
  WireProposal,
  | 'outputs'
  | 'amount'
  | 'fee'
  | 'feeLevel'
  | 'feePerKb'
  | 'inputs'
  | 'change'
  | 'eth'
  | 'message'
  | 'payProUrl'
  | 'customData'
  | 'excludeUnconfirmedUtxos'
  | 'hasUnconfirmedInputs'
  | 'size'
>;

export interface Proposal {
  id: string;
  walletId: string;
  creatorId: string;
  createdOn: number;
  status: WireProposal['status'];
  payment: Payment;
  actions: Action[];
  /** The creator's signature, once the proposal is published. */
  signature?: string;
  /** The signed transaction, once accepted. */
  rawTx?: string;
  txid?: string;
  /** Who had it broadcast. */
  senderId?: string;
  broadcastedOn?: number;
  /** When a merchant was given the signed transaction, unless they have refused it. */
  handedOverOn?: number;
}

export interface Action extends WireAction {
  signatures?: string[];
}

/** Seconds after which a proposal that was never published is forgotten. */
const UNPUBLISHED_LIFE = 900;
/** Seconds after its creation from which on every member may remove a proposal. */
const REMOVAL_LOCK = 600;
/** Seconds in which a merchant may still take a payment that they gave no answer to. */
const MERCHANT_TIME = 300;

export function insertProposal(service: Service, proposal: Proposal): void {
  const { id, walletId, creatorId, createdOn, status, payment } = proposal;
  service.db.write(() => {
    service.db
      .sql(`DELETE FROM proposals WHERE walletId = ? AND status = 'temporary' AND createdOn < ?`)
      .run(walletId, createdOn - UNPUBLISHED_LIFE);
    service.db
      .sql(
        `INSERT INTO proposals (id, walletId, creatorId, createdOn, status, payment)
         VALUES (?, ?, ?, ?, ?, ?)`,
      )
      .run(id, walletId, creatorId, createdOn, status, JSON.stringify(payment));
  });
}

/** A proposal that the member may see: others' from their publication on. */
export function requireProposal(service: Service, { id, wallet }: Member, txpId: string): Proposal {
  const row = service.db
    .sql('SELECT * FROM proposals WHERE id = ? AND walletId = ?')
    .get(txpId, wallet.id);
  const proposal = row && toProposal(service, row);
  const isHidden =
    proposal?.status === 'temporary' &&
    (proposal.creatorId !== id || proposal.createdOn + UNPUBLISHED_LIFE < secondsNow(service));
  if (!proposal || isHidden) throw new errors.TX_NOT_FOUND();
  return proposal;
}

/** Published and not finished: these lock funds. Oldest first. */
export function openProposals(service: Service, walletId: string): Proposal[] {
  return service.db
    .sql(
      `SELECT * FROM proposals WHERE walletId = ? AND status IN ('pending', 'accepted')
       ORDER BY createdOn, id`,
    )
    .all(walletId)
    .map((row) => toProposal(service, row));
}

/** The proposal that made a transaction. */
export function proposalOf(service: Service, walletId: string, txid: string): Proposal | undefined {
  return proposalsAmong(service, walletId, [txid]).get(txid);
}

/** The proposals that made these transactions, by transaction. */
export function proposalsAmong(
  service: Service,
  walletId: string,
  txids: readonly string[],
): Map<string, Proposal> {
  const rows = service.db
    .sql(
      `SELECT * FROM proposals
       WHERE txid IN (SELECT value FROM json_each(?)) AND walletId = ?`,
    )
    .all(JSON.stringify(txids), walletId);
  return new Map(rows.map((row) => [String(row['txid']), toProposal(service, row)]));
}

function toProposal(service: Service, row: Record<string, unknown>): Proposal {
  const actions = service.db
    .sql('SELECT * FROM actions WHERE proposalId = ? ORDER BY position')
    .all(row['id'] as string)
    .map(({ type, velkerId, createdOn, signatures }) => ({
      type: type as Action['type'],
      velkerId: velkerId as string,
      createdOn: createdOn as number,
      ...(signatures === null ? {} : { signatures: JSON.parse(signatures as string) as string[] }),
    }));
  const set = Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null));
  return {
    ...(set as unknown as Proposal),
    payment: JSON.parse(row['payment'] as string) as Payment,
    actions,
  };
}

export function toWireProposal(service: Service, member: Member, proposal: Proposal): WireProposal {
  const { id, walletId, creatorId, createdOn, status, payment, signature } = proposal;
  const { coin, network, m } = member.wallet;
  const lockTime = removalLockOf(service, member, proposal);
  return {
    id,
    walletId,
    coin,
    network,
    creatorId,
    createdOn,
    status,
    ...payment,
    previousTxs: rawTransactions(
      service.chains.of(coin, network),
      payment.inputs.map(({ txid }) => txid),
    ),
    requiredSignatures: m,
    actions: actionsOf(proposal),
    ...(signature && { signature }),
    ...(status === 'broadcasted' && {
      txid: proposal.txid,
      broadcastedOn: proposal.broadcastedOn,
    }),
    ...(lockTime !== undefined && { deleteLockTime: lockTime }),
  };
}

/** The votes without their signatures, which nobody but the network needs. */
export function actionsOf({ actions }: Proposal): WireAction[] {
  return actions.map(({ type, velkerId, createdOn }) => ({ type, velkerId, createdOn }));
}

/**
 * The second until which the member can't remove the proposal. Undefined when it may do so now: the
 * creator while nobody else has signed, and everyone after some minutes or once a merchant has refused it.
 * Nobody as long as a merchant may take it: the same would soon be paid twice.
 */
export function removalLockOf(
  service: Service,
  member: Member,
  { id, creatorId, createdOn, actions, senderId, payment, handedOverOn }: Proposal,
): number | undefined {
  const isOwn =
    creatorId === member.id &&
    actions.every(({ type, velkerId }) => type === 'reject' || velkerId === member.id);
  const isRefused = !!senderId && !!payment.payProUrl && handedOverOn === undefined;
  const now = secondsNow(service);
  // If it is of the future, the clock was set back since, maybe by hours.
  const isAhead = createdOn > now;
  const end = Math.max(
    isOwn || isRefused || isAhead ? 0 : createdOn + REMOVAL_LOCK,
    handedOverOn === undefined ? 0 : heldSince(service, id, handedOverOn) + MERCHANT_TIME,
  );
  return end <= now ? undefined : end;
}

/**
 * When the merchant's time began. If that is still to come, the clock was set back, and the time begins
 * now. What is stored holds again if only the clock of now is wrong.
 */
function heldSince(service: Service, id: string, handedOverOn: number): number {
  const now = secondsNow(service);
  if (handedOverOn <= now) return handedOverOn;
  const key = `${id} ${handedOverOn}`;
  const since = Math.min(service.heldSince.get(key) ?? now, now);
  service.heldSince.set(key, since);
  return since;
}
