import { DestroyRef, DOCUMENT, ElementRef, inject } from '@angular/core';
import { isInFront } from './in-front';

/**
 * Gives a component all keys that are pressed while it is on screen and nothing lies over it, be it
 * a modal, a sheet or the lock screen. Called in its constructor.
 */
export function listenForKeys(handler: (event: KeyboardEvent) => void): void {
  const document = inject(DOCUMENT);
  const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const listener = (event: KeyboardEvent) => {
    if (isInFront(element)) handler(event);
  };
  document.addEventListener('keydown', listener);
  inject(DestroyRef).onDestroy(() => document.removeEventListener('keydown', listener));
}
