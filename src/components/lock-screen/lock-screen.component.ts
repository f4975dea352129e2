import { NgComponentOutlet } from '@angular/common';
import { Component, ElementRef, afterRenderEffect, inject } from '@angular/core';
import { focusedElement } from '../../providers/layers/focused-element';
import { LayersProvider } from '../../providers/layers/layers.provider';
import { nameByTitle } from '../../providers/layers/page-titles';
import { LockProvider } from '../../providers/lock/lock.provider';

/** Stands beside `ion-app`, so whatever opens while the app is locked opens beneath it. */
@Component({
  selector: 'lock-screen',
  imports: [NgComponentOutlet],
  template: `
    @if (lock.page(); as page) {
      <ng-container
        *ngComponentOutlet="page.component; inputs: page.inputs; injector: page.injector"
      />
    }
  `,
  host: {
    '[hidden]': '!lock.locked()',
    role: 'dialog',
    'aria-modal': 'true',
    tabindex: '-1',
  },
})
export class LockScreenComponent {
  protected readonly lock = inject(LockProvider);
  private readonly layers = inject(LayersProvider);
  private focusedBefore: HTMLElement | null = null;

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterRenderEffect(() => {
      if (this.lock.locked()) this.focusedBefore = focusedElement();
      else if (this.focusedBefore) this.unlock(this.focusedBefore);
    });
    afterRenderEffect(() => {
      if (!this.lock.page()) return;
      nameByTitle(element);
      element.focus();
      // The event counts the lock screen among the pages that were seen.
      element.firstElementChild?.dispatchEvent(new CustomEvent('ionViewDidEnter'));
    });
  }

  private unlock(focusedBefore: HTMLElement): void {
    focusedBefore.focus({ preventScroll: true });
    // What had the focus may be gone, or covered by what has opened meanwhile.
    this.layers.catchFocusSoon();
  }
}
