/*
 * Turns the transactions of a wallet into the entries its members see, a page at a time.
 * `getTxHistory` takes the numbers of all of them from `service.histories`, cuts out the page and
 * loads just those transactions, then fetches the paths, proposals and notes that belong to them.
 * `readTransaction` decides from the addresses on both sides whether money came in, went out or
 * stayed, and which outputs to show, and `isSlow` adds a warning while a payment waits. Between
 * requests the list of numbers is kept, not the entries.
 */
import type { MemberOperations, WireHistoryEntry } from '../../wallet-client/wire';
import type { ChainTransaction } from '../chains/chain';
import { pathsAmong, pathsByAddress } from './addresses';
import { feeRateOf } from './fee-levels';
import { sumOf } from './funds';
import { notesAmong } from './notes';
import { actionsOf, type Proposal, proposalsAmong } from './proposal-store';
import type { Member, Service } from './service';
import type { Wallet } from './wallets';

interface Output {
  address: string;
  amount: bigint;
  message?: string;
}

/** Newest first, with the unconfirmed ones before all others. */
export function getTxHistory(
  service: Service,
  { wallet }: Member,
  { skip, limit }: MemberOperations['getTxHistory']['request'],
): WireHistoryEntry[] {
  const chain = service.chains.of(wallet.coin, wallet.network);
  const numbers = service.histories.listOf(service, wallet, () =>
    chain.historyNumbers([...pathsByAddress(service, wallet).keys()]),
  );
  // With three transactions, a skip of 2 and a limit of 2 give the last one alone. A skip past the
  // end gives an empty page.
  const transactions = chain.numbered(numbers.slice(skip, skip + limit));
  // Both sides are needed: the inputs tell who paid, the outputs what the wallet got.
  const parties = transactions.flatMap(({ inputs, outputs }) => [...inputs, ...outputs]);
  const paths = pathsAmong(
    service,
    wallet,
    parties.map(({ address }) => address),
  );
  const txids = transactions.map(({ txid }) => txid);
  const proposals = proposalsAmong(service, wallet.id, txids);
  const notes = notesAmong(service, wallet.id, txids);
  const { height } = chain;
  return transactions.map((transaction) => {
    const proposal = proposals.get(transaction.txid);
    const note = notes.get(transaction.txid);
    const { action, outputs } = readTransaction(transaction, paths, proposal);
    // At chain height 105 a payment from block 103 has 105 - 103 + 1 = 3 confirmations.
    const confirmations = transaction.height === undefined ? 0 : height - transaction.height + 1;
    const isWaiting = transaction.height === undefined && !transaction.replaced;
    // Being replaced comes before having failed, and both hide the direction. `isSlow` is still
    // given the direction itself.
    return {
      txid: transaction.txid,
      action: transaction.replaced ? 'invalid' : transaction.failed ? 'failed' : action,
      amount: String(sumOf(outputs)),
      fees: String(transaction.fee),
      time: transaction.time,
      confirmations,
      size: transaction.size,
      outputs: outputs.map((output) => ({ ...output, amount: String(output.amount) })),
      ...(isWaiting && isSlow(service, wallet, transaction, action) && { lowFees: true }),
      ...(proposal && { proposal: proposalPart(proposal) }),
      ...(note && { note }),
    };
  });
}

/**
 * One input of the wallet is enough to make the payment its own. If such a payment gives 5000 to a
 * stranger and 900 back to the wallet, it is "sent" with 5000; if all outputs are the wallet's, it
 * is "moved".
 */
function readTransaction(
  { inputs, outputs }: ChainTransaction,
  paths: ReadonlyMap<string, string>,
  proposal: Proposal | undefined,
): { action: 'sent' | 'received' | 'moved'; outputs: Output[] } {
  // Clients read "false" as an output that can't be shown.
  const all = outputs.map(({ address = 'false', amount }) => ({ address, amount }));
  // Holds the same objects as `all`, which the `includes` below relies on: it compares by
  // identity, so two outputs with equal address and amount stay apart.
  const own = all.filter(({ address }) => paths.has(address));
  if (!inputs.some(({ address }) => paths.has(address)))
    return { action: 'received', outputs: own };

  const action = own.length === all.length ? 'moved' : 'sent';
  if (proposal) return { action, outputs: recipientsOf(proposal) };
  if (action === 'sent') return { action, outputs: all.filter((output) => !own.includes(output)) };
  // Without a proposal the path has to tell received funds from change: outputs under m/0/ are
  // shown, or all of them if none lies there.
  const received = own.filter(({ address }) => paths.get(address)!.startsWith('m/0/'));
  return { action, outputs: received.length > 0 ? received : own };
}

/** The proposal knows the recipients from the change, also where both have the same address. */
function recipientsOf({ payment }: Proposal): Output[] {
  // The scheme is cut off, so that `bitcoincash:qq12` is shown as `qq12`, the way addresses
  // without a prefix look.
  return payment.outputs.map(({ toAddress, amount, message }) => ({
    address: toAddress.replace(/^\w+:/, ''),
    amount: BigInt(amount),
    ...(message !== undefined && { message }),
  }));
}

function proposalPart(proposal: Proposal): WireHistoryEntry['proposal'] {
  const { payment, creatorId, createdOn } = proposal;
  const { message, customData, payProUrl } = payment;
  return { message, customData, payProUrl, creatorId, createdOn, actions: actionsOf(proposal) };
}

/**
 * Whether an incoming payment offers less than half of what the cheapest level asks for, or is one of eth
 * that can't be made yet.
 */
function isSlow(
  service: Service,
  wallet: Wallet,
  transaction: ChainTransaction,
  action: string,
): boolean {
  // Payments of eth wait for each other, so those of the wallet itself are told of too.
  if (wallet.coin === 'eth') {
    const chain = service.chains.ethereum(wallet.network);
    return (action === 'received' && !chain.isDue(transaction)) || chain.isOutpriced(transaction);
  }
  if (action !== 'received') return false;
  const { fee, size } = transaction;
  const rate = feeRateOf(service, wallet, { feeLevel: 'superEconomy' });
  // Means fee / size * 1000 < rate / 2, multiplied out so that no bigint division rounds. At a
  // rate of 4800 and a size of 250 the right side is 1,200,000: a fee of 599 gives 1,198,000 and
  // is slow, one of 600 isn't.
  return fee * 2000n < rate * BigInt(size);
}
