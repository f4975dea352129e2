/*
 * Draws one entry of a card's activity, with merchant, price and date, and draws nothing while no
 * entry is given. The pending flag and the sign of the price decide whether it counts as pending,
 * sent or received, of which at most one is true, and that sets the class of the price.
 */
import { Component, computed, input } from '@angular/core';
import { IonItem, IonLabel } from '@ionic/angular';
import { decimalText } from '../../../../models/decimals';
import { TranslatePipe } from '../../../../pipes/translate.pipe';
import type { ActivityEntry } from '../../../../providers/quenro-card/activity';

/** Its date is written for people. */
export type ShownEntry = ActivityEntry & { date: string };

/** A line of what has happened to a payment card. */
@Component({
  selector: 'page-card-item',
  imports: [IonItem, IonLabel, TranslatePipe],
  template: `
    @if (card(); as entry) {
      <ion-item>
        <img
          slot="start"
          class="coin"
          [src]="'assets/img/mcc-icons/' + entry.icon + '.svg'"
          alt=""
        />
        <ion-label class="ion-text-wrap">
          <h2>
            <span class="name">{{ entry.merchant.name || 'Unknown Merchant' }}</span>
            @if (entry.pending && entry.transactionId) {
              <div class="soft">{{ 'View Confirmation Status' | translate }}</div>
            }
          </h2>
          <p class="name">{{ entry.merchant.location }}</p>
        </ion-label>
        <ion-label slot="end">
          <div [class]="['amount', kind()]">{{ price() }} {{ currency() }}</div>
          <p>{{ entry.date }}</p>
        </ion-label>
      </ion-item>
    }
  `,
})
export class CardItemPage {
  readonly card = input<ShownEntry>();
  readonly currency = input<string>();

  readonly pending = computed(() => this.card()?.pending === true);
  /**
   * A minus sign in the price means money spent: -12.5 is sent, 12.5 is not.
   */
  readonly sent = computed(() => !this.pending() && `${this.card()?.price}`.includes('-'));
  /**
   * Without the check for a card, an empty line would count as received. A price of zero does
   * count.
   */
  readonly received = computed(() => !!this.card() && !this.pending() && !this.sent());

  protected readonly price = computed(() => decimalText(this.card()?.price, 2, 2));
  /**
   * A sent entry gets no class of its own.
   */
  protected readonly kind = computed(() =>
    this.pending() ? 'pending' : this.received() ? 'good' : '',
  );
}
