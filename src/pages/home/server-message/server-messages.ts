import { Injectable, effect, inject, signal } from '@angular/core';
import { AppProvider } from '../../../providers/app/app.provider';
import { Logger } from '../../../providers/logger/logger';
import { PersistenceProvider } from '../../../providers/persistence/persistence.provider';
import {
  type ServerMessage,
  WalletRefresh,
} from '../../../providers/wallet-refresh/wallet-refresh.provider';

/** What the operator of the wallet service has to tell, one message at a time. */
@Injectable()
export class ServerMessages {
  private readonly app = inject(AppProvider);
  private readonly logger = inject(Logger);
  private readonly persistence = inject(PersistenceProvider);
  private readonly refresh = inject(WalletRefresh);
  private readonly wanted = signal<readonly ServerMessage[]>([]);

  /** The most urgent one first. */
  readonly messages = this.wanted.asReadonly();

  constructor() {
    effect(() => void this.check(this.refresh.serverMessages()));
  }

  /** The others come back with the next refresh of all wallets. */
  dismissServerMessage({ id }: ServerMessage): void {
    this.wanted.set([]);
    this.logger.debug(`Server message id: ${id} dismissed`);
    void this.persistence.setServerMessageDismissed(id);
  }

  private async check(messages: readonly ServerMessage[]): Promise<void> {
    const answers = await Promise.all(messages.map((message) => this.checkServerMessage(message)));
    this.wanted.set(messages.filter((_, index) => answers[index]));
  }

  private async checkServerMessage({ id, app }: ServerMessage): Promise<boolean> {
    if (app && app !== this.app.info.name) return false;
    return !(await this.persistence.getServerMessageDismissed(id));
  }
}
