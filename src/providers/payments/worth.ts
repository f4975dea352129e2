import { Injectable, inject } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { coinCodes } from 'wallet-client/coins';
import { RateProvider } from '../rate/rate.provider';

/** Money of a state, or a coin, that something costs. */
export interface Price {
  value: number;
  currency: string;
}

/**
 * By how much a payment may be worth more than what it is for, as a part of that. Rates differ from one
 * service to the next, and change while people think.
 */
const LIMITS = { told: 0.03, badSwap: 0.1, refused: 0.2 };

/** In dollars. Of small payments, the costs of a service are a large part. */
const LEAST_LOSS = 5;

/** Holds what others ask for against the rates that the app knows itself. */
@Injectable({ providedIn: 'root' })
export class Worth {
  private readonly rates = inject(RateProvider);

  /** In money of a state, or in another coin. Nothing without a fresh rate. */
  of(coin: CoinCode, units: number, currency: string): number | undefined {
    const other = coinCodes.find((code) => code.toUpperCase() === currency);
    const isKnown = [coin, other ?? coin].every((code) => this.rates.isFresh(code));
    const value = isKnown ? this.rates.toFiat(units, other ? 'USD' : currency, coin) : null;
    const worth = Number(value ?? NaN) / (other ? this.rates.getRate('USD', other)! : 1);
    return Number.isFinite(worth) ? worth : undefined;
  }

  /** The part by which an amount is worth more than the price. Nothing without a fresh rate. */
  excess(coin: CoinCode, units: number, { value, currency }: Price): number | undefined {
    const worth = this.of(coin, units, currency);
    return worth === undefined || !(value > 0) ? undefined : worth / value - 1;
  }

  isWorthTelling(excess: number): boolean {
    return excess > LIMITS.told;
  }

  /** Whether a swap costs more than those that are usual. */
  isLoss(excess: number): boolean {
    return excess > LIMITS.badSwap;
  }

  /** Whether so much more is asked for that nobody would pay it knowingly. */
  isFar(coin: CoinCode, units: number, price: Price): boolean {
    const worth = this.of(coin, units, price.currency);
    if (!worth) return false;
    // Of what seems to cost nothing, all is lost.
    const value = Math.max(price.value, 0);
    const loss = (this.of(coin, units, 'USD') ?? 0) * (1 - value / worth);
    return worth > value * (1 + LIMITS.refused) && loss > LEAST_LOSS;
  }
}
