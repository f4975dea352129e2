import { Signal, afterRenderEffect, effect } from '@angular/core';
import { drawn } from '../../models/wait';

/** What scrolls on a page: `<ion-content #content>`. */
export interface ScrollArea {
  /** Finds nothing if the page closes before it is drawn. */
  getScrollElement(): Promise<HTMLElement | undefined>;
}

/**
 * Calls a handler once the area is there, and whenever it scrolls, right before the next frame is
 * drawn. Called in the constructor of a component or directive.
 */
export function followScroll(
  area: Signal<ScrollArea | undefined>,
  handler: (scroller: HTMLElement) => void,
): void {
  effect((onCleanup) => {
    const end = new AbortController();
    onCleanup(() => end.abort());
    void area()
      ?.getScrollElement()
      .then((scroller) => {
        if (!scroller || end.signal.aborted) return;
        scroller.addEventListener('scroll', () => handler(scroller), { signal: end.signal });
        handler(scroller);
      });
  });
}

/**
 * Asks for more rows until they reach the end of the area: one that can't be scrolled would never
 * ask. Called in the constructor of a component.
 */
export function fillScreen(
  area: Signal<ScrollArea>,
  rows: Signal<readonly unknown[]>,
  loadMore: () => unknown,
): void {
  const check = async () => {
    const scroller = await area().getScrollElement();
    // Asked before the frame is drawn, the browser would lay out the page only to answer.
    await drawn();
    if (scroller?.clientHeight && scroller.scrollHeight <= scroller.clientHeight) loadMore();
  };
  afterRenderEffect(() => {
    if (rows().length) void check();
  });
}
