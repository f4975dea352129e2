import type { NetworkName } from '../../wallet-client/wire';
import type { Chain, ChainEvent, ChainTransaction } from '../chains/chain';
import { markUsed } from './addresses';
import { sumOf } from './funds';
import { notify, notifyOfBlock } from './notifications';
import { proposalOf } from './proposal-store';
import type { Service } from './service';
import { findMember, findWallet, type Wallet } from './wallets';

/**
 * Tells the members what happened on a chain since the last event that was handled. Each event and
 * what it causes are one write, so that none is lost or told twice.
 */
export function followChain(service: Service, chain: Chain): void {
  const { coin, network } = chain;
  for (;;) {
    const row = service.db
      .sql('SELECT last FROM chainEvents WHERE coin = ? AND network = ?')
      .get(coin, network);
    const events = chain.events((row?.['last'] as number | undefined) ?? 0);
    if (events.length === 0) return;
    service.db.write(() => {
      for (const event of events) handle(service, chain, event);
      if (coin === 'eth') tellOfDue(service, network, events);
      service.db
        .sql('INSERT OR REPLACE INTO chainEvents VALUES (?, ?, ?)')
        .run(coin, network, events.at(-1)!.id);
    });
  }
}

function handle(service: Service, chain: Chain, event: ChainEvent): void {
  if (event.type === 'transaction') {
    // The transaction is gone if a later event replaced it with the same one.
    const transaction = chain.transaction(event.txid);
    if (transaction) tellOfTransaction(service, chain, transaction);
    return;
  }
  for (const txid of event.txids) {
    const transaction = chain.coin === 'eth' ? chain.transaction(txid) : undefined;
    if (transaction?.failed) {
      tellOfTransaction(service, chain, transaction);
    } else {
      tellOfEther(service, txid);
      tellOfConfirmation(service, txid);
    }
  }
  // Last, as clients then fetch the history.
  notifyOfBlock(service, `${chain.coin}/${chain.network}`, event.height);
}

function tellOfTransaction(service: Service, chain: Chain, transaction: ChainTransaction): void {
  const { txid, inputs, outputs, replaced, failed } = transaction;
  const senders = new Set(inputs.flatMap(({ address }) => ownersOf(service, chain, address)));
  const receipts = outputs.flatMap(({ address, amount }) =>
    address === undefined
      ? []
      : ownersOf(service, chain, address).map((walletId) => ({ walletId, address, amount })),
  );
  // The proposal was sent, whatever has become of the transaction since.
  for (const id of senders) markSent(service, id, transaction);
  if (replaced || failed) {
    service.db.sql('DELETE FROM awaitedEther WHERE txid = ?').run(txid);
    for (const id of new Set([...senders, ...receipts.map(({ walletId }) => walletId)])) {
      notify(service, findWallet(service, id)!, 'UpdateTx', { data: { txid } });
    }
    return;
  }
  for (const id of senders) {
    const kept = receipts.filter(({ walletId }) => walletId === id);
    const paid = sumOf(outputs) - sumOf(kept);
    tellOfPayment(service, findWallet(service, id)!, transaction, paid);
  }
  for (const { walletId, address, amount } of receipts) {
    markUsed(service, walletId, address);
    if (senders.has(walletId)) continue;
    const data = { txid, address, amount: String(amount) };
    if (chain.coin === 'eth') {
      service.db
        .sql('INSERT OR REPLACE INTO awaitedEther VALUES (?, ?, ?)')
        .run(txid, walletId, JSON.stringify(data));
    } else {
      notify(service, findWallet(service, walletId)!, 'NewIncomingTx', { data });
    }
  }
}

/**
 * Payments of eth may have waited for an earlier one, or for funds. Each account is looked at once, as
 * that takes longer the more it has sent.
 */
function tellOfDue(service: Service, network: NetworkName, events: readonly ChainEvent[]): void {
  const chain = service.chains.ethereum(network);
  const txids = events.flatMap((event) => (event.type === 'block' ? event.txids : event.txid));
  const accounts = new Set<string>();
  for (const txid of txids) {
    const { inputs = [], outputs = [] } = chain.transaction(txid) ?? {};
    for (const { address } of [...inputs, ...outputs]) accounts.add(address!);
  }
  for (const account of accounts) {
    for (const payment of chain.due(account)) tellOfEther(service, payment.txid);
  }
}

/** Called when a payment of eth can be made, and when a block holds it. Before, it may never come. */
function tellOfEther(service: Service, txid: string): void {
  const receipts = service.db
    .sql('DELETE FROM awaitedEther WHERE txid = ? RETURNING walletId, data')
    .all(txid);
  for (const { walletId, data } of receipts) {
    notify(service, findWallet(service, walletId as string)!, 'NewIncomingTx', {
      data: JSON.parse(data as string) as Record<string, unknown>,
    });
  }
}

/** Coins share forms of addresses, so the coin counts too. */
function ownersOf(service: Service, { coin, network }: Chain, address: string): string[] {
  return service.db
    .sql(
      `SELECT walletId FROM addresses JOIN wallets ON wallets.id = walletId
       WHERE address = ? AND coin = ? AND network = ?`,
    )
    .all(address, coin, network)
    .map((row) => row['walletId'] as string);
}

function markSent(service: Service, walletId: string, { txid, time }: ChainTransaction): void {
  service.db
    .sql(
      `UPDATE proposals SET status = 'broadcasted', broadcastedOn = ?
       WHERE txid = ? AND walletId = ? AND status = 'accepted'`,
    )
    .run(time, txid, walletId);
}

/** The proposal that made the transaction tells more of it. A payment from elsewhere has none. */
function tellOfPayment(
  service: Service,
  wallet: Wallet,
  { txid }: ChainTransaction,
  paid: bigint,
): void {
  const proposal = proposalOf(service, wallet.id, txid);
  notify(service, wallet, 'NewOutgoingTx', {
    creatorId: proposal?.senderId,
    data: { txid, txProposalId: proposal?.id, amount: proposal?.payment.amount ?? String(paid) },
  });
}

function tellOfConfirmation(service: Service, txid: string): void {
  const waiting = service.db
    .sql('DELETE FROM awaitedConfirmations WHERE txid = ? RETURNING velkerId')
    .all(txid);
  for (const { velkerId } of waiting) {
    const member = findMember(service, velkerId as string);
    // Its account may be in another wallet by now.
    if (!member) continue;
    notify(service, member.wallet, 'TxConfirmation', { recipientId: member.id, data: { txid } });
  }
}
