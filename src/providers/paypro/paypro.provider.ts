import { Injectable, inject } from '@angular/core';
import type { CoinCode, PayProDetails } from 'wallet-client';
import { Logger } from '../logger/logger';
import { OnGoingProcessProvider } from '../on-going-process/on-going-process.provider';
import { TwcProvider } from '../twc/twc.provider';

/** Asks merchants what they want to be paid. */
@Injectable({ providedIn: 'root' })
export class PayproProvider {
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly twc = inject(TwcProvider);

  constructor() {
    inject(Logger).debug('PayproProvider initialized');
  }

  /** Gives nothing if the merchant doesn't take the coin. */
  async getPayProDetails(
    paymentUrl: string,
    coin: CoinCode,
    disableLoader = false,
  ): Promise<PayProDetails | undefined> {
    const chain = coin.toUpperCase();
    if (!disableLoader) this.onGoingProcess.set('fetchingPayPro');
    try {
      const choice = { paymentUrl, chain, currency: chain };
      return await this.twc.getPayProV2().selectPaymentOption(choice);
    } finally {
      if (!disableLoader) this.onGoingProcess.clear();
    }
  }
}
