import { Injectable, inject } from '@angular/core';
import { KeyQueues } from '../../models/key-queues';
import type { Wallet } from '../../models/wallet';
import { Logger } from '../logger/logger';
import { PersistenceProvider } from '../persistence/persistence.provider';
import { answerOf } from '../twc/answer-of';

/**
 * Lets the wallet service tell when a transaction is confirmed. What the user asked for last is
 * stored, whatever the service says of it. Fails if either of them has.
 */
@Injectable({ providedIn: 'root' })
export class TxConfirmNotificationProvider {
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  /** By transaction. Who changes their mind may do so before the service has answered. */
  private readonly changes = new KeyQueues();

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

  subscribe(wallet: Wallet, { txid }: { txid: string }): Promise<void> {
    return this.change(
      txid,
      () => answerOf((done) => wallet.txConfirmationSubscribe({ txid }, done)),
      () => this.persistence.setTxConfirmNotification(txid, true),
    );
  }

  unsubscribe(wallet: Wallet, txid: string): Promise<void> {
    return this.change(
      txid,
      () => answerOf((done) => wallet.txConfirmationUnsubscribe(txid, done)),
      () => this.persistence.removeTxConfirmNotification(txid),
    );
  }

  private change(
    txid: string,
    ask: () => Promise<void>,
    store: () => Promise<void>,
  ): Promise<void> {
    return this.changes.run(txid, async () => {
      const [asking] = await Promise.allSettled([ask()]);
      const [storing] = await Promise.allSettled([store()]);
      for (const result of [asking, storing]) {
        if (result.status === 'fulfilled') continue;
        this.logger.error(result.reason);
        throw result.reason as Error;
      }
    });
  }
}
