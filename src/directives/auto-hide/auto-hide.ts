/*
 * Compares each scroll position with the one before and sets the opacity of the `.fab` element
 * accordingly.
 */
import { Directive, ElementRef, inject } from '@angular/core';
import { Logger } from '../../providers/logger/logger';

/** Hides the floating button in a page's content while the user scrolls up. */
@Directive({ selector: '[auto-hide]', host: { '(ionScroll)': 'onContentScroll($event)' } })
export class AutoHideDirective {
  private readonly logger = inject(Logger);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private oldScrollTop = 0;

  constructor() {
    this.logger.log('scroller added');
  }

  /**
   * Ionic sends this event only from a content whose `scrollEvents` are switched on.
   */
  protected onContentScroll(event: Event): void {
    const { scrollTop } = (event as CustomEvent<{ scrollTop: number }>).detail;
    const distance = scrollTop - this.oldScrollTop;
    this.oldScrollTop = scrollTop;
    // Counted per event, not added up: 100 to 111 shows the button, 111 to 116 changes nothing,
    // 116 to 115 hides it.
    if (distance > 10) this.show('1', 'DOWN');
    else if (distance < 0) this.show('0', 'UP');
  }

  private show(opacity: string, direction: string): void {
    this.element.querySelector<HTMLElement>('.fab')?.style.setProperty('opacity', opacity);
    this.logger.log(direction);
  }
}
