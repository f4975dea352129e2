import { Injectable, inject } from '@angular/core';
import type { SendMaxInfo, Txp, TxpAction, TxpRequest } from 'wallet-client';
import { UnsettledPayment } from '../../models/unsettled-payment';
import type { Wallet } from '../../models/wallet';
import { EventsProvider } from '../events/events.provider';
import { KeyProvider } from '../key/key.provider';
import { Logger } from '../logger/logger';
import { OnGoingProcessProvider } from '../on-going-process/on-going-process.provider';
import { TouchIdProvider } from '../touchid/touchid.provider';
import { TranslateProvider } from '../translate/translate.provider';
import { answerOf } from '../twc/answer-of';
import { TwcProvider } from '../twc/twc.provider';
import { TwcErrorProvider } from '../twc-error/twc-error.provider';
import { invalidateCache } from './caches';
import { WalletStatus } from './wallet-status';

export type SendMaxOptions = Parameters<Wallet['getSendMaxInfo']>[0];
export type GasOptions = Parameters<Wallet['getEstimateGas']>[0];

/**
 * Every payment is a proposal at the wallet service: created, published, signed by as many members
 * as the wallet asks for, and broadcast.
 */
@Injectable({ providedIn: 'root' })
export class Proposals {
  private readonly events = inject(EventsProvider);
  private readonly keys = inject(KeyProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly status = inject(WalletStatus);
  private readonly touchId = inject(TouchIdProvider);
  private readonly translate = inject(TranslateProvider);
  private readonly twc = inject(TwcProvider);
  private readonly twcError = inject(TwcErrorProvider);

  // Single steps

  async createTx(wallet: Wallet, request: TxpRequest): Promise<Txp> {
    requireAll(wallet, request);
    const txp = await answerOf<Txp>((done) => wallet.createTxProposal(request, done));
    this.logger.debug('Transaction created');
    return txp;
  }

  async publishTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    requireAll(wallet, txp);
    const published = await answerOf<Txp>((done) => wallet.publishTxProposal({ txp }, done));
    this.logger.debug('Transaction published');
    return published;
  }

  async signTx(wallet: Wallet, txp: Txp, password?: string): Promise<Txp> {
    requireAll(wallet, txp);
    const { keyId } = wallet.credentials;
    const signatures = this.keys.sign(keyId, wallet.getRootPath(), txp, password);
    if (!signatures) throw new (this.twc.getErrors().MISSING_PRIVATE_KEY)();
    try {
      return await answerOf<Txp>((done) => wallet.pushSignatures(txp, signatures, done));
    } catch (error) {
      this.logger.error('Transaction signed err:', error);
      return this.findVote(wallet, txp, 'accept', error);
    }
  }

  async broadcastTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    requireAll(wallet, txp);
    if (txp.status !== 'accepted') throw new Error('TX_NOT_ACCEPTED');
    try {
      return await this.sendTx(wallet, txp);
    } catch (error) {
      // Screens would else offer to sign it again, or not show that it was sent.
      this.announce(wallet);
      // Maybe only the answer got lost.
      const known = await this.getTxp(wallet, txp.id).catch((reason: unknown) => {
        if (reason instanceof this.twc.getErrors().TX_NOT_FOUND) return undefined;
        const text = this.translate.instant(
          'The payment may have been sent. Please look at your wallet before you try again.',
        );
        throw new UnsettledPayment(text, { cause: error });
      });
      if (known?.status === 'broadcasted') return known;
      throw error;
    }
  }

  private sendTx(wallet: Wallet, txp: Txp): Promise<Txp> {
    return new Promise((resolve, reject) =>
      wallet.broadcastTxProposal(txp, (error, sent) => {
        if (error instanceof Error) return reject(error);
        if (error) {
          // What the payee said. The payment can't be made any more.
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
    const rejected = await answerOf<Txp>((done) => wallet.rejectTxProposal(txp, null, done)).catch(
      (error) => this.findVote(wallet, txp, 'reject', error),
    );
    this.logger.debug('Transaction rejected');
    return rejected;
  }

  /** Maybe only the answer got lost. Members vote once, so it can't be had by another try. */
  private async findVote(
    wallet: Wallet,
    { id }: Txp,
    vote: TxpAction['type'],
    error: unknown,
  ): Promise<Txp> {
    const known = await this.getTxp(wallet, id).catch(() => undefined);
    const isOurs = ({ type, velkerId }: TxpAction) => type === vote && velkerId === wallet.velkerId;
    if (!known?.actions.some(isOurs)) throw error;
    return known;
  }

  async removeTx(wallet: Wallet, txp: Txp): Promise<unknown> {
    requireAll(wallet, txp);
    const refusal = await answerOf((done) => wallet.removeTxProposal(txp, done)).catch(
      (error: unknown) => error,
    );
    this.logger.debug('Transaction removed');
    this.announce(wallet);
    return refusal;
  }

  // What the screens do in one go

  async reject(wallet: Wallet, txp: Txp): Promise<Txp> {
    const rejected = await this.rejectTx(wallet, txp);
    this.announce(wallet);
    return rejected;
  }

  async onlyPublish(wallet: Wallet, txp: Txp): Promise<void> {
    await this.publishTx(wallet, txp).catch((cause) => {
      throw new Error(this.twcError.msg(cause), { cause });
    });
    this.announce(wallet);
  }

  async prepare(wallet: Wallet): Promise<string | undefined> {
    await this.touchId.checkWallet(wallet);
    return this.keys.handleEncryptedWallet(wallet.credentials.keyId);
  }

  async publishAndSign(wallet: Wallet, txp: Txp): Promise<Txp> {
    const password = await this.prepare(wallet);
    // Known before anything is published: a proposal that no one signs locks its funds.
    const balance = await this.balanceOf(wallet);
    if (txp.status === 'pending') return this.complete(wallet, txp, balance, password);
    this.onGoingProcess.set('sendingTx');
    return this.complete(wallet, await this.publishTx(wallet, txp), balance, password);
  }

  async signAndBroadcast(wallet: Wallet, txp: Txp, password?: string): Promise<Txp> {
    return this.complete(wallet, txp, await this.balanceOf(wallet), password);
  }

  async signMultipleTxps(wallet: Wallet, txps: Txp[]): Promise<(Txp | string)[]> {
    const password = await this.prepare(wallet);
    const balance = await this.balanceOf(wallet);
    const sign = (txp: Txp) =>
      this.complete(wallet, txp, balance, password).catch((error: Error) => {
        this.logger.error(error);
        return error.message;
      });
    if (wallet.coin !== 'eth') return Promise.all(txps.map(sign));

    // The network takes what an account pays only in the order of its numbers.
    const results = new Map<Txp, Txp | string>();
    const nonceOf = ({ exact }: Txp) => exact.proposal.eth!.nonce;
    for (const txp of txps.toSorted((a, b) => nonceOf(a) - nonceOf(b))) {
      results.set(txp, await sign(txp));
    }
    return txps.map((txp) => results.get(txp)!);
  }

  /** Takes the payment off the balance: payments that are made together have one in common. */
  private async complete(
    wallet: Wallet,
    txp: Txp,
    balance: { totalAmount: number },
    password?: string,
  ): Promise<Txp> {
    this.onGoingProcess.set('signingTx');
    const signed = await this.signTx(wallet, txp, password).catch((cause: Error) => {
      const text =
        cause.message ||
        this.translate.instant(
          'The payment was created but could not be completed. Please try again from home screen',
        );
      this.logger.error('Sign error:', text);
      // Maybe it was sent or removed by another member.
      this.announce(wallet);
      throw new Error(text, { cause });
    });
    invalidateCache(wallet);
    if (signed.status !== 'accepted') {
      this.events.publish('Local/TxAction', { walletId: wallet.id });
      return signed;
    }

    this.onGoingProcess.set('broadcastingTx');
    const sent = await this.broadcastTx(wallet, signed).catch((cause) => {
      if (cause instanceof UnsettledPayment) throw cause;
      throw new Error(this.twcError.msg(cause), { cause });
    });
    balance.totalAmount -= txp.amount + txp.fee;
    this.events.publish('Local/TxAction', { walletId: wallet.id, until: balance });
    return sent;
  }

  /** Right after the start, or a time without the service, it isn't known yet. */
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

  private announce(wallet: Wallet): void {
    invalidateCache(wallet);
    this.events.publish('Local/TxAction', { walletId: wallet.id });
  }

  // Questions to the service

  getTxp(wallet: Wallet, id: string): Promise<Txp> {
    return answerOf((done) => wallet.getTx(id, done));
  }

  getSendMaxInfo(wallet: Wallet, opts: SendMaxOptions = {}): Promise<SendMaxInfo> {
    return answerOf((done) => wallet.getSendMaxInfo(opts, done));
  }

  getEstimateGas(wallet: Wallet, opts: GasOptions): Promise<number> {
    return answerOf((done) => wallet.getEstimateGas(opts, done));
  }
}

/** Screens that open each other can lose a payment on the way. */
function requireAll(...parameters: unknown[]): void {
  if (parameters.some((parameter) => !parameter)) throw new Error('MISSING_PARAMETER');
}
