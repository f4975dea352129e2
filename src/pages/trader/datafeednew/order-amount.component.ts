import { formatNumber } from '@angular/common';
import { Component, computed, input, signal } from '@angular/core';
import { IonInput, IonRange } from '@ionic/angular';
import { CoinLogoComponent } from '../../../components/coin-logo/coin-logo.component';
import type { OrderAmount } from './order-amount';

/** Two fields, a slider and shares to tap, all for one amount. */
@Component({
  selector: 'order-amount',
  imports: [CoinLogoComponent, IonInput, IonRange],
  template: `
    @let order = amount();
    <div class="boxes">
      <ion-input
        type="number"
        inputmode="decimal"
        step="any"
        aria-label="Dollars"
        [value]="typed()?.field === 'money' ? typed()!.text : money()"
        (ionInput)="enterMoney($event.target)"
        (ionBlur)="typed.set(undefined)"
      >
        <span slot="start">$</span>
      </ion-input>
      <ion-input
        inputmode="decimal"
        aria-label="Coins"
        [value]="typed()?.field === 'coins' ? typed()!.text : coins()"
        (ionInput)="enterCoin($event.target)"
        (ionBlur)="typed.set(undefined)"
      >
        <coin-logo slot="start" [symbol]="symbol()" />
      </ion-input>
    </div>
    <ion-range
      aria-label="Dollars"
      [max]="order.maximumUSD"
      [step]="step()"
      [value]="order.buyMoney()"
      (ionInput)="order.setMoney(+$event.detail.value)"
    />
    <div class="shares">
      @for (share of shares; track share) {
        @let isChosen = order.buyMoney() === (order.maximumUSD / 100) * share;
        <button
          type="button"
          [class.activelink]="isChosen"
          [attr.aria-pressed]="isChosen"
          (click)="order.changeBuyProc(share)"
        >
          {{ share }}%
        </button>
      }
    </div>
  `,
})
export class OrderAmountComponent {
  readonly amount = input.required<OrderAmount>();
  readonly symbol = input<string>();
  /** Of the slider. */
  readonly step = input.required<number>();

  protected readonly shares = [5, 15, 25, 50, 75, 100];
  /** Stays as it is until the field is left, unless it was too much. */
  protected readonly typed = signal<{ field: 'money' | 'coins'; text: string } | undefined>(
    undefined,
  );
  protected readonly money = computed(() => this.amount().buyMoney().toFixed(2));
  protected readonly coins = computed(() =>
    formatNumber(this.amount().coinPrice(), 'en-US', '1.2-4'),
  );

  protected enterMoney(field: HTMLIonInputElement): void {
    const text = String(field.value ?? '');
    const wasTaken = this.amount().enterMoney(text);
    this.typed.set(wasTaken ? { field: 'money', text } : undefined);
    if (!wasTaken) field.value = this.money();
  }

  protected enterCoin(field: HTMLIonInputElement): void {
    const text = String(field.value ?? '');
    const wasTaken = this.amount().enterCoin(text);
    this.typed.set(wasTaken ? { field: 'coins', text } : undefined);
    if (!wasTaken) field.value = this.coins();
  }
}
