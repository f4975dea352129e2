/*
 * Turns the scroll position into an opacity and a sideways shift. Below the threshold each scroll
 * restyles the element; beyond it only the first one does, which spares the style work on the rest
 * of the page.
 */
import { Directive, ElementRef, inject, input } from '@angular/core';
import { ScrollArea, followScroll } from '../scroll-area/scroll-area';

/** Fades its element in as the page scrolls towards a position. */
@Directive({ selector: '[reveal-at-scroll-pos]', host: { class: 'ellipsis', style: 'opacity: 0' } })
export class RevealAtScrollPosition {
  /** Where the element is fully shown. Without it, it never is. */
  readonly scrollThreshold = input<number>(undefined, { alias: 'reveal-at-scroll-pos' });
  readonly scrollArea = input<ScrollArea>();

  private readonly animationDistance = 28;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private scrollPositionOfLastStyleUpdate = 0;

  constructor() {
    followScroll(this.scrollArea, ({ scrollTop }) => {
      const threshold = this.scrollThreshold();
      if (threshold === undefined) return;
      // A fast scroll may leap from 90 to 150. Without this last update, the element would stay at
      // the opacity of 90, 0.643.
      const hasJustPassed =
        scrollTop > threshold && this.scrollPositionOfLastStyleUpdate < threshold;
      if (scrollTop < threshold || hasJustPassed) this.update(scrollTop, threshold);
    });
  }

  private update(scrollTop: number, threshold: number): void {
    // At 86 of 100 this is -14 / 28 = -0.5: opacity 0.5, shifted by -5px. CSS itself limits an
    // opacity above 1.
    const progress = (scrollTop - threshold) / this.animationDistance;
    this.element.style.opacity = (1 + progress).toFixed(3);
    this.element.style.transform = `translateX(${Math.min(0, progress * 10)}px)`;
    this.scrollPositionOfLastStyleUpdate = scrollTop;
  }
}
