/*
 * Keeps two text fields, a slider and the share buttons in step by having them all read and write
 * one OrderAmount. While a field is being typed in, it shows the raw text from `typed`, and the
 * other field shows the computed value. Leaving the field clears `typed`, after which both show
 * formatted amounts. An entry above the maximum is refused, and the field is put back to the
 * capped amount.
 */
import { Component, computed, input, signal } from '@angular/core';
import { IonInput, IonRange } from '@ionic/angular';
import { CoinLogoComponent } from '../../../components/coin-logo/coin-logo.component';
import { decimalText } from '../../../models/decimals';
import { UNCLEAR_AMOUNT, readNumber } from '../../../models/typed-number';
import { TranslatePipe } from '../../../pipes/translate.pipe';
import type { OrderAmount } from './order-amount';

/** Two fields, a slider and shares to tap, all for one amount. */
@Component({
  selector: 'order-amount',
  imports: [CoinLogoComponent, IonInput, IonRange, TranslatePipe],
  template: `
    @let order = amount();
    <div class="boxes">
      <ion-input
        inputmode="decimal"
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
    @if (isUnclear()) {
      <p class="bad" role="alert">{{ unclearText | translate }}</p>
    }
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

  /**
   * Percentages of maximumUSD, not of what is typed: with a maximum of 300, 25 gives 75 dollars.
   */
  protected readonly shares = [5, 15, 25, 50, 75, 100];
  /** Stays as it is until the field is left, unless it was refused. */
  protected readonly typed = signal<{ field: 'money' | 'coins'; text: string } | undefined>(
    undefined,
  );
  /**
   * An empty or blank field is not unclear, it is just 0. With "all" in the coins field, the
   * amount is 0 as well, but the message shows.
   */
  protected readonly isUnclear = computed(() => {
    const { text = '', field } = this.typed() ?? {};
    return !!text.trim() && readNumber(text, field === 'money') === undefined;
  });
  protected readonly unclearText = UNCLEAR_AMOUNT;
  protected readonly money = computed(() => this.amount().buyMoney().toFixed(2));
  /**
   * Commas go out because this field reads a comma as a decimal sign: "100,5" means 100.5 coins,
   * so a grouped number could not be typed on.
   */
  protected readonly coins = computed(() =>
    decimalText(this.amount().coinPrice(), 2, 4)!.replaceAll(',', ''),
  );

  /**
   * The amount is changed first, because both the answer and the text to fall back on depend on
   * it.
   */
  protected enterMoney(field: HTMLIonInputElement): void {
    const text = String(field.value ?? '');
    const wasTaken = this.amount().enterMoney(text);
    this.typed.set(wasTaken ? { field: 'money', text } : undefined);
    // Written by hand, as the binding may see no change: with 300.00 shown and a maximum of 300,
    // typing one more digit gives 300.001, which is refused, and money() is still "300.00".
    if (!wasTaken) field.value = this.money();
  }

  /**
   * Works as enterMoney does, but the limit is still in dollars: at a price of 2.5 and a maximum
   * of 300, 200 coins would cost 500, so the field falls back to 120 coins.
   */
  protected enterCoin(field: HTMLIonInputElement): void {
    const text = String(field.value ?? '');
    const wasTaken = this.amount().enterCoin(text);
    this.typed.set(wasTaken ? { field: 'coins', text } : undefined);
    if (!wasTaken) field.value = this.coins();
  }
}
