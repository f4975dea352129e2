import { Directive, ElementRef, inject, input, output } from '@angular/core';
import { ScrollArea, followScroll } from '../scroll-area/scroll-area';

/** The strip at the bottom of the page that the scan button covers, in pixels. */
const COVERED = 70;

/** Tells once that its element has come into sight as a whole. */
@Directive({ selector: '[scrolled-into-view]' })
export class ScrolledIntoView {
  readonly scrollArea = input<ScrollArea>();
  readonly viewEnter = output<true>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private inView = false;

  constructor() {
    followScroll(this.scrollArea, (scroller) => {
      if (this.inView) return;
      const visibleEdge = scroller.getBoundingClientRect().bottom - COVERED;
      if (visibleEdge <= this.element.getBoundingClientRect().bottom) return;
      this.inView = true;
      this.viewEnter.emit(true);
    });
  }
}
