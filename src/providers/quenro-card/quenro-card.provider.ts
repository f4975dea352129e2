import { Injectable } from '@angular/core';

/** A payment card as screens show it. */
export interface PaymentCard {
  id: string;
  lastFourDigits: string;
  /** "$", or the code of the currency with a blank. */
  currencySymbol: string;
  /** Filled in once it has been read. */
  balance?: number;
  /** When that was, in seconds. */
  updatedOn?: number;
}

/** The payment cards of the user. A placeholder until they can be paired: there are none. */
@Injectable({ providedIn: 'root' })
export class QuenroCardProvider {
  get(_options: object, done: (error: unknown, cards?: PaymentCard[]) => void): void {
    done(undefined);
  }
}
