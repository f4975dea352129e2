import { computed, signal } from '@angular/core';
import { translatable } from '../../../models/translatable';
import { timeLeft } from '../../../models/time-left';

/** Counts down the time in which a payment request can be paid. */
export class ExpiryCountdown {
  /** Seconds. Below 0 it is too late. Nothing for a request that stays open. */
  private readonly left = signal<number | undefined>(undefined);
  private expiry = NaN;
  private timer?: number;

  readonly expired = computed(() => (this.left() ?? 0) < 0);
  /** "04:07". */
  readonly remaining = computed(() => {
    const left = this.left();
    if (left === undefined) return '';
    return left < 0 ? translatable('Expired') : timeLeft(left);
  });

  /** @param expires any date and time. */
  paymentTimeControl(expires?: string | number): void {
    this.stop();
    this.expiry = Math.floor(new Date(expires ?? NaN).getTime() / 1000);
    this.timer = window.setInterval(() => this.setExpirationTime(), 1000);
    this.setExpirationTime();
  }

  setExpirationTime(): void {
    const left = this.expiry - Math.floor(Date.now() / 1000);
    this.left.set(Number.isNaN(left) ? undefined : left);
    if (this.expired()) this.stop();
  }

  stop(): void {
    clearInterval(this.timer);
  }
}
