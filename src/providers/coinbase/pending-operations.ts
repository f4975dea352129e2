import { isRecord } from '../../models/merge';
import { Turns } from '../../models/turns';
import type { Logger } from '../logger/logger';
import type { PersistenceProvider } from '../persistence/persistence.provider';
import type { CoinbaseLink, CoinbaseProvider } from './coinbase.provider';
import { type CoinbaseTx, type Money, type Trade, ask, isTransaction } from './records';

/** In ms. */
const DAY = 86_400_000;

export type CoinbaseTxs = Record<string, CoinbaseTx>;

/** Shows the stored operations to a page. */
export interface OperationHolder {
  /** By id. Null when there are none. */
  data?: CoinbaseTxs | null;
}

/** What becomes of a stored operation. */
export interface SaveOptions {
  status?: string;
  error?: unknown;
  remove?: true;
  /** The id of the order whose place it takes. Without that one, a pass has gone on with it already. */
  replaces?: string;
}

interface Pass {
  link: CoinbaseLink;
  holder: OperationHolder;
  /** When it began. Once the user has logged out, it may store nothing more. */
  logouts: number;
}

/**
 * Buys and sales, which take longer than any page stays open. What was bought goes on to the wallet,
 * and what came from a wallet is sold, once the exchange has it.
 */
export class PendingOperations {
  private readonly turns = new Turns();
  /** By id, what passes are at: nothing may be paid out or sold twice. */
  private readonly inWork = new Map<string, Promise<void>>();
  /**
   * What moves coins is done one after the other: if the app ends, at most one of them is left of
   * which nobody knows.
   */
  private readonly orders = new Turns();

  constructor(
    private readonly coinbase: CoinbaseProvider,
    private readonly persistence: PersistenceProvider,
    private readonly logger: Logger,
    /** The note on coins that are sent to the wallet. */
    private readonly describePayout: () => string,
  ) {}

  async save(tx: CoinbaseTx, { replaces, ...options }: SaveOptions = {}): Promise<void> {
    await this.change((txs) => {
      if (replaces && !txs[replaces]) return;
      if (replaces) delete txs[replaces];
      if (options.remove) drop(txs, tx.id);
      else txs[tx.id] = Object.assign(tx, options);
    });
  }

  /** Whether the app has yet to send what was bought, or to sell what was sent. */
  async areUnfinished(): Promise<boolean> {
    const txs = Object.values(await this.read());
    return txs.some((tx) => !isFinal(tx) && (tx.type === 'buy' || !!tx.from));
  }

  /** Goes on with all that is not finished. */
  async process(holder: OperationHolder): Promise<void> {
    const { logouts } = this.coinbase;
    try {
      await this._updateTxs(holder);
      const link = await ask<CoinbaseLink>((cb) => this.coinbase.init(cb));
      if (!link) return;
      const open = Object.values(await this.read()).filter((tx) => !isFinal(tx));
      await Promise.all(open.map(({ id }) => this.processOne(id, { link, holder, logouts })));
    } catch (error) {
      this.logger.error('Could not go on with the operations of the exchange:', error);
    }
  }

  private async _updateTxs(holder: OperationHolder): Promise<void> {
    const txs = await this.read();
    holder.data = Object.keys(txs).length ? txs : null;
  }

  private async processOne(id: string, pass: Pass): Promise<void> {
    let work = this.inWork.get(id);
    if (!work) {
      work = this.work(id, pass).finally(() => this.inWork.delete(id));
      this.inWork.set(id, work);
    }
    await work;
    await this._updateTxs(pass.holder);
  }

  private async work(id: string, pass: Pass): Promise<void> {
    // The operation is read only now: an earlier pass may just have finished it.
    const tx = (await this.read())[id];
    if (!tx || isFinal(tx)) return;
    try {
      await this.proceed(tx, pass);
    } catch (error) {
      this.logger.error('An operation of the exchange failed:', error);
      const isFailure = error instanceof Failure;
      // Without network, say, it stays as it is stored, and the next pass goes on with it.
      if (!isFailure && !this.coinbase.api.isRefusal(error)) return;
      // The exchange may not know yet what it has just made.
      if (!isFailure && tx.isOrder && Date.now() - timeOf(tx) < DAY) return;
      const failed = { ...tx, status: 'error', error: isFailure ? error.body : error };
      await this.change((txs) => (txs[id] = failed), pass.logouts);
    }
  }

  private async proceed(tx: CoinbaseTx, pass: Pass): Promise<void> {
    if (tx.isOrder && tx.type === 'buy') {
      await this.findPurchase(tx, pass);
      return;
    }
    if (tx.isOrder) {
      // One after the other: two sales may be as large.
      const id = await this.orders.take(() => this.findDeposit(tx, pass));
      // The exchange may have shown it only once it was confirmed.
      if (id) await this.processOne(id, pass);
      return;
    }
    const now = await this.look(tx.id, pass.link);
    refresh(tx, now);
    const { holder, logouts } = pass;
    if (holder.data) holder.data = { ...holder.data, [tx.id]: tx };
    const isCompleted = now.status === 'completed';
    if (isCompleted && now.type === 'send' && now.from) {
      await this.orders.take(() => this._sellPending(tx, pass));
    } else if (isCompleted && now.type === 'buy' && now.buy) {
      await this.orders.take(() => this._sendToWallet(tx, pass));
    } else {
      await this.change((txs) => (txs[tx.id] = tx), logouts);
    }
  }

  /** The purchase goes on as its transaction, once there is one. */
  private async findPurchase(order: CoinbaseTx, { link, logouts }: Pass): Promise<void> {
    const { id, toAddr } = order;
    const found = order.earlierIds
      ? await this.findNew(order, link, ({ type }) => type === 'buy')
      : await this.findBought(id, link);
    if (!found) {
      requireRecent(order, 'Coinbase has made no transaction of this purchase');
      return;
    }
    const tx = { ...(await this.look(found, link)), toAddr, status: 'pending' };
    await this.change((txs) => {
      // The answer of the exchange may have taken its place meanwhile.
      if (!txs[id]) return;
      delete txs[id];
      txs[tx.id] = tx;
    }, logouts);
  }

  private async findBought(id: string, link: CoinbaseLink): Promise<string | undefined> {
    const { data } = await ask<{ data?: Trade }>((cb) =>
      this.coinbase.api.getBuyOrder(link.accessToken, link.accountId, id, cb),
    );
    return data?.transaction?.id;
  }

  /** What the exchange has since an order, and that is as large. */
  private async findNew(
    { id, type, amount }: CoinbaseTx,
    { accessToken, accountId }: CoinbaseLink,
    isOfKind: (tx: CoinbaseTx) => boolean,
  ): Promise<string | undefined> {
    const { data } = await ask<{ data: CoinbaseTx[] }>((cb) =>
      this.coinbase.api.getTransactions(accessToken, accountId, cb),
    );
    const txs = await this.read();
    const isAsLarge = (tx: CoinbaseTx) => sizeOf(tx.amount) === sizeOf(amount);
    const orders = Object.values(txs).filter(
      (tx) => tx.isOrder && tx.type === type && !isFinal(tx) && isAsLarge(tx),
    );
    // One that the exchange knows by its id finds its own first.
    if (orders.some(({ earlierIds }) => !earlierIds)) return undefined;
    // The latest order that it can be of: whoever had to order again means that one.
    const isOfOrder = (tx: CoinbaseTx) =>
      orders.findLast(({ earlierIds }) => !earlierIds!.includes(tx.id))?.id === id;
    return data.find((tx) => isOfKind(tx) && isAsLarge(tx) && !txs[tx.id] && isOfOrder(tx))?.id;
  }

  /** The sale goes on as the transaction that brings its coins, once the exchange shows that. */
  private async findDeposit(
    order: CoinbaseTx,
    { link, logouts }: Pass,
  ): Promise<string | undefined> {
    const found = await this.findNew(order, link, ({ type, from }) => type === 'send' && !!from);
    if (!found) {
      requireRecent(order, 'Coinbase has received no bitcoin for this sale');
      return undefined;
    }
    const { description, payment_method, price_sensitivity } = order;
    const { sell_price_amount, sell_price_currency } = order;
    const tx: CoinbaseTx = {
      ...(await this.look(found, link)),
      status: 'pending',
      description,
      payment_method,
      price_sensitivity,
      sell_price_amount,
      sell_price_currency,
    };
    await this.change((txs) => {
      delete txs[order.id];
      txs[tx.id] = tx;
    }, logouts);
    return tx.id;
  }

  /** Sells what has arrived from a wallet, unless the price has moved too far since. */
  private async _sellPending(tx: CoinbaseTx, pass: Pass): Promise<void> {
    const { accessToken, accountId } = pass.link;
    let id = await this.findAttempt(
      tx,
      pass,
      ({ type, amount }) => type === 'sell' && sizeOf(amount) === sizeOf(tx.amount),
    );
    if (!id) {
      await this.checkPrice(tx, accessToken);
      if (!(await this.markAttempt(tx, pass))) return;
      const { amount, currency } = tx.amount;
      const order = { amount, currency, payment_method: tx.payment_method, commit: true };
      const sale = await ask<{ data?: Trade }>((cb) =>
        this.coinbase.api.sellRequest(accessToken, accountId, order, cb),
      );
      id = sale.data?.transaction?.id;
      if (!id) throw new Failure('Sell order: transaction not found.');
    }
    await this.replace(tx, id, pass);
  }

  private async checkPrice(tx: CoinbaseTx, accessToken: string): Promise<void> {
    const { sell_price_currency = 'USD', sell_price_amount, price_sensitivity } = tx;
    const { data } = await ask<{ data: Money }>((cb) =>
      this.coinbase.api.sellPrice(accessToken, sell_price_currency, cb),
    );
    const before = Number(sell_price_amount);
    const change = (Math.abs(Number(data.amount) - before) / before) * 100;
    // Also without a price from before.
    if (!(change < Number(price_sensitivity?.value))) {
      throw new Failure('The price fell by more than the selected percentage');
    }
  }

  /** Sends what was bought, less the fee of the way. */
  private async _sendToWallet(tx: CoinbaseTx, pass: Pass): Promise<void> {
    const { accessToken, accountId } = pass.link;
    const to = tx.toAddr!;
    let id = await this.findAttempt(tx, pass, (other) => other.to?.address === to);
    if (!id) {
      if (!tx.isAttempted) await this.requireAnswers(to);
      const amount = await ask<string>((cb) => this.coinbase._getNetAmount(tx.amount.amount, cb));
      if (Number(amount) <= 0) throw new Failure('Not enough funds for fee');
      if (!(await this.markAttempt(tx, pass))) return;
      const { currency } = tx.amount;
      const payout = { to, amount, currency, description: this.describePayout() };
      const sent = await ask<{ data?: CoinbaseTx }>((cb) =>
        this.coinbase.api.sendTo(accessToken, accountId, payout, cb),
      );
      id = sent.data?.id;
      if (!id) throw new Failure('Transactions not found at Coinbase');
    }
    await this.replace(tx, id, pass);
  }

  /**
   * Fails while an earlier payout to the same address is unanswered: of two, it could not be told
   * which was made.
   */
  private async requireAnswers(toAddr: string): Promise<void> {
    const txs = Object.values(await this.read());
    if (txs.some((tx) => tx.isAttempted && tx.toAddr === toAddr && !isFinal(tx))) {
      throw new Error('An earlier payout to the same address has got no answer yet');
    }
  }

  /**
   * Kept before coins are sent or sold. If the app doesn't hear of that, the next pass looks for what
   * was done. False once the user has logged out.
   */
  private markAttempt(tx: CoinbaseTx, { logouts }: Pass, successorId?: string): Promise<boolean> {
    // Completed, it would count as finished.
    const marked: CoinbaseTx = { ...tx, status: 'pending', isAttempted: true, successorId };
    return this.change((txs) => (txs[tx.id] = marked), logouts);
  }

  /** What an earlier pass has done with an operation, though it may not have heard of it. */
  private async findAttempt(
    tx: CoinbaseTx,
    { link: { accessToken, accountId } }: Pass,
    isResult: (other: CoinbaseTx) => boolean,
  ): Promise<string | undefined> {
    if (tx.successorId || !tx.isAttempted) return tx.successorId;
    const { data } = await ask<{ data: CoinbaseTx[] }>((cb) =>
      this.coinbase.api.getTransactions(accessToken, accountId, cb),
    );
    // The results of other operations are stored already.
    const stored = Object.values(await this.read());
    const known = stored.flatMap(({ id, successorId }) => [id, successorId]);
    return data.find(
      (other) => !known.includes(other.id) && timeOf(other) >= timeOf(tx) && isResult(other),
    )?.id;
  }

  /** The operation goes on as another transaction of the exchange. */
  private async replace(tx: CoinbaseTx, id: string, pass: Pass): Promise<void> {
    const { link, logouts } = pass;
    await this.markAttempt(tx, pass, id);
    const next = await this.look(id, link);
    await this.change((txs) => {
      drop(txs, tx.id);
      txs[next.id] = next;
    }, logouts);
  }

  private async look(id: string, { accessToken, accountId }: CoinbaseLink): Promise<CoinbaseTx> {
    const answer = await ask<{ data?: CoinbaseTx } | undefined>((cb) =>
      this.coinbase.api.getTransaction(accessToken, accountId, id, cb),
    );
    const { data } = Object(answer) as { data?: CoinbaseTx };
    if (!data) throw new Error('Transactions not found at Coinbase');
    if (data.error) throw new Failure('The exchange reports a failure', data.error);
    // Any other answer must not be stored: it would keep the others from the screen, or be looked
    // for by a wrong id.
    if (!isTransaction(data) || data.id !== id) {
      throw new Error('The exchange gave no readable transaction');
    }
    return data;
  }

  /** One at a time, so that none undoes another. Gives false, and stores nothing, after a logout. */
  private change(
    edit: (txs: CoinbaseTxs) => void,
    logouts = this.coinbase.logouts,
  ): Promise<boolean> {
    return this.turns.take(async () => {
      const txs = await this.read();
      if (logouts !== this.coinbase.logouts) return false;
      edit(txs);
      await this.persistence.setCoinbaseTxs('livenet', txs);
      return true;
    });
  }

  private async read(): Promise<CoinbaseTxs> {
    return (await this.persistence.getCoinbaseTxs<CoinbaseTxs>('livenet')) ?? {};
  }
}

/** Ends an operation for good. */
class Failure extends Error {
  constructor(
    message: string,
    /** In the form of the exchange, which is shown to the user. */
    readonly body: unknown = { errors: [{ message }] },
  ) {
    super(message);
  }
}

function isFinal({ status, type }: CoinbaseTx): boolean {
  return status === 'error' || (status === 'completed' && ['buy', 'sell', 'send'].includes(type));
}

/** Removes a transaction. What still waits for one that is as large must not take it. */
function drop(txs: CoinbaseTxs, id: string): void {
  delete txs[id];
  for (const tx of Object.values(txs)) if (tx.earlierIds) tx.earlierIds = [...tx.earlierIds, id];
}

/** Fails once an order is so old that nothing will come of it. */
function requireRecent(order: CoinbaseTx, failure: string): void {
  if (Date.now() - timeOf(order) >= 7 * DAY) throw new Failure(failure);
}

/** Takes over what the exchange says now, and keeps what the app has added. */
function refresh(stored: object, now: object): void {
  const fields = stored as Record<string, unknown>;
  for (const [key, value] of Object.entries(now) as [string, unknown][]) {
    if (!value || key === '__proto__') continue;
    const earlier = Object.hasOwn(fields, key) ? fields[key] : undefined;
    if (isRecord(value) && isRecord(earlier)) refresh(earlier, value);
    else fields[key] = value;
  }
}

/** What was sold or sent away has a minus. */
function sizeOf({ amount }: Money): number {
  return Math.abs(Number(amount));
}

function timeOf({ created_at = '' }: CoinbaseTx): number {
  return Date.parse(created_at) || 0;
}
