import { Injectable } from '@angular/core';

/** A brand of the shop. */
export interface CardConfig {
  /** The address of its picture. */
  icon: string;
  displayName: string;
  currency: string;
  /** Only of a brand whose amounts are free within these limits. */
  minAmount: number;
  maxAmount: number;
  activationFees: ActivationFee[];
}

interface ActivationFee {
  type: string;
  amountRange: { min: number; max: number };
  fee: number;
}

/** What the shop takes on top of an amount. */
export function getActivationFee(amount: number, { activationFees }: CardConfig): number {
  const found = activationFees.find(
    ({ type, amountRange }) =>
      type === 'fixed' && amountRange.min <= amount && amount <= amountRange.max,
  );
  return found?.fee ?? 0;
}

/** The gift cards that the shop sells. A placeholder until the shop is built: it sells none yet. */
@Injectable({ providedIn: 'root' })
export class GiftCardProvider {
  /** By name. */
  getSupportedCardMap(): Promise<Record<string, CardConfig>> {
    return Promise.resolve({});
  }

  /** Nothing for a brand that isn't sold. */
  async getCardConfig(cardName: string): Promise<CardConfig | undefined> {
    return (await this.getSupportedCardMap())[cardName];
  }
}
