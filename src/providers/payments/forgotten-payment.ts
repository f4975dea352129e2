import type { HistoryEntry } from 'wallet-client';
import type { Wallet } from '../../models/wallet';
import { answerOf } from '../twc/answer-of';
import type { OpenPayment } from './open-payments';

/** How many transactions are asked for at once. */
const LIMIT = 100;
/** Seconds by which the time of a block may differ from that of the wallet service. */
const TOLERANCE = 7200;

/** Looks among the transactions of a wallet for a payment of whose proposal the service knows nothing. */
export async function isInHistory(wallet: Wallet, payment: OpenPayment): Promise<boolean> {
  const history = await historySince(wallet, payment);
  return history.some((entry) => isUnknown(entry) && isSame(payment, entry));
}

/**
 * Whether the network has made nothing of a payment that was sent. Not if another program has paid the
 * same in its place, for a higher fee maybe, or another device since. Fails before the next block has
 * settled it.
 */
export async function hasFailed(
  wallet: Wallet,
  payment: OpenPayment,
  txid: string | undefined,
): Promise<boolean> {
  const history = await historySince(wallet, payment);
  const sent = history.find((entry) => entry.txid === txid);
  if (sent?.action !== 'failed' && sent?.action !== 'invalid') return false;
  // The newest come first.
  const since = history.slice(0, history.indexOf(sent));
  const others = [...since, ...history.filter(isUnknown)];
  if (others.some((entry) => isSame(payment, entry))) return false;
  if (!sent.confirmations) throw new Error('The payment that was replaced may still be made');
  return true;
}

async function historySince(wallet: Wallet, { createdOn }: OpenPayment): Promise<HistoryEntry[]> {
  const found: HistoryEntry[] = [];
  for (let skip = 0; ; skip += LIMIT) {
    const entries = await answerOf<HistoryEntry[]>((done) =>
      wallet.getTxHistory({ skip, limit: LIMIT }, done),
    );
    const latest = entries.filter(({ time }) => time > createdOn - TOLERANCE);
    found.push(...latest);
    if (entries.length < LIMIT || !latest.length) return found;
  }
}

/** One whose proposal the service knows is another payment of the same. */
function isUnknown({ createdOn }: HistoryEntry): boolean {
  return createdOn === undefined;
}

function isSame({ amount, recipients }: OpenPayment, entry: HistoryEntry): boolean {
  const isSent = entry.action === 'sent' || entry.action === 'moved';
  if (!isSent || entry.amount !== amount) return false;
  const paid = recipients.toLowerCase();
  return entry.outputs.every(({ address }) => paid.includes(address.toLowerCase()));
}
