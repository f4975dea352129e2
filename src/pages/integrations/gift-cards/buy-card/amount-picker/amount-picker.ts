/*
 * Keeps an index into the supported amounts and derives the rest from it: the amount on show and
 * which buttons appear. The start and each valid click set the index and then tell the host the
 * amount. The steps go by position and nothing is sorted here, so "smaller" and "larger" hold only
 * for an ascending list.
 */
import { Component, OnInit, computed, inject, input, output, signal } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { FormatCurrencyPipe } from '../../../../../pipes/format-currency.pipe';
import { TranslatePipe } from '../../../../../pipes/translate.pipe';

/** Chooses one of a few amounts. */
@Component({
  selector: 'amount-picker',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    <div class="choice">
      <ion-button
        fill="outline"
        [attr.aria-label]="'Smaller amount' | translate"
        [class.absent]="!shouldShowButton(-1)"
        (click)="changeAmount(-1)"
      >
        <ion-icon slot="icon-only" src="assets/img/icon-minus.svg" />
      </ion-button>
      <div class="total" aria-live="polite">{{ write(getAmount()) }}</div>
      <ion-button
        fill="outline"
        [attr.aria-label]="'Larger amount' | translate"
        [class.absent]="!shouldShowButton(1)"
        (click)="changeAmount(1)"
      >
        <ion-icon slot="icon-only" src="assets/img/icon-plus.svg" />
      </ion-button>
    </div>
    @if (allAmounts()) {
      <p class="soft">
        Purchase Amounts:<br />
        {{ allAmounts() }}
      </p>
    }
  `,
})
export class AmountPickerComponent implements OnInit {
  readonly currency = input.required<string>();
  /** Without them, it shows a zero, and its host asks for any amount. */
  readonly supportedAmounts = input<readonly number[]>();
  /** Also tells the first choice, which is the one in the middle. */
  readonly amountChange = output<number>();

  private readonly formatCurrency = inject(FormatCurrencyPipe);
  private readonly amountIndex = signal(0);

  readonly getAmount = computed(() => this.supportedAmounts()?.[this.amountIndex()] ?? 0);
  /**
   * Gives false for fewer than two amounts, which hides the paragraph in the template.
   */
  protected readonly allAmounts = computed(() => {
    const amounts = this.supportedAmounts() ?? [];
    return amounts.length > 1 && amounts.map((amount) => this.write(amount)).join(', ');
  });

  ngOnInit(): void {
    // Five amounts give index 2; four also give 2, the upper of the two middle ones.
    this.amountIndex.set(Math.floor((this.supportedAmounts()?.length ?? 0) / 2));
    // Without a list the amount is 0, and the host is told nothing.
    if (this.getAmount()) this.amountChange.emit(this.getAmount());
  }

  protected shouldShowButton(step: -1 | 1): boolean {
    // A place outside the list reads as undefined: at index 0, a step of -1 asks for index -1.
    return this.supportedAmounts()?.[this.amountIndex() + step] !== undefined;
  }

  protected changeAmount(step: -1 | 1): void {
    // The absent button only gets a class and stays in the page, so the step is checked here
    // again.
    if (!this.shouldShowButton(step)) return;
    this.amountIndex.update((index) => index + step);
    this.amountChange.emit(this.getAmount());
  }

  protected write(amount: number): string {
    return this.formatCurrency.transform(amount, this.currency(), 'minimal');
  }
}
