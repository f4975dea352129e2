import { Injectable, inject, signal } from '@angular/core';
import { translatable } from '../../models/translatable';
import { Logger } from '../logger/logger';
import type { OpenOverlay } from '../overlay/overlay';
import { OverlayProvider } from '../overlay/overlay.provider';
import { TranslateProvider } from '../translate/translate.provider';

const PROCESS_TEXTS = translatable({
  broadcastingTx: 'Broadcasting transaction...',
  calculatingFee: 'Calculating fee...',
  calculatingSendMax: 'Calculating send max...',
  connectingCoinbase: 'Connecting to Coinbase...',
  connectingShapeshift: 'Connecting to ShapeShift...',
  creatingTx: 'Creating transaction...',
  creatingWallet: 'Creating Wallet...',
  deletingWallet: 'Deleting Wallet...',
  extractingWalletInfo: 'Extracting Wallet information...',
  fetchingPayPro: 'Fetching payment information...',
  generatingCSV: 'Generating .csv file...',
  gettingFeeLevels: 'Getting fee levels...',
  importingWallet: 'Importing Wallet...',
  joiningWallet: 'Joining Wallet...',
  recreating: 'Recreating Wallet...',
  rejectTx: 'Rejecting payment proposal...',
  removeTx: 'Deleting payment proposal...',
  retrievingGasLimit: 'Retrieving gas limit...',
  retrievingInputs: 'Retrieving inputs information...',
  scanning: 'Scanning Wallet funds...',
  sendingTx: 'Sending transaction...',
  signingTx: 'Signing transaction...',
  sweepingWallet: 'Sweeping Wallet...',
  validatingWords: 'Validating recovery phrase...',
  loadingTxInfo: 'Loading transaction info...',
  sendingFeedback: 'Sending feedback...',
  generatingNewAddress: 'Generating new address...',
  sendingByEmail: 'Preparing addresses...',
  sending2faCode: 'Sending 2FA code...',
  buyingBitcoin: 'Buying Bitcoin...',
  sellingBitcoin: 'Selling Bitcoin...',
  fetchingQuenroAccount: 'Fetching Quenro Account...',
  fetchingQuenroCards: 'Fetching Quenro Cards...',
  updatingGiftCards: 'Updating Gift Cards...',
  updatingGiftCard: 'Updating Gift Card...',
  cancelingGiftCard: 'Canceling Gift Card...',
  creatingGiftCard: 'Creating Gift Card...',
  buyingGiftCard: 'Buying Gift Card...',
  topup: 'Top up in progress...',
  duplicatingWallet: 'Duplicating wallet...',
});

export type ProcessName = keyof typeof PROCESS_TEXTS;

/** The busy indicator: covers the whole app and says what goes on. */
@Injectable({ providedIn: 'root' })
export class OnGoingProcessProvider {
  private readonly logger = inject(Logger);
  private readonly overlays = inject(OverlayProvider);
  private readonly translate = inject(TranslateProvider);

  private readonly text = signal('');
  private active: ProcessName[] = [];
  private paused: ProcessName[] = [];
  private overlay?: OpenOverlay;
  /** Ends what the user is waiting for, if that can be ended. */
  private readonly cancel = signal<(() => void) | undefined>(undefined);

  constructor() {
    this.logger.debug('OnGoingProcessProvider initialized');
  }

  /**
   * Shows the text of a process, in place of that of an earlier one.
   * @param cancel lets the back button end it.
   */
  set(processName: ProcessName, cancel?: () => void): void {
    this.logger.debug('ongoingProcess active:', processName);
    this.active.push(processName);
    this.text.set(this.getProcessNames()[processName] ?? processName);
    this.cancel.set(cancel);
    this.overlay ??= this.open();
  }

  private open(): OpenOverlay {
    const overlay = this.overlays.openLoading(this.text, () => !!this.cancel());
    // Not later, as an answer may come or something else begin while the overlay fades.
    void overlay.closing.then(({ role }) => {
      if (role !== 'back' || overlay !== this.overlay) return;
      this.cancel()?.();
      this.clear();
    });
    return overlay;
  }

  /** Ends the busy state, however many processes were set. */
  clear(): void {
    this.active = [];
    if (this.overlay) void this.overlay.dismiss();
    else this.logger.warn('no active on-going-process. No problem.');
    this.overlay = undefined;
    this.logger.debug('ongoingProcess clear');
  }

  /** Makes room for a question to the user. */
  pause(): void {
    this.paused = this.active;
    this.clear();
  }

  resume(): void {
    for (const processName of this.paused) this.set(processName);
    this.paused = [];
  }

  /** The texts in the current language. */
  getProcessNames(): Record<string, string> {
    const texts = Object.entries(PROCESS_TEXTS);
    return Object.fromEntries(texts.map(([name, text]) => [name, this.translate.instant(text)]));
  }
}
