import { computed, inject, signal } from '@angular/core';
import { translatable } from '../../models/translatable';
import { timeLeft } from '../../models/time-left';
import type { Wallet } from '../../models/wallet';
import { TwcProvider } from '../../providers/twc/twc.provider';

/**
 * Counts down the time in which a payment request can be paid, by the clock of the service that sends
 * the payment.
 */
export class ExpiryCountdown {
  private readonly twc = inject(TwcProvider);
  /**
   * Seconds. Below 0 it is too late, as far as is known: a wrong clock shows with the first answer of
   * the service. Nothing for a request that stays open.
   */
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

  /** @param payer gives nothing as long as no wallet is chosen. */
  constructor(private readonly payer: () => Wallet | undefined = () => undefined) {}

  /** @param expires any date and time. */
  paymentTimeControl(expires?: string | number): void {
    this.stop();
    this.expiry = Math.floor(new Date(expires ?? NaN).getTime() / 1000);
    this.timer = window.setInterval(() => this.setExpirationTime(), 1000);
    this.setExpirationTime();
  }

  /** Looks at the clock anew: the timer may have stood still while the phone slept. */
  hasExpired(): boolean {
    this.setExpirationTime();
    return this.expired();
  }

  private setExpirationTime(): void {
    const now = (this.payer() ?? this.twc.getClient()).serviceTime();
    const left = this.expiry - Math.floor(now / 1000);
    this.left.set(Number.isNaN(left) ? undefined : left);
  }

  stop(): void {
    clearInterval(this.timer);
  }
}
