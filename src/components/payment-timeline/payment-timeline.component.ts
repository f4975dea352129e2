/*
 * Shows the history of a payment as a numbered list. `votesOf` makes entries of the wallet's
 * actions, and the component adds to each how long ago it happened and turns their order round for
 * the screen.
 */
import { Component, computed, inject, input } from '@angular/core';
import type { TxpAction } from 'wallet-client';
import { translatable } from '../../models/translatable';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { DateFormat } from '../../platform/date-format/date-format';
import { TimeProvider } from '../../providers/time/time.provider';

export interface TimelineEntry {
  type: string;
  /** Seconds. */
  time: number;
  /** The name of a velker. */
  by?: string;
}

/**
 * Renames fields and keeps the order, so the actions must already come oldest first, as `entries`
 * expects them.
 */
export function votesOf(actions: TxpAction[]): TimelineEntry[] {
  return actions.map(({ type, createdOn: time, velkerName: by }) => ({ type, time, by }));
}

/**
 * A type without a description here still gets its line, with an empty heading.
 */
const DESCRIPTIONS: Record<string, string | undefined> = translatable({
  created: 'Proposal Created',
  accept: 'Accepted',
  reject: 'Rejected',
  broadcasted: 'Broadcasted',
});

/** What became of a payment, and through whom: the newest on top. */
@Component({
  selector: 'payment-timeline',
  imports: [TranslatePipe],
  template: `
    <ol reversed>
      @for (entry of newestFirst(); track $index) {
        <li [class]="entry.type">
          <span class="marker" aria-hidden="true">
            @if (entry.type === 'broadcasted') {
              <img src="assets/img/icon-broadcasted.svg" alt="" />
            } @else {
              {{ entry.type === 'reject' ? '!' : newestFirst().length - $index }}
            }
          </span>
          <div>
            <h3>{{ descriptions[entry.type] ?? '' | translate }}</h3>
            <p class="ellipsis">{{ entry.by }}</p>
          </div>
          <time>{{ entry.ago }}</time>
        </li>
      }
    </ol>
  `,
})
export class PaymentTimeline {
  /** In the order in which they happened. */
  readonly entries = input.required<readonly TimelineEntry[]>();

  private readonly dates = inject(DateFormat);
  private readonly time = inject(TimeProvider);
  protected readonly descriptions = DESCRIPTIONS;
  /**
   * `map` makes a new array, so `reverse` leaves the input as it was. Times go from seconds to
   * milliseconds: 1700000000 becomes 1700000000000. The template counts down from the length, so
   * of three entries the top one is number 3 and the oldest number 1.
   */
  protected readonly newestFirst = computed(() =>
    this.entries()
      .map((entry) => ({
        ...entry,
        ago: this.dates.timeAgo(this.time.atMostNow(entry.time * 1000)),
      }))
      .reverse(),
  );
}
