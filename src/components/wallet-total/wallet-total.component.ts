import { Component, computed, input } from '@angular/core';
import type { Wallet } from '../../models/wallet';

/** What a wallet owns, in large figures on the band of its page, unless the user hides balances. */
@Component({
  selector: 'wallet-total',
  template: `
    @if (!wallet().scanning) {
      <div class="total" [style.--length]="text()?.length">{{ text() }}</div>
    }
  `,
})
export class WalletTotal {
  readonly wallet = input.required<Wallet>();

  protected readonly text = computed(() => {
    const { balanceHidden, cachedStatus, coin } = this.wallet();
    return balanceHidden ? `*.** ${coin.toUpperCase()}` : cachedStatus?.totalBalanceStr;
  });
}
