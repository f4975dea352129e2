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
  const since = payment.createdOn - TOLERANCE;
  for (let skip = 0; ; skip += LIMIT) {
    const entries = await answerOf<HistoryEntry[]>((done) =>
      wallet.getTxHistory({ skip, limit: LIMIT }, done),
    );
    const latest = entries.filter(({ time }) => time > since);
    if (latest.some((entry) => isOf(payment, entry))) return true;
    if (entries.length < LIMIT || !latest.length) return false;
  }
}

function isOf({ amount, recipients }: OpenPayment, entry: HistoryEntry): boolean {
  const isSent = entry.action === 'sent' || entry.action === 'moved';
  // One whose proposal the service knows is another payment of the same.
  if (!isSent || entry.createdOn !== undefined || entry.amount !== amount) return false;
  const paid = recipients.toLowerCase();
  return entry.outputs.every(({ address }) => paid.includes(address.toLowerCase()));
}
