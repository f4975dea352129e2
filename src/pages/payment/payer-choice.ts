import { inject, signal } from '@angular/core';
import type { Wallet } from '../../models/wallet';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { Payments } from '../../providers/payments/payments.provider';

/** Which wallet pays. `PayerLine` shows it. */
export class PayerChoice {
  readonly wallet = signal<Wallet | undefined>(undefined);
  /** Those that could pay. */
  readonly wallets = signal<Wallet[]>([]);
  /** While the user chooses. */
  readonly isOpen = signal(false);

  private readonly payments = inject(Payments);
  private readonly sheets = inject(ActionSheetProvider);

  /** @param onSelect is told the user's choice, and writes `wallet` if it holds. */
  constructor(private readonly onSelect: (wallet: Wallet) => void) {}

  /**
   * Offers the wallet of an earlier try, where no other can pay: that try may hold all its funds. Gives
   * false if there is none.
   */
  async offerEarlier(purpose: string): Promise<boolean> {
    const payer = await this.payments.payerOf((earlier) => earlier.purpose === purpose);
    if (payer) this.wallets.set([payer]);
    return !!payer;
  }

  open(title: string): void {
    if (this.isOpen()) return;
    this.isOpen.set(true);
    const selector = this.sheets.createWalletSelector({
      wallets: this.wallets(),
      selectedWalletId: this.wallet()?.credentials.walletId ?? null,
      title,
    });
    selector.onDidDismiss((wallet) => {
      this.isOpen.set(false);
      if (wallet) this.onSelect(wallet);
    });
    void selector.present();
  }
}
