import { Injectable, inject } from '@angular/core';
import type { Wallet } from '../../models/wallet';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { answerOf } from '../twc/answer-of';

/**
 * Lets the wallet service tell when a transaction is confirmed. What the user asked for last is
 * stored, whatever the service says of it.
 */
@Injectable({ providedIn: 'root' })
export class TxConfirmNotificationProvider {
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);

  constructor() {
    this.logger.debug('TxConfirmNotificationProvider initialized');
  }

  /** Whether the user has asked for it. */
  async checkIfEnabled(txid: string): Promise<boolean> {
    try {
      return (await this.persistence.getTxConfirmNotification(txid)) === true;
    } catch (error) {
      this.logger.error(error);
      throw error;
    }
  }

  subscribe(wallet: Wallet, { txid }: { txid: string }): void {
    void this.afterAnswer(
      answerOf((done) => wallet.txConfirmationSubscribe({ txid }, done)),
      () => this.persistence.setTxConfirmNotification(txid, true),
    );
  }

  unsubscribe(wallet: Wallet, txid: string): void {
    void this.afterAnswer(
      answerOf((done) => wallet.txConfirmationUnsubscribe(txid, done)),
      () => this.persistence.removeTxConfirmNotification(txid),
    );
  }

  private async afterAnswer(answer: Promise<void>, store: () => Promise<void>): Promise<void> {
    const log = (error: unknown) => this.logger.error(error);
    await answer.catch(log);
    await store().catch(log);
  }
}
