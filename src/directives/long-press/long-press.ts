import { Directive, OnDestroy, output } from '@angular/core';

const PRESS_TIME = 1000;
/** How far a finger may move, in pixels. */
const TREMOR = 10;

/** Tells when its element has been pressed for a second. */
@Directive({
  selector: '[longPress]',
  host: {
    // Or the press would select text.
    class: 'long-press',
    '(pointerdown)': 'begin($event)',
    '(pointermove)': 'move($event)',
    '(pointerup)': 'end()',
    '(pointerleave)': 'end()',
    '(pointercancel)': 'end()',
  },
})
export class LongPress implements OnDestroy {
  readonly longPress = output<PointerEvent>();

  private start?: PointerEvent;
  private timer?: ReturnType<typeof setTimeout>;

  protected begin(event: PointerEvent): void {
    this.end();
    this.start = event;
    this.timer = setTimeout(() => this.longPress.emit(event), PRESS_TIME);
  }

  protected move({ clientX, clientY }: PointerEvent): void {
    if (!this.start) return;
    const distance = Math.hypot(clientX - this.start.clientX, clientY - this.start.clientY);
    if (distance > TREMOR) this.end();
  }

  protected end(): void {
    clearTimeout(this.timer);
    this.start = undefined;
  }

  ngOnDestroy(): void {
    this.end();
  }
}
