/*
 * Prepares a wallet's history for download as CSV, and clears the cached one on request. Entering
 * the page starts a loop that asks for the history every five seconds until it is complete or an
 * error ends it. Its outcome lands in one of two signals: history enables the export button, err
 * becomes its label. A counter shared with the enter and leave hooks stops loops that are no
 * longer wanted. Clearing goes back to the root and then has the wallet opened again.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular';
import { PageStack } from '../../../../../components/page-stack/page-stack.directive';
import { wait } from '../../../../../models/wait';
import type { TxHistoryItem } from '../../../../../models/wallet';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';
import { saveFile } from '../../../../../platform/save-file/save-file';
import { AppProvider } from '../../../../../providers/app/app.provider';
import { EventsProvider } from '../../../../../providers/events/events.provider';
import { Logger } from '../../../../../providers/logger/logger';
import { PlatformProvider } from '../../../../../providers/platform/platform.provider';
import { ProfileProvider } from '../../../../../providers/profile/profile.provider';
import { SaveFailureProvider } from '../../../../../providers/save-failure/save-failure.provider';
import { TranslateProvider } from '../../../../../providers/translate/translate.provider';
import { TwcErrorProvider } from '../../../../../providers/twc-error/twc-error.provider';
import { WalletRefresh } from '../../../../../providers/wallet-refresh/wallet-refresh.provider';
import { WalletProvider } from '../../../../../providers/wallet/wallet.provider';
import { PAGE_FRAME } from '../../../../page-frame';
import { toCsv } from './history-csv';

/** Saves the history of a wallet as a file, and lets it be read anew from the wallet service. */
@Component({
  selector: 'page-wallet-transaction-history',
  imports: [IonButton, PAGE_FRAME, TranslatePipe],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button /></ion-buttons>
        <ion-title>{{ 'Transaction History' | translate }}</ion-title>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      @if (!isPhoneShell) {
        <div class="actions">
          <ion-button [disabled]="!history()" (click)="downloadCSV()">
            @if (history()) {
              {{ 'Export to file' | translate }}
            } @else {
              {{ err() || ('preparing...' | translate) }}
            }
          </ion-button>
        </div>
      }
      <div class="block">
        <p class="soft">
          {{
            'The transaction history and every new incoming transaction are cached in the app. This feature clean this up and synchronizes again from the server'
              | translate
          }}
        </p>
      </div>
      <div class="actions">
        <ion-button color="danger" (click)="clearTransactionHistory()">
          {{ 'Clear cache' | translate }}
        </ion-button>
      </div>
    </ion-content>
  `,
})
export class WalletTransactionHistoryPage {
  readonly walletId = input.required<string>();

  private readonly app = inject(AppProvider);
  private readonly events = inject(EventsProvider);
  private readonly logger = inject(Logger);
  private readonly profile = inject(ProfileProvider);
  private readonly saveFailure = inject(SaveFailureProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly walletProvider = inject(WalletProvider);
  private readonly walletRefresh = inject(WalletRefresh);

  /**
   * Looked up by id, on the premise that the profile knows it. The loop reads it anew on every
   * round.
   */
  private readonly wallet = computed(() => this.profile.getWallet(this.walletId())!);
  protected readonly isPhoneShell = inject(PlatformProvider).isPhoneShell;
  /** What the file will hold. */
  protected readonly history = signal<readonly TxHistoryItem[] | undefined>(undefined);
  /**
   * Shown on the disabled button in place of 'preparing...' while there is no history.
   */
  protected readonly err = signal('');
  /** Counts how often the page was shown or left, which ends an earlier preparation. */
  private turn = 0;

  constructor() {
    this.logger.info('Loaded:  WalletTransactionHistoryPage');
  }

  ionViewWillEnter(): void {
    // Not awaited, since the loop may run for as long as the service is scanning. It handles
    // errors of the reading itself.
    void this.csvHistory();
  }

  ionViewWillLeave(): void {
    // The loop's own number no longer matches then, so it ends after its current wait instead of
    // asking on in the background.
    this.turn++;
  }

  private async csvHistory(): Promise<void> {
    // Takes a new number and thereby ends any earlier loop. Entering gives 1, leaving makes it 2,
    // entering again gives 3: a loop still waiting with 1 finds 3 and stops, even though the page
    // is shown again.
    const turn = ++this.turn;
    // The turn is compared only after a wait, so the first attempt is always made, and an answer
    // that arrives after leaving is still taken over.
    do {
      this.logger.info('Generating CSV from History');
      try {
        const history = await this.walletRefresh.getTxHistory(this.wallet());
        // Until the service has looked for all funds, it holds no more than was stored.
        if (!this.wallet().scanning) {
          this.setHistory(history);
          return;
        }
      } catch (error) {
        // This one message means that the history is still being read, so the loop tries again.
        // Any other error is shown and ends it.
        if ((error as Error).message !== 'HISTORY_IN_PROGRESS') {
          this.logger.warn('Failed to generate CSV:', error);
          this.err.set(this.twcError.msg(error));
          return;
        }
      }
      this.logger.debug('History in progress: Trying again in 5 secs...');
      // Reached both after a busy error and after an answer that came while the wallet was
      // scanning.
      await wait(5000);
    } while (turn === this.turn);
  }

  /**
   * A missing history counts as an empty one. Either way the signal stays unset, so the button
   * remains disabled and tells that there are no transactions.
   */
  private setHistory(history: readonly TxHistoryItem[] = []): void {
    if (history.length) {
      this.history.set(history);
    } else {
      this.logger.warn('Failed to generate CSV: no transactions');
      this.err.set(this.translate.instant('No transactions'));
    }
  }

  protected downloadCSV(): void {
    const { coin, name } = this.wallet();
    // Relies on the button being disabled until history is set. The CSV is written only now, from
    // the list kept by the loop.
    const file = new Blob([toCsv(this.history()!, coin)], { type: 'text/csv;charset=utf-8' });
    saveFile(file, `${this.app.info.nameCase}-${name}.csv`);
  }

  protected async clearTransactionHistory(): Promise<void> {
    // Held in a constant, so that the event below carries the same wallet after the page has been
    // left.
    const wallet = this.wallet();
    this.logger.info('Removing Transaction history', wallet.id);
    // Runs on beside the navigation. A failure goes to the save failure provider.
    this.walletProvider.clearTxHistory(wallet).catch(this.saveFailure.tell);
    this.logger.info('Transaction history cleared for :', wallet.id);
    await this.stack.popToRoot();
    // Comes a second after the stack has reached its root, and isn't bound to this page, which may
    // be gone by then.
    setTimeout(() => this.events.publish('OpenWallet', wallet), 1000);
  }
}
