import { Injectable, inject } from '@angular/core';
import type { SendMaxInfo, Txp, TxpAction, TxpRequest } from 'wallet-client';
import { DOUBTS } from '../../models/unsettled-payment';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { doOrFind } from '../payments/lost-answer';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { invalidateCache } from './caches';

export type SendMaxOptions = Parameters<Wallet['getSendMaxInfo']>[0];
export type GasOptions = Parameters<Wallet['getEstimateGas']>[0];

/**
 * Every payment is a proposal at the wallet service: created, published, signed by as many velkers
 * as the wallet asks for, and broadcast. These are the single steps; `Payments` takes them in order.
 */
@Injectable({ providedIn: 'root' })
export class Proposals {
  private readonly events = inject(EventsProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);

  /**
   * Creates a payment that is not published. It binds nobody yet, so that a lost answer does no
   * harm.
   */
  async createTx(wallet: Wallet, request: TxpRequest): Promise<Txp> {
    requireAll(wallet, request);
    const txp = await answerOf<Txp>((done) => wallet.createTxProposal(request, done));
    this.logger.debug('Transaction created');
    return txp;
  }

  async publishTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    requireAll(wallet, txp);
    const published = await doOrFind(
      () => answerOf<Txp>((done) => wallet.publishTxProposal({ txp }, done)),
      async () => {
        const known = await this.findTxp(wallet, txp.id);
        return known && this.requireSame(known, recipientsOf(txp), txp.fee);
      },
      this.translate.instant(DOUBTS.created),
    );
    this.logger.debug('Transaction published');
    return published;
  }

  /** Also gives a payment that the signatures of others have completed meanwhile. */
  signTx(wallet: Wallet, txp: Txp, password?: string): Promise<Txp> {
    requireAll(wallet, txp);
    return this.signWith(wallet, txp, this.signer(wallet, password));
  }

  /** @param sign from `signer`, for several payments that are signed together. */
  async signWith(wallet: Wallet, txp: Txp, sign: (txp: Txp) => string[]): Promise<Txp> {
    return doOrFind(
      async () => {
        const current = await this.renewTx(wallet, txp);
        const signatures = sign(current);
        return answerOf<Txp>((done) => wallet.pushSignatures(current, signatures, done));
      },
      async (error) => {
        this.logger.error('Transaction signed err:', error);
        const known = await this.findTxp(wallet, txp.id);
        const isSigned =
          known && (isComplete(known) || known.actions.some(isVoteOf(wallet, 'accept')));
        return isSigned ? known : undefined;
      },
      this.translate.instant(DOUBTS.created),
    );
  }

  /**
   * As it would be signed now: the number and the fee of ether change until then.
   * @param highestFee is what the user has seen, unless told otherwise.
   */
  renewTx(wallet: Wallet, txp: Txp, highestFee?: number): Promise<Txp> {
    return answerOf((done) => wallet.renewTxProposal({ txp, highestFee }, done));
  }

  signer(wallet: Wallet, password?: string): (txp: Txp) => string[] {
    const { keyId } = wallet.credentials;
    const sign = this.keys.getKey(keyId) && this.keys.signer(keyId, wallet.getRootPath(), password);
    if (!sign) throw new (this.twc.getErrors().MISSING_PRIVATE_KEY)();
    return sign;
  }

  async broadcastTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    requireAll(wallet, txp);
    if (txp.status !== 'accepted') throw new Error('TX_NOT_ACCEPTED');
    return doOrFind(
      () => this.sendTx(wallet, txp),
      async () => {
        // The screens would else offer to sign the payment again, or not show that it was sent.
        this.announce(wallet);
        const known = await this.findTxp(wallet, txp.id);
        return known?.status === 'broadcasted' ? known : undefined;
      },
      this.translate.instant(DOUBTS.sent),
    );
  }

  private sendTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    return new Promise((resolve, reject) =>
      wallet.broadcastTxProposal(txp, (error, sent) => {
        if (error instanceof Error) return reject(error);
        if (error) {
          // The answer is what the payee said. The payment can't be made any more.
          void this.removeTx(wallet, txp);
          return reject(new Error(new TextDecoder().decode(error)));
        }
        this.logger.info('Transaction broadcasted:', sent.txid);
        resolve(sent);
      }),
    );
  }

  async rejectTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    requireAll(wallet, txp);
    const rejected = await doOrFind(
      () => answerOf<Txp>((done) => wallet.rejectTxProposal(txp, null, done)),
      async () => {
        // A rejection pays nothing, so whoever can't be told may simply try again.
        const known = await this.findTxp(wallet, txp.id).catch(() => undefined);
        return known?.actions.some(isVoteOf(wallet, 'reject')) ? known : undefined;
      },
      '',
    );
    this.logger.debug('Transaction rejected');
    return rejected;
  }

  async removeTx(wallet: Wallet, txp: Pick<Txp, 'id'>): Promise<unknown> {
    requireAll(wallet, txp);
    const { TX_ALREADY_BROADCASTED, TX_CANNOT_REMOVE, TX_NOT_FOUND } = this.twc.getErrors();
    const refusals = [TX_ALREADY_BROADCASTED, TX_CANNOT_REMOVE, TX_NOT_FOUND];
    const remove = () => answerOf((done) => wallet.removeTxProposal(txp as Txp, done));
    const refusal = await doOrFind<unknown>(
      remove,
      async (error) => {
        if (refusals.some((refusal) => error instanceof refusal)) return error;
        // The answer to a second removal tells whether the first one did it.
        const answer = await remove().catch((reason: unknown) => reason);
        return !answer || answer instanceof TX_NOT_FOUND ? null : undefined;
      },
      '',
    ).catch((error: unknown) => error);
    this.logger.debug('Transaction removed');
    this.announce(wallet);
    return refusal ?? undefined;
  }

  /** The screens of the wallet ask the service anew. */
  announce(wallet: Wallet): void {
    invalidateCache(wallet);
    this.events.publish('Local/TxAction', { walletId: wallet.id });
  }

  // Questions to the service

  getTxp(wallet: Wallet, id: string): Promise<Txp> {
    return answerOf((done) => wallet.getTx(id, done));
  }

  /** Nothing for one that was never published, or was removed. */
  async findTxp(wallet: Wallet, id: string): Promise<Txp | undefined> {
    try {
      return await this.getTxp(wallet, id);
    } catch (error) {
      if (error instanceof this.twc.getErrors().TX_NOT_FOUND) return undefined;
      throw error;
    }
  }

  /**
   * What is found by its id is signed next. A dishonest service could show an older payment there. One
   * that has its signatures may cost more: its user has approved that since.
   */
  requireSame(found: Txp, recipients: string, highestFee: number): Txp {
    const isFeeAgreed = isComplete(found) || found.fee <= highestFee;
    if (recipientsOf(found) === recipients && isFeeAgreed) return found;
    throw new (this.twc.getErrors().SERVER_COMPROMISED)();
  }

  getSendMaxInfo(wallet: Wallet, opts: SendMaxOptions = {}): Promise<SendMaxInfo> {
    return answerOf((done) => wallet.getSendMaxInfo(opts, done));
  }

  getEstimateGas(wallet: Wallet, opts: GasOptions): Promise<number> {
    return answerOf((done) => wallet.getEstimateGas(opts, done));
  }
}

/** Whom a payment pays, how much in exact amounts, and what it tells a program of eth. */
export function recipientsOf({ exact }: Txp): string {
  const { outputs, eth } = exact.proposal;
  return recipientsText(outputs, eth?.data);
}

/** The same of a payment that is still to be made. */
export function recipientsText(
  outputs: readonly { toAddress: string; amount?: number | string }[],
  data?: string,
): string {
  const paid = outputs.map(({ toAddress, amount }) => `${amount} ${toAddress}`);
  return [...paid, ...(data ? [data] : [])].join();
}

/** Whether it has all signatures. */
export function isComplete({ status }: Txp): boolean {
  return status === 'accepted' || status === 'broadcasted';
}

export function isVoteOf({ velkerId }: Wallet, vote: TxpAction['type']) {
  return (action: TxpAction) => action.type === vote && action.velkerId === velkerId;
}

/** Screens that open each other can lose a payment on the way. */
function requireAll(...parameters: unknown[]): void {
  if (parameters.some((parameter) => !parameter)) throw new Error('MISSING_PARAMETER');
}
