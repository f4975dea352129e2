import { Injectable } from '@angular/core';

/** A brand of the shop. */
export interface CardConfig {
  /** The address of its picture. */
  icon: string;
}

/** The gift cards that the shop sells. A placeholder until the shop is built: it sells none yet. */
@Injectable({ providedIn: 'root' })
export class GiftCardProvider {
  /** By name. */
  getSupportedCardMap(): Promise<Record<string, CardConfig>> {
    return Promise.resolve({});
  }
}
