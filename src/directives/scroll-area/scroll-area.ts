import { Signal, effect } from '@angular/core';
import type { IonContent } from '@ionic/angular';

/** What scrolls on a page: `<ion-content #content>`. */
export type ScrollArea = Pick<IonContent, 'getScrollElement'>;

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
        if (end.signal.aborted) return;
        scroller.addEventListener('scroll', () => handler(scroller), { signal: end.signal });
        handler(scroller);
      });
  });
}
