/*
 * Compares a payment's amount with its price and shows one of two notices, or nothing. `percent`
 * carries the outcome to the template and is worked out anew when an input changes.
 */
import { Component, computed, inject, input } from '@angular/core';
import type { CoinCode } from 'wallet-client';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { type Price, Worth } from '../../providers/payments/worth';

/** Says if a payment is worth more than what it is for, or that nobody can tell. */
@Component({
  selector: 'worth-notice',
  imports: [TranslatePipe],
  template: `
    @let more = percent();
    @if (more === undefined) {
      <p class="notice info">
        {{ 'There is no current exchange rate. Please check the amount yourself.' | translate }}
      </p>
    } @else if (more) {
      <p class="notice warn">
        {{ 'By current rates, this is {more}% more than the price.' | translate: { more } }}
      </p>
    }
  `,
})
export class WorthNotice {
  readonly coin = input.required<CoinCode>();
  /** Base units. */
  readonly amount = input.required<number>();
  readonly price = input.required<Price>();

  private readonly worth = inject(Worth);
  /**
   * Undefined means that no comparison was possible, and an empty string that there is nothing to
   * tell. The template tests for undefined first, since both are falsy. An excess of 0.254 that is
   * worth telling gives "25".
   */
  protected readonly percent = computed(() => {
    const excess = this.worth.excess(this.coin(), this.amount(), this.price());
    if (excess === undefined) return undefined;
    return this.worth.isWorthTelling(excess) ? String(Math.round(excess * 100)) : '';
  });
}
