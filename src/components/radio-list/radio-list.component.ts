import { Component, input, output } from '@angular/core';
import { IonItem, IonRadio, IonRadioGroup } from '@ionic/angular';

export interface RadioOption<Value> {
  value: Value;
  /** Shown as it is. */
  label: string;
  disabled?: boolean;
}

/** How many lines each key moves the focus. */
const STEPS: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/**
 * A list of which one line is chosen. The mark moves once `chosen` says so, as not every choice
 * holds. A tap on the chosen line counts too.
 */
@Component({
  selector: 'radio-list',
  imports: [IonItem, IonRadio, IonRadioGroup],
  template: `
    <ion-radio-group #group [value]="chosen()" (ionChange)="change(group)" (keydown)="move($event)">
      @for (option of options(); track option.value) {
        <ion-item>
          <ion-radio
            [value]="option.value"
            [disabled]="!!option.disabled"
            (click)="chooseAgain(option)"
          >
            {{ option.label }}
          </ion-radio>
        </ion-item>
      }
    </ion-radio-group>
  `,
})
export class RadioListComponent<Value> {
  readonly options = input.required<readonly RadioOption<Value>[]>();
  readonly chosen = input.required<Value | undefined>();
  readonly choose = output<Value>();

  protected change(group: IonRadioGroup): void {
    const value = group.value as Value;
    group.value = this.chosen();
    this.choose.emit(value);
  }

  /**
   * Moves the focus and chooses nothing. The framework would choose each line on the way, and some
   * pages close by a choice.
   */
  protected move(event: KeyboardEvent): void {
    const step = STEPS[event.key];
    if (!step) return;
    event.stopPropagation();
    event.preventDefault();
    const group = event.currentTarget as HTMLElement;
    const lines = [...group.querySelectorAll<HTMLElement>('ion-radio:not([aria-disabled])')];
    const line = lines.indexOf(event.target as HTMLElement) + step;
    lines.at(line % lines.length)?.focus();
  }

  /**
   * Tells of a tap on the chosen line, as the framework doesn't. It hears of the tap after this.
   */
  protected chooseAgain({ value, disabled }: RadioOption<Value>): void {
    if (!disabled && value === this.chosen()) this.choose.emit(value);
  }
}
