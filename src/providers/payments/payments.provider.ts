import { Injectable, inject } from '@angular/core';
import type { Status, Txp } from 'wallet-client';
import { KeyQueues } from '../../models/key-queues';
import { DOUBTS, UnsettledPayment } from '../../models/unsettled-payment';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../events/events.provider';
import { fetchInvoice, isPaid } from '../invoice/invoice';
import { Logger } from '../logger/logger';
import { OnGoingProcessProvider } from '../on-going-process/on-going-process.provider';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import { invalidateCache } from '../wallet/caches';
import { KeyAccess } from '../wallet/key-access';
import { Proposals, isComplete, isVoteOf, recipientsOf } from '../wallet/proposals';
import { WalletStatus } from '../wallet/wallet-status';
import { hasFailed, isInHistory } from './forgotten-payment';
import { doOrFind } from './lost-answer';
import { type OpenPayment, OpenPayments } from './open-payments';
import { type Price, Worth } from './worth';

/** Seconds. */
const DAY = 86_400;

/** What is to be paid, once the user has approved it. */
export interface PaymentOrder {
  wallet: Wallet;
  /** What it is for, in the same words at each try. */
  purpose: string;
  /**
   * Gives the payment as the wallet service has built it, unpublished. Fails if it isn't what the user
   * has approved.
   */
  create: () => Promise<Txp>;
  /**
   * Stores what has to lead to the payment, even if the app ends. Called for a new one, once nothing is
   * left to ask the user.
   */
  keep?: () => Promise<unknown>;
  /** What it is for, if that has a price in money. */
  price?: Price;
  /**
   * Fails once it is too late to pay. Asked last of all, as the question for the password may stay open
   * for long.
   */
  requireOpen?: () => void;
  /** Whether an earlier try, which exists already, is what the user has approved as well. */
  fits?: (earlier: Txp) => boolean;
  /** Of the payment service, which then tells whether it got the money. */
  invoiceId?: string;
  /** For a payment that must not wait for others: a wallet without its key can't make it. */
  needsKey?: boolean;
}

/** A payment that was made. Of one that the wallet service has lost, no more than the sum is known. */
export type MadeTxp = Pick<Txp, 'coin' | 'amount' | 'walletId'> &
  Partial<Pick<Txp, 'id' | 'status' | 'txid'>>;

/**
 * `made`: sent, or left to the other velkers. `isEarlier` if an earlier try had got through, so that
 * nothing was paid now. `isPayerUnknown` if all that is known is that the merchant has the money for the
 * invoice: an answer may have got lost, or somebody else has paid it. `not made`: nothing is left of it.
 * `unknown`: it may have been made, and is settled before anything else is paid for the same purpose.
 */
export type PaymentEnd =
  | { end: 'made'; purpose: string; txp?: MadeTxp; isEarlier?: boolean; isPayerUnknown?: boolean }
  | { end: 'not made' | 'unknown'; reason: unknown };

/** An earlier payment that was made. */
interface SettledPayment {
  invoiceId?: string;
  /** Otherwise it is left to the other velkers. */
  isSent: boolean;
  txp: MadeTxp;
}

/** Signs payments of one wallet, and takes each off the balance that they have in common. */
interface Signing {
  sign: (txp: Txp) => string[];
  balance: { totalAmount: number };
}

/**
 * Owns each payment from its approval to its end. `make` is the road of a new one, and whoever pays
 * takes it. What it does is shown in the busy indicator, which the caller clears.
 */
@Injectable({ providedIn: 'root' })
export class Payments {
  private readonly access = inject(KeyAccess);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly profile = inject(ProfileProvider);
  private readonly proposals = inject(Proposals);
  private readonly status = inject(WalletStatus);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly worth = inject(Worth);

  /** What is being paid, by purpose. It outlives the app. */
  private readonly open = new OpenPayments(inject(PersistenceProvider));
  /** One step at a time for each purpose. */
  private readonly turns = new KeyQueues();
  private readonly running = new Map<string, Promise<PaymentEnd>>();
  private readonly searched = new Set<Wallet>();
  /** The ids of proposals of which nothing is left for certain. */
  private readonly takenBack = new Set<string>();
  /** How often a link or a notification has opened a page in place of the one in sight. */
  private pagesOpened = 0;

  constructor() {
    for (const topic of ['IncomingDataRedir', 'OpenWallet'] as const) {
      this.events.subscribe(topic, () => this.pagesOpened++);
    }
  }

  /**
   * Makes a payment, once: whoever taps twice, or has two pages open, shares its end. Never fails. The
   * page calls `noteTold` when it tells that the payment was made.
   */
  make(order: PaymentOrder): Promise<PaymentEnd> {
    const { purpose } = order;
    const { pagesOpened } = this;
    const isLeft = () => this.pagesOpened !== pagesOpened;
    const payment =
      this.running.get(purpose) ??
      this.turns
        .run(purpose, () => this.carryOut(order, isLeft))
        .catch((reason: unknown) => this.endOf(purpose, reason))
        .finally(() => this.running.delete(purpose));
    this.running.set(purpose, payment);
    return payment;
  }

  /** What a failure means before anything new was published: an earlier try may be left. */
  private async endOf(purpose: string, reason: unknown): Promise<PaymentEnd> {
    const isLeft = await this.open.find(purpose).then(Boolean, () => true);
    return { end: isLeft ? 'unknown' : 'not made', reason };
  }

  /** @param isLeft whether another page has taken the place of the one that pays. */
  private async carryOut(order: PaymentOrder, isLeft: () => boolean): Promise<PaymentEnd> {
    const { wallet, purpose, invoiceId } = order;
    const earlier = await this.settleEarlier(
      purpose,
      (payer, txp) => payer === wallet && (order.fits?.(txp) ?? true),
    );
    if (earlier.isMade) {
      const { txp, isPayerUnknown } = earlier;
      return { end: 'made', purpose, txp, isEarlier: true, isPayerUnknown };
    }

    if (order.needsKey && !wallet.canSign) {
      throw new Error(this.translate.instant('No signing proposal: No private key'));
    }
    let txp = earlier.txp ?? (await order.create());
    // Some pages go on showing a payment that was sent in vain. The service would still call it sent.
    if (this.takenBack.has(txp.id)) throw new (this.twc.getErrors().TX_OUTDATED)();
    if (order.price && this.worth.isFar(wallet.coin, txp.amount, order.price)) {
      throw new Error(
        this.translate.instant(
          'By current rates, far more is asked for than this costs. Nothing was paid.',
        ),
      );
    }
    // Whoever sees another page by now would take that one for paid.
    if (isLeft()) throw new Error('PAYMENT_CANCELLED');
    const signing = wallet.canSign ? await this.prepareSigning(wallet) : undefined;
    if (isLeft()) throw new Error('PAYMENT_CANCELLED');
    try {
      order.requireOpen?.();
    } catch (reason) {
      // An earlier try would stay in the wallet, for others to sign.
      const note = earlier.txp && (await this.open.find(purpose));
      if (note) return this.withdraw(wallet, note, reason);
      throw reason;
    }

    // From here on the payment may exist, whatever becomes of its answers and of the app.
    const note: OpenPayment = {
      purpose,
      walletId: wallet.id,
      txpId: txp.id,
      serviceUrl: wallet.baseUrl,
      createdOn: txp.createdOn,
      coin: wallet.coin,
      network: wallet.network,
      amount: txp.amount,
      fee: txp.fee,
      recipients: recipientsOf(txp),
      invoiceId,
      state: 'running',
    };
    try {
      await this.open.set(note);
      if (!earlier.txp) await order.keep?.();
    } catch (error) {
      if (earlier.txp) await this.keep({ ...note, state: 'unknown' });
      else await this.forget(note);
      throw error;
    }
    try {
      this.onGoingProcess.set('sendingTx');
      if (txp.status === 'temporary') txp = await this.proposals.publishTx(wallet, txp);
      if (signing) txp = await this.complete(wallet, txp, signing);
      else this.proposals.announce(wallet);
    } catch (reason) {
      return this.withdraw(wallet, note, reason);
    }
    await this.noteMade(note);
    return { end: 'made', purpose, txp };
  }

  /**
   * Takes a payment back that has failed: it must neither lock the funds nor be paid beside the
   * next try.
   */
  private async withdraw(wallet: Wallet, note: OpenPayment, reason: unknown): Promise<PaymentEnd> {
    try {
      if (reason instanceof UnsettledPayment) throw reason;
      const { isMade, isPayerUnknown } = await this.undo(wallet, note, DOUBTS.created);
      if (!isMade) return { end: 'not made', reason };
      return { end: 'made', purpose: note.purpose, txp: note, isPayerUnknown };
    } catch (doubt) {
      this.proposals.announce(wallet);
      await this.keep({ ...note, state: 'unknown' });
      return { end: 'unknown', reason: doubt };
    }
  }

  // Earlier payments

  /**
   * Ends an earlier payment for this purpose, before anything is ordered anew. Gives it if it turns out
   * to be made, and fails with an `UnsettledPayment` as long as nobody knows.
   */
  settle(purpose: string): Promise<SettledPayment | undefined> {
    return this.turns.run(purpose, async () => {
      const note = await this.open.find(purpose);
      const { isMade, txp } = await this.settleEarlier(purpose);
      if (!isMade) return undefined;
      return { invoiceId: note?.invoiceId, isSent: txp.status !== 'pending', txp };
    });
  }

  /** The id of the proposal of an earlier try that nothing has ended yet. */
  async earlierIdOf(purpose: string): Promise<string | undefined> {
    return (await this.open.find(purpose))?.txpId;
  }

  /**
   * Whether a payment will surely never arrive, as far as this run of the app has found out. One that was
   * made long ago, or by a wallet that is deleted, only stops to hold up the next.
   */
  wasTakenBack(txpId: string): boolean {
    return this.takenBack.has(txpId);
  }

  /**
   * The wallet of an earlier try. It may seem to have no funds, as that try can hold them all. Never
   * fails.
   */
  async payerOf(
    isFor: (earlier: OpenPayment, payer: Wallet) => boolean,
  ): Promise<Wallet | undefined> {
    await this.open.load().catch((error) => this.logger.error(error));
    return this.open
      .all()
      .map((earlier) => ({ earlier, payer: this.profile.getWallet(earlier.walletId) }))
      .find(({ earlier, payer }) => payer && isFor(earlier, payer))?.payer;
  }

  /**
   * An earlier try that waits for this wallet's signature, or for its way. It may hold the very funds that
   * another one would need, and `make` goes on with it, or removes it if this velker has rejected it.
   */
  async findWaiting(purpose: string, wallet: Wallet): Promise<Txp | undefined> {
    const note = await this.open.find(purpose);
    if (note?.walletId !== wallet.id) return undefined;
    const txp = await this.look(wallet, note);
    return txp && txp.status !== 'rejected' && !isDone(wallet, txp) ? txp : undefined;
  }

  /** The user hears that it was made. Until then, also after a restart, the next try finds it. */
  async noteTold(purpose: string): Promise<void> {
    await this.forget({ purpose });
  }

  /** What became of the payment of an invoice that has expired. */
  async endOfInvoice(invoiceId: string): Promise<PaymentEnd['end']> {
    await this.open.load();
    const note = this.open.all().find((payment) => payment.invoiceId === invoiceId);
    if (!note) return 'not made';
    if (note.state === 'running') return 'unknown';
    try {
      const paid = await this.settle(note.purpose);
      if (!paid) return 'not made';
      return paid.isSent ? 'made' : 'unknown';
    } catch {
      return 'unknown';
    }
  }

  /** Of a wallet: the payments of which nobody knows whether they were made. For its screens. */
  unknownOf(wallet: Wallet): OpenPayment[] {
    return this.open
      .all()
      .filter(({ state, walletId }) => state === 'unknown' && walletId === wallet.id);
  }

  /** Asks for them again, once at a time. Those that the wallet shows by now are unknown no longer. */
  async findUnknown(wallet: Wallet): Promise<void> {
    if (this.searched.has(wallet)) return;
    this.searched.add(wallet);
    try {
      await this.open.load();
      for (const { purpose } of this.unknownOf(wallet)) {
        await this.turns.run(purpose, () => this.findOne(wallet, purpose));
      }
    } catch (error) {
      this.logger.info('A payment is still unknown:', error);
    } finally {
      this.searched.delete(wallet);
    }
  }

  private async findOne(wallet: Wallet, purpose: string): Promise<void> {
    const note = await this.open.find(purpose);
    if (note?.state !== 'unknown') return;
    const isInSight = !!(await this.look(wallet, note)) || (await this.wasSent(wallet, note));
    if (isInSight) await this.keep({ ...note, state: 'inSight' });
    else await this.undo(wallet, note, DOUBTS.earlier);
  }

  /** @param goesOn tells whether a payment that waits for its signature or for its way is taken up. */
  private async settleEarlier(
    purpose: string,
    goesOn: (payer: Wallet, txp: Txp) => boolean = () => false,
  ): Promise<
    { isMade: true; txp: MadeTxp; isPayerUnknown?: boolean } | { isMade: false; txp?: Txp }
  > {
    const note = await this.open.find(purpose);
    if (!note) return { isMade: false };
    const payer = this.profile.getWallet(note.walletId);
    const txp = payer && (await this.look(payer, note));
    const isVain = !!payer && !!txp && isSent(txp) && (await this.isVain(payer, note, txp));
    const isRejected = txp?.status === 'rejected';
    if (isRejected || isVain) this.takenBack.add(note.txpId);
    if (payer && !isVain) {
      const isMade = txp ? isDone(payer, txp) : await this.wasSent(payer, note);
      const { createdOn } = txp ?? note;
      if (isRejected || (isMade && hasBeenSeen(payer, { ...note, createdOn }))) {
        await this.forget(note);
        return { isMade: false };
      }
      if (isMade) {
        await this.noteMade(note);
        return { isMade, txp: txp ?? note };
      }
      if (txp && !isRefused(payer, txp) && goesOn(payer, txp)) return { isMade: false, txp };
    }
    const { isMade, isPayerUnknown } = await this.undo(
      isVain ? undefined : payer,
      note,
      DOUBTS.earlier,
    );
    return isMade ? { isMade, txp: txp ?? note, isPayerUnknown } : { isMade };
  }

  /** Nothing if it was never published, or is removed. */
  private async look(
    wallet: Wallet,
    { txpId, recipients, fee }: OpenPayment,
  ): Promise<Txp | undefined> {
    try {
      const txp = await this.proposals.findTxp(wallet, txpId);
      return txp && this.proposals.requireSame(txp, recipients, fee);
    } catch (cause) {
      throw new UnsettledPayment(this.translate.instant(DOUBTS.earlier), { cause });
    }
  }

  /** Whether the network has made nothing of a payment that was sent. */
  private async isVain(wallet: Wallet, note: OpenPayment, { txid }: Txp): Promise<boolean> {
    try {
      return await hasFailed(wallet, note, txid);
    } catch (cause) {
      throw new UnsettledPayment(this.translate.instant(DOUBTS.earlier), { cause });
    }
  }

  /**
   * Whether a payment was sent of which the service knows nothing. It may have lost the wallet since, or
   * be another one. Then only the transactions tell, once it has found them all.
   */
  private async wasSent(wallet: Wallet, note: OpenPayment): Promise<boolean> {
    try {
      const status = await answerOf<Status>((done) => wallet.getStatus({}, done));
      const { scanStatus } = status.wallet;
      const isNew =
        wallet.baseUrl !== note.serviceUrl || this.profile.getWalletsToSearch().includes(wallet);
      const knowsAll = scanStatus === 'success' || (scanStatus === null && !isNew);
      if (knowsAll) return await isInHistory(wallet, note);
      if (scanStatus !== 'running') await this.status.startScan(wallet);
      throw new Error('The wallet service still looks for the transactions');
    } catch (cause) {
      throw new UnsettledPayment(this.translate.instant(DOUBTS.earlier), { cause });
    }
  }

  /**
   * Removes a payment, and tells whether it was made all the same. A merchant who was handed it may take
   * it later than they answer, so both they and the wallet service are asked.
   * @param wallet absent if it was deleted since, or if there is nothing to remove. Then only the merchant
   * can tell.
   */
  private async undo(
    wallet: Wallet | undefined,
    note: OpenPayment,
    doubt: string,
  ): Promise<{ isMade: boolean; isPayerUnknown: boolean }> {
    const { txpId: id, network, invoiceId } = note;
    const { TX_ALREADY_BROADCASTED, TX_NOT_FOUND } = this.twc.getErrors();
    const refusal = wallet && (await this.proposals.removeTx(wallet, { id }));
    try {
      const isSent = refusal instanceof TX_ALREADY_BROADCASTED;
      const isMade = isSent || (!!invoiceId && isPaid(await fetchInvoice(network, invoiceId)));
      if (!isMade && refusal && !(refusal instanceof TX_NOT_FOUND)) throw refusal as Error;
      if (!isMade && wallet) this.takenBack.add(id);
      await (isMade ? this.noteMade(note) : this.forget(note));
      return { isMade, isPayerUnknown: isMade && !isSent };
    } catch (cause) {
      throw new UnsettledPayment(this.translate.instant(doubt), { cause });
    }
  }

  /** Whoever tries again has yet to hear of it. */
  private noteMade(note: OpenPayment): Promise<void> {
    return this.keep({ ...note, state: 'inSight' });
  }

  /**
   * Failures are logged only: on a full disk the note of a made payment stays, and the next try
   * learns of it.
   */
  private async forget({ purpose }: Pick<OpenPayment, 'purpose'>): Promise<void> {
    await this.open.delete(purpose).catch((error) => this.logger.error(error));
  }

  private async keep(note: OpenPayment): Promise<void> {
    await this.open.set(note).catch((error) => this.logger.error(error));
  }

  // Proposals that exist already. Each of these fails as its steps do.

  /**
   * Asks for all that protects the key, then publishes the payment unless it is, signs it, and sends it
   * if no more signatures are needed.
   */
  async publishAndSign(wallet: Wallet, txp: Txp): Promise<Txp> {
    const signing = await this.prepareSigning(wallet);
    if (txp.status !== 'temporary') return this.finish(wallet, txp, signing);
    this.onGoingProcess.set('sendingTx');
    return this.finish(wallet, await this.proposals.publishTx(wallet, txp), signing);
  }

  async onlyPublish(wallet: Wallet, txp: Txp): Promise<void> {
    await this.proposals.publishTx(wallet, txp).catch((cause) => this.fail(cause));
    this.proposals.announce(wallet);
  }

  async signAndBroadcast(wallet: Wallet, txp: Txp, password?: string): Promise<Txp> {
    const balance = await this.balanceOf(wallet);
    const sign = this.proposals.signer(wallet, password);
    return this.finish(wallet, txp, { sign, balance });
  }

  /** Sends a payment that has all its signatures. */
  async broadcast(wallet: Wallet, txp: Txp): Promise<Txp> {
    this.requireOffer(wallet, txp);
    const sent = await this.send(wallet, txp);
    await this.noteSigned(sent);
    return sent;
  }

  /** Nobody takes the payment back here, so that it may still be sent after a request without an answer. */
  private async send(wallet: Wallet, txp: Txp): Promise<Txp> {
    try {
      return await this.proposals.broadcastTx(wallet, txp);
    } catch (cause) {
      const { CONNECTION_ERROR, SERVICE_FAILED } = this.twc.getErrors();
      const isAnswered = !(cause instanceof CONNECTION_ERROR || cause instanceof SERVICE_FAILED);
      if (isAnswered) throw cause;
      throw new UnsettledPayment(this.translate.instant(DOUBTS.sent), { cause });
    }
  }

  /** In place of a payment that failed stands the reason. */
  async signMultipleTxps(wallet: Wallet, txps: Txp[]): Promise<(Txp | string)[]> {
    const signing = await this.prepareSigning(wallet);
    const sign = (txp: Txp) =>
      this.finish(wallet, txp, signing).catch((error: Error) => {
        this.logger.error(error);
        return error.message;
      });
    if (wallet.coin !== 'eth') return Promise.all(txps.map(sign));

    // Payments of ether come one after the other: each gets its number once the one before is sent.
    const results: (Txp | string)[] = [];
    for (const txp of txps) results.push(await sign(txp));
    return results;
  }

  private async finish(wallet: Wallet, txp: Txp, signing: Signing): Promise<Txp> {
    this.requireOffer(wallet, txp);
    const send = (signed: Txp) => this.send(wallet, signed);
    const finished = await this.complete(wallet, txp, signing, send);
    await this.noteSigned(finished);
    return finished;
  }

  /**
   * Forgets the note of a payment, as the user hears of it now: whoever pays the same again means
   * another one.
   */
  private async noteSigned({ id }: Txp): Promise<void> {
    await this.open.load().catch((error) => this.logger.error(error));
    const note = this.open.all().find(({ txpId }) => txpId === id);
    if (note) await this.forget(note);
  }

  /** Whoever made the offer that is paid by this may keep what comes too late. */
  private requireOffer(wallet: Wallet, { customData }: Txp): void {
    const { expires } = Object(customData) as { expires?: unknown };
    if (typeof expires !== 'number' || wallet.serviceTime() < expires) return;
    throw new Error(this.translate.instant('This offer has expired. Please try again.'));
  }

  async reject(wallet: Wallet, txp: Txp): Promise<Txp> {
    const rejected = await this.proposals.rejectTx(wallet, txp);
    this.proposals.announce(wallet);
    return rejected;
  }

  /**
   * Sends the transaction that empties a printed key, and gives its id.
   * @param find asks for one that has got through, if this fails.
   */
  sweep(wallet: Wallet, rawTx: string, find: () => Promise<string | undefined>): Promise<string> {
    const request = { rawTx, network: 'livenet', coin: wallet.coin } as const;
    return doOrFind(
      () => answerOf<string>((done) => wallet.broadcastRawTx(request, done)),
      find,
      this.translate.instant(DOUBTS.sent),
    );
  }

  // Signing

  /** All that can fail before anything is published: a proposal that no one signs locks its funds. */
  private async prepareSigning(wallet: Wallet): Promise<Signing> {
    const password = await this.access.prepare(wallet);
    const balance = await this.balanceOf(wallet);
    return { sign: this.proposals.signer(wallet, password), balance };
  }

  /**
   * The balance may not be known yet, right after the start or after a time without the service.
   */
  private async balanceOf(wallet: Wallet): Promise<{ totalAmount: number }> {
    try {
      const balance = wallet.cachedStatus?.balance ?? (await this.status.getBalance(wallet));
      return { totalAmount: balance.totalAmount };
    } catch (cause) {
      throw new Error(
        this.translate.instant('The balance of this wallet is not known yet. Please try again.'),
        { cause },
      );
    }
  }

  /** Signs a published payment, and sends it if no more signatures are needed. */
  private async complete(
    wallet: Wallet,
    txp: Txp,
    { sign, balance }: Signing,
    send = (signed: Txp) => this.proposals.broadcastTx(wallet, signed),
  ): Promise<Txp> {
    this.onGoingProcess.set('signingTx');
    const signed = isComplete(txp) ? txp : await this.sign(wallet, txp, sign);
    invalidateCache(wallet);
    if (signed.status !== 'accepted') {
      this.events.publish('Local/TxAction', { walletId: wallet.id });
      return signed;
    }
    this.onGoingProcess.set('broadcastingTx');
    const sent = await send(signed).catch((cause) => this.fail(cause));
    balance.totalAmount -= signed.amount + signed.fee;
    this.events.publish('Local/TxAction', { walletId: wallet.id, until: balance });
    return sent;
  }

  private async sign(wallet: Wallet, txp: Txp, sign: Signing['sign']): Promise<Txp> {
    try {
      return await this.proposals.signWith(wallet, txp, sign);
    } catch (cause) {
      // Maybe it was removed by another velker.
      this.proposals.announce(wallet);
      if (cause instanceof UnsettledPayment) throw cause;
      const text = (cause as Error).message
        ? this.twcError.msg(cause)
        : this.translate.instant(
            'The payment was created but could not be completed. Please try again from home screen',
          );
      this.logger.error('Sign error:', text);
      throw new Error(text, { cause });
    }
  }

  private fail(cause: unknown): never {
    if (cause instanceof UnsettledPayment) throw cause;
    throw new Error(this.twcError.msg(cause), { cause });
  }
}

function isSent({ status }: Txp): boolean {
  return status === 'broadcasted';
}

/**
 * Whether its wallet has shown a payment as made for so long that who pays the same means another
 * one.
 */
function hasBeenSeen(wallet: Wallet, { state, createdOn }: OpenPayment): boolean {
  return state !== 'unknown' && wallet.serviceTime() / 1000 - createdOn > DAY;
}

/** Whether nothing is left to do for this velker. */
function isDone(wallet: Wallet, txp: Txp): boolean {
  if (txp.status !== 'pending') return isSent(txp);
  return !wallet.canSign || txp.actions.some(isVoteOf(wallet, 'accept'));
}

/** Whether this velker has rejected it, and can't sign it any more. Others still can. */
function isRefused(wallet: Wallet, { status, actions }: Txp): boolean {
  return status === 'pending' && actions.some(isVoteOf(wallet, 'reject'));
}
