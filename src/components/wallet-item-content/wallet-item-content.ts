import { Component, computed, input } from '@angular/core';
import { IonLabel } from '@ionic/angular';
import { WalletCoin } from '../../directives/wallet-coin/wallet-coin';
import type { Wallet } from '../../models/wallet';
import { TranslatePipe } from '../../pipes/translate.pipe';

/** A wallet in one line of a list. */
@Component({
  selector: 'wallet-item-content',
  imports: [IonLabel, TranslatePipe, WalletCoin],
  templateUrl: './wallet-item-content.html',
})
export class WalletItemContent {
  readonly wallet = input.required<Wallet>();

  protected readonly currency = computed(() => this.wallet().coin.toUpperCase());

  protected getBalance(wallet: Wallet, currency: string): string | undefined {
    const balance = wallet.cachedStatus?.totalBalanceStr?.replace(` ${currency}`, '');
    return balance || this.getLastKownBalance(wallet, currency);
  }

  protected getLastKownBalance(wallet: Wallet, currency: string): string | undefined {
    const balance = wallet.lastKnownBalance as string | null | undefined;
    return balance?.replace(` ${currency}`, '');
  }

  protected hasZeroBalance(wallet: Wallet, currency: string): boolean {
    // Not what is available: coins that are locked or unconfirmed are the user's too.
    const total = wallet.cachedStatus?.totalBalanceSat;
    // The last known balance is of an earlier time: it must not hide a payment that has come since.
    if (total !== undefined) return total === 0;
    return this.getLastKownBalance(wallet, currency) === '0.00';
  }
}
