import { NgComponentOutlet } from '@angular/common';
import { Component, ElementRef, afterRenderEffect, inject } from '@angular/core';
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
  host: { '[hidden]': '!lock.locked()' },
})
export class LockScreenComponent {
  protected readonly lock = inject(LockProvider);

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterRenderEffect(() => {
      if (!this.lock.page()) return;
      // For those who count which pages are seen.
      element.firstElementChild?.dispatchEvent(new CustomEvent('ionViewDidEnter'));
    });
  }
}
