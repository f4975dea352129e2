import {
  Component,
  DestroyRef,
  ElementRef,
  contentChild,
  inject,
  input,
  signal,
} from '@angular/core';
import { ScrollArea, followScroll } from '../../directives/scroll-area/scroll-area';

/** The part of an expandable header that shrinks and stays behind as the page scrolls. */
@Component({ selector: 'expandable-header-primary', template: `<ng-content />` })
export class ExpandableHeaderPrimaryComponent {
  readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
}

/** The part that only fades. */
@Component({ selector: 'expandable-header-footer', template: `<ng-content />` })
export class ExpandableHeaderFooterComponent {
  readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
}

/** A band on top of a page, whose content fades as it scrolls away. */
@Component({ selector: 'expandable-header', template: `<ng-content />` })
export class ExpandableHeaderComponent {
  readonly scrollArea = input<ScrollArea>();
  /** The greater, the sooner the content is gone. */
  readonly fadeFactor = input(2.5);
  readonly disableFade = input(false);

  readonly headerHeight = signal(0);

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly primaryContent = contentChild(ExpandableHeaderPrimaryComponent);
  private readonly footerContent = contentChild(ExpandableHeaderFooterComponent);

  constructor() {
    // The framework draws what is inside a little later.
    const observer = new ResizeObserver(() => this.headerHeight.set(this.element.offsetHeight));
    observer.observe(this.element);
    inject(DestroyRef).onDestroy(() => observer.disconnect());
    followScroll(this.scrollArea, ({ scrollTop }) => {
      if (!this.disableFade()) this.handleDomWrite(scrollTop);
    });
  }

  private handleDomWrite(scrollTop: number): void {
    const height = this.headerHeight() - scrollTop;
    if (height <= 0) return;
    const opacity = this.getScaleValue(height, this.fadeFactor());
    const scale = this.getScaleValue(height, 0.5);
    const shift = Math.max(0, scrollTop / 1.5);
    this.element.style.background = `linear-gradient(180deg, var(--background) ${(1 - opacity) * 100}%, var(--band-end))`;
    for (const part of [this.primaryContent(), this.footerContent()]) {
      part?.element.style.setProperty('opacity', `${opacity}`);
    }
    this.primaryContent()?.element.style.setProperty(
      'transform',
      `scale3d(${scale}, ${scale}, ${scale}) translateY(${shift}px)`,
    );
  }

  private getScaleValue(height: number, exponent: number): number {
    return (height / this.headerHeight()) ** exponent;
  }
}
