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

  /**
   * Gives nothing if the merchant doesn't take the coin. Fails with REQUEST_CANCELLED if the user has
   * left the busy indicator by the back button.
   */
  async getPayProDetails(
    paymentUrl: string,
    coin: CoinCode,
    disableLoader = false,
  ): Promise<PayProDetails | undefined> {
    const chain = coin.toUpperCase();
    const user = new AbortController();
    if (!disableLoader) this.onGoingProcess.set('fetchingPayPro', () => user.abort());
    try {
      const choice = { paymentUrl, chain, currency: chain, cancelled: user.signal };
      return await this.twc.getPayProV2().selectPaymentOption(choice);
    } catch (error) {
      throw user.signal.aborted ? new Error('REQUEST_CANCELLED', { cause: error }) : error;
    } finally {
      if (!disableLoader) this.onGoingProcess.clear();
    }
  }
}
