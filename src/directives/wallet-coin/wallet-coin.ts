import { Directive, input } from '@angular/core';
import type { CoinCode } from 'wallet-client';

/** Makes an image the sign of a wallet's coin, grey for test money. */
@Directive({
  selector: 'img[wallet-coin]',
  host: {
    class: 'coin',
    '[class.testnet]': "wallet().network === 'testnet'",
    '[src]': "'assets/img/currencies/' + wallet().coin + '.svg'",
  },
})
export class WalletCoin {
  readonly wallet = input.required<{ coin: CoinCode; network: string }>({ alias: 'wallet-coin' });
}
