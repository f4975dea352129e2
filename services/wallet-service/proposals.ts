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
import { ethFundsOf, outpointOf, utxosOf } from './funds';
import { payMerchant } from './merchants';
import { notify } from './notifications';
import { nextNonce } from './payments';
import { type Proposal, removalLockOf, requireProposal, toWireProposal } from './proposal-store';
import { type Member, type Service, secondsNow } from './service';

type Nothing = Record<string, never>;

export function getTx(
  service: Service,
  member: Member,
  { id }: MemberOperations['getTx']['request'],
): WireProposal {
  return toWireProposal(service, member, requireProposal(service, member, id));
}

export function publishTxProposal(
  service: Service,
  member: Member,
  { id, signature }: MemberOperations['publishTxProposal']['request'],
): WireProposal {
  return service.db.write(() => {
    const proposal = requireProposal(service, member, id);
    // Whoever lost the answer asks again.
    if (proposal.signature === signature) return toWireProposal(service, member, proposal);
    if (proposal.status !== 'temporary') throw new errors.TX_NOT_PENDING();
    const text = proposalText(toWireProposal(service, member, proposal));
    const creator = member.wallet.velkers.find((velker) => velker.id === member.id)!;
    if (!isSignedBy(creator.requestPubKey, text, signature)) throw new errors.BAD_SIGNATURES();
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

/** Others may have been published since this one was created. */
function checkFunds(service: Service, { wallet }: Member, { payment }: Proposal): void {
  if (payment.eth) {
    const funds = ethFundsOf(service, wallet)!;
    const needed = BigInt(payment.amount) + BigInt(payment.fee);
    if (funds.total < needed) throw new errors.INSUFFICIENT_FUNDS();
    const isNext = nextNonce(service, wallet, payment.eth.from) === payment.eth.nonce;
    if (!isNext || funds.total < needed + funds.locked) throw new errors.LOCKED_FUNDS();
    return;
  }
  const utxos = new Map(utxosOf(service, wallet).map((utxo) => [outpointOf(utxo), utxo]));
  for (const input of payment.inputs) {
    const utxo = utxos.get(outpointOf(input));
    if (!utxo) throw new errors.INSUFFICIENT_FUNDS();
    if (utxo.locked) throw new errors.LOCKED_FUNDS();
  }
}

function about({ id, payment }: Proposal) {
  return { txProposalId: id, amount: payment.amount };
}

export function pushSignatures(
  service: Service,
  member: Member,
  { id, signatures }: MemberOperations['pushSignatures']['request'],
): WireProposal {
  return service.db.write(() => {
    const proposal = requireVotable(service, member, id);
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
  return service.db.write(() => {
    const proposal = requireProposal(service, member, id);
    if (proposal.status === 'broadcasted') throw new errors.TX_ALREADY_BROADCASTED();
    if (service.sending.has(id) || removalLockOf(service, member, proposal) !== undefined) {
      throw new errors.TX_CANNOT_REMOVE();
    }
    service.db.sql('DELETE FROM proposals WHERE id = ?').run(id);
    if (proposal.status !== 'temporary') {
      notify(service, member.wallet, 'TxProposalRemoved', {
        creatorId: member.id,
        data: about(proposal),
      });
    }
    return {};
  });
}

export async function broadcastTxProposal(
  service: Service,
  member: Member,
  { id }: MemberOperations['broadcastTxProposal']['request'],
): Promise<MemberOperations['broadcastTxProposal']['answer']> {
  const { status, rawTx, payment } = requireProposal(service, member, id);
  if (status === 'broadcasted') throw new errors.TX_ALREADY_BROADCASTED();
  if (status !== 'accepted' || rawTx === undefined) throw new errors.TX_NOT_ACCEPTED();
  // Kept first: the chain's event tells the members who sent it, maybe after a restart.
  service.db.sql('UPDATE proposals SET senderId = ? WHERE id = ?').run(member.id, id);

  let memo: string | undefined;
  if (payment.payProUrl) {
    service.sending.add(id);
    try {
      memo = await payMerchant(payment.payProUrl, member.wallet.coin, rawTx);
    } finally {
      service.sending.delete(id);
    }
  }
  const chain = service.chains.of(member.wallet.coin, member.wallet.network);
  broadcast(chain, rawTx);
  followChain(service, chain);
  const txp = getTx(service, member, { id });
  return memo === undefined ? { txp } : { txp, memo };
}
