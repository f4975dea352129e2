import {
  areSignaturesValid,
  buildProposal,
  joinProposal,
  proposalText,
} from '../../wallet-client/transactions/proposal';
import { errors } from '../../wallet-client/errors';
import { isSignedBy } from '../../wallet-client/signing';
import type { MemberOperations, WireProposal } from '../../wallet-client/wire';
import { addAddress, CHANGE, sourceOf } from './addresses';
import { broadcast } from './any-address';
import { followChain } from './chain-events';
import { outpointOf, type Utxo, utxosOf } from './funds';
import { NoAnswer, payMerchant } from './merchants';
import { notify } from './notifications';
import { planAnew, requireTimely } from './payments';
import { type Proposal, removalLockOf, requireProposal, toWireProposal } from './proposal-store';
import { type Member, type Service, secondsNow } from './service';

type Nothing = Record<string, never>;

/** After so many proposals of a member that came to nothing within a day, others come first for a while. */
const MOST_IN_VAIN = 5;
/** Seconds. */
const DAY = 86_400;
const WAIT = 300;

export function getTx(
  service: Service,
  member: Member,
  { id }: MemberOperations['getTx']['request'],
): WireProposal {
  return toWireProposal(service, member, requireProposal(service, member, id));
}

/**
 * Plans the same payment anew. The plan of a proposal that isn't published is kept, as only its
 * creator knows that.
 */
export function renewTxProposal(
  service: Service,
  member: Member,
  { id }: MemberOperations['renewTxProposal']['request'],
): WireProposal {
  return service.db.write(() => {
    const proposal = requireProposal(service, member, id);
    const isNew = proposal.status === 'temporary';
    if (!isNew && !(proposal.status === 'pending' && proposal.payment.eth)) {
      throw new errors.TX_NOT_PENDING();
    }
    const payment = planAnew(service, member.wallet, proposal);
    if (isNew) {
      const stored = JSON.stringify(payment);
      service.db.sql('UPDATE proposals SET payment = ? WHERE id = ?').run(stored, id);
    }
    return toWireProposal(service, member, { ...proposal, payment });
  });
}

export function publishTxProposal(
  service: Service,
  member: Member,
  { id, signature }: MemberOperations['publishTxProposal']['request'],
): WireProposal {
  return service.db.write(() => {
    const proposal = requireProposal(service, member, id);
    // A creator who has lost the answer asks again.
    if (proposal.signature === signature) return toWireProposal(service, member, proposal);
    if (proposal.status !== 'temporary') throw new errors.TX_NOT_PENDING();
    if (!isSignedAs(service, member, proposal, signature)) throw new errors.BAD_SIGNATURES();
    requirePatience(service, member);
    checkFunds(service, member, proposal);

    const changePath = proposal.payment.change?.path;
    if (changePath && !member.wallet.singleAddress) {
      addAddress(service, member.wallet, CHANGE, Number(changePath.split('/').at(-1)));
    }
    service.db
      .sql(`UPDATE proposals SET status = 'pending', signature = ? WHERE id = ?`)
      .run(signature, id);
    notify(service, member.wallet, 'NewTxProposal', {
      creatorId: member.id,
      data: about(proposal),
    });
    return getTx(service, member, { id });
  });
}

/** Whether the member that asks, who is the creator, has signed all that stands in the proposal. */
function isSignedAs(
  service: Service,
  member: Member,
  proposal: Proposal,
  signature: string,
): boolean {
  const { requestPubKey } = member.wallet.velkers.find(({ id }) => id === member.id)!;
  const text = proposalText(toWireProposal(service, member, proposal));
  return isSignedBy(requestPubKey, text, signature);
}

/**
 * Lets a member wait whose proposals come to nothing again and again: each new one may hold all funds, and
 * the others could never pay. Not where they can't pay without this member anyway, or it without them.
 */
function requirePatience(service: Service, { id, wallet }: Member): void {
  if (wallet.m === 1 || wallet.m === wallet.n) return;
  const now = secondsNow(service);
  const { vain, last } = service.db
    .sql(
      `SELECT count(*) AS vain, max(endedOn) AS last FROM (
         SELECT min(createdOn) AS endedOn FROM notifications
         WHERE audience = ?1 AND type IN ('TxProposalFinallyRejected', 'TxProposalRemoved')
           AND data ->> 'txProposalId' IN (
             SELECT data ->> 'txProposalId' FROM notifications
             WHERE audience = ?1 AND type = 'NewTxProposal' AND creatorId = ?2
           )
         GROUP BY data ->> 'txProposalId'
       ) WHERE endedOn BETWEEN ?3 AND ?4`,
    )
    .get(wallet.id, id, now - DAY, now)!;
  if (Number(vain) >= MOST_IN_VAIN && Number(last) > now - WAIT) {
    throw new errors.TX_CANNOT_CREATE();
  }
}

/** Refuses a payment whose funds others have claimed since it was created. */
function checkFunds(service: Service, { wallet }: Member, proposal: Proposal): void {
  const { payment } = proposal;
  if (payment.eth) {
    planAnew(service, wallet, proposal);
    return;
  }
  const utxos = new Map(utxosOf(service, wallet).map((utxo) => [outpointOf(utxo), utxo]));
  for (const input of payment.inputs) {
    const utxo = utxos.get(outpointOf(input));
    if (!utxo) throw new errors.INSUFFICIENT_FUNDS();
    if (utxo.locked) throw new errors.LOCKED_FUNDS();
    utxos.delete(outpointOf(input));
  }
  // A merchant who has kept an earlier payment could be paid by both.
  const isExposed = ({ exposed, confirmations }: Utxo) => exposed && confirmations > 0;
  if (payment.payProUrl && [...utxos.values()].some(isExposed)) throw new errors.LOCKED_FUNDS();
}

function about({ id, payment }: Proposal) {
  return { txProposalId: id, amount: payment.amount };
}

export function pushSignatures(
  service: Service,
  member: Member,
  { id, signatures, signature = '' }: MemberOperations['pushSignatures']['request'],
): WireProposal {
  return service.db.write(() => {
    let proposal = requireVotable(service, member, id);
    if (proposal.payment.eth) proposal = settleTerms(service, member, proposal, signature);
    const transaction = buildProposal(sourceOf(member.wallet), withChain(member, proposal));
    const signer = { xPubKey: xPubKeyOf(member, member.id), signatures };
    if (!areSignaturesValid(transaction, signer)) throw new errors.BAD_SIGNATURES();

    act(service, member, proposal, 'accept', signatures);
    notify(service, member.wallet, 'TxProposalAcceptedBy', {
      creatorId: member.id,
      data: about(proposal),
    });
    const earlier = proposal.actions.flatMap(({ velkerId, signatures }) =>
      signatures ? [{ xPubKey: xPubKeyOf(member, velkerId), signatures }] : [],
    );
    if (earlier.length + 1 === member.wallet.m) {
      const { raw, txid } = joinProposal(transaction, [...earlier, signer]);
      // Kept before it is sent: whatever happens then, the transaction is known by its id.
      service.db
        .sql(`UPDATE proposals SET status = 'accepted', rawTx = ?, txid = ? WHERE id = ?`)
        .run(raw, txid, id);
    }
    return getTx(service, member, { id });
  });
}

/**
 * A payment of eth gets its number and its fee when it is signed. The creator's new signature proves that
 * those of now were signed, and no others.
 */
function settleTerms(
  service: Service,
  member: Member,
  published: Proposal,
  signature: string,
): Proposal {
  const payment = planAnew(service, member.wallet, published);
  const proposal = { ...published, payment, signature };
  if (!isSignedAs(service, member, proposal, signature)) throw new errors.TX_OUTDATED();
  service.db
    .sql('UPDATE proposals SET payment = ?, signature = ? WHERE id = ?')
    .run(JSON.stringify(payment), signature, proposal.id);
  return proposal;
}

export function rejectTxProposal(
  service: Service,
  member: Member,
  { id }: MemberOperations['rejectTxProposal']['request'],
): WireProposal {
  return service.db.write(() => {
    const proposal = requireVotable(service, member, id);
    const { wallet } = member;
    act(service, member, proposal, 'reject');
    notify(service, wallet, 'TxProposalRejectedBy', {
      creatorId: member.id,
      data: about(proposal),
    });
    const rejections = proposal.actions.filter(({ type }) => type === 'reject').length + 1;
    if (rejections > wallet.n - wallet.m) {
      service.db.sql(`UPDATE proposals SET status = 'rejected' WHERE id = ?`).run(id);
      notify(service, wallet, 'TxProposalFinallyRejected', { data: about(proposal) });
    }
    return getTx(service, member, { id });
  });
}

function requireVotable(service: Service, member: Member, id: string): Proposal {
  const proposal = requireProposal(service, member, id);
  if (proposal.status !== 'pending') throw new errors.TX_NOT_PENDING();
  if (proposal.actions.some(({ velkerId }) => velkerId === member.id)) {
    throw new errors.VELKER_VOTED();
  }
  return proposal;
}

function act(
  service: Service,
  member: Member,
  proposal: Proposal,
  type: 'accept' | 'reject',
  signatures?: string[],
): void {
  service.db
    .sql(
      `INSERT INTO actions (proposalId, velkerId, type, createdOn, signatures)
       VALUES (?, ?, ?, ?, ?)`,
    )
    .run(
      proposal.id,
      member.id,
      type,
      secondsNow(service),
      signatures ? JSON.stringify(signatures) : null,
    );
}

function withChain({ wallet: { coin, network } }: Member, { payment }: Proposal) {
  return { ...payment, coin, network };
}

function xPubKeyOf({ wallet }: Member, velkerId: string): string {
  return wallet.velkers.find(({ id }) => id === velkerId)!.xPubKey;
}

export function removeTxProposal(
  service: Service,
  member: Member,
  { id }: MemberOperations['removeTxProposal']['request'],
): Nothing {
  catchUp(service, member);
  return service.db.write(() => {
    const proposal = requireProposal(service, member, id);
    if (proposal.status === 'broadcasted') throw new errors.TX_ALREADY_BROADCASTED();
    if (service.sending.has(id) || removalLockOf(service, member, proposal) !== undefined) {
      throw new errors.TX_CANNOT_REMOVE();
    }
    service.db.sql('DELETE FROM proposals WHERE id = ?').run(id);
    expose(service, proposal);
    if (proposal.status !== 'temporary') {
      notify(service, member.wallet, 'TxProposalRemoved', {
        creatorId: member.id,
        data: about(proposal),
      });
    }
    return {};
  });
}

/**
 * A merchant who was given a payment can send it later, whatever they said. So the next one spends an
 * output that it needs, and only one of them can be made. Payments of eth have their numbers for that.
 */
function expose(service: Service, { walletId, senderId, payment }: Proposal): void {
  const [input] = payment.inputs;
  if (!senderId || !payment.payProUrl || !input) return;
  service.db
    .sql('INSERT OR IGNORE INTO exposedOutputs VALUES (?, ?)')
    .run(walletId, outpointOf(input));
}

/**
 * The network may have taken a payment although the service could not store that, on a full disk for
 * example. Who is told that it was not sent pays again.
 */
function catchUp(service: Service, { wallet }: Member): void {
  followChain(service, service.chains.of(wallet.coin, wallet.network));
}

/** Sends a payment, once: whoever asks while that is under way shares its answer. */
export async function broadcastTxProposal(
  service: Service,
  member: Member,
  { id }: MemberOperations['broadcastTxProposal']['request'],
): Promise<MemberOperations['broadcastTxProposal']['answer']> {
  catchUp(service, member);
  const proposal = requireProposal(service, member, id);
  if (proposal.status === 'broadcasted') throw new errors.TX_ALREADY_BROADCASTED();
  let sending = service.sending.get(id);
  if (!sending) {
    sending = send(service, member, proposal).finally(() => service.sending.delete(id));
    service.sending.set(id, sending);
  }
  const memo = await sending;
  const txp = getTx(service, member, { id });
  return memo === undefined ? { txp } : { txp, memo };
}

/** Gives what the merchant says, if there is one. */
async function send(
  service: Service,
  { id: senderId, wallet }: Member,
  proposal: Proposal,
): Promise<string | undefined> {
  const { id, status, rawTx, payment } = proposal;
  if (status !== 'accepted' || rawTx === undefined) throw new errors.TX_NOT_ACCEPTED();
  requireTimely(service, wallet, payment);
  // Kept first: the chain's event tells the members who sent it, maybe after a restart.
  service.db.sql('UPDATE proposals SET senderId = ? WHERE id = ?').run(senderId, id);
  const memo = payment.payProUrl
    ? await handOver(service, proposal, () => payMerchant(payment.payProUrl!, wallet.coin, rawTx))
    : undefined;
  const chain = service.chains.of(wallet.coin, wallet.network);
  broadcast(chain, rawTx);
  followChain(service, chain);
  return memo;
}

/** Notes when the merchant got the payment, for as long as they may take it. */
async function handOver<Answer>(
  service: Service,
  { id, handedOverOn }: Proposal,
  pay: () => Promise<Answer>,
): Promise<Answer> {
  const note = (time: number | null) =>
    service.db.sql('UPDATE proposals SET handedOverOn = ? WHERE id = ?').run(time, id);
  note(secondsNow(service));
  try {
    return await pay();
  } catch (error) {
    // A refusal says nothing of an earlier time that is still without an answer.
    if (!(error instanceof NoAnswer)) note(handedOverOn ?? null);
    throw error;
  }
}
