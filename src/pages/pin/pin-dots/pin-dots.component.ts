/*
 * Draws four dots from the PIN's length and pulses the newest one as the entry grows. The parent
 * owns the PIN; only the previous length is remembered here.
 */
import { Component, effect, input, viewChildren } from '@angular/core';
import { Animate } from '../../../directives/animate/animate';

/** A dot for each character of a PIN, filled as it is typed. */
@Component({
  selector: 'pin-dots',
  imports: [Animate],
  template: `
    @for (position of dotArray; track position) {
      <span animate [class.filled]="isFilled(position)"></span>
    }
  `,
  host: { role: 'img', '[attr.aria-label]': 'pin().length + "/" + dotArray.length' },
})
export class PinDots {
  readonly pin = input.required<string>();

  /**
   * Counted from 1, so that "12" fills positions 1 and 2.
   */
  protected readonly dotArray = [1, 2, 3, 4];
  private readonly dots = viewChildren(Animate);

  constructor() {
    let before = 0;
    effect(() => {
      const { length } = this.pin();
      // Going from 2 to 3 characters pulses index 2; deleting or clearing pulses nothing. Without
      // the check for zero, `at(-1)` would pick the last dot.
      if (length && length >= before) this.pulseDot(length - 1);
      before = length;
    });
  }

  protected isFilled(limit: number): boolean {
    return this.pin().length >= limit;
  }

  private pulseDot(dotIndex: number): void {
    this.dots().at(dotIndex)?.animate('pulse');
  }
}
